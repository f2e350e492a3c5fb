#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/annots/fields/field_view.h"
#include "engine/content/reading/page_text.h"
#include "engine/cos/parser_context.h"
#include "engine/document/pages/page_content.h"
#include "engine/render/page_renderer.h"
#include "engine/render/raster/bitmap.h"
#include "engine/sign/reading/picture_masks.h"

namespace tavro {

// Whether a text may be longer than its field, so that the rest is cut off.
enum class Overflow { Refused, Allowed };

// The rectangle that an appearance fills, in the page's user space.
Rect PlaceOf(const ExtraForm& form);

// Pictures of the pages as they were signed, to see what becomes of them under something new.
class PagePictures {
  public:
    explicit PagePictures(PdfParserContext& signedFile) : file_(signedFile) {}

    // Appearances that lie on a page, from 0, on the screen or on paper.
    struct Look {
        int32_t page = 0;
        std::vector<ExtraForm> forms;
        bool isPrinted = false;
        std::vector<int32_t> replaced{};  // what of the page's /Annots they take the place of
    };
    bool IsSeen(const Look& look);
    // Whether the page shows the same with either look.
    bool AreAlike(const Look& one, const Look& other);
    // Whether something of the page, other than a rule, comes to light when another appearance, or none, takes the
    // place of a look.
    bool Uncovers(const Look& was, const std::optional<ExtraForm>& is);

    // Whether a look is nothing but strokes along or through lines of text: too thin for letters.
    bool IsStroke(const Look& look);

    // A part of the page without the look and with it.
    struct Drawn {
        Bitmap page, covered;

        bool IsSeenIn(const IntRect& area) const;
    };
    // A page for more than one question about it.
    class SignedPage {
      public:
        const Matrix& ToPixels() const { return toPixels_; }     // from the page's user space
        IntRect AreaOfForms(double margin) const;                // in points; within the page
        std::vector<IntRect> AreasOfForms(double margin) const;  // each for those that lie close together
        Drawn Draw(const IntRect& area) const;                   // as much of it as the page has
        std::shared_ptr<const PageText> Text() const;            // what the page says without them

      private:
        friend PagePictures;
        SignedPage(PdfParserContext& file, RenderCache& cache, const Look& look);

        PageContent page_;
        std::vector<ExtraForm> below_, forms_;
        std::unique_ptr<OptionalContent> layers_;
        RenderOptions options_;
        Matrix toPixels_;
        RenderCache& cache_;
    };
    SignedPage Open(const Look& look) { return {file_, cache_, look}; }

    // An appearance by itself, as large as it says.
    struct Alone {
        Bitmap picture;
        Matrix toPixels;  // from the appearance's own space
        Pixel ground = 0;

        double InkAt(Point point) const;  // how far its colour is from that of the ground
    };
    static std::optional<Alone> DrawAlone(const FieldView& widget) {  // not when it is too large
        return DrawAlone(widget.source, AsStream(widget.NormalAppearance()));
    }

    // Whether something is drawn in the middle of a small box, and not only its frame.
    static bool IsMarked(const ObjectSource& source, const IPtr<IPdfStreamObj>& form);

    static bool IsBlank(const ObjectSource& source, const IPtr<IPdfStreamObj>& form);

    // Whether the appearance of a text field shows its text, each letter of it, and beside that only frames.
    static bool ShowsOnlyItsText(const FieldView& widget, Overflow overflow);
    // Whether nothing but letters and whole grounds is drawn, so that all that is seen belongs to a letter.
    static bool HasOnlyLetters(const FieldView& widget);

  private:
    static std::optional<Alone> DrawAlone(const ObjectSource& source, const IPtr<IPdfStreamObj>& form);

    std::optional<Drawn> Draw(const Look& look);  // not when it is too large

    PdfParserContext& file_;
    RenderCache cache_;
};

}  // namespace tavro
