/*
 * Shows as pairs of property and value how the file is encrypted and what is known of its
 * signatures. SecurityRows(), PlainSignatureRows() and ValidatedRows() produce whole facts, and
 * FactsPanel keeps them and breaks them into rows that fit the width. Results of a validation
 * arrive through Remember() and are shown for as long as the file on disk has the same version;
 * otherwise the panel falls back to what the file itself tells.
 */
#include "app/panels/protection_panels.h"

#include <algorithm>
#include <cstdio>
#include <span>

#include "app/chrome/command_names.h"
#include "app/chrome/painter.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "app/shell/package.h"
#include "engine/api/fields.h"
#include "engine/api/imports.h"
#include "engine/api/signatures.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::panels {
namespace {

using Rows = std::vector<PanelRow>;

constexpr int kPropertyWidth = 130, kAroundCell = 16;  // at 96 dpi; less in a narrow panel

// Names of the ways to encrypt, by TImportEncryption::cipher.
constexpr const char16_t* kSecurityMethods[] = {u"40-bit RC4",  u"128-bit RC4", u"128-bit RC4 (crypt filter)",
                                                u"128-bit AES", u"256-bit AES", u"256-bit AES (revision 6)"};
constexpr struct {
    const char16_t* label;
    tavro::DeniedPermission bit;
} kPermissions[] = {{u"Printing", tavro::kDenyPrinting},
                    {u"Changing the Document", tavro::kDenyChanging},
                    {u"Document Assembly", tavro::kDenyAssembly},
                    {u"Content Copying", tavro::kDenyCopying},
                    {u"Content Copying for Accessibility", tavro::kDenyAccessibility},
                    {u"Commenting", tavro::kDenyCommenting},
                    {u"Filling of Form Fields", tavro::kDenyFormFilling}};

const char16_t* SecurityMethodName(int32_t code) {
    // A negative code becomes a huge number in the cast, so one comparison covers both ends of the
    // table.
    return static_cast<size_t>(code) < std::size(kSecurityMethods) ? kSecurityMethods[code] : u"unknown";
}

Rows SecurityRows(tavro::Handle document) {
    const FileOnDisk& file = FileOf();
    // Without encryption nothing is denied, so every permission below reads as allowed.
    const uint32_t denied = file.isEncrypted ? file.deniedPermissions : 0;

    Rows rows{{u"Security Method", file.isEncrypted ? u"Password Security" : u"No Security"}};
    if (file.isEncrypted) {
        rows.push_back({u"Encryption", SecurityMethodName(file.cipher)});
        rows.push_back({u"Document Open Password", file.password.empty() ? u"No" : u"Yes"});
        rows.push_back({u"Permissions Password", HasPermissionsPassword(document, file.password) ? u"Yes" : u"No"});
    }
    for (const auto& [label, bit] : kPermissions) {
        // Printing has a second bit for fine output. If only that one is denied, the row says "Low
        // Resolution"; if printing itself is denied, the test below finds that first.
        const bool isCoarse = bit == tavro::kDenyPrinting && (denied & tavro::kDenyFinePrinting);
        rows.push_back({label, denied & bit ? u"Not Allowed" : isCoarse ? u"Low Resolution" : u"Allowed"});
    }
    if (file.isEncrypted) {
        char flags[16];
        // The value is printed as its unsigned bit pattern: -4 appears as 0xFFFFFFFC. That is ten
        // characters and the terminator, which fit in the buffer.
        std::snprintf(flags, sizeof flags, "0x%08X", static_cast<uint32_t>(tavro::pdfImportPermissions(document)));
        rows.push_back({u"Permission Flags (/P)", base::DecodeUtf8(flags)});
    }
    return rows;
}

// Collects the details of the signatures that hang on form fields. Those whose details cannot be
// had are left out, so the result may be shorter than the number of signed fields, or empty.
std::vector<tavro::TSigFieldInfo> ReadSignatures(tavro::Handle document) {
    std::vector<tavro::TSigFieldInfo> signatures;
    const auto add = [&](tavro::Handle signature) {
        if (tavro::TSigFieldInfo info; tavro::pdfGetSigFieldInfo(signature, &info))
            signatures.push_back(std::move(info));
    };
    for (const int32_t number : tavro::pdfGetFieldNumbers(document)) {
        if (tavro::TFieldInfo field; tavro::pdfGetFieldInfo(document, number, &field) && field.signature)
            add(field.signature);
    }
    // With nothing found among the fields, the document's own handle is tried as the last source.
    if (signatures.empty()) add(document);
    return signatures;
}

Rows PlainSignatureRows(tavro::Handle document) {
    if (!FileOf().signatures) return {{u"Signatures", u"This document is not signed."}};
    // There is at least one signature here, so a count of zero that hold means that all of them
    // are broken. That can be told without a validation; anything better is left as "Not checked
    // yet".
    const bool isBroken = FileOf().holding == 0;
    Rows rows{{u"Signatures",
               isBroken ? u"This document was changed after it was signed: its signatures do not hold any more."
                        : u"This document is signed. Press \"Validate...\" to see whether the signatures hold."}};
    const std::vector<tavro::TSigFieldInfo> signatures = ReadSignatures(document);
    if (signatures.empty()) rows.push_back({u"Details", u"The signature dictionary could not be read."});
    const auto orElse = [](const std::u16string& text, const char16_t* none) { return text.empty() ? none : text; };
    size_t number = 0;
    for (const tavro::TSigFieldInfo& signature : signatures) {
        rows.push_back({u"Signature " + base::IntToWide(++number), isBroken ? u"Invalid" : u"Not checked yet"});
        rows.push_back({u"    Signer", orElse(signature.Name, u"(unknown)")});
        rows.push_back({u"    Reason", orElse(signature.Reason, u"-")});
        rows.push_back({u"    Location", orElse(signature.Location, u"-")});
    }
    return rows;
}

// The summary comes first, then for each result a row of field and status, followed by the other
// columns as indented properties.
Rows ValidatedRows(const std::u16string& summary, const std::vector<ValidationRow>& results) {
    Rows rows{{u"Signatures", summary}};
    for (const ValidationRow& result : results) {
        rows.push_back({result.field, result.status});
        // The first two columns are skipped because the row above already shows them.
        for (const ValidationColumn& column : std::span(kValidationColumns).subspan(2))
            rows.push_back({std::u16string(4, u' ') + column.title, result.*column.text});
    }
    return rows;
}

}  // namespace

FactsPanel::FactsPanel() : NavigationPanel({{u"Property", kPropertyWidth}, {u"Value"}}) {}

// The facts are kept unbroken, since each new width needs them whole to break them again.
void FactsPanel::Show(Rows facts) {
    facts_ = std::move(facts);
    Wrap();
}

void FactsPanel::OnResize() {
    Layout();
    Wrap();
}

// A cell that is wider than its column goes on in the rows below. The properties get what short values leave.
void FactsPanel::Wrap() {
    const Font font = RowFont();
    const int width = ClientRect().right, padding = Scaled(kAroundCell);  // at the right also of the scroll bar
    int widest = 0;
    for (const PanelRow& fact : facts_) widest = std::max(widest, TextWidth(fact[1], font) + 2 * padding);
    // The properties get at least 9/20 of the width, and in a narrow panel up to kPropertyWidth if
    // the values leave it. At 96 dpi and a width of 200 the least is 90: a widest value of 100
    // leaves 100, which is taken, while one of 150 leaves 50, so 90 stands.
    const int property = std::max(width * 9 / 20, std::min(Scaled(kPropertyWidth), width - widest));
    // The list takes column widths for 96 dpi, so the pixels are converted back: 150 at 144 dpi
    // become 100.
    list_.SetColumnWidth(0, MulDiv(property, 96, WindowDpi()));
    Rows rows;
    std::vector<std::pair<int, std::u16string>> spoken;  // by the row where each fact begins
    for (const PanelRow& fact : facts_) {
        // An empty name has no first letter to find, and the search result is then cut down to the
        // length, 0.
        const size_t indent = std::min(fact[0].find_first_not_of(u' '), fact[0].size());
        // Continued names go two blanks deeper than their beginning, so that they do not look like
        // a property of their own.
        const std::vector<std::u16string> names = Wrapped(fact[0], property - padding, indent + 2),
                                          values = Wrapped(fact[1], width - property - 2 * padding);
        // Noted before the rows are added, so the number is that of the fact's first row. The text
        // is the whole fact without its indentation, as in "Signer, (unknown)".
        spoken.emplace_back(static_cast<int>(rows.size()), fact[0].substr(indent) + u", " + fact[1]);
        // The longer of the two cells decides the number of rows, and the shorter one is filled up
        // with empty text.
        for (size_t i = 0; i < std::max(names.size(), values.size()); ++i)
            rows.push_back({i < names.size() ? names[i] : u"", i < values.size() ? values[i] : u""});
    }
    ShowRows(std::move(rows));
    // The spoken texts belong to rows and so follow ShowRows(); a screen reader then gets a broken
    // fact in one piece.
    for (const auto& [row, fact] : spoken) list_.SetSpokenText(row, fact);
}

void SecurityPanel::Fill() {
    Show(HasDocument() ? SecurityRows(ActiveDocument()) : Rows{{u"Security Method", u"No document is open."}});
}

SignaturesPanel::SignaturesPanel() {
    AddButton(u"Validate...", [] { RunCommand(cmd::kSignValidate); });
}

// Keeps the result under the active path, replacing an earlier one, along with the version the
// file has now. The panel is refilled at once if it is open, and otherwise when it is next shown.
void SignaturesPanel::Remember(std::function<std::u16string()> summary, const std::vector<ValidationRow>& rows) {
    validations_[ActivePath()] = {FileOf().version, std::move(summary), rows};
    MarkStale();
    RefillIfStale();
}

void SignaturesPanel::Fill() {
    EnableButtons(HasDocument() && FileOf().signatures);
    if (!HasDocument()) return Show({{u"Signatures", u"No document is open."}});
    const auto known = validations_.find(ActivePath());
    // A result for another version of the file is passed over, not removed; the next validation of
    // that path overwrites it.
    const bool holds = known != validations_.end() && IsSameVersion(known->second.file, FileOf().version);
    // The summary is a function and is called at each filling, so its wording can follow what has
    // changed since the validation.
    Show(holds ? ValidatedRows(known->second.summary(), known->second.rows) : PlainSignatureRows(ActiveDocument()));
}

}  // namespace rireriredor::panels
