#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// Imports the fields above a widget, each once for its file, so that names, inherited values and groups stay as they
// are. Comes before the widget is copied, which refers to them.
void ImportFieldsAbove(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget);
// Hangs the copied widget into the document's form.
void ImportWidget(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget,
                  AnnotRecord& record);

// Fields that show on no page, and the calculation order: once all widgets are there.
void FinishFields(TTavroPdfDoc& doc, OpenedSource& source);

// What the file says about its form besides the fields.
void ImportFormSettings(TTavroPdfDoc& doc, OpenedSource& source);

}  // namespace tavro
