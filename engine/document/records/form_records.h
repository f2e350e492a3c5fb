#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/cos/object.h"
#include "engine/document/api/handle_list.h"
#include "engine/document/records/dict_entry.h"

namespace tavro {

constexpr int32_t kFirstKidHandle = 0x40000000;

// One field, or one widget of a field that has several. Imported fields keep the tree of their file: `ParentHandle`
// leads to the entry from which a value is inherited.
struct FormFieldEntry {
    IPtr<IPdfDict> FieldDict;
    int32_t Handle = 0;
    int32_t PageIndex = -1;
    bool HasWidget = false;
    bool Imported = false;
    bool IsKid = false;              // no field of its own: a widget of a field, or a node that only groups fields
    int32_t SourceObjectNumber = 0;  // in the object table; 0 when the dictionary is an annotation's
    int32_t WidgetAnnotHandle = -1;
    int32_t ParentHandle = 0;
    std::vector<int32_t> KidHandles;
    bool NeedsAppearance = false;
    int32_t AppearanceObjectNumber = 0;

    // Authored check boxes and radio buttons
    int32_t GroupIndex = -1;
    bool IsCheckBox = false;
    std::string OnStateName;
    std::string CheckStyle = "4";
};

// One element of the AcroForm's /Fields
struct ImportedFieldRef {
    bool IsObject = false;  // else the handle of an imported widget annotation
    int32_t Number = 0;
    std::pair<uint32_t, int32_t> Place{};  // its ImportSource::id and its position in that file's /Fields
};

struct FieldGroupRecord {
    IPtr<IPdfDict> GroupDict;
    int32_t ObjectNumber = 0;
    int32_t Key = 0;
};

struct ButtonIconRecord {
    IPtr<IPdfDict> FieldDict;
    int32_t ImageHandle = 0;
    int32_t IconKind = 0;  // 1 down, 2 rollover, else normal
};

struct FormScripts;

using FieldList = HandleList<FormFieldEntry, &FormFieldEntry::Handle>;

struct FormRecords {
    FieldList FormFields;  // authored
    FieldList ImportedFields;
    std::vector<ImportedFieldRef> ImportedFieldRefs;
    std::vector<int32_t> CalculationOrder;  // field handles
    std::vector<std::string> DRFontNames;
    std::vector<IPtr<IPdfObj>> DRFonts;
    bool NeedAppearances = false;  // some file that fields came from says so
    OtherEntries acroForm;         // all but /Fields, /CO and the fonts of /DR
    // Name of each imported top-level field and the file that brought it: the same name from another file is a clash.
    std::unordered_map<std::u16string, uint32_t> importedNames;
    std::vector<int32_t> importedNodes;  // objects of imported fields without a widget of their own, parents first

    std::vector<FieldGroupRecord> FieldGroups;
    std::vector<std::pair<int32_t, int32_t>> FieldKidPairs;  // parent and kid, positions in FormFields
    std::vector<ButtonIconRecord> ButtonIcons;
    int32_t FormFontObjectNumber = 0;

    std::shared_ptr<FormScripts> scripts;

    int32_t currentField = 0;
    int32_t nextImportedHandle = 1;
    int32_t nextKidHandle = kFirstKidHandle;
};

}  // namespace tavro
