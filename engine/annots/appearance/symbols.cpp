/*
 * Writes the content of note, attachment, sound, caret and stamp appearances. Each drawing sets a
 * transform first, so that its later operators can use simple units of its own, and then adds
 * colours and paths to the canvas. Notes and attachments share one routine that fills a colour
 * into a prepared icon program. An empty colour string means that there is none to set, and each
 * drawing decides what to do then.
 */
#include <span>

#include "engine/annots/appearance/canvas.h"
#include "engine/annots/free_text_entries.h"
#include "engine/api/annotation_icons.h"
#include "engine/document/annotations.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Packed as 0x00BBGGRR: kRed has C0 for red and 20 for green and blue.
constexpr int32_t kBlack = 0, kPaleYellow = 0x99FFFF, kRed = 0x2020C0;

// Draws the icon at its own size in the top left corner of /Rect, or smaller where /Rect is smaller.
void DrawIcon(AppearanceCanvas& canvas, std::span<const IconProgram> icons, size_t usual) {
    const auto index = static_cast<size_t>(
        AnnotIconIndex(canvas.source.NameKey(canvas.dict, "Subtype"), canvas.source.NameKey(canvas.dict, "Name")));
    // An index outside the table selects the usual icon; a negative one becomes huge in the cast
    // and ends up there too.
    const IconProgram& icon = icons[index < icons.size() ? index : usual];
    const Rect box = AnnotInnerRect(canvas.source, canvas.dict);
    const double largest = canvas.dict->Has(kLargeIconKey) ? HUGE_VAL : 1;
    // A 20 by 20 icon gets scale 0.5 in a box of 10 by 30. In one of 40 by 40 it stays at 1, or
    // grows to 2 with kLargeIconKey.
    const double scale = std::min({largest, box.Width() / icon.width, box.Height() / icon.height});
    // Phrased this way, the test stops NaN as well as an empty box.
    if (!(scale > 0)) return;
    // Page coordinates grow upwards, so the icon's scaled height is taken off the top edge.
    canvas.Transform({scale, 0, 0, scale, box.x0, box.y1 - icon.height * scale});
    const std::string color = canvas.Color("C", false, kPaleYellow);
    std::string program = icon.program;
    constexpr std::string_view kPlaceholder = "%C%";
    // Each program must contain the placeholder, or replace() throws. Only the first one is filled
    // in, with white if there is no colour.
    program.replace(program.find(kPlaceholder), kPlaceholder.size(), color.empty() ? "1 g" : color);
    canvas.content({}, program);
}

// "NotApproved" reads "NOT APPROVED".
std::u16string StampDisplayText(std::string_view name, std::string_view language) {
    constexpr struct {
        std::string_view name;
        const char16_t *german, *french;
    } kTranslated[] = {{"Approved", u"GENEHMIGT", u"APPROUV\u00C9"},
                       {"Draft", u"ENTWURF", u"BROUILLON"},
                       {"Confidential", u"VERTRAULICH", u"CONFIDENTIEL"}};
    const auto upper = [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; };
    // Only the primary language counts: "de-AT" becomes "DE".
    std::string code(language.substr(0, language.find('-'))), text;
    std::ranges::transform(code, code.begin(), upper);
    for (const auto& known : kTranslated) {
        if (known.name == name && (code == "DE" || code == "FR")) return code == "DE" ? known.german : known.french;
    }
    for (const char c : name) {
        if (c >= 'A' && c <= 'Z' && !text.empty()) text += ' ';
        text += upper(c);
    }
    return text.empty() ? u"DRAFT" : base::DecodeUtf8(text);
}

void StrokeRoundedRect(AppearanceCanvas& canvas, const Rect& r, double radius, double lineWidth) {
    if (r.IsEmpty()) return;
    // Corners may not overlap: a box of 100 by 20 limits a radius of 30 to 10.
    radius = std::min({radius, r.Width() / 2, r.Height() / 2});
    // The usual factor for drawing a quarter circle as one Bézier curve: a radius of 10 puts the
    // control points 4.477 from the corner.
    const double near = radius * (1 - 0.5523);  // how far a control point is from its corner
    ContentStreamWriter& content = canvas.content;
    content({lineWidth}, "w")({r.x0 + radius, r.y0}, "m");
    content({r.x1 - radius, r.y0}, "l")({r.x1 - near, r.y0, r.x1, r.y0 + near, r.x1, r.y0 + radius}, "c");
    content({r.x1, r.y1 - radius}, "l")({r.x1, r.y1 - near, r.x1 - near, r.y1, r.x1 - radius, r.y1}, "c");
    content({r.x0 + radius, r.y1}, "l")({r.x0 + near, r.y1, r.x0, r.y1 - near, r.x0, r.y1 - radius}, "c");
    content({r.x0, r.y0 + radius}, "l")({r.x0, r.y0 + near, r.x0 + near, r.y0, r.x0 + radius, r.y0}, "c");
    content({}, "s");
}

}  // namespace

// An /IRT without /RT counts as a reply, while a member of a group still gets its icon.
void DrawNote(AppearanceCanvas& canvas) {
    // A reply is read in the thread of what it answers.
    const bool isReply = canvas.dict->Has("IRT") && canvas.source.NameKey(canvas.dict, "RT") != "Group";
    if (!isReply) DrawIcon(canvas, NoteIconPrograms, kNoteNote);
}

void DrawAttachment(AppearanceCanvas& canvas) {
    DrawIcon(canvas, AttachmentIconPrograms, kAttachPushPin);
}

// A loudspeaker.
void DrawSound(AppearanceCanvas& canvas) {
    constexpr double kSide = 20;
    const std::string color = canvas.Color("C", false, kPaleYellow);
    const Rect box = AnnotInnerRect(canvas.source, canvas.dict);
    // The drawing is made for a square of 20 units and, unlike the icons above, grows with /Rect.
    const double scale = std::min(box.Width(), box.Height()) / kSide;
    if (!(scale > 0)) return;
    canvas.Transform({scale, 0, 0, scale, box.x0, box.y1 - kSide * scale});
    canvas.content.text += (color.empty() ? "1 g\n" : color) +
                           "0 G 1 w 1 j 1 J 2 7 m 6 7 l 11 3 l 11 17 l 6 13 l 2 13 l b\n"
                           "13.5 7 m 15 9 15 11 13.5 13 c S 15.5 4.5 m 18.5 8 18.5 12 15.5 15.5 c S\n";
}

void DrawCaret(AppearanceCanvas& canvas) {
    const std::string color = canvas.Color("C", false, kBlack);
    if (color.empty()) return;
    const TextFrame frame = ReadTextFrame(canvas.source, canvas.dict);
    // The caret is drawn in a unit square: in a frame of 10 by 20 its tip, at 0.5 1, lands at 5
    // 20.
    canvas.Transform(Matrix::Scale(frame.width, frame.height) * frame.ToPage());
    canvas.content.text += color + "0 0 m 0.4 0.1 0.5 0.5 0.5 1 c 0.5 0.5 0.6 0.1 1 0 c f\n";
}

// A double frame, and the name with a shadow.
void DrawStamp(AppearanceCanvas& canvas) {
    const TextFrame frame = ReadTextFrame(canvas.source, canvas.dict);
    const Rect box{0, 0, frame.width, frame.height};
    // A frame 40 high gets a line of 3.4, a radius of 7.2 and an inset of 6.8. The inner outline,
    // about 1.2 wide, then stays clear of the outer one.
    const double line = std::max(frame.height * 0.085, 1.5), radius = frame.height * 0.18, inset = 2 * line;
    const std::string filling = canvas.Color("C", false, kRed);
    canvas.Transform(frame.ToPage());
    canvas.content({1}, "j").text += canvas.Color("C", true, kRed);
    StrokeRoundedRect(canvas, Grown(box, -line), radius, line);
    StrokeRoundedRect(canvas, Grown(box, -inset), radius * 0.6, std::max(line * 0.35, 0.6));

    const std::u16string name = StampDisplayText(canvas.source.NameKey(canvas.dict, "Name"),
                                                 GetStringBytes(canvas.source.ResolveKey(canvas.dict, "Lang")));
    AppearanceText text = canvas.Text("TiBo", name);
    const double room = std::max(frame.width - 4 * inset, frame.width / 2);
    // Width at size 1 turns the room into a size: in a frame of 200 by 40 the room is 172.8, so a
    // name 12 wide at size 1 gets 14.4, below the height's limit of 18.4.
    const double size = std::min(frame.height * 0.46, room / text.Width(name, 1));
    // Text is placed by its baseline, so it is lowered by about half the height of a capital to
    // look centred.
    const Point origin{(frame.width - text.Width(name, size)) / 2, frame.height / 2 - size * 0.34};
    const double shadow = std::max(size * 0.055, 0.7);
    // The grey shadow has to come first, since later paint covers earlier.
    canvas.content({0.75}, "g");
    text.Show(canvas.content, name, size, origin.x + shadow, origin.y - shadow);
    canvas.content.text += filling.empty() ? "0 g\n" : filling;
    text.Show(canvas.content, name, size, origin.x, origin.y);
    canvas.resources = text.Resources();
}

}  // namespace tavro
