#include "app/pages/objects/object_edits.h"

#include <functional>
#include <optional>

#include "app/pages/common/page_edits.h"
#include "app/shell/package.h"
#include "engine/api/text.h"

namespace rireriredor::pages {
namespace {

using tavro::Handle;
using tavro::PsrFindResult;

constexpr uint32_t kAllKinds = 0;

bool ChangePage(const std::u16string& label, int32_t page,
                const std::function<bool(Handle document, PageObjectList& list)>& change, uint64_t series = 0) {
    EditScope scope(label, page);
    if (!scope.IsOpen()) return false;
    const KeptContent before({page});
    PageObjectList list;
    if (!LoadPageObjects(ActiveDocument(), list, page, kAllKinds) || !change(ActiveDocument(), list)) {
        before.PutBack();
        scope.Cancel();
        return false;
    }
    before.PushUndo(label, series);
    return true;
}

std::optional<PsrFindResult> TextOf(const PageObjectList& list, const PageObject& object) {
    PsrFindResult match{};
    int32_t first = 0;
    const bool isFound = tavro::pdfPSRObjectText(list.context, object.record, &match, &first);
    return isFound ? std::optional(match) : std::nullopt;
}

// Replaces in the text's own font where possible; else with other fonts for the glyphs that it lacks.
bool ReplaceMatch(Handle document, Handle context, const PsrFindResult& match, const std::u16string& text) {
    const auto replace = [&] {
        return tavro::pdfPSRReplaceText(document, context, 0, &match, text.data(), static_cast<int32_t>(text.size()));
    };
    if (replace()) return true;
    for (const char16_t* family : {u"Arial", u"Times New Roman", u"Courier New", u"Calibri"}) {
        tavro::pdfPSRAddFontName(document, context, family, nullptr, 0, 0, 0);
    }
    return replace();
}

}  // namespace

tavro::Rect BoxOf(const PageObject& object) {
    return {object.minX, object.minY, object.maxX, object.maxY};
}

tavro::Point MiddleOf(const PageObject& object) {
    return {(object.minX + object.maxX) / 2, (object.minY + object.maxY) / 2};
}

std::u16string ObjectText(const PageObjectList& list, const PageObject& object) {
    const std::optional<PsrFindResult> text = TextOf(list, object);
    return text ? std::u16string(text->matchText, static_cast<size_t>(text->matchLength)) : std::u16string();
}

bool TransformObjectCommand(const std::u16string& label, int32_t page, PageObject object, const tavro::Matrix& matrix,
                            uint64_t series) {
    const auto transform = [&](Handle document, PageObjectList& list) {
        if (object.kind != PageObjectKind::Text) {
            return TransformPageObject(document, list, object.kind, object.ordinal, matrix, kAllKinds);
        }
        // Only the text in the frame, not all that the file happens to have in one block with it.
        return tavro::pdfPSRTransformShownText(list.context, object.record, &matrix) &&
               tavro::pdfPSRWriteBack(document, list.context, 0, 0);
    };
    return ChangePage(label, page, transform, series);
}

bool ReplaceObjectText(int32_t page, PageObject object, const std::u16string& newText) {
    return ChangePage(u"Edit text", page, [&](Handle document, PageObjectList& list) {
        const std::optional<PsrFindResult> text = TextOf(list, object);
        return text && ReplaceMatch(document, list.context, *text, newText) &&
               tavro::pdfPSRWriteBack(document, list.context, 0, 0);
    });
}

bool DeletePageObject(int32_t page, PageObject object) {
    return ChangePage(u"Delete object", page, [&](Handle document, PageObjectList& list) {
        return tavro::pdfPSRDeleteObject(list.context, object.record) &&
               tavro::pdfPSRWriteBack(document, list.context, 0, 0);
    });
}

}  // namespace rireriredor::pages
