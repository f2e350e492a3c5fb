#pragma once

#include "engine/document/records/annotation_records.h"
#include "engine/import/opened_source.h"

namespace tavro {

// Whether the widget belongs to a signature that covers another file than the document's own.
bool IsSignedElsewhere(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget);

// Imports the fields above a widget, each once for its file, so that names, inherited values and groups stay as they
// are. Comes before the widget is copied, which refers to them.
void ImportFieldsAbove(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget);
// Hangs the copied widget into the document's form.
void ImportWidget(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget,
                  AnnotRecord& record);

// A copied link may act on fields, too.
void AdaptLink(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& annotation);

// Imports fields that show on no page, and the calculation order: once all widgets are there.
void FinishFields(TTavroPdfDoc& doc, OpenedSource& source);

// Imports also the fields whose widgets no page of the file lists, and those of a form without any widget: they hold
// values, and scripts use them.
void ImportFieldsWithoutPage(TTavroPdfDoc& doc, OpenedSource& source);

}  // namespace tavro
