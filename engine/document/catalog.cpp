/*
 * Adds and reads the records that belong to the document as a whole. The adding functions append
 * to vectors of doc.catalog and doc.outline, and what they return is a number counted from 1 into
 * that vector. Information entries are held by key code, which the name table turns into
 * dictionary keys and back. RenewModificationDate writes through SetDocInfo and patches the XMP
 * packet as well. An embedded file is looked up by its number, and its bytes come from the record
 * or, for an imported one, out of the object table. No locks are taken here.
 */
#include "engine/document/catalog.h"

#include <algorithm>

#include "engine/api/documents.h"
#include "engine/cos/filters.h"
#include "engine/cos/security.h"
#include "engine/document/records/outline_records.h"
#include "engine/document/records/output_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/document/values/xmp_prefix.h"

namespace tavro {
namespace {

// The position of a name is its key code: InfoKeyName indexes the table and InfoKeyFromName
// returns the position found. Moving an entry changes the meaning of stored codes, for instance 5
// for Title and 11 for ModDate.
constexpr std::string_view kInfoKeys[] = {
    "Author",       "Creator", "Keywords",        "Producer", "Subject",
    "Title",        "Company", "GTS_PDFXVersion", "",         "GTS_PDFXConformance",
    "CreationDate", "ModDate"};

// In UTF-16 the bytes of a slash are also halves of other characters.
std::string LastPartOfPath(std::string_view path) {
    // Without a slash find_last_of gives npos, and npos + 1 wraps to 0, so the whole name is kept.
    // For "docs/a.txt" the slash is at 4 and the copy starts at 5.
    if (!path.starts_with("\xFE\xFF")) return std::string(path.substr(path.find_last_of("/\\") + 1));
    const std::u16string text = PdfTextToWide(path);
    return Utf16ToPdfTextString(text.substr(text.find_last_of(u"/\\") + 1));
}

const EmbeddedFileRecord* EmbeddedFileAt(const TTavroPdfDoc& doc, uint32_t number) {
    const std::vector<EmbeddedFileRecord>& files = doc.catalog->embeddedFiles;
    // Numbers start at 1, so 0 must be refused before the subtraction. A record with an empty name
    // answers as if there were none, yet it keeps its place, and the numbers after it don't shift.
    if (number < 1 || number > files.size() || files[number - 1].name.empty()) return nullptr;
    return &files[number - 1];
}

}  // namespace

int32_t AddBookmark(TTavroPdfDoc& doc, const std::u16string& title, int32_t parent, int32_t page, bool open) {
    if (!doc.isOpen) return 0;
    OutlineEntry entry;
    entry.title = title;
    // Taken before the entry is appended, hence the + 1: with three entries the new handle is 4,
    // the same number that is returned below.
    entry.handle = CountOf(doc.outline->entries) + 1;
    entry.parent = std::max(parent, 0);
    entry.page = page;
    entry.open = open;
    doc.outline->entries.push_back(std::move(entry));
    return CountOf(doc.outline->entries);
}

int32_t AddNamedDest(TTavroPdfDoc& doc, const NamedDest& dest) {
    if (dest.name.empty()) return 0;
    doc.catalog->namedDests.push_back(dest);
    return CountOf(doc.catalog->namedDests);
}

int32_t AddPageLabel(TTavroPdfDoc& doc, const PageLabelRecord& label) {
    doc.catalog->pageLabels.push_back(label);
    return CountOf(doc.catalog->pageLabels);
}

int32_t AddDocumentScript(TTavroPdfDoc& doc, const DocumentScript& script) {
    std::vector<DocumentScript>& scripts = doc.catalog->scripts;
    const auto same = std::find_if(scripts.begin(), scripts.end(),
                                   [&](const DocumentScript& other) { return other.name == script.name; });
    if (same == scripts.end()) {
        scripts.push_back(script);
        return CountOf(scripts);
    }
    *same = script;
    // A replaced script keeps its place, so this is its own number and not the count: the third of
    // five gives 3.
    return static_cast<int32_t>(same - scripts.begin()) + 1;
}

int32_t AddEmbeddedFile(TTavroPdfDoc& doc, std::string_view path, const std::string& description, std::string data) {
    if (path.empty()) return 0;
    EmbeddedFileRecord file;
    file.name = LastPartOfPath(path);
    file.description = description;
    file.data = std::move(data);
    doc.catalog->embeddedFiles.push_back(std::move(file));
    return CountOf(doc.catalog->embeddedFiles);
}

std::string_view InfoKeyName(int32_t key) {
    return key >= 0 && static_cast<size_t>(key) < std::size(kInfoKeys) ? kInfoKeys[key] : std::string_view();
}

int32_t InfoKeyFromName(std::string_view name) {
    const auto found = std::find(std::begin(kInfoKeys), std::end(kInfoKeys), name);
    return found == std::end(kInfoKeys) ? int32_t{kInfoUnnamed} : static_cast<int32_t>(found - std::begin(kInfoKeys));
}

bool SetDocInfo(TTavroPdfDoc& doc, int32_t key, const std::string& value) {
    if (!doc.isOpen) return false;
    std::vector<InfoEntry>& info = doc.catalog->info;
    // A key has one entry at most. A second value for it overwrites the first in place, so the
    // entries stay in the order in which their keys were first set.
    const auto same = std::find_if(info.begin(), info.end(), [&](const InfoEntry& entry) { return entry.key == key; });
    if (same == info.end()) {
        info.push_back({key, value});
    } else {
        same->value = value;
    }
    return true;
}

std::string GetInfoEntry(const TTavroPdfDoc& doc, int32_t key) {
    for (const InfoEntry& entry : doc.catalog->info) {
        if (entry.key == key) return entry.value;
    }
    return {};
}

// Replaces a date in an XMP packet, where it is an element or an attribute.
static void ReplaceXmpDate(std::string& packet, const std::string& name, const std::string& date) {
    // Each form is paired with the character that ends its value. In each form only the first
    // match is changed, the closing character stays, and a packet without the date gets none
    // added.
    const std::pair<std::string, char> forms[] = {{"<" + name + ">", '<'}, {name + "=\"", '"'}, {name + "='", '\''}};
    for (const auto& [opening, closing] : forms) {
        const size_t found = packet.find(opening);
        if (found == std::string::npos) continue;
        const size_t begin = found + opening.size(), end = packet.find(closing, begin);
        if (end != std::string::npos) packet.replace(begin, end - begin, date);
    }
}

bool RenewModificationDate(TTavroPdfDoc& doc) {
    std::string date, isoDate;
    // The two formats read the clock separately. The PDF date is therefore taken again afterwards:
    // if it went from second 59 to second 0 in between, the pair may disagree and both are made
    // anew.
    do {  // both name the same second
        date = FormatPdfDateNow();
        isoDate = FormatIsoDateNow();
    } while (date != FormatPdfDateNow());
    // A packet can bind the namespace to a prefix of its own, and the dates must be searched under
    // that one; "xmp" is the fallback when no prefix is declared.
    const std::string declared = DeclaredXmpPrefix(doc.output->XmpMetadata, kBasicXmpUri);
    for (const char* name : {":ModifyDate", ":MetadataDate"}) {
        ReplaceXmpDate(doc.output->XmpMetadata, (declared.empty() ? "xmp" : declared) + name, isoDate);
    }
    return SetDocInfo(doc, kInfoModDate, date);
}

bool GetEmbeddedFileName(const TTavroPdfDoc& doc, uint32_t number, std::string& name) {
    const EmbeddedFileRecord* file = EmbeddedFileAt(doc, number);
    // The output is overwritten on failure too, so the caller doesn't keep the name of an earlier
    // file.
    name = file ? file->name : std::string();
    return file != nullptr;
}

bool GetEmbeddedFileData(const TTavroPdfDoc& doc, uint32_t number, std::string& data) {
    const EmbeddedFileRecord* file = EmbeddedFileAt(doc, number);
    data = file ? file->data : std::string();
    // A file without an imported specification is complete in its record. For the others the
    // record only points to a dictionary in the object table, and the bytes are fetched from
    // there.
    if (!file || !file->importedSpec) return file != nullptr;
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> files =
        table.ResolveKeyDict(AsDict(table.GetObject(static_cast<uint32_t>(file->importedSpec))), "EF");
    const IPtr<IPdfObj> stream = table.ResolveKey(files, "F");
    // The stream under F is preferred, and UF is asked only when F is not a stream. If the stream
    // can't be had whole, the answer is false and `data` keeps what the record held.
    std::optional<std::string> whole = table.GetWholeStream(AsStream(stream) ? stream : table.ResolveKey(files, "UF"));
    if (whole) data = std::move(*whole);
    return whole.has_value();
}

std::optional<uint64_t> EmbeddedFileSize(const ObjectSource& source, const IPtr<IPdfObj>& stream, uint64_t& budget) {
    constexpr uint64_t kSmall = uint64_t{2} << 20;
    const IPtr<IPdfStreamObj> file = AsStream(source.Resolve(stream));
    // The default of -1 makes a missing size look like a negative one; both go on to the counting
    // below. A stated size is believed without reading the stream and costs no budget.
    const int64_t stated = source.IntKey(source.ResolveKeyDict(file, "Params"), "Size", -1);
    if (stated >= 0) return stated;
    // Without a filter the stored bytes are the file, so their number is the answer.
    if (file && !file->Has("Filter")) return file->DataSize();
    const uint64_t most = std::min(budget, kSmall);
    // The encoded bytes count against the allowance too. A stream that would use it up by itself
    // is refused before decoding, and so is any stream when the budget is 0.
    if (!file || IsLocked(*file) || file->DataSize() >= most) return {};
    uint64_t left = most - file->DataSize();
    const auto resolve = [&](const IPtr<IPdfObj>& value) { return source.Resolve(value); };
    const uint64_t size = DecodeStreamFilters(file, resolve, nullptr, &left).size();
    // Charges the encoded size and what decoding took. With a budget of 5,000,000 the allowance is
    // 2,097,152; 500,000 encoded bytes leave 1,597,152, and if decoding takes 1,000,000 of these,
    // 1,500,000 are charged and 3,500,000 remain. With nothing left the decoding may have been cut
    // short, so no size is given.
    budget -= most - left;
    return left ? std::optional(size) : std::nullopt;
}

void SetPageLayout(TTavroPdfDoc& doc, int32_t layout) {
    // A value outside the range is ignored, and the layout set before stays.
    if (layout >= 0 && layout <= 6) doc.catalog->pageLayout = layout;
}

void SetPageMode(TTavroPdfDoc& doc, int32_t mode) {
    if (mode >= 0 && mode <= 5) doc.catalog->pageMode = mode;
}

void AddViewerPreferences(TTavroPdfDoc& doc, int32_t flags) {
    doc.catalog->viewer.flags |= flags;
}

void SetDocFlags(TTavroPdfDoc& doc, uint32_t flags) {
    doc.flags = flags;
    // These bits are only added: setting the document flags again without incremental signing does
    // not take them out of the import flags, and Clear keeps them as well.
    if (flags & kDocSignIncrementally) doc.import->flags |= 0x8FFFFFFE;
}

}  // namespace tavro
