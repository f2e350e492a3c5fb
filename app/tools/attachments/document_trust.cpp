/*
 * Decides whether the active document may use features that need the user's trust, and remembers
 * the answer. Lasting trust is kept in one setting, a list of entries that each join an escaped
 * path to a checksum of the content. ConfirmDocumentTrust looks first at the answer held while the
 * document is open, then at that list, and only then shows the dialog. TrustAlways replaces a
 * document's entry, and TrustBeyondSave renews it for the file that a save has written.
 */
#include "app/tools/attachments/document_trust.h"

#include <fstream>
#include <memory>
#include <optional>

#include "app/annotwriters/painting/figures.h"
#include "app/chrome/painter.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/dialog_probe.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "app/shell/shown_names.h"
#include "engine/api/geometry.h"
#include "platform/base/ciphers.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kTrustedSetting[] = u"TrustedDocs";
constexpr char16_t kSeparator = u'|';
constexpr char16_t kBeforeContent[] = u"%#";  // in no escaped path

enum Trust : int { kNotTrusted, kThisTime, kAlways };

// A path may hold the character that separates the trusted paths.
std::u16string Escaped(const std::u16string& path) {
    // The percent sign is escaped too, or a path that really contains "%7C" would look like one
    // with a separator. So "a|b%" becomes "a%7Cb%25".
    std::u16string escaped;
    for (const char16_t unit : path)
        escaped += unit == u'%' ? u"%25" : unit == kSeparator ? u"%7C" : std::u16string(1, unit);
    return escaped;
}

std::string HexOf(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
        // The upper four bits come first, so 0x3A gives "3a". Without the cast, a negative char
        // would index outside the digits.
        for (const int shift : {4, 0}) text += "0123456789abcdef"[static_cast<uint8_t>(byte) >> shift & 15];
    }
    return text;
}

// How a trusted document is remembered: where it lies and what it holds. Nothing when it cannot be read.
std::optional<std::u16string> EntryOf(const std::u16string& path) {
    constexpr size_t kPiece = size_t{16} << 20;
    const auto content = std::make_shared<std::optional<std::string>>();
    // The reader owns a share of content and its own copy of the name, so it refers to nothing in
    // this call's frame.
    const auto read = [content, name = base::EncodeUtf8(path)](const Progress& progress) {
        std::ifstream file(name, std::ios::binary);
        std::string piece(kPiece, '\0'), sum;
        while (file && !progress.Cancelled()) {
            file.read(piece.data(), kPiece);
            // Each sum covers the one before it and the next piece, so only one piece is in memory
            // at a time. Another piece size would give larger files other sums, and their stored
            // entries would no longer match.
            sum = base::Sha256(sum + piece.substr(0, static_cast<size_t>(file.gcount())));
        }
        // Only a file read to its end has a sum. One that could not be opened, or whose reading
        // was cancelled before the end, leaves content empty.
        if (file.eof()) *content = HexOf(sum);
    };
    const bool isRead =
        RunOrLeave(u"RirerIredor", u"Reading " + ShownName(path) + u"...", read, Appears::WhenItTakesLong);
    if (!isRead || !*content) return std::nullopt;
    return Escaped(path) + kBeforeContent + base::DecodeUtf8(**content);
}

// Trusts a document as it is now, in place of what was trusted under that name before.
void TrustAlways(const std::u16string& path) {
    // Made before the setting is touched, so a file that cannot be read leaves the list as it was.
    const std::optional<std::u16string> entry = EntryOf(path);
    if (!entry) return;
    std::u16string trusted = *entry, others = ReadSettingString(kTrustedSetting, {});
    while (!others.empty()) {
        const std::u16string other = others.substr(0, others.find(kSeparator));
        // For the last entry this counts one past the end, which erase cuts off, and the loop
        // ends.
        others.erase(0, other.size() + 1);
        // The marker after the path keeps a document whose path merely begins with this one from
        // being dropped.
        if (!other.empty() && !other.starts_with(Escaped(path) + kBeforeContent)) trusted += kSeparator + other;
    }
    WriteSettingString(kTrustedSetting, trusted);
}

void PaintWarningSign(const Painter& painter, double side) {
    // A COLORREF holds blue, green and red from the highest byte down, so the amber is red D9,
    // green 77, blue 06.
    constexpr COLORREF kAmber = 0x0677D9, kWhite = 0xFFFFFF;
    const tavro::Matrix toPixels = tavro::Matrix::Scale(side, side);
    const VectorPath triangle =
        PolylinePath(std::array<PdfPt, 3>{{{0.5, 0.12}, {0.92, 0.86}, {0.08, 0.86}}}, true, toPixels);
    painter.Fill(triangle, kAmber);
    painter.Stroke(triangle, {.colour = kAmber, .width = 0.12 * side, .round = true});
    VectorPath mark = PolylinePath(std::array<PdfPt, 2>{{{0.5, 0.36}, {0.5, 0.6}}}, false, toPixels);
    // A line this short, with round ends, comes out as the dot of the exclamation mark.
    AddPolyline(mark, std::array<PdfPt, 2>{{{0.5, 0.75}, {0.5, 0.76}}}, false, toPixels);
    painter.Stroke(mark, {.colour = kWhite, .width = 0.09 * side, .round = true});
}

Trust TrustDialog() {
    constexpr int kOnceId = 101, kAlwaysId = 102, kSignSide = 32;
    int choice = kThisTime;
    Dialog dialog(u"RirerIredor");
    dialog.Canvas({}, kSignSide, kSignSide,
                  [](const Painter& painter, const RECT& sign) { PaintWarningSign(painter, sign.right); });
    dialog
        .Note(
            u"Some features have been disabled to avoid potential security risks.\nOnly enable these features if you "
            u"trust this document.")
        .Beside();
    dialog.Radio(u"Trust this document one time only", choice, kThisTime).Id(kOnceId).Indent();
    dialog.Radio(u"Trust this document always", choice, kAlways).Id(kAlwaysId).Indent();
    dialog.Answer(kAnswerYes, u"Trust");
    dialog.Buttons(u"Not Trust", {});  // what Enter presses
    dialog.onOpen = [&] { ProbeDialog(dialog, "TR_TRUST_PROBE"); };
    // The choice counts only with the Trust button; every other way out means no trust, whichever
    // option is selected.
    return dialog.Run() == kAnswerYes ? static_cast<Trust>(choice) : kNotTrusted;
}

}  // namespace

bool IsTrustedDocument(const std::u16string& path) {
    // Separators at both ends let the first and last entries be found like those between.
    const std::u16string trusted = kSeparator + ReadSettingString(kTrustedSetting, {}) + kSeparator;
    // Looking for the path alone spares reading the whole file when it has no entry.
    if (path.empty() || trusted.find(kSeparator + Escaped(path) + kBeforeContent) == trusted.npos) return false;
    const std::optional<std::u16string> entry = EntryOf(path);
    return entry && trusted.find(kSeparator + *entry + kSeparator) != trusted.npos;
}

bool ConfirmDocumentTrust() {
    static PerDocument<bool> isTrusted;  // as long as it is open
    const std::u16string path = ActivePath().empty() ? u"" : AbsolutePath(ActivePath());
    // What another program has put into its place meanwhile is not what the tab shows.
    const auto isInItsPlace = [&] { return !path.empty() && IsActiveFileUnchanged(); };
    if (*isTrusted || (isInItsPlace() && IsTrustedDocument(path))) return *isTrusted = true;
    const Trust trust = TrustDialog();
    // A refusal is not remembered, so the next call asks again.
    if (trust == kNotTrusted) return false;
    *isTrusted = true;
    // Checked again because the file may have changed while the dialog was open; then the trust
    // lasts only as long as the document is open.
    if (trust == kAlways && isInItsPlace()) TrustAlways(path);
    return true;
}

std::function<void(const std::u16string&)> TrustBeyondSave() {
    // This compares the file's present content with its entry, so it has to be called before the
    // save changes that content. The function returned is for afterwards.
    if (!IsTrustedDocument(AbsolutePath(ActivePath()))) return nullptr;
    return [](const std::u16string& path) { TrustAlways(AbsolutePath(path)); };
}

}  // namespace rireriredor::tools
