#pragma once

#include <memory>
#include <optional>
#include <span>

#include "engine/content/operators/optional_content.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/page_text.h"
#include "engine/document/object_cache.h"
#include "engine/document/pages/page_content.h"

namespace tavro {

// Looks on while a page's content is read; the forms above the page are not shown to it.
class ContentObserver {
  public:
    virtual ~ContentObserver() = default;
    // Every operation of the page and its forms. `state` has followed it, and `tm` is where the text that it shows as
    // `runs` begins.
    virtual void Operation(const PsrOp& op, const TextGState& state, const Matrix& tm,
                           std::span<const TextRun> runs) = 0;
    // What a Do shows, told behind that operation. Nothing shines through an opaque image.
    virtual void Image(const Matrix& /*ctm*/, bool /*isOpaque*/) {}
    // Comments or fields lie on the page. Told once, before all of it; what they show comes like the rest.
    virtual void Annotations() {}
    virtual void BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) = 0;
    virtual void EndForm() = 0;
    // What comes next is in a layer that does not show, or no longer.
    virtual void HideContent(bool /*isHidden*/) {}
};

struct TextOptions {
    std::span<const ExtraForm> above = {};    // lies on top of the page
    const OptionalContent* layers = nullptr;  // null: all show
    ContentObserver* observer = nullptr;
    bool withColors = false;  // of filled areas and of text
};

// `ops` are the operations of the page's own content. Forms that show themselves are left out, and a page that would
// take unreasonable time or memory ends early.
std::shared_ptr<const PageText> CollectTextRuns(const PageContent& page, std::shared_ptr<const PsrContent> ops,
                                                ObjectCache& cache, const TextOptions& options = {});

}  // namespace tavro
