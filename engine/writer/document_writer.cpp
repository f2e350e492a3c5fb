#include "engine/writer/document_writer.h"

#include <algorithm>

#include "engine/cos/security.h"
#include "engine/cos/serialize.h"
#include "engine/cos/xref_writer.h"
#include "engine/document/fields.h"
#include "engine/document/held_back_fields.h"
#include "engine/document/structure.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/placed_images.h"
#include "engine/import/opened_source.h"
#include "engine/writer/changed_marks.h"
#include "engine/writer/encryption_scope.h"
#include "engine/writer/used_resources.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

constexpr const char* kVersions[] = {"1.0", "1.1", "1.2", "1.3", "1.4", "1.5", "1.6", "1.7", "2.0"};
constexpr int32_t kFirstWithObjectStreams = 5, kUsualVersion = 7;

std::string_view VersionText(const TTavroPdfDoc& doc, FileLayout layout) {
    const bool isCompact = layout == FileLayout::Compact;
    const int32_t wanted = doc.output->versionCode;
    if (static_cast<size_t>(wanted) < std::size(kVersions)) {
        return kVersions[isCompact ? std::max(wanted, kFirstWithObjectStreams) : wanted];
    }
    return kVersions[std::max(doc.import->versionCode, isCompact ? kFirstWithObjectStreams : kUsualVersion)];
}

PageChoice ChoosePages(const TTavroPdfDoc& doc, const std::vector<int32_t>& pages) {
    if (!std::ranges::all_of(pages, [&](int32_t page) { return doc.PageAt(page); })) {
        throw StreamError("There is no such page");
    }
    return pages.empty() ? PageChoice(doc.PageCount()) : PageChoice(doc.PageCount(), pages);
}

EncryptionScope Protect(const TTavroPdfDoc& doc, const WriteOptions& options, const std::string& id) {
    if (!options.keepsProtection)
        return {options.encryption.value_or(doc.output->encryption), id, options.leavesMetadataPlain,
                SecurityOfSource(doc)};
    if (!doc.import->primary) throw StreamError("The protection of the opened file is no longer known");
    return {*doc.import->primary->parser, id};
}

// How the objects in the file differ from those of the document.
void SetUpCarrying(SaveContext& save) {
    CarriedObjects& carried = save.carried;
    carried.dropsUnusedResources = MayHaveUnusedResources(save.doc, save.choice);
    carried.dropsGroups = save.authored.forbidsTransparencyGroups;
    if (save.authored.needsFontPrograms) EmbedStandardFonts(save);
    PruneFields(save.doc, save.choice, carried.changes);
    for (const int32_t field : save.doc.forms->importedNodes) {
        const auto changed = carried.changes.find(field);
        if (changed != carried.changes.end() && changed->second) NameFieldsOfActions(save.doc, AsDict(changed->second));
    }
    PruneStructure(save.doc, save.choice, FindChangedMarks(save.doc, save.choice), carried.changes);
    SubsetFonts(save.doc, carried.changes);
    DownsampleImages(save.doc, carried.changes);
}

void RefuseMissedData(MissedData missed) {
    switch (missed) {
        case MissedData::None:
            return;
        case MissedData::Locked:
            throw StreamError("An attachment is protected by a password and would be lost");
        case MissedData::ReadError:
            throw StreamError("A part of the opened file could not be read from its disk and would be lost");
        case MissedData::OverLimit:
            throw StreamError("A part of the opened file is too large to be read and would be lost");
    }
}

// Objects that cannot be read are left out like those of a damaged file, so the pages would be saved empty.
void RefuseChangedSource(const TTavroPdfDoc& doc) {
    if (const ImportSource* source = ChangedSource(doc)) {
        throw StreamError(source->path + " has been changed by another program, or could not be read");
    }
}

// Carries over what else the opened file's trailer names. The document from which a word processor has made the PDF
// stays out: it holds what was deleted since, and that program takes it only from the very file that it wrote.
void CarryTrailer(SaveContext& save, const IPtr<IPdfDict>& trailer) {
    const ImportSource* source = save.IsWholeFile() ? save.doc.import->primary.get() : nullptr;
    const IPtr<IPdfDict> old = source ? source->parser->GetTrailer() : nullptr;
    for (uint32_t i = 0; old && i < old->Count(); ++i) {
        const std::string key = old->KeyAt(i);
        constexpr std::string_view kMadeAnew[] = {"Root", "Info", "Encrypt", "ID"};
        constexpr std::string_view kOfSource[] = {"AdditionalStreams", "DocChecksum"};
        if (IsOfSection(key) || std::ranges::count(kMadeAnew, key) || std::ranges::count(kOfSource, key)) continue;
        if (const IPtr<IPdfObj> value = save.carried.Carry(source->Objects(), old->ValueAt(i)))
            trailer->Set(key, value);
    }
}

}  // namespace

void RefuseLosses(const TTavroPdfDoc& doc, bool keepsLockedAttachments) {
    RefuseChangedSource(doc);
    RefuseMissedData(doc.import->missedData);
    for (const auto& source : doc.import->sources) {
        const MissedData missed = source->parser->missedData;
        // Those of other files have other keys.
        const bool isKept = keepsLockedAttachments && source == doc.import->primary && missed == MissedData::Locked;
        if (!isKept) RefuseMissedData(missed);
    }
}

void WriteDocument(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, const WriteOptions& options) {
    const HeldBackFields heldBack(doc);
    const PageChoice choice = ChoosePages(doc, options.pages);
    RefuseChangedSource(doc);
    CompleteImport(doc, !choice.IsExcerpt());
    const std::string id = RandomBytes16();
    AuthoredParts authored(doc, choice, id, options.path);
    const EncryptionScope encryption = Protect(doc, options, id);
    if (encryption.IsActive() && authored.forbidsEncryption) {
        throw StreamError("This document cannot be encrypted");
    }
    const FileLayout layout = encryption.IsActive() ? FileLayout::Classic : options.layout;

    FileWriter file(out, VersionText(doc, layout), layout, doc.output->headerComments);
    if (encryption.LeavesMetadataPlain()) file.LeaveMetadataPlain();
    if (encryption.KeepsLockedAttachments()) file.KeepLockedAttachments();
    const uint32_t catalog = file.Allocate(), pageTree = file.Allocate();
    const uint32_t encrypt = encryption.IsActive() ? file.Allocate() : 0;
    if (encrypt) ExcludeObjectFromEncryption(encrypt);
    std::vector<uint32_t> pages(static_cast<size_t>(doc.PageCount()));
    for (const int32_t page : choice.Order()) pages[static_cast<size_t>(page)] = file.Allocate();

    CarriedObjects carried(doc, file, catalog, pages);
    SaveContext save{{doc, file, choice, pages}, carried, authored};
    save.layersAsShown = options.layersAsShown;
    SetUpCarrying(save);
    NumberAnnotations(save);
    NumberLayers(save);
    AddLinkedActions(save, catalog);
    authored.AddTo(save);
    save.threads = WriteThreads(save);
    WritePages(save, pageTree);
    WriteCatalog(save, catalog, pageTree);
    const uint32_t info = WriteInfo(save);
    const IPtr<IPdfDict> trailer = NewPdfDict();
    CarryTrailer(save, trailer);
    carried.WriteWaiting();
    RefuseLosses(doc, encryption.KeepsLockedAttachments());
    if (encrypt) file.Write(encrypt, encryption.Dictionary());

    const IPtr<IPdfArray> ids = NewPdfArray();
    ids->Append(NewPdfHexStr(encryption.FirstId()));
    ids->Append(NewPdfHexStr(id));
    trailer->Set("Root", Reference(catalog));
    if (info) trailer->Set("Info", Reference(info));
    if (encrypt) trailer->Set("Encrypt", Reference(encrypt));
    trailer->Set("ID", ids);
    file.Finish(trailer);
}

}  // namespace tavro
