/*
 * Boils a document down to what can be compared: for the first pages, up to kMostPictures, facts
 * in words and a small drawing, and for the document its field values, attachments, links and
 * bookmarks. LookOf collects them in a fixed order. Difference wants two looks to be equal,
 * LossBySigning allows additions, and LossBySharing also allows pages from other documents in
 * between. Each answers with an empty string when it has no objection, else with a remark on the
 * first thing it met. Drawings are compared by squares, not by single pixels, so that slight
 * shifts at edges do not count.
 */
#include "look.h"

#include <algorithm>
#include <functional>
#include <sstream>

#include "app/rendering/page_text.h"
#include "engine/api/fields.h"
#include "engine/api/listings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::walk {
namespace {

using tavro::Handle;

constexpr int kPlainDifference = 32;  // of 255
// A file has fewer decimals than the document had, which can tip a pixel at an edge.
constexpr int kFineCell = 2;
constexpr double kSmallestSide = 100;  // of a page; others round the size of smaller ones
// A percentage, as Distance gives it. In squares of 2 a picture of 300 x 300 has 22500 of them, so
// 4 may differ (0.018 %) but 5 may not (0.022 %).
constexpr double kRounding = 0.02;
// LossBySigning knows the text of a page by this beginning, so AddPage has to write the fact with
// it.
const std::string kTextFact = "the text \"";

Picture Draw(Handle document, int32_t page) {
    Picture picture{kPictureSize, kPictureSize, std::string(size_t{3} * kPictureSize * kPictureSize, 0)};
    Handle cache = tavro::CreatePageCache(document, tavro::kPixelsRgb, 0, 0, 0);
    // The renderer writes straight into picture.pixels, 900 bytes a row, so the string has its
    // full 270000 bytes before this call, and the cache is deleted before the picture is handed
    // on.
    tavro::PageCacheSetTarget(cache, picture.pixels.data(), kPictureSize, kPictureSize, 3 * kPictureSize,
                              tavro::kPixelsRgb);
    tavro::TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.width = info.height = kPictureSize;
    tavro::pdfRenderCachedPage(cache, page, kPictureSize, kPictureSize, 1, 1, &info);
    tavro::DeletePageCache(&cache);
    return picture;
}

// Enough to tell two files apart.
std::string Remark(const std::string& bytes) {
    // Good only within one run of the program: std::hash promises no equal values beyond that.
    return base::FormatInt(std::ssize(bytes)) + " bytes, " + std::to_string(std::hash<std::string>()(bytes));
}

void AddAnnotations(Handle document, int32_t page, Look& look) {
    std::vector<std::string>& facts = look.pages.back().facts;
    // Holds the fields met so far, so an annotation is tested only against those that come before
    // it in the list of the page.
    std::vector<tavro::Rect> fields;
    for (const int32_t annotation : tavro::pdfGetPageAnnots(document, page)) {
        tavro::TAnnotationInfo info;
        tavro::pdfGetAnnotInfo(document, annotation, &info);
        // Opening a note gives it a pop-up, which is no edit.
        if (info.type == tavro::kTypePopup) continue;
        if (info.type == tavro::kTypeWidget) {
            fields.push_back(info.rect);
            info.author.clear();  // that is the field's name, which is another one where the document has it already
        } else if (std::ranges::any_of(fields,
                                       [&](const auto& box) { return !box.Intersected(info.rect).IsEmpty(); })) {
            look.disputedPages.insert(page);
        }
        // Ten lines with four corners of two coordinates each. 80 numbers are still accepted; with
        // more of them the page is disputed.
        constexpr size_t kManyLines = 10 * 8;  // coordinates
        if (info.type != tavro::kTypeHighlight && info.quadPoints.size() > kManyLines) look.disputedPages.insert(page);
        facts.push_back("an annotation of type " + base::FormatInt(info.type) + " with flags " +
                        base::FormatInt(info.flags) + ", colour " + base::FormatInt(info.color) + " and the texts \"" +
                        base::EncodeUtf8(info.author + u"|" + info.contents + u"|" + info.reviewState) + "\"");
        std::string file;
        if (info.type == tavro::kTypeFileAttachment && tavro::pdfGetAnnotFile(document, annotation, &file)) {
            facts.push_back("the file " + base::EncodeUtf8(info.fileName) + " of " + Remark(file));
        }
    }
}

void AddPage(Handle document, int32_t page, Look& look) {
    // Facts are compared by their position, so their order, with the size first, then the
    // annotations and then the text, has to be the same for both looks.
    std::vector<std::string>& facts = look.pages.emplace_back().facts;
    tavro::PageGeometry geometry;
    tavro::GetPageGeometry(document, page, &geometry);
    // Without decimals, so that 595.28 before saving and 595.3 after it both read 595.
    facts.push_back("a size of " + base::FormatFixed(geometry.Width(), 0) + " x " +
                    base::FormatFixed(geometry.Height(), 0));
    if (std::min(geometry.Width(), geometry.Height()) < kSmallestSide) look.disputedPages.insert(page);
    AddAnnotations(document, page, look);
    const std::u16string text = PageText(document, page).Between(nullptr, nullptr).text;
    facts.push_back(kTextFact + base::EncodeUtf8(text) + "\"");
    look.pages.back().picture = Draw(document, page);
}

void AddLinks(Handle document, int32_t page, std::vector<std::string>& facts) {
    // A negative count would turn into a huge size, so it is raised to 0 first.
    std::vector<tavro::TPageLink> links(static_cast<size_t>(std::max(tavro::pdfImportLinkCount(document, page), 0)));
    tavro::pdfGetImportLinks(document, page, links.data(), static_cast<int32_t>(links.size()));
    for (const tavro::TPageLink& link : links) {
        if (link.destinationPage <= 0) continue;
        facts.push_back("page " + base::FormatInt(page) + " has a link to " + base::FormatInt(link.destinationPage));
    }
}

// Adds the bookmarks, but for those whose page is deleted: they may leave the file.
void AddBookmarks(Handle document, std::vector<std::string>& facts) {
    // Bookmarks are numbered from 1, so the count itself is still a valid number.
    for (int32_t bookmark = 1; bookmark <= tavro::pdfBookmarkCount(document); ++bookmark) {
        const int32_t page = tavro::pdfBookmarkPage(document, bookmark);
        if (page > 0) facts.push_back("a bookmark leads to page " + base::FormatInt(page));
    }
}

void AddFields(Handle document, Look& look) {
    std::vector<std::string> fields;
    for (const int32_t field : tavro::pdfGetFieldNumbers(document)) {
        tavro::TFieldInfo info;
        tavro::pdfGetFieldInfo(document, field, &info);
        if (info.type == tavro::kFieldSignature && !info.signature) look.disputedPages.insert(info.page);
        // Imported when the document is saved.
        if (info.type == tavro::kFieldSignature && info.page <= 0) continue;
        const bool secret = info.flags & tavro::kFieldFlagPassword;  // what is typed there is never saved
        fields.push_back(base::EncodeUtf8(u"field " + info.name + u" is \"" + (secret ? u"" : info.value) + u"\""));
    }
    // Two documents with the same fields in another order count as equal. Only the fields are
    // sorted; attachments follow them later in their own order.
    std::ranges::sort(fields);
    look.values.insert(look.values.end(), fields.begin(), fields.end());
}

// Adds up signed differences for each colour over the square. An edge that moves a little inside
// it makes one pixel lighter and another darker, which cancels out, while a new colour adds up.
bool CellDiffers(const Picture& a, const Picture& b, int left, int top, int cell) {
    int sums[3] = {};
    for (int y = top; y < top + cell; ++y) {
        for (int i = 3 * left; i < 3 * (left + cell); ++i) {
            // i starts at a multiple of 3, so i % 3 is the colour. The casts matter where char is
            // signed: a byte of 200 would count as -56.
            const auto at = static_cast<size_t>(3 * y * a.width + i);
            sums[i % 3] += static_cast<uint8_t>(a.pixels[at]) - static_cast<uint8_t>(b.pixels[at]);
        }
    }
    // For squares of 2 the limit is 32 * 2 * 2 = 128. Four pixels that are each 33 off in red make
    // 132 and differ; a single one that is 120 off does not.
    return std::ranges::any_of(sums, [cell](int sum) { return std::abs(sum) > kPlainDifference * cell * cell; });
}

std::string Difference(const std::vector<std::string>& expected, const std::vector<std::string>& found) {
    // Stops at the first pair that differs or at the end of the shorter list. {a, b} against {a}
    // gives "expected: b; found: no more".
    const auto [lost, gained] = std::ranges::mismatch(expected, found);
    if (lost == expected.end() && gained == found.end()) return {};
    return "expected: " + (lost == expected.end() ? "no more" : *lost) +
           "; found: " + (gained == found.end() ? "no more" : *gained);
}

bool IsSamePage(const Look::Page& a, const Look::Page& b) {
    // The facts come first because comparing them is much cheaper than going through the pixels.
    return a.facts == b.facts && Distance(a.picture, b.picture, kFineCell) <= kRounding;
}

std::string FactsOf(const Look::Page& page) {
    std::string facts;
    for (const std::string& fact : page.facts) facts += "; " + fact;
    return facts;
}

bool HasPage(const Look& look, const Look::Page& page) {
    return std::ranges::any_of(look.pages, [&](const Look::Page& each) { return IsSamePage(each, page); });
}

}  // namespace

std::string Picture::AsPpm() const {
    return "P6\n" + base::FormatInt(width) + " " + base::FormatInt(height) + "\n255\n" + pixels;
}

double Distance(const Picture& a, const Picture& b, int cell) {
    // Pictures of different sizes have no common squares, so they count as wholly different.
    if (a.width != b.width || a.height != b.height) return 100;
    if (a.pixels == b.pixels) return 0;
    int cells = 0, differing = 0;
    // Only whole squares are compared. With a cell of 7 a side of 300 has 42 of them, and the last
    // 6 pixels are left out.
    for (int top = 0; top + cell <= a.height; top += cell) {
        for (int left = 0; left + cell <= a.width; left += cell, ++cells) {
            differing += CellDiffers(a, b, left, top, cell);
        }
    }
    // A cell larger than the picture leaves no square at all; the 1 then avoids a division by zero
    // and gives 0.
    return 100.0 * differing / std::max(cells, 1);
}

Look LookOf(Handle document) {
    Look look;
    look.pageCount = tavro::pdfPageCount(document);
    // pageCount keeps the true number, while pages ends after kMostPictures. The comparisons rely
    // on both.
    for (int32_t page = 1; page <= std::min(look.pageCount, kMostPictures); ++page) {
        AddPage(document, page, look);
        AddLinks(document, page, look.ways);
    }
    AddBookmarks(document, look.ways);
    AddFields(document, look);
    const auto attachments = tavro::pdfListImportAttachments(document);
    for (size_t i = 0; attachments && i < attachments->size(); ++i) {
        look.values.push_back(base::EncodeUtf8(attachments->at(i).name) + " is attached, with " +
                              Remark(tavro::pdfReadImportAttachment(document, i).value_or("")));
    }
    return look;
}

void KeepPictures(const Picture& expected, const Picture& found) {
    // Written into the parent folder, as a new file in this one would turn up in FilesInFolder.
    base::WriteFileSafely("../expected.ppm", expected.AsPpm());
    base::WriteFileSafely("../found.ppm", found.AsPpm());
}

std::string Difference(const Look& expected, const Look& found) {
    if (expected.pageCount != found.pageCount) {
        return "there were " + base::FormatInt(expected.pageCount) + " pages and are " +
               base::FormatInt(found.pageCount);
    }
    // Equal page counts make both lists equally long, since LookOf cuts them at the same number,
    // so found.pages[page] exists.
    for (size_t page = 0; page < expected.pages.size(); ++page) {
        const std::string name = "page " + std::to_string(page + 1);
        const Look::Page &before = expected.pages[page], &now = found.pages[page];
        if (const std::string fact = Difference(before.facts, now.facts); !fact.empty()) return name + ", " + fact;
        const double distance = Distance(before.picture, now.picture, kFineCell);
        if (distance <= kRounding) continue;
        KeepPictures(before.picture, now.picture);
        return base::FormatFixed(distance, 2) + " % of " + name + " look different";
    }
    const std::string value = Difference(expected.values, found.values);
    return value.empty() ? Difference(expected.ways, found.ways) : value;
}

std::string LossBySigning(const Look& before, const Look& now) {
    const auto lost = [](const std::vector<std::string>& expected, const std::vector<std::string>& found) {
        const auto isThere = [&found](const std::string& fact) {
            // The text of a page may change, as the box of a signature brings its own. Any other
            // fact has to be there still, at whatever place; one that was there twice is content
            // with a single match.
            return fact.starts_with(kTextFact) || std::ranges::count(found, fact);
        };
        const auto missing = std::ranges::find_if_not(expected, isThere);
        return missing == expected.end() ? std::string() : *missing;
    };
    if (before.pageCount != now.pageCount) return "pages";
    for (size_t page = 0; page < before.pages.size(); ++page) {
        const std::string fact = lost(before.pages[page].facts, now.pages[page].facts);
        if (!fact.empty()) return "from page " + std::to_string(page + 1) + " " + fact;
    }
    const std::string value = lost(before.values, now.values);
    return value.empty() ? lost(before.ways, now.ways) : value;
}

std::string LossBySharing(const Look& before, const Look& now, const std::vector<const Look*>& sources) {
    const auto isKnown = [](const Look* look) { return look->pageCount <= kMostPictures; };
    // Pages behind the first kMostPictures are in no look, so a long document could seem to hold
    // unknown pages. The empty answer then means that nothing was judged.
    if (!isKnown(&now) || !std::ranges::all_of(sources, isKnown)) return {};
    // Counts the pages of before that were met again in their order. With A B before and A X B
    // now, A makes it 1, X has to be in a source, and B makes it 2.
    size_t own = 0;
    for (const Look::Page& page : now.pages) {
        if (own < before.pages.size() && IsSamePage(before.pages[own], page)) {
            ++own;
        } else if (!std::ranges::any_of(sources, [&](const Look* source) { return HasPage(*source, page); })) {
            base::WriteFileSafely("../found.ppm", page.picture.AsPpm());
            // page refers to the element in now.pages itself, so its distance from the first one,
            // plus 1, is its number.
            const std::string number = std::to_string(&page - now.pages.data() + 1);
            return "page " + number + " is in none of the documents" + FactsOf(page);
        }
    }
    // The first page that was not met again in its turn. With A B C before and A C now, own stops
    // at 1 and page 2 is reported, if C is in a source.
    if (own < before.pages.size()) {
        base::WriteFileSafely("../expected.ppm", before.pages[own].picture.AsPpm());
        return "page " + std::to_string(own + 1) + " was lost" + FactsOf(before.pages[own]);
    }
    // New values are welcome. The ways are not compared, because pages put in between change the
    // numbers that links and bookmarks lead to.
    for (const std::string& value : before.values) {
        if (!std::ranges::count(now.values, value)) return "lost: " + value;
    }
    return {};
}

std::vector<Picture> ReadPictures(const std::string& ppm) {
    std::vector<Picture> pictures;
    std::istringstream stream(ppm);
    Picture picture;
    // The pictures follow each other without anything between them, so the loop ends where no
    // further header can be read.
    for (std::string magic, depth; stream >> magic >> picture.width >> picture.height >> depth;) {
        picture.pixels.resize(static_cast<size_t>(3 * picture.width * picture.height));
        // Exactly one character parts the header from the pixels. Skipping all blanks would eat
        // pixels whose bytes look like blanks.
        stream.ignore().read(picture.pixels.data(), std::ssize(picture.pixels));
        pictures.push_back(picture);
    }
    return pictures;
}

}  // namespace rireriredor::walk
