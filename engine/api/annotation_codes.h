/*
 * Fixes the numbers by which the flat API names annotation types, colours, line endings, icons,
 * stamps and text styles. Callers hold these numbers, so renumbering changes what existing calls
 * mean. Some also serve as indexes: kLineEndingNames follows the order of LineEnding, and the icon
 * tables in annotation_icons.h take their length from the last code of their enumeration.
 */
#pragma once

#include <cstdint>
#include <string_view>

// The codes in which the flat API speaks of annotations.
namespace tavro {

// Negative, so no colour can equal it: with the top byte zero, colours run from 0 to 0x00FFFFFF.
constexpr int32_t kNoColor = -15;  // in place of 0x00BBGGRR

enum TAnnotType : int32_t {
    kTypeCaret = 0,
    kTypeCircle = 1,
    kTypeFileLink = 2,
    kTypeFreeText = 3,
    kTypeHighlight = 4,
    kTypeInk = 5,
    kTypeLine = 6,
    kTypePageLink = 7,
    kTypePolygon = 8,
    kTypePolyLine = 9,
    kTypePopup = 10,
    kTypeSquare = 11,
    kTypeSquiggly = 12,
    kTypeStamp = 13,
    kTypeStrikeOut = 14,
    kTypeText = 15,  // a note
    kTypeUnderline = 16,
    kTypeWebLink = 17,
    kTypeWidget = 18,
    kType3D = 19,
    kTypeSound = 20,
    kTypeFileAttachment = 21,
    kTypeRedact = 22,
    kTypeWatermark = 23,
    // Not the last code: six more types follow it, so a comparison with < does not tell known
    // types from unknown ones.
    kTypeUnknown = 24,
    kTypeMovie = 25,
    kTypePrinterMark = 26,
    kTypeProjection = 27,
    kTypeRichMedia = 28,
    kTypeScreen = 29,
    kTypeTrapNet = 30
};

// Takes a plain int32_t, so the -1 that pdfGetAnnotType answers for a deleted annotation can be
// passed and gives false. A polygon is closed and gives false too.
constexpr bool IsLineType(int32_t type) {  // that has two ends
    return type == kTypeLine || type == kTypePolyLine;
}
constexpr bool IsTextMarkupType(int32_t type) {
    return type == kTypeHighlight || type == kTypeSquiggly || type == kTypeStrikeOut || type == kTypeUnderline;
}

// The bits of an annotation's /F.
constexpr int32_t kAnnotInvisible = 1, kAnnotHidden = 2, kAnnotPrint = 4, kAnnotNoZoom = 8, kAnnotNoRotate = 16,
                  kAnnotNoView = 32, kAnnotReadOnly = 64, kAnnotLocked = 128, kAnnotToggleNoView = 256,
                  kAnnotLockedContents = 512;

// A further one also needs a shape (annotation_figures.cpp) and a place among the choices of the format panel.
enum LineEnding : int32_t {
    kEndingNone = 0,
    kEndingButt = 1,
    kEndingCircle = 2,
    kEndingClosedArrow = 3,
    kEndingDiamond = 4,
    kEndingOpenArrow = 5,
    kEndingRClosedArrow = 6,
    kEndingROpenArrow = 7,
    kEndingSlash = 8,
    kEndingSquare = 9
};
// The names of line endings by LineEnding, as they stand in /LE and in XFDF.
constexpr std::string_view kLineEndingNames[] = {"None",      "Butt",         "Circle",     "ClosedArrow", "Diamond",
                                                 "OpenArrow", "RClosedArrow", "ROpenArrow", "Slash",       "Square"};

enum TBorderStyle : int32_t {
    kBorderSolid = 0,
    kBorderBeveled = 1,
    kBorderInset = 2,
    kBorderUnderline = 3,
    kBorderDashed = 4
};

enum TAnnotColorKind : int32_t { kAnnotInteriorColor = 0, kAnnotBorderColor = 1, kAnnotTextColor = 2 };

enum TAnnotStringKind : int32_t {
    kAnnotAuthor = 0,
    kAnnotContents = 1,
    kAnnotName = 2,
    kAnnotSubject = 3,
    kAnnotDefaultStyle = 4,
    kAnnotRichText = 5,
    kAnnotCreationDate = 6,  // as files hold it: "D:20260131235959+01'00'"
    kAnnotModificationDate = 7
};

enum TNoteIcon : int32_t {
    kNoteComment = 0,
    kNoteHelp = 1,
    kNoteInsert = 2,
    kNoteKey = 3,
    kNoteNewParagraph = 4,
    kNoteNote = 5,
    kNoteParagraph = 6,
    // Also the length of NoteIconPrograms, so as an index it lies one past the end. An icon added
    // before it needs a program there and moves this code from 7 to 8.
    kNoteOtherIcon = 7
};

enum TAttachmentIcon : int32_t {
    kAttachGraph = 0,
    kAttachPaperclip = 1,
    kAttachPushPin = 2,
    kAttachTag = 3,
    // Sizes AttachmentIconPrograms in the same way: 0 to 3 have a program, 4 has none.
    kAttachOtherIcon = 4
};

enum TStampName : int32_t {
    kStampApproved = 0,
    kStampAsIs = 1,
    kStampConfidential = 2,
    kStampDepartmental = 3,
    kStampDraft = 4,
    kStampExperimental = 5,
    kStampExpired = 6,
    kStampFinal = 7,
    kStampForComment = 8,
    kStampForPublicRelease = 9,
    kStampNotApproved = 10,
    kStampNotForPublicRelease = 11,
    kStampSold = 12,
    kStampTopSecret = 13,
    kStampOtherName = 14
};

enum TFreeTextAlign : int32_t { kFreeTextLeft = 0, kFreeTextCenter = 1, kFreeTextRight = 2, kFreeTextJustified = 3 };
// Single choices and not bits, unlike those of /F: kSuperscript | kSubscript would be 3, which is
// no code here.
enum TFreeTextScript : int32_t { kScriptNone = 0, kSuperscript = 1, kSubscript = 2 };
enum TFreeTextList : int32_t { kListNone = 0, kListBullets = 1, kListNumbers = 2 };

}  // namespace tavro
