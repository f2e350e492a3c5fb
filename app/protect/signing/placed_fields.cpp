#include "app/protect/signing/placed_fields.h"

#include <algorithm>

#include "app/shell/package.h"
#include "engine/api/fields.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

constexpr char16_t kPlaceLabel[] = u"Place signature field";
constexpr int32_t kBlack = 0;

PerDocument<std::vector<PlacedField>> placedFields;

// A partial field name must have no full stop, which separates parent and child.
std::string FieldName(Handle document, std::u16string text) {
    std::erase(text, u'.');
    if (!text.empty()) return base::EncodeUtf8(text);
    const auto isSignature = [&](int32_t field) {
        TFieldInfo info;
        return pdfGetFieldInfo(document, field, &info) && info.type == kFieldSignature;
    };
    return "Signature" + std::to_string(1 + std::ranges::count_if(pdfGetFieldNumbers(document), isSignature));
}

// Draws the name on one line, since a second would fall out of the box, and without reading any mark-up in it.
void DrawName(Handle document, const std::u16string& name, double width, double height) {
    constexpr double kMargin = 4, kSmallest = 6, kLargest = 18;
    double size = std::clamp(height * 0.32, kSmallest, kLargest);
    if (SetFont(document, u"Helvetica", 0, size, 0) <= 0) return;
    const double room = width - 2 * kMargin, needed = pdfTextWidth(document, name.c_str());
    if (needed > room) SetFont(document, u"Helvetica", 0, size = std::max(size * room / needed, kSmallest), 0);
    pdfSetFillColor(document, kBlack);
    const double left = std::max((width - pdfTextWidth(document, name.c_str())) / 2, kMargin);
    pdfWriteText(document, left, std::max(height * 0.55 - size, 1.0), name.c_str());
}

bool DrawPicture(Handle document, const std::u16string& path, double width, double height) {
    constexpr double kMargin = 3;
    int32_t columns = 0, rows = 0;
    if (!GetImageFileInfo(document, path.c_str(), &columns, &rows, nullptr, nullptr) || !columns || !rows) return false;
    const double scale = std::max(std::min((width - 2 * kMargin) / columns, (height - 2 * kMargin) / rows), 1e-6);
    return PlaceImageFile(document, (width - columns * scale) / 2, (height - rows * scale) / 2, columns * scale,
                          rows * scale, path.c_str());
}

bool DrawAppearance(Handle document, int32_t field, const SignaturePlacement& placement) {
    const bool showsSigner = placement.appearance == kPicture || !placement.strokes.empty() ||
                             (placement.appearance == kTypedName && !placement.text.empty());
    const int32_t canvas =
        showsSigner ? pdfBeginSignatureAppearance(document, field) : pdfBeginFieldAppearance(document, field);
    if (canvas <= 0) return false;
    const double width = pdfTemplateWidth(document, canvas), height = pdfTemplateHeight(document, canvas);
    if (placement.appearance == kTypedName) DrawName(document, placement.text, width, height);
    const bool isDrawn = placement.appearance != kPicture || DrawPicture(document, placement.imagePath, width, height);
    return pdfEndTemplate(document) && isDrawn;
}

int32_t AddInk(Handle document, const SignaturePlacement& placement) {
    constexpr double kLineWidth = 1.5;
    const PageGeometry box(placement.box, {}, pdfPageHandleRotation(GetPageHandle(document, placement.page)));
    const Matrix toUser = Matrix::Scale(box.Width(), box.Height()) * box.ShownToUser();
    int32_t ink = 0;
    for (const Stroke& stroke : placement.strokes) {
        if (stroke.size() < 2) continue;
        std::vector<float> points;
        for (const Point& point : stroke) {
            points.push_back(static_cast<float>(toUser.Apply(point).x));
            points.push_back(static_cast<float>(toUser.Apply(point).y));
        }
        const auto count = static_cast<int32_t>(stroke.size());
        if (ink > 0) {
            SetInkList(document, ink, points.data(), count);
        } else {
            ink = pdfInkAnnot(document, points.data(), count, kLineWidth, kBlack, 0, placement.text, u"Signature",
                              nullptr);
        }
    }
    return std::max(ink, 0);
}

}  // namespace

PlacedField AddPlacedSignatureField(Handle document, const SignaturePlacement& placement) {
    const Rect& box = placement.box;
    pdfCloseOpenPage(document);
    if (box.IsEmpty() || placement.page > pdfPageCount(document) || !EditPage(document, placement.page))
        return {placement};
    pdfSetOrigin(document, 0);
    PlacedField placed{placement};
    const int32_t field = pdfAddSignatureField(document, FieldName(document, placement.text).c_str(), -1, box.x0,
                                               box.y0, box.Width(), box.Height());
    if (field > 0 && DrawAppearance(document, field, placement)) {
        placed.field = field;
        placed.ink = AddInk(document, placement);
    } else if (field > 0) {
        pdfDeleteField(document, field);
    }
    pdfCloseOpenPage(document);
    return placed;
}

void PlaceSignatureField(const SignaturePlacement& placement) {
    const int32_t messages = pdfMessageCount(ActiveDocument());
    PlacedField placed;
    {
        EditScope scope(kPlaceLabel, placement.page);
        if (!scope.IsOpen()) return;
        placed = AddPlacedSignatureField(ActiveDocument(), placement);
        placed.field ? placedFields->push_back(placed) : scope.Cancel();
    }
    if (!placed.field) {
        const bool hasReason = pdfMessageCount(ActiveDocument()) > messages;
        return Warn(
            u"The signature field could not be created." +
                (hasReason ? u"\n\n" + base::Utf8CStringToWide(pdfLastMessage(ActiveDocument())) : u"") +
                u"\n\nThe document can still be signed, but the signature will be invisible (no box on the page).",
            u"Sign");
    }
    const auto step = [field = placed.field, ink = placed.ink](auto changeField, auto changeInk) {
        return [=] {
            if (ink) changeInk(ActiveDocument(), ink);
            return changeField(ActiveDocument(), field) != 0;
        };
    };
    PushUndo(
        {kPlaceLabel, step(pdfDeleteField, pdfDeleteAnnot), step(pdfRestoreField, pdfRestoreAnnot), placement.page});
}

std::vector<PlacedField> ActivePlacements() {
    std::vector<PlacedField> present;
    for (const PlacedField& placed : *placedFields) {
        TFieldInfo info;
        if (pdfGetFieldInfo(ActiveDocument(), placed.field, &info) && info.page > 0) present.push_back(placed);
    }
    return present;
}

}  // namespace rireriredor::protect
