#pragma once

#include <atomic>
#include <chrono>
#include <string>
#include <string_view>
#include <vector>

#include "app/pages/ocr/read_words.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// One page through the outside recogniser. The document is only read, so this can run on any thread.
namespace rireriredor::pages {

std::string FindTesseract();  // empty when it is not installed

struct OcrOptions {
    std::string recogniser;
    std::string language = "eng";
    int32_t dpi = 200;
    std::chrono::milliseconds timeLimit = std::chrono::minutes(5);  // for each page
};

// Whether a text is a code such as "eng", "deu+eng" or "script/Latin", and nothing that the recogniser could take for
// an option.
bool IsLanguageCode(std::string_view text);

constexpr double kOcrDescent = 0.2;  // the share of a word's box that lies below its baseline
struct OcrWord {
    tavro::Rect box;  // y down
    std::u16string text;
    int32_t turn = 0;             // quarter turns clockwise from upright text
    bool isUnclear = false;       // the recogniser was not sure of it
    bool hasBlankBehind = false;  // more of its line follows
};
// Leads to where text that is turned so stands upright, y down.
tavro::Matrix UprightFrom(int32_t turn);

// `scale` leads from the pixels of the reading to the units of the boxes. The words of a line get one height. Unclear
// words are left out where they stand among others, as what is read out of a picture does, and go to `leftOut`; a page
// that has hardly any clear ones gives none. Unclear words with digits that stay have "?" behind them.
std::vector<OcrWord> ArrangeReading(const std::vector<ReadLine>& reading, double scale,
                                    std::vector<OcrWord>* leftOut = nullptr);

struct OcrPageResult {
    int32_t page = 0;
    bool isRead = false;
    std::vector<OcrWord> words = {}, leftOut = {};
    bool hasUnreadText = false;
    tavro::Matrix toPage = {};  // leads from their boxes to the page as it is shown, in points from its top left corner
    std::u16string error = {};  // empty also when it was cancelled
    std::string missingLanguage = {};  // the code of one that is not installed
};
OcrPageResult RecognisePage(tavro::Handle document, int32_t page, const OcrOptions& options,
                            const std::atomic<bool>& cancel);

}  // namespace rireriredor::pages
