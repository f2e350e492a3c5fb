/*
 * Builds extended graphics state dictionaries and puts them in force in page content. NewExtGState
 * writes the entries that need no document, and CreateExtGState adds those that may refer to other
 * objects, appends the dictionary to the document and records its object number in the resources.
 * The handle it returns is the place in that list counted from 1, so reordering the list would
 * change what handles mean. SetExtGState finds the object by its handle and writes the operator
 * that selects it.
 */
#include "engine/generate/graphics_states.h"

#include <algorithm>

#include "engine/document/new_objects.h"
#include "engine/document/resources.h"
#include "engine/document/values/named_codes.h"
#include "engine/document/values/values.h"
#include "engine/generate/color_spaces.h"
#include "engine/generate/page_resources.h"
#include "engine/generate/templates.h"

namespace tavro {
namespace {

// Samples win over the mode: two or more become a sampled function with a byte for each, spread
// evenly over the inputs 0 to 1. The bytes 0, 128 and 255 give Size 3 and about 0.5 for the input
// 0.5. With fewer, only Default leaves an entry; Unset and Identity write nothing here.
void SetFunction(TTavroPdfDoc& doc, const IPtr<IPdfDict>& state, const char* key, const DeviceFunction& function) {
    if (function.samples.size() < 2) {
        if (function.mode == DeviceFunction::Default) state->Set(key, NewPdfName("Default"));
        return;
    }
    const IPtr<IPdfStreamObj> stream = NewDataStream(function.samples, 0);
    const IPtr<IPdfArray> size = NewPdfArray();
    size->Append(NewPdfInt(static_cast<int64_t>(function.samples.size())));
    stream->Set("FunctionType", NewPdfInt(0));
    stream->Set("Domain", MakeRealArray({0, 1}));
    stream->Set("Range", MakeRealArray({0, 1}));
    stream->Set("Size", size);
    stream->Set("BitsPerSample", NewPdfInt(8));
    // A PDF stream has to be an indirect object, so it cannot stand in the state's dictionary
    // itself.
    state->Set(key, AddIndirectObject(doc, stream));
}

IPtr<IPdfDict> Halftone(const HalftoneScreen& screen) {
    constexpr const char* kSpots[] = {"SimpleDot", "Line", "Round", "Ellipse", "Diamond", "Square", "Cross"};
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Halftone"));
    dict->Set("HalftoneType", NewPdfInt(1));
    dict->Set("Frequency", NewPdfReal(screen.frequency));
    dict->Set("Angle", NewPdfReal(screen.angle));
    // Set first so that it remains when the spot is outside the table; spot 4 replaces it with
    // Diamond.
    dict->Set("SpotFunction", NewPdfName(kSpots[0]));
    SetNamed(dict, "SpotFunction", kSpots, screen.spot);
    return dict;
}

void SetSoftMask(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& state, const SoftMaskSettings& mask) {
    const TemplateRecord* form = FindTemplate(doc, mask.form);
    if (!form) return;
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Mask"));
    dict->Set("S", NewPdfName(mask.luminosity ? "Luminosity" : "Alpha"));
    dict->Set("G", NewPdfRef(form->object, 0));
    // Red is the lowest byte: 0x000080FF gives 1 for red, about 0.5 for green and 0 for blue.
    const auto part = [&](int shift) { return (mask.backdrop >> shift & 0xFF) / 255.0; };
    // The backdrop matters to luminosity masks only and has to be in the colour space of the
    // group, hence the template's colour mode.
    if (mask.luminosity) dict->Set("BC", ColorInMode({part(0), part(8), part(16)}, form->options.groupColorMode));
    state->Set("SMask", dict);
}

// Takes over a mask only if it is a dictionary; the name None in the other state is not copied.
void CopySoftMask(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& state, int32_t otherState) {
    const int32_t index = FindExtGState(doc, otherState);
    if (index < 0) return;
    const int32_t object = doc.resources->extGStates[static_cast<size_t>(index)].object;
    const IPtr<IPdfDict> other = AsDict(doc.objects.Get(static_cast<uint32_t>(object)));
    if (const IPtr<IPdfDict> mask = AsDict(other->Get("SMask"))) state->Set("SMask", mask);
}

void SetEntriesWithObjects(TTavroPdfDoc& doc, const IPtr<IPdfDict>& state, const ExtGStateSettings& settings) {
    SetFunction(doc, state, "TR2", settings.transfer);
    // Samples given along with Identity have already made a TR2, which then stands alone.
    if (settings.transfer.mode == DeviceFunction::Identity && !state->Has("TR2"))
        state->Set("TR", NewPdfName("Identity"));
    SetFunction(doc, state, "BG2", settings.blackGeneration);
    SetFunction(doc, state, "UCR2", settings.undercolorRemoval);
    if (settings.defaultHalftone) state->Set("HT", NewPdfName("Default"));
    // Comes after the default halftone, so that a screen of its own replaces it.
    if (settings.halftone) state->Set("HT", Halftone(*settings.halftone));
    if (settings.softMask && !settings.noSoftMask) SetSoftMask(doc, state, *settings.softMask);
    // Has to come last: a mask found there replaces the one set above and also the None that
    // NewExtGState wrote.
    CopySoftMask(doc, state, settings.softMaskState);
}

}  // namespace

IPtr<IPdfDict> NewExtGState(const ExtGStateSettings& settings) {
    const IPtr<IPdfDict> state = NewPdfDict();
    const auto setFlag = [&](const char* key, int32_t flag) {
        // Any other value, such as the preset -1, writes no key, so the setting in force stays.
        if (flag == 0 || flag == 1) state->Set(key, NewPdfBool(flag == 1));
    };
    state->Set("Type", NewPdfName("ExtGState"));
    state->Set("ca", NewPdfReal(std::clamp(settings.fillAlpha, 0.0, 1.0)));
    state->Set("CA", NewPdfReal(std::clamp(settings.strokeAlpha, 0.0, 1.0)));
    // Numbers count from 1 here and from 0 in the table, so 1 picks its first name. Normal stays
    // for a number beyond the table.
    if (settings.blendMode != 0) {
        state->Set("BM", NewPdfName("Normal"));
        SetNamed(state, "BM", kBlendModes, settings.blendMode - 1);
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
    SetNamed(state, "RI", kRenderingIntents, settings.renderingIntent);
    if (settings.noSoftMask) state->Set("SMask", NewPdfName("None"));
    return state;
}

int32_t CreateExtGState(TTavroPdfDoc& doc, const ExtGStateSettings& settings) {
    const IPtr<IPdfDict> state = NewExtGState(settings);
    SetEntriesWithObjects(doc, state, settings);
    doc.resources->extGStates.push_back({static_cast<int32_t>(doc.objects.Append(state))});
    // Taken after the entry is added, so the first state gets 1.
    return static_cast<int32_t>(doc.resources->extGStates.size());
}

bool SetExtGState(TTavroPdfDoc& doc, int32_t handle) {
    const int32_t index = FindExtGState(doc, handle);
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    // Without content to write to, or with an unknown handle, nothing is written and no resource
    // is named.
    if (!target || index < 0) return false;
    const int32_t object = doc.resources->extGStates[static_cast<size_t>(index)].object;
    target->content(ResourceName(doc, target->page, "ExtGState", "GS", object), "gs");
    return true;
}

}  // namespace tavro
