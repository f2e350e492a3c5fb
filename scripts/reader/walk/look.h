#pragma once

// What can be told of a document from outside, to compare two states of it.

#include <set>
#include <string>
#include <vector>

#include "engine/tavro.h"

namespace rireriredor::walk {

struct Picture {
    int width = 0, height = 0;
    std::string pixels;  // three bytes each

    std::string AsPpm() const;
};
// The percentage of squares of `cell` pixels whose colour is plainly another. Large squares hide anti-aliasing.
double Distance(const Picture& a, const Picture& b, int cell);

struct Look {
    struct Page {
        std::vector<std::string> facts;  // its size, text and annotations
        Picture picture;
    };
    int32_t pageCount = 0;
    std::vector<Page> pages;          // the first ones of a long document
    std::vector<std::string> values;  // of fields, and of attached files
    std::vector<std::string> ways;    // links and bookmarks
    // Pages, from 1, on which renderers differ: mutool puts a sign of its own on an unsigned field, and draws fields
    // above the comments that cover them. In so small a picture the lines below or through a whole column are pale.
    std::set<int32_t> disputedPages;
};
Look LookOf(tavro::Handle document);
// Empty when there is none. Pictures that differ are left in the current folder's parent as expected.ppm and found.ppm.
std::string Difference(const Look& expected, const Look& found);
// What `now` has lost of `before`, when boxes of signatures, with their text, were put on its pages.
std::string LossBySigning(const Look& before, const Look& now);
// What `now` has lost of `before`, when pages of the sources were put between its own, and what came from nowhere.
std::string LossBySharing(const Look& before, const Look& now, const std::vector<const Look*>& sources);
void KeepPictures(const Picture& expected, const Picture& found);

// The pages that a Look has, from what another renderer printed as PPM pictures of this width and height.
constexpr int kPictureSize = 300, kMostPictures = 24;
std::vector<Picture> ReadPictures(const std::string& ppm);

}  // namespace rireriredor::walk
