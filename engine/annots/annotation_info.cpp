/*
 * Reads the dictionary of one annotation into the flat record that callers get, and finds the file
 * that an attachment holds or a link names. ReadAnnotInfo sets the type first, because the helpers
 * choose keys and defaults by it, and then lets them fill in look, texts and points from the same
 * dictionary. Where the entries leave something unsaid, the picture that the annotation shows is
 * asked afterwards and completes or corrects the record. No entry of a dictionary is set here.
 */
#include "engine/annots/annotation_info.h"

#include "engine/annots/annotation_entries.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/appearance/shown_things.h"
#include "engine/content/operators/optional_content.h"
#include "engine/document/annotations.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/rich_text.h"

namespace tavro {
namespace {

std::vector<float> Floats(const std::vector<double>& numbers) {
    return {numbers.begin(), numbers.end()};
}

// Coordinates come in pairs, so a last number without a partner is dropped: five numbers give 5 /
// 2 * 2 = 4.
std::vector<float> Pairs(const ObjectSource& table, const IPtr<IPdfObj>& array) {
    std::vector<float> numbers = Floats(table.Numbers(array));
    numbers.resize(numbers.size() / 2 * 2);
    return numbers;
}

// The first reason that applies is given: a flag counts before a layer, and a layer before the
// document's switch for comments.
TAnnotHiding HidingOf(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict, int32_t flags) {
    const ObjectSource table(&doc.objects);
    if (flags & (kAnnotHidden | kAnnotNoView)) return kHiddenByFlags;
    if (dict->Has("OC") && !DocumentLayers(doc).IsVisible(table, dict->Get("OC"))) return kHiddenByLayer;
    return doc.annots->hidesComments && CarriesRemark(table.NameKey(dict, "Subtype")) ? kHiddenWithComments
                                                                                      : kAnnotShown;
}

void ReadLook(const ObjectSource& table, const IPtr<IPdfDict>& dict, TAnnotationInfo& info) {
    info.flags = static_cast<int32_t>(table.IntKey(dict, "F", 0));
    info.color = ColorEntry(table, dict, "C");
    info.interiorColor = ColorEntry(table, dict, "IC");
    info.opacity = static_cast<float>(AnnotOpacity(table, dict));
    const AnnotBorder border = ReadAnnotBorder(table, dict);
    info.borderWidth = static_cast<float>(border.width);
    info.borderStyle = border.style;
    info.dashes = Floats(border.dashes);
    info.borderEffect = border.cloudIntensity;
    std::tie(info.startEnding, info.endEnding) = ReadLineEndings(table, dict);
    info.iconName = table.NameKey(dict, "Name");
    // A note without /Name has the usual icon; any other type is looked up with the empty name.
    const bool isUsualNote = info.type == kTypeText && info.iconName.empty();
    info.icon = isUsualNote ? kNoteNote : AnnotIconIndex(table.NameKey(dict, "Subtype"), info.iconName);
}

void ReadTexts(const ObjectSource& table, const IPtr<IPdfDict>& dict, TAnnotationInfo& info) {
    info.author = AnnotTextEntry(table, dict, "T");
    info.contents = AnnotTextEntry(table, dict, "Contents");
    if (info.contents.empty() && dict->Has("RC"))
        info.contents = base::PlainTextOfRichText(AnnotTextEntry(table, dict, "RC"));
    info.name = AnnotTextEntry(table, dict, "NM");
    info.subject = AnnotTextEntry(table, dict, "Subj");
    info.reviewState = AnnotTextEntry(table, dict, "State");
    info.creationDate = NarrowPdfText(GetStringBytes(table.ResolveKey(dict, "CreationDate")));
    info.modificationDate = NarrowPdfText(GetStringBytes(table.ResolveKey(dict, "M")));
    info.intent = table.NameKey(dict, "IT");
    info.uri = GetStringBytes(table.ResolveKey(table.ResolveKeyDict(dict, "A"), "URI"));
}

// The words of a text box that has them in its picture alone.
std::u16string ShownWords(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfStreamObj> form = AsStream(table.ResolveKey(table.ResolveKeyDict(dict, "AP"), "N"));
    // A form with our own mark shows nothing but the entries, and these have just been found
    // empty, so only a form without it is read.
    return form && !form->Has(kGeneratedKey) ? WhatFormShows(doc.cache, table, form)->text : u"";
}

void ReadPoints(const ObjectSource& table, const IPtr<IPdfDict>& dict, TAnnotationInfo& info) {
    info.vertices = Pairs(table, dict->Get(info.type == kTypeLine       ? "L"
                                           : info.type == kTypeFreeText ? "CL"
                                                                        : "Vertices"));
    info.quadPoints = Pairs(table, dict->Get("QuadPoints"));
    const IPtr<IPdfArray> strokes = table.ResolveKeyArray(dict, "InkList");
    // A stroke without usable pairs stays as an empty one, so that places here match those in
    // /InkList, by which SetInkStroke counts.
    for (uint32_t i = 0; strokes && i < strokes->Size(); ++i) info.strokes.push_back(Pairs(table, strokes->Get(i)));
}

}  // namespace

TAnnotationInfo ReadAnnotInfo(TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict>& dict = annot.dict;
    TAnnotationInfo info;
    info.type = AnnotType(doc, annot);
    info.page = annot.PageIndex() + 1;
    // Index 0 gives page 1 and not deleted; index -1 gives page 0, which marks the annotation as
    // deleted, with -1 for true.
    info.deleted = info.page ? 0 : -1;
    info.rect = ShownAnnotRect(table, dict, annot.page ? annot.page->Geometry().Rotate() : 0);
    info.box = dict->Has("RD") ? AnnotInnerRect(table, dict) : info.rect;
    ReadLook(table, dict, info);
    // ReadLook must have run, as this only fills a gap that it left: without /IC, the present
    // appearance tells how the ends of a line are filled.
    if (info.interiorColor == kNoColor && IsLineType(info.type))
        info.interiorColor =
            UnsaidFillOfEnds(doc.cache, table, dict, AsStream(table.Resolve(ShownAppearance(table, dict))));
    info.hiding = HidingOf(doc, dict, info.flags);
    ReadTexts(table, dict, info);
    info.fileName = AnnotFileName(doc, annot);
    // Comes after ReadTexts, so the picture is read only when neither /Contents nor /RC gave
    // words.
    if (info.type == kTypeFreeText && info.contents.empty()) info.contents = ShownWords(doc, dict);
    if (info.type == kTypeFreeText && HasUnseenBorder(doc, annot)) info.borderWidth = 0;
    ReadPoints(table, dict, info);

    const auto linked = [&](const char* key) {
        const AnnotRecord* other = AnnotOfObject(doc, RefObjNum(dict->Get(key)));
        return other ? other->handle : 0;
    };
    const AnnotRecord* popup = PopupOf(doc, annot);
    info.popup = popup ? popup->handle : 0;
    info.parent = info.type == kTypePopup ? linked("Parent") : 0;
    info.inReplyTo = linked("IRT");
    // /RT alone groups nothing: the annotation that /IRT names must be found too.
    info.isGrouped = info.inReplyTo && table.NameKey(dict, "RT") == "Group";
    // The popup's own /Open wins over that of its annotation, which counts when the popup has
    // none.
    const bool popupSays = popup && popup->dict->Has("Open");
    info.open = GetBoolOr(table.ResolveKey(popupSays ? popup->dict : dict, "Open"), false) ? -1 : 0;
    return info;
}

std::u16string AnnotFileName(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    const bool isLink = AnnotType(doc, annot) == kTypeFileLink;
    const IPtr<IPdfObj> specification =
        isLink ? table.ResolveKey(table.ResolveKeyDict(annot.dict, "A"), "F") : table.ResolveKey(annot.dict, "FS");
    // A file specification is a dictionary or a plain string; the string is the name itself.
    const IPtr<IPdfDict> dict = AsDict(specification);
    if (!dict) return PdfTextToWide(GetStringBytes(specification));
    const std::u16string unicode = AnnotTextEntry(table, dict, "UF");
    return unicode.empty() ? AnnotTextEntry(table, dict, "F") : unicode;
}

IPtr<IPdfStreamObj> AnnotFileStream(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> files = table.ResolveKeyDict(table.ResolveKeyDict(annot.dict, "FS"), "EF");
    // Here /F comes first, though the name prefers /UF, which is tried only when /F is missing.
    return AsStream(table.ResolveKey(files, files && files->Has("F") ? "F" : "UF"));
}

bool ReadAnnotFile(const TTavroPdfDoc& doc, const AnnotRecord& annot, std::string& bytes) {
    const IPtr<IPdfStreamObj> file = AnnotFileStream(doc, annot);
    if (!file) return false;
    // A failed decoding becomes an empty string, so an empty file counts as a failure too. Without
    // a stream the caller's bytes stay untouched.
    bytes = ObjectSource(&doc.objects).GetWholeStream(file).value_or("");
    return !bytes.empty();
}

}  // namespace tavro
