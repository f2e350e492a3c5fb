#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/shell/feature_hooks.h"
#include "app/tools/controller/page_view.h"

// Choosing a stamp, which the controller then holds, and its way to a page.
namespace rireriredor::tools {

class StampGallery;
struct CustomStamp;

std::vector<PackageCommand> StampCommands();
StampGallery& Gallery();
bool CloseStampGallery();  // as by a click beside it; whether it was open

void SelectStandardStamp(int32_t index, int32_t command);  // nothing for an index outside the catalogue
void SelectCustomStamp(const CustomStamp& stamp, int32_t command);
void SelectImageStamp(const std::u16string& path, int32_t command);

void PaintStampPreview(const Painter& painter, const tavro::Matrix& toView, const PdfRect& box);
void PlaceStamp(int32_t page, const PdfRect& box);  // with the end of the tool's use
// The box of a stamp at its own size, on the page. As the view shows it, it hangs from the point by its upper left
// corner. The picture of a signature stands there, as on a line.
PdfRect StampBoxAt(int32_t page, const StampSpec& stamp, PdfPt point);
// The clipboard's picture; nothing when it holds none.
std::optional<Created> PasteImageStamp(int32_t page, PdfPt centre);

}  // namespace rireriredor::tools
