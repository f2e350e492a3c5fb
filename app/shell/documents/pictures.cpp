/*
 * Finds out whether a file can be used as a picture by placing it on a page of a scratch document,
 * which is deleted afterwards.
 */
#include "app/shell/documents/pictures.h"

#include <memory>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/shown_names.h"
#include "engine/api/documents.h"
#include "engine/api/pages.h"
#include "engine/api/templates.h"

namespace rireriredor {

bool CanShowPicture(const std::u16string& path) {
    // The engine opens the path itself, so a full read comes first.
    if (std::u16string unused; !CanReadForeignFile(path, unused)) return false;
    // Shared, since the work may outlive this call. It is read only after RunOrLeave has returned
    // true.
    const auto isShown = std::make_shared<bool>(false);
    const auto tryIt = [isShown, path](Progress&) {
        const tavro::Handle scratch = tavro::pdfNewPDF();
        *isShown = tavro::pdfCreateNewPDF(scratch, nullptr) && tavro::pdfAppendPage(scratch) &&
                   tavro::PlaceImageFile(scratch, 0, 0, 9, 9, path.c_str()) > 0;
        tavro::pdfDeleteDocument(scratch);
    };
    return RunOrLeave(u"Read", u"Reading " + ShownName(path) + u"...", tryIt, Appears::WhenItTakesLong) && *isShown;
}

}  // namespace rireriredor
