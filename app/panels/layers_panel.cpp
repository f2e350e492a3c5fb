#include "app/panels/layers_panel.h"

#include "app/shell/package.h"
#include "engine/api/contents.h"
#include "engine/api/listings.h"
#include "platform/base/numbers.h"

namespace rireriredor::panels {
namespace {

void ShowLayer(int32_t layer, bool visible) {
    EditScope scope(u"Layer visibility");
    if (!scope.IsOpen() || !tavro::SetLayerState(ActiveDocument(), layer, visible)) return scope.Cancel();
    scope.KeepClean();
}

}  // namespace

LayersPanel::LayersPanel() : NavigationPanel({{}}, {.ticks = true}) {
    // The layer is switched later, or the list would be filled anew from within its own notification.
    list_.onTick = [](int row, bool ticked) {
        RunLater([=, serial = DocumentSerial()] {
            if (serial == DocumentSerial()) ShowLayer(row + 1, ticked);
        });
    };
}

void LayersPanel::Fill() {
    const std::vector<tavro::TLayerListing> layers = tavro::pdfListLayers(ActiveDocument());
    std::vector<PanelRow> rows;
    for (const tavro::TLayerListing& layer : layers) {
        rows.push_back({layer.name.empty() ? u"Layer " + base::IntToWide(rows.size() + 1) : layer.name});
    }
    if (rows.empty()) rows.push_back({HasDocument() ? u"This document has no layers." : u"No document is open."});
    if (rows != list_.Rows()) list_.SetRows(std::move(rows));  // else the list stays where it is scrolled to
    for (size_t i = 0; i < layers.size(); ++i) list_.SetTicked(static_cast<int>(i), layers[i].visible);
    if (layers.empty()) list_.RemoveTickBox(0);
}

}  // namespace rireriredor::panels
