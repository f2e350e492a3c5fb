#include "engine/generate/graphics_states.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/generate/content_builder.h"
#include "engine/generate/page_resources.h"
#include "engine/generate/templates.h"

namespace tavro {
namespace {

constexpr std::array<std::string_view, 17> kBlendModes{
    "Normal",    "Normal",  "Color",      "ColorBurn", "ColorDodge", "Darken",     "Difference", "Exclusion", "HardLight",
    "Hue",       "Lighten", "Luminosity", "Multiply",  "Overlay",    "Saturation", "Screen",     "SoftLight"};
constexpr std::array<std::string_view, 4> kIntents{"AbsoluteColorimetric", "Perceptual", "RelativeColorimetric",
                                                   "Saturation"};

template <size_t Count>
IPtr<IPdfObj> NameAt(const std::array<std::string_view, Count>& names, int32_t index, size_t fallback) {
    const auto i = static_cast<size_t>(index);
    return NewPdfName(std::string(names[i < Count ? i : fallback]));
}

IPtr<IPdfDict> SoftMask(int32_t form) {
    const IPtr<IPdfDict> mask = NewPdfDict();
    mask->Set("Type", NewPdfName("Mask"));
    mask->Set("S", NewPdfName("Luminosity"));
    mask->Set("G", NewPdfRef(form, 0));
    return mask;
}

}  // namespace

int32_t CreateExtGState(TTavroPdfDoc& doc, const ExtGStateSettings& settings) {
    const IPtr<IPdfDict> state = NewPdfDict();
    const auto setFlag = [&](const char* key, int32_t flag) {
        if (flag == 0 || flag == 1) state->Set(key, NewPdfBool(flag == 1));
    };
    state->Set("Type", NewPdfName("ExtGState"));
    state->Set("ca", NewPdfReal(std::clamp(settings.fillAlpha, 0.0, 1.0)));
    state->Set("CA", NewPdfReal(std::clamp(settings.strokeAlpha, 0.0, 1.0)));
    if (settings.blendMode != 0) state->Set("BM", NameAt(kBlendModes, settings.blendMode, 0));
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
    if (settings.renderingIntent >= 0 && settings.renderingIntent <= 3) {
        state->Set("RI", NameAt(kIntents, settings.renderingIntent, 0));
    }
    if (settings.noSoftMask) {
        state->Set("SMask", NewPdfName("None"));
    } else if (const TemplateRecord* mask = FindTemplate(doc, settings.softMaskTemplate)) {
        state->Set("SMask", SoftMask(mask->object));
    }
    doc.resources.extGStates.push_back(static_cast<int32_t>(doc.objects.Append(state)));
    return static_cast<int32_t>(doc.resources.extGStates.size());
}

bool SetExtGState(TTavroPdfDoc& doc, int32_t handle) {
    const std::vector<int32_t>& states = doc.resources.extGStates;
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target || handle < 1 || static_cast<size_t>(handle) > states.size()) return false;
    const int32_t object = states[static_cast<size_t>(handle) - 1];
    target->content(ResourceName(doc, target->page, "ExtGState", "GS", object), "gs");
    return true;
}

}  // namespace tavro
