/*
 * Turns descriptions of comments into annotations and back. DescribeComment reads an annotation
 * into a CommentSpec, CreateAnnotations makes new ones from such specs, and RenewComment brings an
 * existing one up to a newer spec by describing it and setting what differs. Creation has three
 * steps: CreateBare makes the annotation, a part for its type adds what that call could not take,
 * and FinishComment sets what comments have in common. Rotations in a spec are in user space while
 * the engine's are as shown, so they are converted by the page's rotation both ways. Dates are set
 * last, since other changes overwrite them.
 */
#include "app/comments/records/comment_spec.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

#include "app/annotwriters/document/annot_page.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/comments/records/comment_texts.h"
#include "engine/api/annotation_figures.h"
#include "engine/api/free_text.h"
#include "engine/api/pages.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

constexpr double kSmallestFreeText = 4;  // that the engine makes; it may shrink afterwards

// Coordinates are pairs of x and y. An odd last value is no point: 5 numbers make 2 points.
int32_t PointCount(std::span<const float> coordinates) {
    return static_cast<int32_t>(coordinates.size() / 2);
}

// Adds the page's rotation: 270 as shown on a page turned by 180 gives 810 and so 90. The 360 is
// there because fmod keeps the sign of a negative sum. FinishFreeText and CreateAnnotation
// subtract the page's rotation again.
double RotationInUserSpace(Handle document, int32_t page, double asShown) {
    return std::fmod(asShown + tools::AnnotPage(document, page).rotation + 360, 360);
}

// Leaves the spec as it is when the engine has no free text style for the annotation. Otherwise
// the colour of the spec becomes the background, as FinishFreeText expects it for a text with a
// style.
void DescribeFreeText(Handle document, CommentSpec& spec) {
    TFreeTextStyle style;
    Rect box;
    if (!pdfGetFreeTextStyle(document, spec.id, &style, &box)) return;
    pdfGetFreeTextStrings(document, spec.id, &spec.style);
    // As it comes back from a file of comments.
    const std::optional<base::XmlElement> richText = base::ParseXml(base::EncodeUtf8(spec.style.richText));
    // Written anew from the parsed XML, so that RenewComment does not take another spelling of the
    // same markup for a change. What cannot be parsed counts as no rich text.
    spec.style.richText = richText ? base::DecodeUtf8(base::WriteXml(*richText)) : u"";
    spec.color = style.fillColor;
    spec.alignment = style.alignment == kFreeTextJustified ? kFreeTextLeft : style.alignment;
    spec.rotation = RotationInUserSpace(document, spec.page, style.rotation);
    // At an angle such as 30 degrees the upright box cannot be had by swapping width and height,
    // so it is kept apart. FinishFreeText prefers it to the other boxes.
    if (std::fmod(style.rotation, 90) != 0) spec.unturnedBox = box;
}

// The engine's call takes one run of points, so the strokes are first joined to a single one. With
// more than one stroke they are then set separately; otherwise a line would join the end of each
// to the start of the next.
int32_t CreateInk(Handle document, const CommentSpec& spec) {
    std::vector<float> points;
    for (const std::vector<float>& stroke : spec.strokes) points.insert(points.end(), stroke.begin(), stroke.end());
    const int32_t handle = pdfInkAnnot(document, points.data(), PointCount(points), spec.borderWidth, spec.color, 0,
                                       spec.author, spec.subject, spec.contents);
    if (handle > 0 && spec.strokes.size() > 1) pdfSetInkStrokes(document, handle, spec.strokes);
    return handle;
}

// Makes the annotation with what its creating call accepts; the rest is up to CreateAnnotation. It
// returns 0 for a type that it cannot make. The caller must have checked HasEnoughPoints, since a
// line reads four coordinates without looking at their number.
int32_t CreateBare(Handle document, const CommentSpec& spec) {
    const Rect& r = spec.box.IsEmpty() ? spec.rect : spec.box;
    const std::vector<float>& p = spec.vertices;
    const std::u16string &author = spec.author, &subject = spec.subject, &contents = spec.contents;
    switch (spec.type) {
        case kTypeCaret:
            return pdfCaretAnnot(document, r.x0, r.y0, r.Width(), r.Height(), spec.color, 0, author, subject, contents);
        case kTypeSquare:
        case kTypeCircle:
            return (spec.type == kTypeSquare ? pdfSquareAnnot : pdfCircleAnnot)(
                document, r.x0, r.y0, r.Width(), r.Height(), spec.borderWidth, spec.interiorColor, spec.color, 0,
                author, subject, contents);
        case kTypeFreeText:  // its text comes last, so that it is laid out once
            return pdfFreeTextAnnot(document, r.x0, r.y0, std::max(r.Width(), kSmallestFreeText),
                                    std::max(r.Height(), kSmallestFreeText), author, nullptr, spec.alignment);
        case kTypeStamp:
            // The draft stamp is a placeholder: CreateAnnotation sets the icon name of the spec
            // and, if there is one, its picture.
            return pdfStampAnnot(document, kStampDraft, r.x0, r.y0, r.Width(), r.Height(), author, subject, contents);
        case kTypeText:
            return pdfTextAnnot(document, r.x0, r.y0, r.Width(), r.Height(), author, contents, kNoteComment, spec.open);
        case kTypeInk:
            return CreateInk(document, spec);
        case kTypeLine:
            return pdfLineAnnot(document, p[0], p[1], p[2], p[3], spec.borderWidth, spec.startEnding, spec.endEnding,
                                spec.interiorColor, spec.color, 0, author, subject, contents);
        case kTypePolygon:
            return pdfPolygonAnnot(document, p.data(), PointCount(p), spec.borderWidth, spec.interiorColor, spec.color,
                                   0, author, subject, contents);
        case kTypePolyLine:
            // The call gets no interior colour here; FinishShape sets it afterwards.
            return pdfPolyLineAnnot(document, p.data(), PointCount(p), spec.borderWidth, spec.startEnding,
                                    spec.endEnding, kNoColor, spec.color, 0, author, subject, contents);
        default:
            if (!IsTextMarkupType(spec.type)) return 0;
            // Covers the whole rectangle for now. CreateAnnotation then sets the quads, which can
            // be several for a text of several lines.
            return HighlightAnnot(document, spec.type, r.x0, r.y0, r.Width(), r.Height(), spec.color, author, subject,
                                  contents);
    }
}

// The appearance to give to the engine. One that refers to shared pictures has to be unfolded with
// them first, also before it is compared with one read from a document.
std::string WholeAppearance(const CommentSpec& spec) {
    return spec.pictures ? spec.pictures->Unfold(spec.appearance) : spec.appearance;
}

// Swaps width and height around the same centre. A box from (0, 0) to (100, 20) has a shift of 40
// and becomes one from (40, -40) to (60, 60), with its centre still at (50, 10).
Rect TurnedAQuarter(const Rect& box) {
    const double shift = (box.Width() - box.Height()) / 2;
    return {box.x0 + shift, box.y0 - shift, box.x1 - shift, box.y1 + shift};
}

// An empty rich text is not set and gives false, so this never removes one that the annotation
// already has.
bool SetRichText(Handle document, int32_t handle, const CommentSpec& spec) {
    return !spec.style.richText.empty() && pdfSetAnnotString(document, handle, kAnnotRichText, spec.style.richText);
}

// Sets the style, box, callout and text of a free text, both for one just made and, from
// RenewLook, for one whose style has changed. The contents come after the style and the strings,
// so that the text is laid out with them.
void FinishFreeText(const tools::AnnotPage& page, int32_t handle, const CommentSpec& spec) {
    const bool hasStyle = !spec.style.defaultAppearance.empty() || !spec.style.defaultStyle.empty();
    TFreeTextStyle style;
    // In a free text with a style, the style holds the text's colour and /C is the background.
    if (spec.HasColor()) (hasStyle ? style.fillColor : style.color) = spec.color;
    style.alignment = spec.alignment;
    // Copied after the colour was chosen: without a style of its own, the text has the colour of
    // the spec and the border shares it.
    style.borderColor = style.color;
    style.borderWidth = spec.borderWidth;
    style.dashes = spec.dashes;
    style.cloudIntensity = spec.borderEffect;
    // The way back from RotationInUserSpace. It may be negative: an unturned text on a page turned
    // by 90 gets -90.
    style.rotation = spec.rotation.value_or(0) - page.rotation;
    Rect box = spec.unturnedBox.value_or(spec.box.IsEmpty() ? spec.rect : spec.box);
    // The remainder is 90 or -90 for any odd number of quarter turns, so 270 and -90 are both
    // caught. The style wants the box as it is before the turn.
    if (std::abs(std::fmod(style.rotation, 180)) == 90) box = TurnedAQuarter(box);
    pdfSetFreeTextStyle(page.document, handle, &style, &box);
    if (hasStyle) pdfSetFreeTextStrings(page.document, handle, &spec.style);
    if (const std::vector<float>& line = spec.vertices; PointCount(line) >= 2) {
        // The callout is made from its first point, and the vertices then give it the whole line.
        // A single point makes no callout.
        pdfSetFreeTextCallout(page.document, handle, line[0], line[1], 0, spec.startEnding);
        pdfSetAnnotVertices(page.document, handle, line.data(), PointCount(line));
    }
    pdfSetAnnotString(page.document, handle, kAnnotContents, spec.contents);
    SetRichText(page.document, handle, spec);
}

// Adds to a new shape what CreateBare could not pass on. Values that equal the default are
// skipped, which is enough as long as the annotation is new; RenewStroke also has to set them back
// to zero.
void FinishShape(Handle document, int32_t handle, const CommentSpec& spec) {
    if (!spec.dashes.empty()) tools::SetDashes(document, handle, spec.dashes);
    if (spec.borderEffect) pdfSetAnnotBorderEffect(document, handle, spec.borderEffect);
    if (spec.type == kTypePolyLine && spec.interiorColor != kNoColor)
        pdfSetAnnotColor(document, handle, kAnnotInteriorColor, 0, spec.interiorColor);
    if (const TLineDetails& line = spec.line; line.leaderLength != 0)
        pdfSetLineLeaders(document, handle, line.leaderLength, line.leaderExtension, line.leaderOffset);
    if (spec.line.caption) pdfSetLineCaption(document, handle, true, 0);
    if (spec.line.isCaptionAbove) pdfSetCaptionAbove(document, handle, true);
    if (spec.measurement) pdfSetAnnotMeasurement(document, handle, &*spec.measurement);
    if (!spec.measureUnits.empty()) pdfSetMeasureUnits(document, handle, spec.measureUnits);
}

// Makes one comment that is not a reply, with what belongs to its type. Returns 0 when the spec
// has too few points, the engine makes nothing or a stamp's picture is refused.
int32_t CreateAnnotation(const tools::AnnotPage& page, const CommentSpec& spec) {
    const Handle document = page.document;
    const int32_t handle = HasEnoughPoints(spec) ? CreateBare(document, spec) : 0;
    if (handle <= 0) return 0;
    if (spec.type == kTypeFreeText) {
        FinishFreeText(page, handle, spec);
    } else if (spec.type == kTypeStamp) {
        pdfSetAnnotColor(document, handle, kAnnotBorderColor, 0, spec.color);
        pdfSetAnnotIconName(document, handle, spec.iconName.c_str());
        if (spec.turns) pdfSetAnnotTurns(document, handle, spec.turns);
        pdfSetAnnotOpacity(document, handle, spec.opacity);  // before its picture, which shows it already
        if (!spec.appearance.empty() && !pdfSetAnnotAppearance(document, handle, WholeAppearance(spec))) {
            // Without its picture it would remain as the placeholder from CreateBare, so it is
            // taken out again and counts as not made.
            pdfDeleteAnnot(document, handle);
            return 0;
        }
    } else if (spec.type == kTypeText) {
        pdfSetAnnotColor(document, handle, kAnnotBorderColor, 0, spec.color);
        if (!spec.iconName.empty()) pdfSetAnnotIconName(document, handle, spec.iconName.c_str());
    } else if (IsTextMarkupType(spec.type)) {
        pdfSetAnnotQuadPoints(document, handle, spec.quadPoints.data(), PointCount(spec.quadPoints));
    } else if (spec.type == kTypeCaret) {
        const double asShown = spec.rotation ? *spec.rotation - page.rotation : 0;
        // The engine counts quarter turns as shown. A caret with a rotation of 90 on a page turned
        // by 270 gives -180 and so -2 turns.
        if (asShown != 0) pdfSetAnnotTurns(document, handle, static_cast<int32_t>(std::lround(asShown / 90)));
    } else {
        FinishShape(document, handle, spec);
    }
    // A stamp is left out because it got its opacity above, before its picture.
    if (spec.opacity < 1 && spec.type != kTypeStamp) pdfSetAnnotOpacity(document, handle, spec.opacity);
    return handle;
}

// A reply needs no page, since it is attached to the comment that it answers. One with a review
// state is made by another call, but gets its contents in the same way.
int32_t CreateReply(Handle document, int32_t answered, const CommentSpec& spec) {
    const int32_t handle = spec.reviewState.empty()
                               ? pdfAddAnnotReply(document, answered, spec.author, nullptr)
                               : pdfAddAnnotReviewState(document, answered, spec.author, spec.reviewState);
    pdfSetAnnotString(document, handle, kAnnotContents, spec.contents);
    return handle;
}

// Sets what any comment has. The date of its last change comes last, since every change sets it.
void FinishComment(Handle document, int32_t handle, const CommentSpec& spec) {
    if (!spec.subject.empty()) pdfSetAnnotSubject(document, handle, spec.subject);
    if (!spec.name.empty()) pdfSetAnnotString(document, handle, kAnnotName, spec.name);
    if (spec.newFlags) pdfSetAnnotFlags(document, handle, *spec.newFlags);
    // After the flags: what does not turn with its page has another rectangle in the file.
    const Rect& r = spec.rect;
    pdfSetAnnotFrame(document, handle, r.x0, r.y0, r.Width(), r.Height());
    // A stamp has had its picture since CreateAnnotation, and a reply has no icon on the page. For
    // the others it comes after the frame and is fitted to the same rectangle.
    if (spec.type != kTypeStamp && !spec.IsReply() && !spec.appearance.empty())
        pdfSetAnnotAppearance(document, handle, WholeAppearance(spec), &spec.rect);
    for (const auto& [kind, date] : {std::pair(kAnnotCreationDate, &spec.creationDate),
                                     std::pair(kAnnotModificationDate, &spec.modificationDate)}) {
        // An empty date leaves what the engine has set, unless the spec says that dates may be
        // missing; then the empty one is set too.
        if (!date->empty() || spec.mayLackDates) pdfSetAnnotString(document, handle, kind, date->c_str());
    }
}

// The order of the list, except that a reply comes after the comment that it answers.
std::vector<size_t> CreationOrder(std::span<const CommentSpec> specs) {
    // The ids are those of the specs, not handles in the document. Of two specs with the same id
    // the first is the one that is found.
    std::unordered_map<int32_t, size_t> indexOfId;
    for (size_t i = 0; i < specs.size(); ++i) indexOfId.emplace(specs[i].id, i);
    std::vector<size_t> order;
    std::vector<bool> isPlaced(specs.size());
    for (size_t first = 0; first < specs.size(); ++first) {
        const auto before = static_cast<ptrdiff_t>(order.size());
        // Walks from a reply up to what it answers, until it meets a comment that is no reply, is
        // not in the list or is placed already. If the first answers the second and the second the
        // third, this gives 0, 1, 2, which is turned round to 2, 1, 0. The marks also end a circle
        // of replies.
        for (size_t i = first; !isPlaced[i];) {
            isPlaced[i] = true;
            order.push_back(i);
            const auto answered = indexOfId.find(specs[i].inReplyTo);
            if (specs[i].IsReply() && answered != indexOfId.end()) i = answered->second;
        }
        std::reverse(order.begin() + before, order.end());
    }
    return order;
}

// More than XFDF rounds.
bool Differ(double a, double b) {
    // 10.004 and 10 are the same, 10.02 and 10 are not. Without this, coordinates that were only
    // rounded on their way through a file would count as changes.
    return std::abs(a - b) > 0.01;
}
// Lists of different lengths differ, whatever their values.
bool Differ(std::span<const float> a, std::span<const float> b) {
    return !std::ranges::equal(a, b, [](float x, float y) { return !Differ(x, y); });
}
bool Differ(const Rect& a, const Rect& b) {
    return Differ(a.x0, b.x0) || Differ(a.y0, b.y0) || Differ(a.x1, b.x1) || Differ(a.y1, b.y1);
}

// Gives a comment its new points after it was moved and stretched as a whole, which keeps a picture that another
// program has drawn.
bool RenewPoints(Handle document, const CommentSpec& newer) {
    // Read again, since RenewLook may just have set another rectangle, and the points may have
    // moved with it. The older description would then show a difference that is gone.
    AnnotInfo now;
    ReadAnnotation(document, newer.existing, now);
    if (newer.type == kTypeInk) {
        const bool isSame =
            std::ranges::equal(now.strokes, newer.strokes, [](const auto& a, const auto& b) { return !Differ(a, b); });
        return !isSame && pdfSetInkStrokes(document, newer.existing, newer.strokes);
    }
    // A markup without quads in the newer spec keeps those that it has.
    if (IsTextMarkupType(newer.type))
        return !newer.quadPoints.empty() && Differ(now.quadPoints, newer.quadPoints) &&
               pdfSetAnnotQuadPoints(document, newer.existing, newer.quadPoints.data(), PointCount(newer.quadPoints));
    return Differ(now.vertices, newer.vertices) &&
           pdfSetAnnotVertices(document, newer.existing, newer.vertices.data(), PointCount(newer.vertices));
}

// Whether a free text must be styled and laid out again. Only the size of the rectangle counts: a
// text that was merely moved keeps its look and goes the shorter way in RenewLook. The line ending
// matters only where there is a callout line to carry it.
bool HasAnotherStyle(const CommentSpec& a, const CommentSpec& b) {
    return Differ(a.rect.Width(), b.rect.Width()) || Differ(a.rect.Height(), b.rect.Height()) || a.color != b.color ||
           Differ(a.borderWidth, b.borderWidth) || a.alignment != b.alignment || Differ(a.dashes, b.dashes) ||
           a.borderEffect != b.borderEffect || (!b.vertices.empty() && a.startEnding != b.startEnding) ||
           a.style.defaultAppearance != b.style.defaultAppearance || a.style.defaultStyle != b.style.defaultStyle;
}

bool RenewStroke(Handle document, const CommentSpec& old, const CommentSpec& newer) {
    const int32_t handle = newer.existing;
    bool isRenewed = false;
    // The change is tried only where the values differ, and counts only if the engine accepts it.
    // So the result says whether the annotation was really changed.
    const auto renew = [&](bool differs, const auto& change) { isRenewed |= differs && change() != 0; };
    // Outside of ink, a width is passed on only when there is a colour to draw the border with.
    renew(Differ(old.borderWidth, newer.borderWidth) && (newer.type == kTypeInk || newer.HasColor()),
          [&] { return pdfSetAnnotBorderWidth(document, handle, newer.borderWidth); });
    renew(Differ(old.dashes, newer.dashes), [&] { return tools::SetDashes(document, handle, newer.dashes); });
    renew(old.borderEffect != newer.borderEffect,
          [&] { return pdfSetAnnotBorderEffect(document, handle, newer.borderEffect); });
    renew(old.startEnding != newer.startEnding || old.endEnding != newer.endEnding,
          [&] { return pdfSetAnnotLineEndings(document, handle, newer.startEnding, newer.endEnding); });
    const TLineDetails &ours = old.line, &theirs = newer.line;
    renew(Differ(ours.leaderLength, theirs.leaderLength) || Differ(ours.leaderExtension, theirs.leaderExtension) ||
              Differ(ours.leaderOffset, theirs.leaderOffset),
          [&] {
              return pdfSetLineLeaders(document, handle, theirs.leaderLength, theirs.leaderExtension,
                                       theirs.leaderOffset);
          });
    return isRenewed;
}

// The stroke comes before the rectangle, which has room for clouds and line endings.
bool RenewLook(Handle document, const CommentSpec& old, const CommentSpec& newer) {
    const int32_t handle = newer.existing;
    const Rect& r = newer.rect;
    bool isRenewed = false;
    const auto renew = [&](bool differs, const auto& change) { isRenewed |= differs && change() != 0; };
    if (newer.type == kTypeFreeText && HasAnotherStyle(old, newer)) {
        FinishFreeText({document, old.page}, handle, newer);
        isRenewed = pdfSetAnnotFrame(document, handle, r.x0, r.y0, r.Width(), r.Height());
    } else {
        isRenewed = RenewStroke(document, old, newer);
        AnnotInfo now;
        // Compared with the rectangle as it is now and not with the old one, because the stroke
        // set above may have changed it.
        renew(ReadAnnotation(document, handle, now) && Differ(now.rect, r),
              [&] { return pdfSetAnnotRect(document, handle, r.x0, r.y0, r.Width(), r.Height()); });
        isRenewed |= RenewPoints(document, newer);
        renew(old.color != newer.color,
              [&] { return pdfSetAnnotColor(document, handle, kAnnotBorderColor, 0, newer.color); });
        renew(old.interiorColor != newer.interiorColor,
              [&] { return pdfSetAnnotColor(document, handle, kAnnotInteriorColor, 0, newer.interiorColor); });
        // Here, as with the units below, a newer spec that has none leaves the annotation's own in
        // place.
        renew(newer.measurement && old.measurement != newer.measurement,
              [&] { return pdfSetAnnotMeasurement(document, handle, &*newer.measurement); });
        // The old name goes through NoteIconName because a note may have just the number of its
        // icon. One with kNoteNote and no name thus equals a newer "Note" and is left alone.
        renew(newer.type == kTypeText && !newer.iconName.empty() && NoteIconName(old) != newer.iconName,
              [&] { return pdfSetAnnotIconName(document, handle, newer.iconName.c_str()); });
        renew(!newer.measureUnits.empty() && old.measureUnits != newer.measureUnits,
              [&] { return pdfSetMeasureUnits(document, handle, newer.measureUnits); });
    }
    renew(Differ(old.opacity, newer.opacity), [&] { return pdfSetAnnotOpacity(document, handle, newer.opacity); });
    return isRenewed;
}

}  // namespace

// Positions are in the user space of a page, so rectangles and points can be compared only when
// both are surely on the same one. RenewComment otherwise leaves the look alone and renews just
// the text.
bool IsOnPageOf(const CommentSpec& spec, const AnnotInfo& record) {
    return spec.page == record.page && !spec.isPageUnsure;
}

// Expects the handle of the annotation in `existing`. Returns false when that names no annotation
// on a page, and also when nothing had to be changed, in which case the modification date stays
// too.
bool RenewComment(Handle document, const CommentSpec& newer) {
    AnnotInfo record;
    if (!ReadAnnotation(document, newer.existing, record)) return false;
    const CommentSpec old = DescribeComment(document, record);
    // A reply is nothing but its text.
    const bool hasLook = !record.IsReply() && IsOnPageOf(newer, record);
    bool isRenewed = hasLook && RenewLook(document, old, newer);
    // Both are brought to the same line breaks first, so that a text which only breaks its lines
    // with other characters is not written again.
    if (WithLineBreaks(newer.contents, u"\n") != WithLineBreaks(record.contents, u"\n"))
        isRenewed |= pdfSetAnnotString(document, newer.existing, kAnnotContents, newer.contents) != 0;
    if (old.style.richText != newer.style.richText) isRenewed |= SetRichText(document, newer.existing, newer);
    // The picture shows all of that already.
    const std::string appearance = hasLook ? WholeAppearance(newer) : "";
    // Set even if the picture itself is the same, once something else was renewed: the changes
    // above may have left another one in its place.
    if (!appearance.empty() && (isRenewed || old.appearance != appearance))
        isRenewed |= pdfSetAnnotAppearance(document, newer.existing, appearance, &newer.rect) != 0;
    // Comes last, since each change before it sets the date to the present.
    if (isRenewed) pdfSetAnnotString(document, newer.existing, kAnnotModificationDate, newer.modificationDate.c_str());
    return isRenewed;
}

// Adds to the record what has to be asked for separately. RenewComment compares against this, so a
// property that is missing here would always look changed.
CommentSpec DescribeComment(Handle document, const AnnotInfo& record) {
    CommentSpec spec;
    static_cast<AnnotInfo&>(spec) = record;
    if (spec.type == kTypeFreeText) DescribeFreeText(document, spec);
    if (!spec.IsReply()) spec.appearance = pdfGetAnnotAppearance(document, spec.id);
    // A picture already shows the stamp turned, so the turns are needed only without one.
    if (spec.type == kTypeStamp && spec.appearance.empty()) spec.turns = pdfGetAnnotTurns(document, spec.id);
    // One turn on a page turned by 270 gives 90 + 270 + 360 = 720 and so 0. CreateAnnotation makes
    // -3 turns of that, which is the same position as one.
    if (spec.type == kTypeCaret)
        spec.rotation = RotationInUserSpace(document, spec.page, 90.0 * pdfGetAnnotTurns(document, spec.id));
    pdfGetLineDetails(document, spec.id, &spec.line);
    if (TAnnotMeasurement measurement; pdfGetAnnotMeasurement(document, spec.id, &measurement))
        spec.measurement = measurement;
    if (spec.measurement) spec.measureUnits = pdfGetMeasureUnits(document, spec.id);
    return spec;
}

bool HasEndsToFill(const AnnotInfo& record) {
    return IsLineType(record.type) && (HasAreaToFill(record.startEnding) || HasAreaToFill(record.endEnding));
}

// Whether there are points enough for CreateBare to make the annotation. Ink counts them over all
// its strokes, so two strokes of one point each will do. Types that are not drawn from points
// always pass.
bool HasEnoughPoints(const AnnotInfo& record) {
    switch (record.type) {
        case kTypeInk:
            return std::transform_reduce(record.strokes.begin(), record.strokes.end(), 0, std::plus(), PointCount) >= 2;
        case kTypeLine:
        case kTypePolyLine:
            return PointCount(record.vertices) >= 2;
        case kTypePolygon:
            return PointCount(record.vertices) >= 3;
        default:
            return true;
    }
}

Rect BoxAroundPoints(std::span<const float> coordinates) {
    Rect box;
    for (size_t i = 0; i + 1 < coordinates.size(); i += 2) {
        const Rect point{coordinates[i], coordinates[i + 1], coordinates[i], coordinates[i + 1]};
        // The first point starts the box, so that the default one has no part in it. The points
        // (10, 20) and (30, 5) give a box from (10, 5) to (30, 20); no points give the default
        // box.
        box = i ? box.United(point) : point;
    }
    return box;
}

// The result has one handle for each spec, in the order of the specs and not of creation. It is 0
// where nothing was made: for a comment that exists already, a page out of range, a failure, or
// what came after a stop.
std::vector<int32_t> CreateAnnotations(Handle document, std::span<const CommentSpec> specs,
                                       const std::function<bool(size_t done)>& goesOn) {
    std::vector<int32_t> handles(specs.size());
    std::unordered_map<int32_t, int32_t> handleOfId;
    std::optional<tools::AnnotPage> page;
    std::optional<tools::PageEditGuard> guard;
    const int32_t pageCount = pdfPageCount(document);
    size_t done = 0;
    for (const size_t i : CreationOrder(specs)) {
        // Called before each spec with the number of those already passed, including skipped ones.
        // A stop undoes nothing: what was made stays and is still grouped below.
        if (goesOn && !goesOn(done++)) break;
        const CommentSpec& spec = specs[i];
        // Not made again, but noted so that new replies and parts can refer to it.
        if (spec.existing) handleOfId[spec.id] = spec.existing;
        if (spec.existing || spec.page < 1 || spec.page > pageCount) continue;
        // A reply whose answered comment has no handle falls through and becomes a comment of its
        // own on its page.
        if (const int32_t answered = spec.IsReply() ? handleOfId[spec.inReplyTo] : 0) {
            handles[i] = CreateReply(document, answered, spec);
        } else {
            // The page and its guard are kept while the next comment is on the same page, so a
            // list sorted by page changes them least.
            if (!page || page->number != spec.page) guard.emplace(page.emplace(document, spec.page));
            handles[i] = CreateAnnotation(*page, spec);
        }
        if (handles[i] > 0) FinishComment(document, handles[i], spec);
        handleOfId[spec.id] = handles[i];
    }
    // Done after the creation, because CreationOrder looks only at replies: a part may have been
    // made before the comment that it belongs to.
    for (size_t i = 0; i < specs.size(); ++i) {
        if (specs[i].isGrouped) pdfGroupAnnot(document, handles[i], handleOfId[specs[i].inReplyTo]);
    }
    return handles;
}

}  // namespace rireriredor::comments
