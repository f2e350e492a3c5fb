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
    std::vector<std::string> facts;  // text, annotations, links, bookmarks, values of fields, attachments
    std::vector<Picture> pages;      // the first ones of a long document
    // From 1. Renderers differ there: mutool puts a sign of its own on a field that is not signed, and draws fields
    // above the comments that cover them. In so small a picture the lines below or through a whole column are pale.
    std::set<int32_t> disputedPages;
};
Look LookOf(tavro::Handle document);
// Empty when there is none. Pictures that differ are left in the current folder as expected.ppm and found.ppm.
std::string Difference(const Look& expected, const Look& found);
void KeepPictures(const Picture& expected, const Picture& found);

// The pages that a Look has, from what another renderer printed as PPM pictures of this width and height.
constexpr int kPictureSize = 300, kMostPictures = 24;
std::vector<Picture> ReadPictures(const std::string& ppm);

}  // namespace rireriredor::walk
