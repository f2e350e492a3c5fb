#include "engine/generate/graphics_states.h"

#include <algorithm>
#include <array>

#include "engine/document/resources.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/page_resources.h"

namespace tavro {
namespace {

constexpr std::array<const char*, 17> kBlendModes{
    "Normal", "Normal",  "Color",      "ColorBurn", "ColorDodge", "Darken",     "Difference", "Exclusion", "HardLight",
    "Hue",    "Lighten", "Luminosity", "Multiply",  "Overlay",    "Saturation", "Screen",     "SoftLight"};
constexpr std::array<const char*, 4> kIntents{"AbsoluteColorimetric", "Perceptual", "RelativeColorimetric",
                                              "Saturation"};

}  // namespace

IPtr<IPdfDict> NewExtGState(const ExtGStateSettings& settings) {
    const IPtr<IPdfDict> state = NewPdfDict();
    const auto setFlag = [&](const char* key, int32_t flag) {
        if (flag == 0 || flag == 1) state->Set(key, NewPdfBool(flag == 1));
    };
    state->Set("Type", NewPdfName("ExtGState"));
    state->Set("ca", NewPdfReal(std::clamp(settings.fillAlpha, 0.0, 1.0)));
    state->Set("CA", NewPdfReal(std::clamp(settings.strokeAlpha, 0.0, 1.0)));
    if (settings.blendMode != 0) {
        const auto mode = static_cast<size_t>(settings.blendMode);
        state->Set("BM", NewPdfName(kBlendModes[mode < kBlendModes.size() ? mode : 0]));
    }
    if (settings.alphaIsShape) state->Set("AIS", NewPdfBool(true));
    setFlag("op", settings.fillOverprint);
    setFlag("OP", settings.strokeOverprint);
    if (settings.overprintMode == 0 || settings.overprintMode == 1) {
        state->Set("OPM", NewPdfInt(settings.overprintMode));
    }
    setFlag("SA", settings.strokeAdjustment);
    setFlag("TK", settings.textKnockout);
    if (settings.flatness >= 0) state->Set("FL", NewPdfReal(settings.flatness));
    if (settings.smoothness >= 0) state->Set("SM", NewPdfReal(settings.smoothness));
    if (const auto intent = static_cast<size_t>(settings.renderingIntent); intent < kIntents.size()) {
        state->Set("RI", NewPdfName(kIntents[intent]));
    }
    if (settings.noSoftMask) state->Set("SMask", NewPdfName("None"));
    return state;
}

int32_t CreateExtGState(TTavroPdfDoc& doc, const ExtGStateSettings& settings) {
    doc.resources.extGStates.push_back({static_cast<int32_t>(doc.objects.Append(NewExtGState(settings)))});
    return static_cast<int32_t>(doc.resources.extGStates.size());
}

bool SetExtGState(TTavroPdfDoc& doc, int32_t handle) {
    const int32_t index = FindExtGState(doc, handle);
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target || index < 0) return false;
    const int32_t object = doc.resources.extGStates[static_cast<size_t>(index)].object;
    target->content(ResourceName(doc, target->page, "ExtGState", "GS", object), "gs");
    return true;
}

}  // namespace tavro
