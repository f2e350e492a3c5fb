#include "app/tools/attachments/document_trust.h"

#include <set>

#include "app/annotwriters/painting/figures.h"
#include "app/chrome/painter.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/dialog_probe.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kTrustedSetting[] = u"TrustedDocs";
constexpr char16_t kSeparator = u'|';

enum Trust : int { kNotTrusted, kThisTime, kAlways };

// A path may hold the character that separates the trusted paths.
std::u16string Escaped(const std::u16string& path) {
    std::u16string escaped;
    for (const char16_t unit : path)
        escaped += unit == u'%' ? u"%25" : unit == kSeparator ? u"%7C" : std::u16string(1, unit);
    return escaped;
}

void PaintWarningSign(const Painter& painter, double side) {
    constexpr COLORREF kAmber = 0x0677D9, kWhite = 0xFFFFFF;
    const tavro::Matrix toPixels = tavro::Matrix::Scale(side, side);
    const VectorPath triangle =
        PolylinePath(std::array<PdfPt, 3>{{{0.5, 0.12}, {0.92, 0.86}, {0.08, 0.86}}}, true, toPixels);
    painter.Fill(triangle, kAmber);
    painter.Stroke(triangle, {.colour = kAmber, .width = 0.12 * side, .round = true});
    VectorPath mark = PolylinePath(std::array<PdfPt, 2>{{{0.5, 0.36}, {0.5, 0.6}}}, false, toPixels);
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
    return dialog.Run() == kAnswerYes ? static_cast<Trust>(choice) : kNotTrusted;
}

}  // namespace

bool IsTrustedDocument(const std::u16string& path) {
    const std::u16string trusted = kSeparator + ReadSettingString(kTrustedSetting, {}) + kSeparator;
    return !path.empty() && trusted.find(kSeparator + Escaped(path) + kSeparator) != trusted.npos;
}

bool ConfirmDocumentTrust() {
    static std::set<std::u16string> trustedInThisRun;
    const std::u16string path = ActivePath().empty() ? u"" : AbsolutePath(ActivePath());
    if (IsTrustedDocument(path) || trustedInThisRun.contains(path)) return true;
    const Trust trust = TrustDialog();
    if (trust == kNotTrusted || path.empty()) return trust != kNotTrusted;
    trustedInThisRun.insert(path);
    if (trust == kAlways) {
        const std::u16string others = ReadSettingString(kTrustedSetting, {});
        WriteSettingString(kTrustedSetting, (others.empty() ? others : others + kSeparator) + Escaped(path));
    }
    return true;
}

}  // namespace rireriredor::tools
