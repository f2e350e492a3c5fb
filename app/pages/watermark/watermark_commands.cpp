/*
 * Asks for the settings of a watermark and adds, replaces or removes it as one step that can be
 * undone. The fields start from the values used last, or from the watermark to be changed, and are
 * remembered once the dialog is accepted. After that PrepareForPageEdit has to agree before a page
 * is touched. The changes go through ChangeWithUndo, which keeps the content of the pages
 * beforehand and puts it back on failure. The list of present watermarks is read before the
 * dialog, and the index chosen there refers to that same list.
 */
#include "app/pages/watermark/watermark_commands.h"

#include <algorithm>
#include <optional>

#include "app/pages/common/page_edits.h"
#include "app/pages/watermark/watermark.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/pictures.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "app/shell/shown_names.h"
#include "engine/api/templates.h"
#include "platform/base/files.h"
#include "platform/base/hash.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// In the order of the names in the dialog's colour list: red, gray, blue, black, green. Red is the
// lowest byte, so 0x0000FF is red. The settings keep the index, so a new order would change what
// users have remembered.
constexpr int32_t kColours[] = {0x0000FF, 0x808080, 0xFF0000, 0x000000, 0x00A000};
// The place of "Image" in the Type list, and the number that is kept under wmKind.
constexpr int kImageKind = 1;

// A number of the dialog with its limits and the setting it is kept in. Only the pointer to the
// name is held, so the name has to live as long, as a literal does.
struct RememberedNumber {
    const char16_t* name;
    double least, most, value;

    RememberedNumber(const char16_t* setting, double otherwise, double from, double to)
        : name(setting), least(from), most(to) {
        const std::optional<double> kept = base::ParseReal(base::EncodeUtf8(ReadSettingString(setting, {})));
        // A setting that is missing, cannot be read or is out of range gives the default: a kept
        // opacity of 150 becomes 30. NaN fails both comparisons and ends there too.
        value = kept && *kept >= least && *kept <= most ? *kept : otherwise;
    }
};

// Begins with what was typed into the dialog the last time.
struct WatermarkFields {
    int kind = ReadSettingString(u"wmKind", {}) == u"1" ? kImageKind : 0;
    // Held in the units of the dialog: the colour is an index into kColours, opacity and scale are
    // percentages. AskWatermarkSettings and BeginWith convert them.
    RememberedNumber colour{u"wmColor", 0, 0, static_cast<double>(std::ssize(kColours) - 1)},
        size{u"wmSize", 60, 4, 500}, opacity{u"wmOpacity", 30, 0, 100}, angle{u"wmAngle", 45, -360, 360},
        scale{u"wmScale", 50, 1, 100};
    std::u16string text = ReadSettingString(u"wmText", u"CONFIDENTIAL"), imagePath = ReadSettingPath(u"wmImage");
    std::u16string range;
    PageList pages;

    void BeginWith(const PresentWatermark& present) {
        // Left blank when every page has the watermark, as blank stands for all pages in the
        // dialog.
        range = std::ssize(present.pages) < PageCount() ? PageRangeText(present.pages) : u"";
        // A watermark whose mark could not be read leaves the other fields as they are.
        if (present.settings) BeginWith(*present.settings);
    }

    // A file has no room for the path of an image. It is the remembered one, or has to be chosen anew.
    void BeginWith(const WatermarkSettings& settings) {
        // Only images have a hash, so it tells the two kinds apart.
        const bool isImage = !settings.imageHash.empty();
        kind = isImage ? kImageKind : 0;
        if (!isImage) text = settings.text;
        std::u16string unused;
        if (isImage) imagePath = ReadSettingPath(u"wmImage");
        // The remembered path is kept only if the file there still has the bytes that the
        // watermark was made from. Otherwise the field is cleared, and the dialog asks for a file
        // instead of quietly taking a different picture.
        if (isImage && base::HashText(ReadForeignFile(imagePath, unused).value_or("")) != settings.imageHash)
            imagePath.clear();
        size.value = settings.fontSize;
        opacity.value = settings.opacity * 100;
        angle.value = settings.angle;
        scale.value = settings.scale * 100;
        const auto known = std::ranges::find(kColours, settings.colour);
        // A colour that is not in the list cannot be shown, so the field keeps its former one.
        if (known != std::end(kColours)) colour.value = static_cast<double>(known - kColours);
    }

    // The page range is left out, as it belongs to one document. The numbers are written in the
    // units of the dialog, which RememberedNumber checks against its limits when it reads them.
    void Remember() const {
        WriteSettingString(u"wmKind", base::IntToWide(kind));
        WriteSettingString(u"wmText", text);
        WriteSettingPath(u"wmImage", imagePath);
        for (const RememberedNumber* number : {&colour, &size, &opacity, &angle, &scale})
            WriteSettingString(number->name, base::DecodeUtf8(base::FormatShortest(number->value)));
    }
};

// Gives for instance "DRAFT (page 2)". A watermark without settings has no text to show and is
// called an older one.
std::u16string NameOf(const PresentWatermark& present) {
    const bool isText = present.settings && present.settings->imageHash.empty();
    return (isText             ? present.settings->text
            : present.settings ? u"An image"
                               : u"An older one") +
           (present.pages.size() == 1 ? u" (page " : u" (pages ") + PageRangeText(present.pages) + u")";
}

// `present` are those of which one is to be changed, and `chosen` the one.
bool RunWatermarkDialog(const std::u16string& caption, const std::u16string& accept, WatermarkFields& fields,
                        const std::vector<PresentWatermark>& present, int& chosen) {
    const FileTypes images{{u"Images", u"*.png;*.jpg;*.jpeg;*.bmp;*.tif;*.tiff;*.gif"}, PdfFileTypes().back()};
    Dialog dialog(caption);
    const auto addNumber = [&dialog](const char16_t* label, RememberedNumber& number) {
        return dialog.Number(label, number.value, number.least, number.most);
    };
    // The list works on an int while the field holds a double. This copy goes back into the field
    // only after the dialog is accepted, so whatever changes the field meanwhile has to renew the
    // copy too.
    int colour = static_cast<int>(fields.colour.value);
    // With one watermark or none there is nothing to choose, and `chosen` stays as the caller set
    // it.
    if (present.size() > 1) {
        Dialog::Texts names;
        for (const PresentWatermark& each : present) names.push_back(NameOf(each));
        dialog.Choice(u"Watermark to change", names, chosen).OnChange([&] {
            // Fills the fields from the newly chosen watermark, over what was typed so far. A
            // negative index counts as the first.
            fields.BeginWith(present[static_cast<size_t>(std::max(chosen, 0))]);
            colour = static_cast<int>(fields.colour.value);
        });
    }
    dialog.Choice(u"Type", {u"Text", u"Image"}, fields.kind);
    const auto isImage = [&] { return fields.kind == kImageKind; };
    const auto isText = [&] { return !isImage(); };
    dialog.Text(u"Text", fields.text).EnabledIf(isText);
    dialog.Text(u"Image file", fields.imagePath).EnabledIf(isImage);
    const auto browse = [&] {
        const auto path = ChooseOpenFile({.title = u"Image file", .types = images, .path = fields.imagePath});
        if (!path) return;
        fields.imagePath = *path;
        // Choosing a file also switches the type to image, so that the file is not ignored as long
        // as the type says text.
        fields.kind = kImageKind;
    };
    dialog.Button(u"Browse...", browse).Beside();
    addNumber(u"Font size (pt)", fields.size).EnabledIf(isText);
    dialog.Choice(u"Colour", {u"Red", u"Gray", u"Blue", u"Black", u"Green"}, colour).EnabledIf(isText);
    addNumber(u"Opacity (%)", fields.opacity);
    addNumber(u"Rotation (degrees)", fields.angle);
    addNumber(u"Image width (% of page)", fields.scale).EnabledIf(isImage);
    dialog.Text(u"Pages (blank = all " + base::IntToWide(PageCount()) + u")", fields.range);
    dialog.Buttons(accept);
    // Goes from the file to its content, then the text, then the pages. Only the fields of the
    // chosen type are checked. The page range comes last and fills `fields.pages`, which the
    // caller needs.
    dialog.check = [&] {
        if (std::u16string problem; isImage() && !CanReadForeignFile(fields.imagePath, problem)) {
            // Without a description of the problem this gives false and shows no message.
            return !problem.empty() &&
                   dialog.Refuse(fields.imagePath.empty() ? u"Choose an image file."
                                                          : u"The image file could not be read. " + problem);
        }
        // A file that can be read may still not be a picture, and would otherwise fail only when
        // the pages are being changed.
        if (isImage() && !CanShowPicture(fields.imagePath)) {
            return dialog.Refuse(
                ShownPath(fields.imagePath) +
                u"\n\nThis picture could not be read. It has to be a sound file in PNG, JPEG, TIFF, BMP, "
                u"GIF or JPEG 2000.");
        }
        if (isText() && fields.text.empty()) return dialog.Refuse(u"Enter the watermark text.");
        return ReadPageRange(dialog, fields.range, PageCount(), fields.pages);
    };
    if (!dialog.Run()) return false;
    fields.colour.value = std::max(colour, 0);
    return true;
}

// Starts with the first of `present`, so `chosen` has to come in as 0 to match. Gives nothing when
// the dialog is cancelled, and then nothing is remembered either.
std::optional<WatermarkSettings> AskWatermarkSettings(const std::u16string& caption, const std::u16string& accept,
                                                      const std::vector<PresentWatermark>& present, int& chosen) {
    WatermarkFields fields;
    if (!present.empty()) fields.BeginWith(present[0]);
    if (!RunWatermarkDialog(caption, accept, fields, present, chosen)) return {};
    const bool isImage = fields.kind == kImageKind;
    fields.Remember();
    // Just one of text and path is filled, because ApplyWatermark takes the image whenever there
    // is a path. Percentages become parts: 30 gives an opacity of 0.3.
    return WatermarkSettings{.text = isImage ? u"" : fields.text,
                             .imagePath = isImage ? fields.imagePath : u"",
                             .fontSize = fields.size.value,
                             .colour = kColours[static_cast<size_t>(fields.colour.value)],
                             .opacity = fields.opacity.value / 100,
                             .angle = fields.angle.value,
                             .scale = fields.scale.value / 100,
                             .pages = fields.pages};
}

// When `change` gives false, whatever it has done is taken back.
bool ChangeWithUndo(const std::u16string& label, const PageList& pages, const std::function<bool()>& change) {
    const WaitCursor wait;
    // Needs at least one page, as it takes the first. UpdateWatermarkCommand checks this after
    // pages may have been left out.
    EditScope scope(label, pages[0]);
    for (const int32_t page : pages) scope.AddPage(page);
    // Has to be made before the change runs, since both the undo step and the way back after a
    // failure use this content.
    const KeptContent before(pages);
    if (!change()) {
        // The content goes back before the scope is cancelled, so a change that stopped halfway,
        // such as an old watermark removed and no new one added, leaves nothing behind.
        before.PutBack();
        scope.Cancel();
        return false;
    }
    before.PushUndo(label);
    return true;
}

// Adds a watermark in place of the old one, if there is one.
void AddWithUndo(const std::u16string& caption, const WatermarkSettings& settings, const PresentWatermark* old) {
    std::u16string error;
    const bool isAdded = ChangeWithUndo(caption, settings.pages, [&] {
        // The old one goes first. With unchanged settings both have the same mark, and removing
        // afterwards would take off the new one as well. Pages outside the chosen range keep the
        // old one.
        if (old) RemoveWatermarks(ActiveDocument(), settings.pages, &old->mark);
        return ApplyWatermark(ActiveDocument(), settings, error) > 0;
    });
    if (!isAdded) Warn(u"The watermark could not be added.\n" + error, caption);
}

// Leaves out the pages that do not have the old watermark, where the new one would stand over others, unless the user
// wants it there.
void AskAboutPagesWithoutWatermark(const std::u16string& caption, const PresentWatermark* old, PageList& pages) {
    PageList known, others;
    for (const int32_t page : pages)
        (old && std::ranges::binary_search(old->pages, page) ? known : others).push_back(page);
    if (others.empty()) return;
    // Decides only which explanation is shown: other watermarks of this program stand there, or
    // none do.
    const bool haveOthers = std::ranges::any_of(
        others, [](int32_t page) { return !tavro::pdfGetWatermarks(ActiveDocument(), page).empty(); });
    const std::u16string which = (others.size() == 1 ? u"Page " : u"Pages ") + PageRangeText(others);
    const std::u16string why =
        haveOthers ? (others.size() == 1 ? u" does" : u" do") +
                         std::u16string(
                             u" not have the watermark that you change. What stands there stays, and the "
                             u"new one would stand over it.")
                   : (others.size() == 1 ? u" has" : u" have") +
                         std::u16string(
                             u" no watermark that this program has added. One of another program cannot be "
                             u"removed, and the new one would stand over it.");
    // The Enter key declines, so a hasty press does not put one watermark over another.
    const bool isAdded =
        Ask(which + why + u"\n\nAdd the new one there all the same?", caption, Tone::Question, Enter::Declines);
    // May leave the list empty, which the caller has to expect.
    if (!isAdded) pages = known;
}

}  // namespace

// Passes no present watermarks, so the dialog starts with the remembered values and offers none to
// change. What already stands on the pages stays.
void AddWatermarkCommand() {
    const std::u16string caption = u"Add Watermark";
    int none = 0;
    const std::optional<WatermarkSettings> settings = AskWatermarkSettings(caption, u"Add", {}, none);
    if (settings && PrepareForPageEdit(caption)) AddWithUndo(caption, *settings, nullptr);
}

void UpdateWatermarkCommand() {
    const std::u16string caption = u"Update Watermark";
    const std::vector<PresentWatermark> present = WatermarksToChange(ActiveDocument(), CurrentPage());
    int chosen = 0;
    std::optional<WatermarkSettings> settings = AskWatermarkSettings(caption, u"Update", present, chosen);
    if (!settings || !PrepareForPageEdit(caption)) return;
    // Points into `present`, which therefore has to stay unchanged until the end. When the
    // document has no watermark this is null, and the command adds one after asking about the
    // pages.
    const PresentWatermark* old = present.empty() ? nullptr : &present[static_cast<size_t>(std::max(chosen, 0))];
    AskAboutPagesWithoutWatermark(caption, old, settings->pages);
    if (!settings->pages.empty()) AddWithUndo(caption, *settings, old);
}

void RemoveWatermarksCommand() {
    const std::u16string caption = u"Remove Watermarks";
    // Looked up first, so that the question is not asked when there is nothing to remove.
    if (PresentWatermarks(ActiveDocument()).empty()) {
        return Inform(
            u"No watermark that this program has added was found.\n\n(One that another program has added is part of "
            u"its "
            u"pages and cannot be removed here.)",
            caption);
    }
    if (!Ask(u"Remove every watermark from this document?", caption) || !PrepareForPageEdit(caption)) return;
    const PageList pages = AllPages(ActiveDocument());
    // No mark is given, so watermarks with any settings go. If none could be removed the change
    // counts as failed, and no undo step is left.
    ChangeWithUndo(u"Remove watermarks", pages, [&] { return RemoveWatermarks(ActiveDocument(), pages) > 0; });
}

}  // namespace rireriredor::pages
