/*
 * Builds small numbered PDF files and reads written ones back through the command-line tools of
 * qpdf and Poppler, so that the app's output is judged by code other than its own. Pages() saves
 * the active tab and PagesOf() turns the file into one line of text that a test can compare. For
 * looks, PictureOf() renders a page and Difference() finds the area in which two such pictures
 * disagree.
 */
#pragma once

#include <regex>

#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "reader/reader_test.h"

namespace rireriredor {

// Pages that say "A1", "A2" and so on.
inline std::string NumberedPdf(const std::string& letter, int count, const std::string& entries = "") {
    std::vector<TestPage> pages;
    for (int page = 1; page <= count; ++page) pages.push_back({Line(72, 100, letter + std::to_string(page)), entries});
    return PagesPdf(pages);
}

class Paging : public ReaderTest {
  protected:
    // The document as a save would write it; its history stays.
    std::string Saved() const {
        EXPECT_TRUE(WriteTabCopy(ActiveTab(), base::DecodeUtf8(Path("saved.pdf"))));
        return Path("saved.pdf");
    }

    // What other programs find in a file: each page's words, its size unless that is Letter, and its rotation.
    std::string PagesOf(const std::string& path) const {
        Judge({"qpdf", "--password=" + password, "--check", path});
        const std::string text = Judge({"pdftotext", "-raw", "-upw", password, path, "-"});
        // With -l, pdfinfo lists size and rotation page by page, where it would otherwise describe
        // only the first page.
        const std::string info = Judge({"pdfinfo", "-upw", password, "-l", "9999", path});
        const std::regex page(R"(size: +([\d.]+) x ([\d.]+) pts.*\n.*rot: +(\d+))");
        std::string pages;
        size_t start = 0;
        for (std::sregex_iterator found(info.begin(), info.end(), page), end; found != end; ++found) {
            std::string words = text.substr(start, text.find('\f', start) - start);
            // The 1 steps over the form feed that ends a page's text. This must come before the
            // erase below, which shortens words and would leave start too early.
            start += words.size() + 1;
            std::erase_if(words, [](char c) { return c == '\n' || c == ' '; });
            const std::string size = found->str(1) + "x" + found->str(2), turn = found->str(3);
            // A Letter page that is not turned is just its words; A5 turned by 90 becomes A5@90. A
            // blank page between others leaves two spaces, as in "A3  A4".
            pages += (pages.empty() ? "" : " ") + words + (size == "612x792" ? "" : "[" + size + "]") +
                     (turn == "0" ? "" : "@" + turn);
        }
        return pages;
    }
    std::string Pages() const { return PagesOf(Saved()); }

    // A page as another renderer shows it: a grey byte for each point.
    struct Picture {
        int width = 0, height = 0;
        std::string pixels;
        friend bool operator==(const Picture&, const Picture&) = default;
        friend void PrintTo(const Picture& picture, std::ostream* out) {
            *out << picture.width << "x" << picture.height;
        }
    };
    static Picture PictureOf(const std::string& path, int page, int dpi = 72) {
        const std::string number = std::to_string(page);
        const std::string file =
            Judge({"pdftoppm", "-gray", "-cropbox", "-r", std::to_string(dpi), "-f", number, "-l", number, path});
        Picture picture;
        EXPECT_EQ(std::sscanf(file.c_str(), "P5 %d %d", &picture.width, &picture.height), 2);
        // The header's length varies with its digits, so the pixels are counted from the end: 612
        // x 792 takes the last 484704 bytes.
        picture.pixels = file.substr(file.size() - static_cast<size_t>(picture.width * picture.height));
        return picture;
    }
    // Around all pixels that differ; empty when none does.
    static tavro::Rect Difference(const Picture& a, const Picture& b) {
        std::optional<tavro::Rect> box;
        const auto width = static_cast<size_t>(a.width);
        for (int y = 0; y < a.height; ++y) {
            const std::string_view one = std::string_view(a.pixels).substr(static_cast<size_t>(y) * width, width);
            const std::string_view other = std::string_view(b.pixels).substr(static_cast<size_t>(y) * width, width);
            if (one == other) continue;
            const auto left = std::mismatch(one.begin(), one.end(), other.begin(), other.end()).first - one.begin();
            // Searching from the back gives one past the last differing pixel: if pixels 3 and 6
            // differ, left is 3 and right is 7.
            const auto right = one.rend() - std::mismatch(one.rbegin(), one.rend(), other.rbegin(), other.rend()).first;
            const tavro::Rect row{static_cast<double>(left), double(y), static_cast<double>(right), y + 1.0};
            box = box.value_or(row).United(row);
        }
        return box.value_or(tavro::Rect());
    }

    // Set it before PagesOf() reads an encrypted file; PictureOf() is static and passes none.
    std::string password;  // of the files that are judged
};

}  // namespace rireriredor
