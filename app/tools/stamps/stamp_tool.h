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
// The box of a stamp at its own size, with its upper left corner as the view shows it on the point, and on the page.
PdfRect StampBoxAt(int32_t page, const StampSpec& stamp, PdfPt corner);
// The clipboard's picture; nothing when it holds none.
std::optional<Created> PasteImageStamp(int32_t page, PdfPt centre);

}  // namespace rireriredor::tools
