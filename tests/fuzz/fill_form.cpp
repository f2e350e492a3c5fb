// Opens any bytes as a PDF file, fills every field of it, takes that back, resets the form and saves it.

#include "engine/tavro.h"
#include "opened_pdf.h"

using namespace tavro;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    constexpr size_t kMostFields = 40;
    const OpenedPdf file(std::string(reinterpret_cast<const char*>(bytes), size));
    const Handle document = file.document;
    std::vector<int32_t> fields = pdfGetFieldNumbers(document);
    if (fields.empty()) return 0;
    // Without the minimum, resize would pad a shorter list with zeros that the file never gave as
    // field numbers.
    fields.resize(std::min(fields.size(), kMostFields));
    pdfBeginFieldChanges(document);
    for (const int32_t field : fields) {
        TFieldInfo info, kid;
        pdfGetFieldInfo(document, field, &info);
        for (const Handle handle : info.kids) {
            if (pdfGetFieldInfoByHandle(handle, &kid)) pdfSetCheckBoxState(document, kid.number, -1);
        }
        pdfSetFieldValue(document, field, (info.value + u" x\r\u20AC").c_str());
        // Asks for the first and last option: 0 and 2 of three, but 0 and -1 when there are none.
        pdfSelectFieldOptions(document, field, {0, info.optionCount - 1});
        pdfSetCheckBoxState(document, field, -1);
    }
    // The end call runs first, and its result tells the undo which changes to take back.
    pdfUndoFieldChanges(document, pdfEndFieldChanges(document));
    for (const int32_t field : fields) pdfResetField(document, field);
    pdfDeleteField(document, fields.front());
    // With a single field this deletes the same number twice.
    pdfDeleteField(document, fields.back());
    pdfRestoreField(document, fields.back());
    uint32_t length = 0;
    pdfSaveToMemory(document, &length);
    return 0;
}
