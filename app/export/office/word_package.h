#pragma once

#include <optional>

#include "app/export/office/office_package.h"
#include "app/export/office/page_pictures.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

namespace rireriredor::exports {

constexpr double kLeastPaper = 7.2, kMostPaper = 1584;  // points a side: Word opens no other

struct WordPicture {
    int64_t number = 0;  // counted over the document
    std::string relationship = {};
    double width = 0, height = 0;
    std::u16string alternate = {};  // says what it shows
    // Words that stand on the picture and can be changed: their shapes, and the picture without them.
    struct Texts {
        int64_t number = 0;
        std::string shapes = {}, ground = {};
        tavro::Rect box = {};     // around them and the picture, from its corner
        bool areOnPaper = false;  // each by itself, and not in a group with the picture
    } texts = {};
};
// A text on a picture, with its place from the picture's corner.
std::string TextShape(int64_t number, const tavro::Rect& box, const std::string& paragraphs);
// One of its own, with its place on the paper. It grows with its text.
std::string TextOnPaper(int64_t number, const tavro::Rect& box, const std::string& paragraphs);
// A picture in a line of text; its lower side is so far below that.
std::string PictureRun(const WordPicture& picture, double below = 0);

// How a picture floats that text runs beside or over. Its place counts from the column and the paragraph, or from the
// paper's corner: then text runs over it, or keeps out of its way. `align` puts it at another side of the column.
enum class Floating : uint8_t { BesideText, BehindText, OnPaper, AcrossPaper };
struct Layer {
    int64_t height;          // above other pictures
    bool isInFront = false;  // of the text
};
std::string FloatingPictureRun(const WordPicture& picture, double x, double y, Floating how,
                               const std::optional<Layer>& layer = {}, const char* align = nullptr);

// A picture of every page that can be drawn, and no text.
ExportResult WriteDocx(tavro::Handle document, const std::u16string& path, const PageProgress& goOn = {});

// A paragraph for each line, on US Letter.
ExportResult WriteTextDocx(const std::vector<std::u16string>& lines, const std::u16string& path);

}  // namespace rireriredor::exports
