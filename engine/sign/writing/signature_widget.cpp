/*
 * Gives a signature its place in the form: a field, a widget in a page's list, the form's flags
 * and a drawn look. The functions take copies of the file's objects, alter them and put them into
 * the update under their old numbers, while new objects get new ones. A new field is added first,
 * since the page's list and the form refer to it by number. The look is drawn in a document of its
 * own and then copied over.
 */
#include "engine/sign/writing/signature_widget.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/appearance_text.h"
#include "engine/cos/number_format.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/generate/templates.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/later_edits.h"
#include "engine/sign/writing/pdfa_mark.h"
#include "platform/base/system.h"
#include "platform/base/text_fields.h"

namespace tavro {
namespace {

std::u16string DateNow() {
    const base::LocalTime now = base::LocalTimeNow();
    char text[80];
    std::snprintf(text, sizeof text, "%02d.%02d.%04d %02d:%02d:%02d", now.day, now.month, now.year, now.hour,
                  now.minute, now.second);
    return BytesToWide(text);
}

// Small lines, of which none is cut off: the signer's name in a size that fits, and of the others those that have room
// left. Whether the signature is valid is for readers to say: a mark of doubt would stay for good.
IPtr<IPdfStreamObj> NewAppearance(TTavroPdfDoc& doc, double width, double height, const std::u16string& signer,
                                  const std::u16string& reason) {
    constexpr double kTextSize = 7, kSmallest = 0.5, kLeading = 8 / kTextSize, kBelowLast = 0.35, kMargin = 2;
    enum { kHeading, kName, kReason, kDate, kParts };
    const std::u16string parts[] = {u"Digitally signed by:", signer, reason.empty() ? u"" : u"Reason: " + reason,
                                    u"Date: " + DateNow()};
    AppearanceText text(doc, "Helv", parts[kHeading] + parts[kName] + parts[kReason] + parts[kDate]);
    // Below a width of 8, the margins would take more than half, so half is kept: a width of 3
    // leaves 1.5, not -1.
    const double room = std::max(width - 2 * kMargin, width / 2);
    // TakeUpTo shortens `part` by a word each time, which ends the loop. A single word wider than
    // the room is enough to fail.
    const auto hasWholeWords = [&](std::u16string_view part, double size) {
        while (!part.empty()) {
            if (text.Width(base::TakeUpTo(part, u" \r\n"), size) > room) return false;
        }
        return true;
    };
    // Two lines at size 7 need 2 * 8 + 2.45 = 18.45; the rest below the last line is for
    // descenders.
    const auto heightOf = [](size_t lines, double size) {
        return size * (static_cast<double>(lines) * kLeading + kBelowLast);
    };

    std::vector<TextLine> lines[kParts];
    double size = kTextSize;
    // Shrinks the name by 5 % a round, wrapping it anew, as a smaller size may need fewer lines.
    // Below kSmallest it stops, and the last wrapping is used even if it does not fit.
    for (;; size *= 0.95) {
        lines[kName] = text.Wrap(signer, size, room);
        const bool fits = heightOf(lines[kName].size(), size) <= height && hasWholeWords(signer, size);
        if (fits || size < kSmallest) break;
    }
    double left = height - heightOf(lines[kName].size(), size);
    // This is the order of importance, not that of drawing. In a height of 30, a name of one line
    // at size 7 leaves 19.55; heading and date take 8 each, and with 3.55 left the reason is
    // dropped. A part that does not fit does not keep the next from being tried.
    for (const int part : {kHeading, kDate, kReason}) {
        std::vector<TextLine> more = text.Wrap(parts[part], kTextSize, room);
        const double needed = static_cast<double>(more.size()) * kTextSize * kLeading;
        if (needed > left || !hasWholeWords(parts[part], kTextSize)) continue;
        left -= needed;
        lines[part] = std::move(more);
    }

    ContentStreamWriter content;
    content({0}, "g");
    // Each line moves down before it is drawn, so this is the top edge less a small gap: for a
    // height of 30 and size 7 it is 29, and the first baseline is at 21.
    double y = height - size / kTextSize;
    for (int part = kHeading; part < kParts; ++part) {
        const double partSize = part == kName ? size : kTextSize;
        for (const TextLine& line : lines[part])
            text.Show(content, line.text, partSize, kMargin, y -= partSize * kLeading, 0, line.levels);
    }
    return NewFormXObject(content.text, {0, 0, width, height}, text.Resources());
}

}  // namespace

// Places count in the old list, so removals do not shift them: from A, B, C with place 1 mapped to
// 0 and D added comes A, C, D. Entries that are not named are taken over as they stand. Added
// annotations get a /P, replaced ones just have theirs set anew if they had one.
void ChangeList(IncrementalUpdate& update, int32_t page, const ListChanges& changes) {
    const IPtr<IPdfDict> dict = update.CopyOf(page);
    const IPtr<IPdfArray> old = AsArray(update.Resolve(dict->Get("Annots"))), list = NewPdfArray();
    const auto append = [&](int32_t annotation, bool namesPage) {
        const IPtr<IPdfDict> own = update.CopyOf(annotation);
        if (namesPage || own->Has("P")) own->Set("P", update.ReferenceTo(page));
        update.Replace(annotation, own);
        list->Append(update.ReferenceTo(annotation));
    };
    for (uint32_t i = 0; old && i < old->Size(); ++i) {
        const auto replaced = changes.replaced.find(i);
        if (replaced == changes.replaced.end()) {
            list->Append(old->Get(i));
        } else if (replaced->second) {
            append(replaced->second, false);
        }
    }
    for (const int32_t annotation : changes.added) append(annotation, true);
    dict->Set("Annots", list);
    update.Replace(page, dict);
}

void EditForm(IncrementalUpdate& update, const std::function<void(const IPtr<IPdfDict>& form)>& change) {
    const int32_t root = RefObjNum(update.File().GetTrailer()->Get("Root"));
    const IPtr<IPdfDict> catalog = update.CopyOf(root), old = AsDict(update.Resolve(catalog->Get("AcroForm")));
    const IPtr<IPdfDict> form = CopyOfDict(old);
    change(form);
    // A form with a number of its own is replaced there, and the catalog stays untouched. A direct
    // one goes back into the catalog, and a missing one becomes a new object.
    if (const int32_t number = old ? RefObjNum(catalog->Get("AcroForm")) : 0) return update.Replace(number, form);
    catalog->Set("AcroForm", old ? IPtr<IPdfObj>(form) : update.ReferenceTo(update.Add(form)));
    update.Replace(root, catalog);
}

// Writes nothing when there are no such rights. Other entries of /Perms stay, and it goes
// altogether when none are left.
void DropUsageRights(IncrementalUpdate& update) {
    const int32_t root = RefObjNum(update.File().GetTrailer()->Get("Root"));
    const IPtr<IPdfDict> catalog = update.CopyOf(root), old = AsDict(update.Resolve(catalog->Get("Perms")));
    if (!old || !(old->Has("UR") || old->Has("UR3"))) return;
    const IPtr<IPdfDict> others = CopyOfDict(old);
    for (const char* key : {"UR", "UR3"}) others->Remove(key);
    others->Count() ? catalog->Set("Perms", others) : void(catalog->Remove("Perms"));
    update.Replace(root, catalog);
}

void AddToForm(IncrementalUpdate& update, int32_t field) {
    constexpr int64_t kSignaturesExist = 1, kAppendOnly = 2;  // ISO 32000-2, table 225
    EditForm(update, [&](const IPtr<IPdfDict>& form) {
        if (field) update.AppendTo(*form, "Fields", update.ReferenceTo(field));
        form->Set("SigFlags", NewPdfInt(kSignaturesExist | kAppendOnly));
    });
}

// A field with its own /Rect is its own box; otherwise the first of its direct kids that has a
// number and a /Rect. When there is none, the field itself is returned, so callers still have to
// check for a /Rect.
int32_t BoxOfField(IncrementalUpdate& update, int32_t field) {
    const IPtr<IPdfDict> dict = update.CopyOf(field);
    const IPtr<IPdfArray> kids = dict->Has("Rect") ? nullptr : AsArray(update.Resolve(dict->Get("Kids")));
    for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
        const IPtr<IPdfDict> kid = AsDict(update.Resolve(kids->Get(i)));
        if (RefObjNum(kids->Get(i)) && kid && kid->Has("Rect")) return RefObjNum(kids->Get(i));
    }
    return field;
}

int32_t CreateSignatureField(IncrementalUpdate& update, int64_t number) {
    constexpr int64_t kPrinted = 4;
    // With Signature1 and Signature2 taken, a start at 1 gives Signature3.
    const std::vector<std::u16string> taken = EnumSignatureFields(update.File()).topNames;
    while (std::ranges::count(taken, BytesToWide("Signature" + std::to_string(number)))) ++number;

    const IPtr<IPdfDict> widget = NewPdfDict();
    widget->Set("Type", NewPdfName("Annot"));
    widget->Set("Subtype", NewPdfName("Widget"));
    widget->Set("FT", NewPdfName("Sig"));
    widget->Set("T", NewPdfLitStr("Signature" + std::to_string(number)));
    widget->Set("Rect", MakeRectArray({}));
    widget->Set("F", NewPdfInt(kPrinted));
    // PDF/A wants a look even here; an empty form draws nothing.
    if (ClaimsPdfA(update.File())) {
        const IPtr<IPdfDict> appearances = NewPdfDict();
        appearances->Set("N", update.ReferenceTo(update.Add(NewFormXObject("", {}, NewPdfDict()))));
        widget->Set("AP", appearances);
    }
    const int32_t field = update.Add(widget);
    const std::vector<int32_t> pages = update.File().GetPageObjNums();
    // The page gets a new /Annots under its old number, so it needs one.
    if (pages.empty() || !pages.back()) throw StreamError("IncrSig: the last page is no object");
    ChangeList(update, pages.back(), {.replaced = {}, .added = {field}});
    AddToForm(update, field);
    return field;
}

void SetSignerAppearance(IncrementalUpdate& update, int32_t field, const std::u16string& signer,
                         const std::u16string& reason) {
    field = BoxOfField(update, field);
    const IPtr<IPdfDict> widget = update.CopyOf(field), appearances = NewPdfDict();
    const std::vector<double> box = ObjectSource(&update.File()).Numbers(widget->Get("Rect"));
    if (box.size() != 4) return;
    double width = std::abs(box[2] - box[0]), height = std::abs(box[3] - box[1]);
    // Invisible fields, such as those of CreateSignatureField, end here and keep what they have.
    if (width <= 1 || height <= 1) return;
    const ObjectSource file(&update.File());
    const double rotation = file.RealKey(file.ResolveKeyDict(widget, "MK"), "R", 0);  // on a page that is turned
    // For a quarter turn the text is laid out in the turned box: 200 by 50 becomes 50 by 200, and
    // /Matrix turns it back. No shift is needed, since viewers fit the turned /BBox into /Rect.
    if (std::fmod(rotation, 180) != 0) std::swap(width, height);
    TTavroPdfDoc drawing;  // gets the fonts that a name may need
    const IPtr<IPdfStreamObj> form = NewAppearance(drawing, width, height, signer, reason);
    const Matrix turn = Rotation(rotation);
    form->Set("Matrix", MakeRealArray({turn.a, turn.b, turn.c, turn.d, turn.e, turn.f}));
    const uint32_t appearance = drawing.objects.Append(form);
    // Copies the form with the fonts it refers to, so /Matrix has to be set before. `drawing` can
    // go afterwards.
    appearances->Set("N", update.ReferenceTo(CopyObject(drawing, static_cast<int32_t>(appearance), update)));
    widget->Set("AP", appearances);
    update.Replace(field, widget);
}

}  // namespace tavro
