#pragma once

#include <cstdint>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// The text of pages. Pages count from 1. Positions are in the page's user space, in points with y up: PageGeometry
// leads from there to the page as it is shown. Text of forms counts like the page's own, that of layers which the
// document has switched off does not. Right-to-left text is given and taken in the order in which it is read.
namespace tavro {

struct PsrCommandList;  // page_objects.h

// Text as a reader sees it, with spaces and line feeds: of a whole page, or of what begins within x0, y0, x1, y1. It
// belongs to the document and holds until the next call for it; null when there is none.
int32_t ExtractPageTextArea(Handle document, int32_t page, int32_t reserved, const float* area, const char16_t** text,
                            uint32_t* length);
// The text of a page with what its annotations and fields show. The calls above give that of its content alone.
int32_t pdfExtractShownText(Handle document, int32_t page, const char16_t** text, uint32_t* length);

// A context holds one page at a time. One thread at a time uses it.
Handle pdfCreatePSRContext(Handle document, int32_t reserved, int32_t reserved2);
void pdfDeletePSRContext(Handle* context);  // and sets it to null

constexpr uint32_t kPsrLoadNoPathBounds = 0x40;  // also set by `noPathBounds` being anything but null
constexpr uint32_t kPsrLoadMeasureText = 0x100;  // a measure record for every text, a box for every XObject
int32_t pdfPSRLoadPage(Handle document, Handle context, int32_t reserved, const void* noPathBounds, int32_t page,
                       uint32_t flags, int32_t reserved2, PsrCommandList* objects);
// Forgets the selection and an edit that was not written back.
void pdfPSRReset(Handle context);

constexpr int32_t kFindWholeWords = 1;
constexpr int32_t kFindIgnoreCase = 2;
constexpr int32_t kFindBackward = 4;

// A piece of a page's text that was found or selected. `recordSize` is the caller's to set.
struct PsrFindResult {
    int32_t recordSize;  // 112
    int32_t runIndex;    // where it begins
    double matrix[6];    // 1 0 0 1 and that run's origin
    uint64_t reserved;
    int32_t matchLength;
    const char16_t* matchText;  // as it stands on the page; holds as long as the context
    int32_t charIndex;
    float originX, originY;  // where the run begins; after pdfPSRSelectionQuad, where the match begins
    int32_t end;
    Handle context;
    int32_t start;
    int32_t page;
};
static_assert(sizeof(PsrFindResult) == 112);

// The next match behind `previous`, or the one before it; from the page's beginning or end without one. `match` may be
// the same record. Ligatures, line ends and divided words are found by the text that one would type for them.
int32_t pdfPSRFindText(Handle document, Handle context, int32_t reserved, int32_t flags, const PsrFindResult* previous,
                       const char16_t* text, int32_t length, PsrFindResult* match);
// The page nearest to `page`, itself included, that has the text: searched onwards, or backwards with kFindBackward,
// up to the end of the document or through `mostPages`. 0 when there is none. What was read once is kept.
int32_t pdfFindPageWithText(Handle document, int32_t page, int32_t flags, const char16_t* text, int32_t length,
                            int32_t mostPages = 0);

// Selects what a pointer takes between two points, each x and y, in the order of the text: the lines at their heights,
// without what comments, fields, watermarks and text written another way show among them. Null stands for the beginning
// and the end of the page's text; without any point that is all that the page shows, but for a page in the middle of
// what is dragged over. The match's text has tabs between the columns of a table, and holds until the next selection.
int32_t pdfPSRSelectText(Handle context, const float* from, const float* to, PsrFindResult* match,
                         bool isDragged = false);
// The box around a line of that text, from 0, on the page, and whether it stands on the baseline of the one before.
// Unlike the match it has as many lines as line feeds, and one.
int32_t pdfPSRSelectedLine(Handle context, int32_t line, Rect* box, int32_t* goesOn);

// Four corners, x and y: top left, top right, bottom right and bottom left as the text stands.
struct TTextQuad {
    float points[8];
};
// Around the match, as far as it stands on its first line.
int32_t pdfPSRSelectionQuad(Handle document, PsrFindResult* match, TTextQuad* quad);
// Around the match on its line `line`, from 0; 0 when it has no more lines.
int32_t pdfPSRMatchLineQuad(const PsrFindResult* match, int32_t line, TTextQuad* quad);
// Left, bottom, right and top of the match in its first run, from the baseline up.
int32_t pdfPSRRunBox(Handle document, Handle context, const PsrFindResult* match, float* box);

constexpr int32_t kRunsByX = 1;
constexpr int32_t kRunsFromTop = 2;
constexpr int32_t kRunsAsGiven = 0x10;  // else they are put into reading order
// The text of the runs that begin within x0, y0, x1, y1, or of all. It holds until the next call for the context.
int32_t pdfPSRRunsInRect(Handle document, Handle context, int32_t flags, const float* rect, const char16_t** text,
                         int32_t* length);

// Edits change nothing but what they name: every other operation of the page stays as it was written. They wait in the
// context until they are written back; then the page has to be loaded again. 0 when an edit can't be done.

// Shows another text in place of the match, or of the last one that was found or selected. Null or no length deletes
// it. What touches it on its line moves along, and all other text keeps its place. Fails for text of annotations and
// forms, and when the text's font lacks a character, unless pdfPSRAddFontName has named other fonts.
int32_t pdfPSRReplaceText(Handle document, Handle context, int32_t reserved, const PsrFindResult* match,
                          const char16_t* text, int32_t length);
// How something with this box, such as a link, has to move on the page to stay with its text after a replacement: it
// follows the rest of the line, and becomes longer or shorter with the text below it. 0 when it stays where it is.
// Where that text has gone, it leads to a narrow place between the letters beside it. A box without a size is a place
// between letters, as that of a caret.
int32_t pdfPSRShiftOf(Handle context, const Rect* box, Matrix* shift, int32_t* isTextGone);
// `object` is an entry of the list that pdfPSRLoadPage gave. Text is transformed with all of its text object.
int32_t pdfPSRDeleteObject(Handle context, int32_t object);
int32_t pdfPSRTransformObject(Handle context, int32_t object, double a, double b, double c, double d, double e,
                              double f);
// Moves an entry's object on its page, or to another one, above all that is there. What shapes it, such as a clip or a
// pattern, goes with it, and the other text of its text object stays: many producers put a whole page into one. `way`
// leads from the user space of its page to that of the other. It is done at once, and the page that was loaded has to
// be loaded again. After a failure both may have changed.
int32_t pdfPSRMoveObjectToPage(Handle document, Handle context, int32_t object, int32_t page, const Matrix* way);
// Producers also cut words into pieces. Those of one line that touch and look alike are one text, which an entry is
// deleted and transformed with. This gives that text without blanks at its ends, and the entry with which it begins.
// 0 for other objects, and where the letters of the font are not known.
int32_t pdfPSRObjectText(Handle context, int32_t object, PsrFindResult* match, int32_t* first);
// The place between two characters of that text, from 0, that is nearest to a point of the page.
int32_t pdfPSRPlaceInText(Handle context, int32_t object, const Point* point, int32_t* place);
// What a click takes, and what is seen of an entry, is known of a page that was loaded with kPsrLoadMeasureText.
enum class PsrObjectKind : int32_t { Any, Text, Image, Path, Shading };
// Whether an entry paints a gradient, by itself or as the colour of a path. That makes a path both kinds.
int32_t pdfPSRIsShading(Handle context, int32_t object);
// The entry that a click at a point of the page takes; of a text the one with which it begins. What has a letter, a
// line or something as small under the point comes first, then what has them up to `reach` away, then the smallest
// object around it. Nothing is found that can't be seen there, but for the text of a scan when only text is asked for.
int32_t pdfPSRObjectAt(Handle context, const Point* point, double reach, PsrObjectKind kind, int32_t* object);
// The part of the page that clips leave to an entry. 0 when a layer or its opacity hides it.
int32_t pdfPSRSeenArea(Handle context, int32_t object, Rect* area);
// Whether an entry's text is only there to be found, as over or below the picture of a scan.
int32_t pdfPSRIsTextUnseen(Handle context, int32_t object);

// Says that the page is one that another context has loaded, edited since: texts that were apart there stay apart,
// whatever they touch by now. Comes before texts are asked for.
int32_t pdfPSRFollow(Handle context, Handle before);
// What an entry of the context that pdfPSRFollow named is in this one; 0 when it is gone.
int32_t pdfPSRFollowedObject(Handle context, int32_t before, int32_t* object);

// Fails also when the page's content was changed in another way since it was loaded.
int32_t pdfPSRWriteBack(Handle document, Handle context, int32_t reserved, int32_t reserved2);
// Names a family for such characters; of several, the one most like the text's font is taken. How many there are now.
int32_t pdfPSRAddFontName(Handle document, Handle context, const char16_t* name, const void* reserved, double reserved2,
                          int32_t reserved3, int32_t reserved4);

struct FontTextMetrics {
    char tag[4];  // "FNTP"
    char name[128];
    int32_t isEmbedded;  // the resources have the font
    int32_t hasProgram;
    int32_t unitsPerEm;
    int32_t ascent, descent;
    uint32_t styleFlags;   // 1 bold, 2 italic
    uint16_t widths[256];  // of one-byte codes
    int32_t isComposite;
};

struct TextBytesView {
    int32_t kind, reserved;
    const char* bytes;
    uint32_t length;
    uint32_t reserved2;
};
struct TextCharsView {
    int32_t kind, reserved;
    const char16_t* text;
    uint32_t length;
    float advance;
};

struct PageTextRecord {
    double baseMatrix[6];  // 1 0 0 1 0 0
    double textMatrix[6];  // to the page; the last two are where the run begins
    double reserved[2];
    double fontSize;  // not negative: the matrix has the sign
    double reserved2[2];
    double horizScalePercent;  // 100: the widths have it in them
    uint64_t reserved3[8];
    const char* rawBytes;
    int32_t rawLength;
    int32_t reserved4;
    const TextBytesView* bytesView;
    const TextCharsView* textViews;
    int32_t textViewCount;
    float advance;  // before the matrix
    const FontTextMetrics* fontInfo;
    int32_t fontHasProgram;  // -1 or 0
    float spaceWidth;
    int32_t startIndex;
    int32_t reserved5[17];
};
static_assert(sizeof(PageTextRecord) == 336);

// Prepares the record; the next GetPageText begins with the first run of the open page.
int32_t pdfInitPageText(Handle document, PageTextRecord* run);
// The next run in the order of drawing, forms included, or 0. What it points to holds until the next call.
int32_t GetPageText(Handle document, PageTextRecord* run);

}  // namespace tavro
