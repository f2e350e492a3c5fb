// Reads any bytes as an FDF file into a form with a field of each kind, and as XML.

#include "engine/annots/fields/fdf_import.h"
#include "opened_pdf.h"
#include "platform/base/xml.h"
#include "small_pdf.h"

using namespace tavro;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string_view data(reinterpret_cast<const char*>(bytes), size);
    const std::string widget = "<</Subtype/Widget/Rect[0 0 80 40]";
    const OpenedPdf form(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R 7 0 R 8 0 R]>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[4 0 R 5 0 R 6 0 R 7 0 R 8 0 R]>>",
         widget + "/T(a)/FT/Tx>>", widget + "/T(b)/FT/Tx/Ff 4096>>", widget + "/T(c)/FT/Btn>>",
         widget + "/T(d)/FT/Ch/Ff 2097152/Opt[(1)[(2)(two)]]>>", widget + "/T(e)/FT/Tx/Ff 16777216/MaxLen 4>>"}));
    ImportFormData(*DocFromHandle(form.document), data);
    base::ParseXml(data);
    return 0;
}
