#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/annots/fields/field_view.h"
#include "engine/cos/parser_context.h"
#include "engine/document/pages/page_content.h"
#include "engine/render/raster/bitmap.h"
#include "engine/render/render_cache.h"

namespace tavro {

// Whether a text may be longer than its field, so that the rest is cut off.
enum class Overflow { Refused, Allowed };

// Pictures of the pages as they were signed, to see what becomes of them under something new.
class PagePictures {
  public:
    explicit PagePictures(PdfParserContext& signedFile);

    // An appearance of today's file, placed on a page, from 0, on the screen or on paper.
    struct Look {
        int32_t page = 0;
        ExtraForm form;
        bool isPrinted = false;
        int32_t replaced = -1;       // what of the page's /Annots it takes the place of
        bool isFieldOfPage = false;  // which was there to be signed, perhaps with a caption inside
    };
    bool IsSeen(const Look& look);
    // Whether something that the page showed can't be read any more, or reads otherwise. Rules and dotted lines are
    // there to be written on, and letters may be touched.
    bool Alters(const Look& look);
    // Whether it touches any text or picture at all.
    bool Touches(const Look& look);
    // Whether the page shows the same with either.
    bool AreAlike(const Look& one, const Look& other);
    // Whether it hides what the page showed there. Letters may stand over others.
    bool Hides(const Look& look);

    // Whether it is nothing but strokes along or through lines of text: too thin for letters.
    bool IsStroke(const Look& look);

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

    struct Drawn;
    enum class Ask { ForPictures, ForLetters };
    Drawn Draw(const Look& look, Ask asked = Ask::ForPictures);

    PdfParserContext& file_;
    RenderCache cache_;
    int64_t pixelsLeft_;
};

}  // namespace tavro
