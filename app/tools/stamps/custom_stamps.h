#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/annotwriters/stamps/stamp_spec.h"
#include "app/shell/dialogs/pickers.h"

// The user's own stamps, and the dialogs in which they are made and kept.
namespace rireriredor::tools {

struct CustomStamp {
    enum Kind : char16_t { Text = u'T', Dynamic = u'D', Image = u'I' };  // any other letter is a text too

    Kind kind = Text;
    std::u16string text;  // or the path of the image
    bool favorite = false;

    friend bool operator==(const CustomStamp&, const CustomStamp&) = default;
};

std::vector<CustomStamp> LoadCustomStamps();
void SaveCustomStamps(const std::vector<CustomStamp>& stamps);
StampSpec CustomStampSpec(const CustomStamp& stamp);  // an image is read for its proportions

FileType ImageFileType();
std::optional<CustomStamp> CreateCustomStampDialog(bool dynamic);
void ManageStamps();
void SetFavoriteStamps();

}  // namespace rireriredor::tools
