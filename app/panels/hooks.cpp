/*
 * Owns the five sidebar panels and connects them to the application's events through one
 * FeatureHooks value. The panels live together in `made`, from the first call of ThePanels() until
 * the window is destroyed. Events mark panels as stale, and RefillStalePanels() then fills those
 * that are active, so hidden panels cost nothing until they are opened.
 */
#include "app/panels/hooks.h"

#include <array>
#include <optional>

#include "app/chrome/command_names.h"
#include "app/chrome/sidebar.h"
#include "app/panels/articles_panel.h"
#include "app/panels/attachments_panel.h"
#include "app/panels/layers_panel.h"
#include "app/panels/protection_panels.h"
#include "app/shell/attachments.h"

namespace rireriredor::panels {
namespace {

struct Panels {
    LayersPanel layers;
    AttachmentsPanel attachments;
    SecurityPanel security;
    SignaturesPanel signatures;
    ArticlesPanel articles;

    // Attachments takes over a sidebar slot with a fixed index; the others are added and remember
    // the index they are given.
    Panels() {
        attachments.TakeSidebarSlot(kAttachmentsPanel);
        layers.AddToSidebar("layers", u"Layers");
        security.AddToSidebar("security-settings-panel", u"Security Settings");
        signatures.AddToSidebar("digital-signatures-pane", u"Digital Signatures");
        articles.AddToSidebar("articles", u"Articles");
    }
};

std::optional<Panels> made;

// The panels are made when the window is shown, or by whoever asks for them sooner.
Panels& ThePanels() {
    return made ? *made : made.emplace();
}

void ForEachPanel(const std::function<void(NavigationPanel&)>& call) {
    // Events may arrive before the panels are made or after they are gone, and must not make them.
    if (!made) return;
    for (NavigationPanel* panel : std::array<NavigationPanel*, 5>{&made->layers, &made->attachments, &made->security,
                                                                  &made->signatures, &made->articles}) {
        call(*panel);
    }
}

void RefillStalePanels() {
    ForEachPanel(&NavigationPanel::RefillIfStale);
}

// An edit makes four panels stale; the security panel follows only when the document changed or
// has no unsaved changes.
void OnDocChanged() {
    static DocumentWatch watch;
    if (!made) return;
    // The others tell of the file, which no edit changes.
    made->layers.MarkStale();
    made->signatures.MarkStale();  // it says when there are changes that the file does not have
    made->attachments.MarkStale();
    made->articles.MarkStale();
    // The threads are kept apart from the rows, and the command below asks for them even while the
    // panel is closed, so marking the panel stale would not be enough.
    made->articles.ForgetThreads();
    // A clean document may just have been saved, and then the facts about its file can differ as
    // well.
    const bool wasSaved = !IsDocumentDirty();
    if (watch.Changed() || wasSaved) ForEachPanel(&NavigationPanel::MarkStale);
    RefillStalePanels();
}

template <class Panel>
PackageCommand PanelCommand(int32_t command, Panel Panels::*panel, std::function<bool()> enabled = HasDocument) {
    // Running the command makes the panels if need be, while asking for its state does not:
    // without panels it is simply not active.
    return {command, [panel] { (ThePanels().*panel).Toggle(); }, std::move(enabled),
            [panel] { return made && (*made.*panel).IsActive(); }};
}

}  // namespace

FeatureHooks Hooks() {
    return {
        .name = "panels",
        .commands = {PanelCommand(cmd::kPanelLayers, &Panels::layers),
                     PanelCommand(cmd::kPanelAttachments, &Panels::attachments),
                     PanelCommand(cmd::kPanelSecurity, &Panels::security),
                     PanelCommand(cmd::kPanelSignatures, &Panels::signatures),
                     PanelCommand(cmd::kPanelArticles, &Panels::articles,
                                  [] { return made && HasDocument() && !made->articles.Threads().empty(); })},
        .init =
            [] {
                // A validation result can come before the window is shown, so this goes through
                // ThePanels() and not through `made`.
                RememberSignatureValidation.Offer(
                    [](const auto& summary, const auto& rows) { ThePanels().signatures.Remember(summary, rows); });
            },
        .createPanels =
            [] {
                ThePanels();
                RemoveOldExtractions();
            },
        .onDocChanged = OnDocChanged,
        .onLayout =
            [] {
                ForEachPanel(&NavigationPanel::Layout);
                RefillStalePanels();
            },
        .onThemeChanged = [] { ForEachPanel(&NavigationPanel::Layout); },
        .onTimer =
            [] {
                // This comes before the refill, so that pinned files whose pages are now read
                // appear in the same tick.
                if (made) made->attachments.FollowImport();
                RefillStalePanels();
            },
        .onDestroy = [] { made.reset(); },
    };
}

}  // namespace rireriredor::panels
