#include "look.h"

#include <algorithm>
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
constexpr double kRounding = 0.02;

Picture Draw(Handle document, int32_t page) {
    Picture picture{kPictureSize, kPictureSize, std::string(size_t{3} * kPictureSize * kPictureSize, 0)};
    Handle cache = tavro::CreatePageCache(document, tavro::kPixelsRgb, 0, 0, 0);
    tavro::PageCacheSetTarget(cache, picture.pixels.data(), kPictureSize, kPictureSize, 3 * kPictureSize,
                              tavro::kPixelsRgb);
    tavro::TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.width = info.height = kPictureSize;
    tavro::pdfRenderCachedPage(cache, page, kPictureSize, kPictureSize, 1, 1, &info);
    tavro::DeletePageCache(&cache);
    return picture;
}

void AddAnnotations(Handle document, int32_t page, Look& look) {
    std::vector<tavro::Rect> fields;
    for (const int32_t annotation : tavro::pdfGetPageAnnots(document, page)) {
        tavro::TAnnotationInfo info;
        tavro::pdfGetAnnotInfo(document, annotation, &info);
        // Opening a note gives it a pop-up, which is no edit.
        if (info.type == tavro::kTypePopup) continue;
        if (info.type == tavro::kTypeWidget) {
            fields.push_back(info.rect);
        } else if (std::ranges::any_of(fields,
                                       [&](const auto& box) { return !box.Intersected(info.rect).IsEmpty(); })) {
            look.disputedPages.insert(page);
        }
        constexpr size_t kManyLines = 10 * 8;  // coordinates
        if (info.type != tavro::kTypeHighlight && info.quadPoints.size() > kManyLines) look.disputedPages.insert(page);
        look.facts.push_back("page " + base::FormatInt(page) + " has an annotation of type " +
                             base::FormatInt(info.type) + " with flags " + base::FormatInt(info.flags) + ", colour " +
                             base::FormatInt(info.color) + " and the texts \"" +
                             base::EncodeUtf8(info.author + u"|" + info.contents + u"|" + info.reviewState) + "\"");
    }
}

void AddLinks(Handle document, int32_t page, std::vector<std::string>& facts) {
    std::vector<tavro::TPageLink> links(static_cast<size_t>(std::max(tavro::pdfImportLinkCount(document, page), 0)));
    tavro::pdfGetImportLinks(document, page, links.data(), static_cast<int32_t>(links.size()));
    for (const tavro::TPageLink& link : links) {
        if (link.destinationPage <= 0) continue;
        facts.push_back("page " + base::FormatInt(page) + " has a link to " + base::FormatInt(link.destinationPage));
    }
}

// Those whose page is deleted may leave the file.
void AddBookmarks(Handle document, std::vector<std::string>& facts) {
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
        const bool secret = info.flags & tavro::kFieldFlagPassword;  // what is typed there is never saved
        fields.push_back(base::EncodeUtf8(u"field " + info.name + u" is \"" + (secret ? u"" : info.value) + u"\""));
    }
    std::ranges::sort(fields);
    look.facts.insert(look.facts.end(), fields.begin(), fields.end());
}

bool CellDiffers(const Picture& a, const Picture& b, int left, int top, int cell) {
    int sums[3] = {};
    for (int y = top; y < top + cell; ++y) {
        for (int i = 3 * left; i < 3 * (left + cell); ++i) {
            const auto at = static_cast<size_t>(3 * y * a.width + i);
            sums[i % 3] += static_cast<uint8_t>(a.pixels[at]) - static_cast<uint8_t>(b.pixels[at]);
        }
    }
    return std::ranges::any_of(sums, [cell](int sum) { return std::abs(sum) > kPlainDifference * cell * cell; });
}

}  // namespace

std::string Picture::AsPpm() const {
    return "P6\n" + base::FormatInt(width) + " " + base::FormatInt(height) + "\n255\n" + pixels;
}

double Distance(const Picture& a, const Picture& b, int cell) {
    if (a.width != b.width || a.height != b.height) return 100;
    if (a.pixels == b.pixels) return 0;
    int cells = 0, differing = 0;
    for (int top = 0; top + cell <= a.height; top += cell) {
        for (int left = 0; left + cell <= a.width; left += cell, ++cells) {
            differing += CellDiffers(a, b, left, top, cell);
        }
    }
    return 100.0 * differing / std::max(cells, 1);
}

Look LookOf(Handle document) {
    Look look;
    const int32_t pages = tavro::pdfPageCount(document);
    look.facts.push_back("there are " + base::FormatInt(pages) + " pages");
    for (int32_t page = 1; page <= std::min(pages, kMostPictures); ++page) {
        AddAnnotations(document, page, look);
        AddLinks(document, page, look.facts);
        const std::u16string text = PageText(document, page).Between(nullptr, nullptr).text;
        look.facts.push_back("page " + base::FormatInt(page) + " reads \"" + base::EncodeUtf8(text) + "\"");
        look.pages.push_back(Draw(document, page));
    }
    AddBookmarks(document, look.facts);
    AddFields(document, look);
    if (const auto attachments = tavro::pdfListImportAttachments(document)) {
        for (const auto& file : *attachments) look.facts.push_back(base::EncodeUtf8(file.name) + " is attached");
    }
    return look;
}

void KeepPictures(const Picture& expected, const Picture& found) {
    base::WriteFileSafely("expected.ppm", expected.AsPpm());
    base::WriteFileSafely("found.ppm", found.AsPpm());
}

std::string Difference(const Look& expected, const Look& found) {
    const auto [lost, gained] = std::ranges::mismatch(expected.facts, found.facts);
    if (lost != expected.facts.end() || gained != found.facts.end()) {
        return "expected: " + (lost == expected.facts.end() ? "no more" : *lost) +
               "; found: " + (gained == found.facts.end() ? "no more" : *gained);
    }
    for (size_t page = 0; page < expected.pages.size(); ++page) {
        const double distance = Distance(expected.pages[page], found.pages[page], kFineCell);
        if (distance <= kRounding) continue;
        KeepPictures(expected.pages[page], found.pages[page]);
        return base::FormatFixed(distance, 2) + " % of page " + std::to_string(page + 1) + " look different";
    }
    return {};
}

std::vector<Picture> ReadPictures(const std::string& ppm) {
    std::vector<Picture> pictures;
    std::istringstream stream(ppm);
    Picture picture;
    for (std::string magic, depth; stream >> magic >> picture.width >> picture.height >> depth;) {
        picture.pixels.resize(static_cast<size_t>(3 * picture.width * picture.height));
        stream.ignore().read(picture.pixels.data(), std::ssize(picture.pixels));
        pictures.push_back(picture);
    }
    return pictures;
}

}  // namespace rireriredor::walk
