#pragma once

#include "reader/sample_documents.h"

namespace rireriredor {

// "plan", and "costs" on a layer that shows; `layers` are all of them, of which 7 is in use nowhere.
inline std::string LayeredPdf(const std::string& layers = "5 0 R") {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[" + layers + "]/D<</Order[" + layers + "]>>>>>>",
                     "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F 6 0 R>>"
                     "/Properties<</A 5 0 R>>>>>>",
                     PdfStreamText(Line(72, 700, "plan") + "/OC /A BDC " + Line(72, 600, "costs") + "EMC"),
                     "<</Type/OCG/Name(Costs)>>", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                     "<</Type/OCG/Name(Drains)>>"});
}

}  // namespace rireriredor
