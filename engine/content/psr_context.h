#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/content/display_list.h"
#include "engine/content/text_search.h"
#include "engine/content/text_selection.h"
#include "engine/document/document.h"

namespace tavro {

// A stretch of the page's text. `start` and `end` count in the text as searches see it.
struct TextMatch {
    size_t start = 0, end = 0;
    std::vector<RunPart> parts;
    std::u16string text;  // as it stands on the page
};

// One page of a document, opened for finding, measuring and changing what stands on it. One thread at a time uses a
// context; it holds all that it needs, so that finding and measuring need no lock of the document.
class PSRContext : public LObject {
  public:
    PSRContext();
    ~PSRContext() override;

    // Pages count from 1. Annotations and other forms above the page are found but not changed.
    bool LoadPage(const TTavroPdfDoc& doc, int32_t page, std::span<const ExtraForm> above, uint32_t displayFlags);
    int32_t PageNumber() const { return pageNumber_; }  // 0: none
    const PageText& Text() const { return *text_; }
    const PsrContent& Content() const { return *content_; }
    const DisplayList& Objects() const { return objects_; }

    // The first match from `from` on, or the last one that ends at `before` or earlier.
    std::optional<TextMatch> Find(const SearchPattern& pattern, size_t from);
    std::optional<TextMatch> FindBackward(const SearchPattern& pattern, size_t before);

    std::optional<TextMatch> selection;
    std::deque<std::u16string> handedOutTexts;  // of matches; they stay until the context goes
    std::u16string textInRect;
    std::vector<std::string> fontNames;

    // A new content text for the page that has not been written back yet.
    struct Edit {
        int32_t page = 0;
        std::string text;
    };
    std::optional<Edit> edit;

  private:
    void PrepareSearch();
    TextMatch MatchOf(const SearchPattern::Match& found) const;

    int32_t pageNumber_ = 0;
    std::shared_ptr<const PsrContent> content_;
    std::shared_ptr<const PageText> text_;
    DisplayList objects_;

    // Made by the first search
    bool isPrepared_ = false;
    TextFlow flow_;
    std::u16string prepared_;
    std::vector<uint32_t> origins_;
};

}  // namespace tavro
