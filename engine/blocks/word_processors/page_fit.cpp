#include "engine/blocks/word_processors/page_fit.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <ranges>
#include <set>

#include "engine/blocks/paragraphs/line_boxes.h"
#include "engine/blocks/word_processors/head_rooms.h"

namespace tavro {
namespace {

constexpr double kGrowth = 0.08;  // of a page's text in another font, as a share of its height

// What of a block stands on a page.
struct PlacedPart {
    DocumentBlock* block;
    const BlockPart* part;

    double Top() const { return part->box.y0; }
    double Bottom() const { return part->box.y1; }
    PictureBlock* Picture() const { return std::get_if<PictureBlock>(block); }
};
// The parts of one section on a page.
struct PlacedBand {
    bool hasColumns = false, areParted = false;  // these hold by themselves
    std::vector<PlacedPart> parts = {};
};

bool IsHung(const DocumentBlock& block) {
    const auto* picture = std::get_if<PictureBlock>(&block);
    const auto* text = std::get_if<ParagraphBlock>(&block);
    return (picture && picture->isBeside) || (text && text->margin);
}

// Whether its pages are pictures as a whole, which are as large as these have room for.
bool IsPicture(const DocumentSection& section) {
    const auto* picture = section.blocks.empty() ? nullptr : std::get_if<PictureBlock>(&section.blocks[0]);
    return picture && picture->isWholePage;
}

// By how much a part becomes higher.
double GrowthOf(const PlacedPart& placed) {
    constexpr double kBorder = 0.5;
    const double height = placed.Bottom() - placed.Top();
    if (const auto* table = std::get_if<TableBlock>(placed.block)) {
        double grown = kBorder, all = 0;
        for (const TableRowBlock& row : table->rows) grown += row.height;
        for (const BlockPart& part : table->parts) all += part.box.Height();
        return all > 0 ? std::max(grown / all - 1, 0.0) * height : 0;
    }
    const auto* text = std::get_if<ParagraphBlock>(placed.block);
    if (!text || placed.part->lines < 2 || text->pieces.empty()) return 0;
    double asked = text->isPitchExact ? 0 : HUGE_VAL;  // by the letters of any line
    for (const BlockPiece& piece : text->pieces)
        asked = std::min(asked, piece.look.size * BoxOfFamily(piece.look.font).Height());
    return std::max(static_cast<double>(placed.part->lines) * std::max(text->pitch, asked) - height, 0.0);
}

// Texts that stand in a picture shrink with it. Their letters stay as large as they are.
void Shrink(PictureBlock& picture, double scale, std::vector<DrawnText>& texts) {
    picture.width *= scale;
    picture.height *= scale;
    for (DrawnText& text : texts) {
        if (text.page != picture.page || text.picture != picture.picture) continue;
        const Rect box = Matrix::Scale(scale, scale).Apply(text.box);
        text.box = {box.x0, box.y0, std::max(box.x1, std::min(box.x0 + text.box.Width(), picture.width)),
                    std::max(box.y1, std::min(box.y0 + text.box.Height(), picture.height))};
    }
}

class PageFitter {
  public:
    PageFitter(const std::vector<PlacedBand>& bands, const PageRoom& room, bool endsThere,
               std::vector<DrawnText>& drawnTexts)
        : bands_(bands), drawnTexts_(drawnTexts) {
        double first = HUGE_VAL, last = -1;
        for (const PlacedBand& band : bands) {
            double top = HUGE_VAL, bottom = -1, grown = 0, own = 0, lowest = -1;
            for (const PlacedPart& part : band.parts) {
                if (part.Top() < lowest) own = 0;  // another column
                lowest = part.Bottom();
                own += GrowthOf(part);
                grown = std::max(grown, own);
                top = std::min(top, part.Top());
                bottom = std::max(bottom, part.Bottom());
            }
            if (last >= 0) rooms_.push_back(top - last);
            first = std::min(first, top);
            last = bottom;
            excess_ += grown;
            if (!band.hasColumns) AddRoomsBetween(band.parts, endsThere);
        }
        if (last < 0) return;
        rooms_.push_back(first - room.top);
        excess_ += last - std::min(first, room.top) - (room.bottom - room.top);
    }

    // Returns the widest distance that may stay.
    double Fit(double letters) {
        constexpr double kHair = 2, kWide = 4, kEnough = 0.8;  // the last two of the size of letters
        if (rooms_.empty()) return HUGE_VAL;
        std::ranges::sort(rooms_, std::greater());
        double missing = excess_ + kHair;
        // A wide one, as above the address at the foot of a title page, has enough for letters that are a little higher
        // in another font, and nobody sees it.
        const double more = excess_ + kEnough * letters;
        if (rooms_[0] > std::max(kWide * letters, 2 * more)) missing = more;
        if (missing <= 0) return HUGE_VAL;
        // Texts never touch, even on a page that can't be held.
        constexpr double kMost = 0.7;
        double all = 0;
        for (const double room : rooms_) all += std::max(room, 0.0);
        if (missing > kMost * all) ShrinkPictures(missing - kMost * all);
        missing = std::min(missing, kMost * all);
        for (size_t i = 0; i < rooms_.size() && rooms_[i] > 0; ++i) {
            const double next = i + 1 < rooms_.size() ? std::max(rooms_[i + 1], 0.0) : 0;
            const double given = static_cast<double>(i + 1) * (rooms_[i] - next);
            if (given >= missing) return rooms_[i] - missing / static_cast<double>(i + 1);
            missing -= given;
        }
        return HUGE_VAL;  // there is none
    }

  private:
    void AddRoomsBetween(const std::vector<PlacedPart>& parts, bool endsThere) {
        for (size_t i = 1; i < parts.size(); ++i) {
            const double between = parts[i].Top() - parts[i - 1].Bottom();
            rooms_.push_back(between);
            // What stood beside a picture comes below it.
            if (endsThere && (parts[i].Picture() || parts[i - 1].Picture())) excess_ += std::max(-between, 0.0);
        }
    }

    void ShrinkPictures(double missing) {
        constexpr double kLeast = 0.9;
        std::vector<PictureBlock*> pictures;
        double height = 0;
        for (const PlacedBand& band : bands_) {
            for (const PlacedPart& part : band.parts) {
                if (!part.Picture()) continue;
                pictures.push_back(part.Picture());
                height += pictures.back()->height;
            }
        }
        if (height <= 0) return;
        const double scale = std::max(1 - missing / height, kLeast);
        for (PictureBlock* picture : pictures) Shrink(*picture, scale, drawnTexts_);
    }

    const std::vector<PlacedBand>& bands_;
    std::vector<DrawnText>& drawnTexts_;
    std::vector<double> rooms_;
    double excess_ = 0;
};

// The bands of a page with each of its last columns alone, if nothing goes on from one to the next: a line that goes
// over would push all others on. They are told by where they begin.
std::map<double, std::vector<PlacedBand>> ColumnsOf(const std::vector<PlacedBand>& bands) {
    if (bands.empty() || !bands.back().areParted) return {{0, bands}};
    std::map<double, std::vector<PlacedBand>> columns;
    for (const PlacedPart& part : bands.back().parts) {
        std::vector<PlacedBand>& column = columns[part.part->box.x0];
        if (column.empty()) {
            column = bands;
            column.back() = {.areParted = true};
        }
        column.back().parts.push_back(part);
    }
    return columns;
}

// Whether nothing but lines to write on is there.
bool IsToWriteOn(const ParagraphBlock& text) {
    return std::ranges::all_of(text.pieces, [](const BlockPiece& piece) {
        return !piece.text.empty() && piece.text.find_first_not_of(u'\t') == piece.text.npos;
    });
}

// The text of a single page may take more lines in another font. Nobody sees how far down it might go.
void LowerBottom(DocumentSection& section, double foot) {
    constexpr double kUsual = 36, kLeast = 18;
    const double usual = std::max(std::min(section.top, section.start), kUsual);
    const double grown = 2 * kGrowth * (section.height - section.bottom - section.top);
    const double lowest = std::max(std::min(usual, std::max(section.bottom - grown, kLeast)), foot);
    section.bottom = std::min(section.bottom, lowest);
}

}  // namespace

void FitPages(DocumentBlocks& document) {
    std::vector<std::vector<PlacedBand>> pages(document.pages.size());
    std::set<size_t> pagesWithContent;
    for (DocumentSection& section : document.sections) {
        std::map<size_t, PlacedBand> bands;
        for (DocumentBlock& block : section.blocks) {
            const auto* text = std::get_if<ParagraphBlock>(&block);
            for (const BlockPart& part : BaseOf(block).parts) {
                if (!text || !IsToWriteOn(*text)) pagesWithContent.insert(part.page);
                if (!IsHung(block) && !IsPicture(section)) bands[part.page].parts.push_back({&block, &part});
            }
        }
        for (auto& [page, band] : bands) {
            band.hasColumns = section.columns > 1;
            band.areParted = section.areColumnsApart;
            if (!band.hasColumns) std::ranges::stable_sort(band.parts, {}, &PlacedPart::Top);
            pages[page].push_back(std::move(band));
        }
    }
    if (pagesWithContent.size() == 1) {
        const double foot = HeightOfFirstFoot(document.sections[0]);
        const DocumentSection* last = nullptr;  // all of them stand on that page, and it ends with this one
        for (DocumentSection& section : document.sections) {
            if (IsPicture(section)) continue;
            LowerBottom(section, foot);
            last = &section;
        }
        for (PageRoom& room : document.pages) {
            if (last) room.bottom = last->height - last->bottom;
        }
    }
    std::vector<std::map<double, double>> widest(pages.size());  // rooms that may stay, by columns
    for (size_t page = 0; page < pages.size(); ++page) {
        // Where a page that ends there flows over, one with a line or two comes behind it. Those that had room have it
        // still. On a slide a line or two may take another one in a font that is hardly wider.
        PageRoom room = document.pages[page];
        const PageRoom next = page + 1 < pages.size() ? document.pages[page + 1] : PageRoom{.start = PageStart::Other};
        const bool endsThere =
            next.beginsWithHeading || (next.start != PageStart::GoesOn && next.start != PageStart::Room);
        const int32_t lines = document.arePagesWhole ? 2 : endsThere ? 1 : 0;
        double spare = lines * document.bodyPitch;
        if (document.areLettersSpaced && endsThere) spare = std::max(spare, kGrowth * (room.bottom - room.top));
        room.bottom -= spare;
        for (const auto& [x, column] : ColumnsOf(pages[page])) {
            const double letters = column.empty() || !column.back().areParted ? document.body.size : 0;
            widest[page][x] = PageFitter(column, room, endsThere, document.drawnTexts).Fit(letters);
        }
    }
    for (DocumentSection& section : document.sections) {
        for (DocumentBlock& block : section.blocks) {
            BlockBase& base = BaseOf(block);
            if (base.parts.empty()) continue;
            const std::map<double, double>& rooms = widest[base.parts[0].page];
            const auto own = rooms.find(base.parts[0].box.x0);
            const double least = std::ranges::min(rooms | std::views::values);
            base.before = std::min(base.before, section.columns > 1 && own != rooms.end() ? own->second : least);
            if (&block == &section.blocks[0]) section.before = std::min(section.before, least);
        }
    }
}

}  // namespace tavro
