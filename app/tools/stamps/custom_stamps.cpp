#include "app/tools/stamps/custom_stamps.h"

#include <algorithm>

#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/pictures.h"
#include "app/shell/settings/settings.h"
#include "app/shell/shown_names.h"
#include "app/tools/images/image_files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

// The key's values are named "0", "1" and so on; each is like "*D:APPROVED", with the star for a favourite.
constexpr char16_t kStampsKey[] = u"CustomStamps";

enum ControlId { kTextId = 101, kPathId = 103, kListId = 101, kBrowseId = 200, kFirstButtonId = 200, kSecondButtonId };

std::optional<CustomStamp> StampOfValue(std::u16string_view value) {
    const bool favorite = value.starts_with(u'*');
    value.remove_prefix(favorite);
    if (value.size() < 2 || value[1] != u':') return std::nullopt;
    return CustomStamp{static_cast<CustomStamp::Kind>(value[0]), std::u16string(value.substr(2)), favorite};
}

Dialog::Texts RowsOf(const std::vector<CustomStamp>& stamps) {
    Dialog::Texts rows;
    for (const CustomStamp& stamp : stamps) {
        const char16_t* kind = stamp.kind == CustomStamp::Image     ? u"[image] "
                               : stamp.kind == CustomStamp::Dynamic ? u"[dynamic] "
                                                                    : u"[text] ";
        rows.push_back(std::u16string(stamp.favorite ? u"\u2605 " : u"   ") + kind + stamp.text);
    }
    return rows;
}

// What was changed is kept however the dialog is closed.
void ManageStampsDialog(bool favoritesMode) {
    const std::vector<CustomStamp> stored = LoadCustomStamps();
    std::vector<CustomStamp> stamps = stored;
    Dialog::Texts rows = RowsOf(stamps);
    int chosen = -1;
    const auto isChosen = [&] { return chosen >= 0 && chosen < std::ssize(stamps); };
    const auto remove = [&] {
        stamps.erase(stamps.begin() + chosen);
        rows = RowsOf(stamps);
        if (!isChosen()) chosen = -1;
    };
    const auto toggleFavorite = [&] {
        stamps[static_cast<size_t>(chosen)].favorite ^= true;
        rows = RowsOf(stamps);
    };
    Dialog dialog(favoritesMode ? u"Set Favorite Stamps" : u"Manage Stamps");
    dialog
        .List(favoritesMode ? u"Favorites are listed first in the stamps palette." : u"Custom stamps (this user):",
              rows, chosen, 10)
        .Id(kListId)
        .LabelAbove()
        .Width(440);
    if (!favoritesMode) dialog.Action(u"&Delete", remove).Id(kFirstButtonId).EnabledIf(isChosen);
    dialog.Action(u"Toggle &Favorite", toggleFavorite)
        .Id(favoritesMode ? kFirstButtonId : kSecondButtonId)
        .EnabledIf(isChosen);
    dialog.Buttons(u"Close", {});
    dialog.Run();
    if (stamps != stored) SaveCustomStamps(stamps);
}

}  // namespace

std::vector<CustomStamp> LoadCustomStamps() {
    std::vector<CustomStamp> stamps;
    const SettingsGroup settings(kStampsKey);
    const std::vector<std::u16string> names = settings.Names();
    for (size_t i = 0; std::ranges::count(names, base::IntToWide(i)); ++i) {
        std::u16string value;
        settings.ReadString(base::IntToWide(i), value);
        if (const std::optional<CustomStamp> stamp = StampOfValue(value)) stamps.push_back(*stamp);
    }
    return stamps;
}

void SaveCustomStamps(const std::vector<CustomStamp>& stamps) {
    SettingsGroup settings(kStampsKey);
    std::vector<std::u16string> leftOver = settings.Names();
    for (size_t i = 0; i < stamps.size(); ++i) {
        const CustomStamp& stamp = stamps[i];
        settings.WriteString(base::IntToWide(i),
                             (stamp.favorite ? u"*" : u"") + std::u16string{stamp.kind, u':'} + stamp.text);
        std::erase(leftOver, base::IntToWide(i));
    }
    for (const std::u16string& name : leftOver) settings.Delete(name);
}

StampSpec CustomStampSpec(const CustomStamp& stamp) {
    constexpr double kWidth = 144, kLeastHeight = 20;
    if (stamp.kind != CustomStamp::Image) return TextStampSpec(stamp.text, stamp.kind == CustomStamp::Dynamic);
    const std::optional<SIZE> size = GetImageFileSize(stamp.text);
    return ImageStampSpec(stamp.text, kWidth, size ? std::max(kWidth * size->cy / size->cx, kLeastHeight) : 0);
}

FileType ImageFileType() {
    const std::u16string patterns = u"*.png;*.jpg;*.jpeg;*.bmp;*.gif;*.tif;*.tiff";
    return {u"Images (" + patterns + u")", patterns};
}

std::optional<CustomStamp> CreateCustomStampDialog(bool dynamic) {
    std::u16string text, path;
    Dialog dialog(dynamic ? u"Create Custom Dynamic Stamp" : u"Create Custom Stamp");
    dialog.Text(dynamic ? u"Stamp text (author and date are added when placed):" : u"Stamp text:", text)
        .Id(kTextId)
        .LabelAbove();
    dialog
        .Path(u"...or an image file (PNG, JPEG, BMP, TIFF):", path, PathKind::Open,
              {.title = u"Stamp image", .types = {ImageFileType(), {u"All files (*.*)", u"*.*"}}})
        .Id(kPathId)
        .BrowseId(kBrowseId)
        .LabelAbove();
    dialog.check = [&] {
        const bool isPicture = !path.empty() && CanShowPicture(path);
        if (isPicture || (path.empty() && !text.empty())) return true;
        Inform(path.empty()
                   ? u"Enter a stamp text or choose an image file."
                   : ShownPath(path) + u"\n\nThis file is not there, or it is no picture that a stamp can show.",
               u"Create Custom Stamp");
        return false;
    };
    if (!dialog.Run()) return std::nullopt;
    if (!path.empty()) return CustomStamp{CustomStamp::Image, path};
    return CustomStamp{dynamic ? CustomStamp::Dynamic : CustomStamp::Text, text};
}

void ManageStamps() {
    ManageStampsDialog(false);
}

void SetFavoriteStamps() {
    ManageStampsDialog(true);
}

}  // namespace rireriredor::tools
