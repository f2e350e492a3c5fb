#pragma once

#include <array>
#include <cstddef>

namespace tavro {

// What shows whether a paragraph goes on from one line to the next: in the text, in cells, and from one column or page
// to the next one.
struct LineEnd {
    double room = 0;            // up to the side of its text
    double roomAmongLines = 0;  // up to where the longest of the lines around ends
    bool isShort = false;       // those lines end at one place, and this one before it
    bool isAmongShort = false;  // most of those lines end long before it
    bool isSentenceEnd = false;
    bool isAboveAddress = false;  // which it announces, or is another one
    bool isFilled = false;        // with dots, or with a line to write on
    bool isEnded = false;         // by whoever wrote it, as far as blanks show: see LineBlanks
    bool isWrapped = false;       // because its next word had no room, as far as blanks show
    bool isOfProgram = false;     // or of settings
    bool isStatement = false;     // it ends as those of programs do
    bool isOpen = false;          // its sentence has to go on
    bool isBold = false;
    double size = 0;  // of its letters
};
struct LineStart {
    double left = 0;  // of its text: what stands in front of an item doesn't count
    double need = 0;  // how much room its first word takes behind another one
    bool isSmallLetter = false;
    bool isIdeograph = false;  // which has no case
    bool isMark = false;       // of an item
    bool isSureMark = false;   // such as a bullet
    bool isBold = false;
    bool isBoldAlone = false;   // and has room behind it, below a line that ends otherwise
    bool isOfProgram = false;   // letters of one width, among others
    bool isStatement = false;   // of a program: it begins as many do
    bool isSmallUsual = false;  // paragraphs around begin with small letters, too
    bool isLabelled = false;    // as "Date: 1 March" is
    double size = 0;
};
// Where the next line stands. Hardly anything is known of it at the top of a column.
struct LinePlace {
    bool isFarther = false;    // than lines are here
    bool isApart = false;      // so far that others would have room between them
    bool beginsAlike = false;  // as the line before does: they are entries or statements
    bool areLabelled = false;  // both lines
    bool isAsFar = false;      // as the lines of this paragraph are from each other
    bool isIndented = false;   // against the other lines of the paragraph
    bool isHanging = false;    // against the first one alone
    bool isOutdented = false;
    bool isAtFirstIndent = false;  // where the paragraphs around it begin, and none of their other lines
    bool isBelowIndented = false;  // where their other lines do: numbers count within the text there
    bool isBehindIndent = false;   // the line before is the first, and begins further in
    bool isInEnumeration = false;  // its parts end with semicolons, as the line before does
    bool isTaggedAsOne = false;    // with the line before
    bool hasBothSizes = false;     // words as large as each line's stand in the other one, too
    bool haveBothTabs = false;     // or wide blanks
    bool hasRoomBetween = false;   // for more lines, at the end of a page
    bool hasRoomInColumn = false;  // behind the line before, also where all lines end there
};

constexpr size_t kLinesAround = 8;  // above a line and below it, that tell what it is

// Nobody leaves so much room at the end of a line or between two words by chance.
constexpr double kMuchRoom = 3;  // of the size of letters

// How much further in the first line of a paragraph begins than the others, or these than the first.
constexpr double kLeastIndent = 0.7, kMostIndent = 4;  // of the size of letters

// No sign is sure. Where the weights of those that are there make more than kSureEnd, the paragraph ends.
// `enginetool fit-ends` fits them to documents whose tags tell where paragraphs end.
struct EndSign {
    const char* name;
    double weight;
    bool isThere;
};
constexpr double kSureEnd = 2.6;  // most lines are followed by their paragraph's next one
using EndSigns = std::array<EndSign, 36>;
EndSigns SignsOfEnd(const LineEnd& line, const LineStart& next, const LinePlace& place);

bool EndsParagraph(const LineEnd& line, const LineStart& next, const LinePlace& place = {});

}  // namespace tavro
