/*
 * Shows the document's layers as an indented list with tick boxes and switches their visibility in
 * the engine. Fill() records in layerOfRow_ which layer each row stands for, and a tick is led
 * back through it to ShowLayer().
 */
#include "app/panels/layers_panel.h"

#include "app/shell/package.h"
#include "engine/api/contents.h"
#include "engine/api/listings.h"
#include "platform/base/numbers.h"

namespace rireriredor::panels {
namespace {

constexpr char16_t kIndent[] = u"      ";

bool ShowLayer(int32_t layer, bool visible) {
    EditScope scope(u"Layer visibility");
    if (!scope.IsOpen() || !tavro::pdfShowLayer(ActiveDocument(), layer, visible)) {
        scope.Cancel();
        return false;
    }
    scope.KeepClean();
    return true;
}

}  // namespace

LayersPanel::LayersPanel() : NavigationPanel({{}}, {.ticks = true}) {
    // The layer is switched later, or the list would be filled anew from within its own notification.
    list_.onTick = [this](int row, bool ticked) {
        // By the time this runs the panel may be gone, another document active or the list
        // shorter, so all three are checked before the row number is used.
        RunLater(IfAlive([=, this, serial = DocumentSerial()] {
            if (serial != DocumentSerial() || static_cast<size_t>(row) >= layerOfRow_.size()) return;
            if (!ShowLayer(layerOfRow_[static_cast<size_t>(row)], ticked)) Fill();  // the box says what is true
        }));
    };
}

void LayersPanel::Fill() {
    const std::vector<tavro::TLayerListing> layers = tavro::pdfListLayers(ActiveDocument());
    std::vector<PanelRow> rows;
    layerOfRow_.clear();
    for (const tavro::TLayerRow& row : tavro::pdfListLayerRows(ActiveDocument())) {
        std::u16string text;
        for (int32_t i = 0; i < row.depth; ++i) text += kIndent;
        text += row.text.empty() ? u"Layer " + base::IntToWide(row.layer) : row.text;
        // Layer numbers start at 1 and the listing at 0, so layer 3 is layers[2]; 0 is a heading
        // and must not be looked up.
        if (row.layer && layers[static_cast<size_t>(row.layer) - 1].locked) text += u" (locked)";
        rows.push_back({text});
        layerOfRow_.push_back(row.layer);
    }
    if (rows.empty()) return ShowSentence(HasDocument() ? u"This document has no layers." : u"No document is open.");
    ShowRows(std::move(rows));
    // Visibility is not part of a row's text, and ShowRows() leaves equal rows alone, so the ticks
    // are set after every fill.
    for (size_t i = 0; i < layerOfRow_.size(); ++i) {
        const int row = static_cast<int>(i);
        if (layerOfRow_[i]) list_.SetTicked(row, layers[static_cast<size_t>(layerOfRow_[i]) - 1].visible);
        if (!layerOfRow_[i]) list_.RemoveTickBox(row);
    }
}

}  // namespace rireriredor::panels
