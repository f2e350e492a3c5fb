#include "engine/sign/reading/later_changes.h"

#include <algorithm>
#include <set>
#include <string_view>

#include "engine/cos/xref.h"
#include "engine/sign/reading/annotation_changes.h"
#include "engine/sign/reading/appended_updates.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

using Keys = std::vector<std::string_view>;

// What may differ at each place that all documents have. What a walk goes into is judged there; the rest says nothing
// of the document. All that stands in no row is a change.
const Keys kOfCatalog = {"Pages",      "AcroForm", "Metadata",  // walked into
                         "DSS",                                 // validation data (12.8.4.3)
                         "Extensions", "Version"};
const Keys kOfInfo = {"ModDate", "Producer"};
const Keys kOfPageNode = {"Kids", "Parent"};
const Keys kOfPage = {"Annots", "Parent",  // walked into
                      "LastModified"};

// The texts of an XMP packet that describe the document. Dates, identifiers and names of programs change with any save.
void CollectDescription(const base::XmlElement& element, std::string& text) {
    constexpr std::string_view kTexts[] = {"title", "description", "subject", "creator", "rights", "Keywords"};
    const auto collect = [&](const auto& self, const base::XmlElement& from) -> void {
        text += from.name + '=' + from.text + '\n';
        for (const base::XmlElement& child : from.children) self(self, child);
    };
    if (std::ranges::count(kTexts, element.name)) return collect(collect, element);
    for (const auto& [name, value] : element.attributes) {
        if (std::ranges::count(kTexts, name)) text += name + '=' + value + '\n';
    }
    for (const base::XmlElement& child : element.children) CollectDescription(child, text);
}

std::string DescriptionIn(const ObjectSource& source, const IPtr<IPdfObj>& metadata) {
    std::string text;
    if (const auto packet = base::ParseXml(source.GetDecodedStream(metadata))) CollectDescription(*packet, text);
    return text;
}

class DocumentComparison {
  public:
    DocumentComparison(Revisions& revisions, ChangeNotes& notes, std::span<const KnownSignature> signatures)
        : revisions_(revisions),
          pictures_(*revisions.before.File()),
          fields_(revisions, notes, pictures_, signatures),
          annotations_(revisions, notes, pictures_, fields_) {}

    bool AllowsAll() {
        const IPtr<IPdfDict> oldTrailer = revisions_.before.File()->GetTrailer(),
                             trailer = revisions_.now.File()->GetTrailer();
        const IPtr<IPdfDict> old = AsDict(revisions_.Before(oldTrailer->Get("Root"))),
                             catalog = AsDict(revisions_.Now(trailer->Get("Root")));
        if (!old || !catalog || !revisions_.IsSame(oldTrailer->Get("Encrypt"), trailer->Get("Encrypt"))) return false;
        // The first half of /ID is a part of the key.
        const auto id = [](const ObjectSource& source, const IPtr<IPdfDict>& from) {
            const IPtr<IPdfArray> halves = source.ResolveKeyArray(from, "ID");
            return halves ? GetStringBytes(source.Resolve(halves->Get(0))) : std::string();
        };
        if (trailer->Has("Encrypt") && id(revisions_.before, oldTrailer) != id(revisions_.now, trailer)) return false;

        if (!MatchPages(old->Get("Pages"), catalog->Get("Pages"))) return false;
        for (size_t i = 0; i < pages_.size(); ++i)
            annotations_.MatchPage(static_cast<int32_t>(i), pages_[i].old, pages_[i].later);
        fields_.MatchFields();

        if (!revisions_.HasSameEntries(old, catalog, kOfCatalog) || !fields_.AllowsForm()) return false;
        for (size_t i = 0; i < pages_.size(); ++i) {
            const auto& [before, now] = pages_[i];
            if (!revisions_.HasSameEntries(before, now, kOfPage) || !annotations_.AllowsPage(static_cast<int32_t>(i)))
                return false;
        }
        const IPtr<IPdfDict> oldInfo = revisions_.before.ResolveKeyDict(oldTrailer, "Info"),
                             info = revisions_.now.ResolveKeyDict(trailer, "Info"), none = NewPdfDict();
        return revisions_.HasSameEntries(oldInfo ? oldInfo : none, info ? info : none, kOfInfo) &&
               DescriptionIn(revisions_.before, old->Get("Metadata")) ==
                   DescriptionIn(revisions_.now, catalog->Get("Metadata"));
    }

  private:
    struct Page {
        IPtr<IPdfDict> old, later;
    };

    // Goes down both page trees at once. Readers find pages by /Kids, /Count and /Parent, so all of these have to
    // agree.
    bool MatchPages(const IPtr<IPdfObj>& oldRoot, const IPtr<IPdfObj>& root) {
        struct Node {
            IPtr<IPdfObj> old, later, oldParent, parent;
        };
        constexpr size_t kMostPages = 200'000;
        std::vector<Node> open{{oldRoot, root, nullptr, nullptr}};
        std::vector<std::pair<IPtr<IPdfDict>, IPtr<IPdfDict>>> nodes;
        std::set<int32_t> walked;
        while (!open.empty()) {
            const Node node = std::move(open.back());
            open.pop_back();
            const IPtr<IPdfDict> old = AsDict(revisions_.Before(node.old)), later = AsDict(revisions_.Now(node.later));
            if (!old || !later) {
                if (old || later) return false;
                continue;
            }
            if (RefObjNum(later->Get("Parent")) != RefObjNum(node.parent) &&
                RefObjNum(old->Get("Parent")) == RefObjNum(node.oldParent)) {
                return false;
            }
            revisions_.Match(node.old, node.later);
            const IPtr<IPdfArray> oldKids = revisions_.before.ResolveKeyArray(old, "Kids"),
                                  kids = revisions_.now.ResolveKeyArray(later, "Kids");
            if (!oldKids != !kids || pages_.size() > kMostPages) return false;
            if (!kids) {
                pages_.push_back({old, later});
                continue;
            }
            if (oldKids->Size() != kids->Size()) return false;
            if (RefObjNum(node.old) && !walked.insert(RefObjNum(node.old)).second) continue;
            nodes.emplace_back(old, later);
            for (auto i = static_cast<uint32_t>(kids->Size()); i-- > 0;)
                open.push_back({oldKids->Get(i), kids->Get(i), node.old, node.later});
        }
        return std::ranges::all_of(
            nodes, [&](const auto& node) { return revisions_.HasSameEntries(node.first, node.second, kOfPageNode); });
    }

    Revisions& revisions_;
    PagePictures pictures_;
    FieldChanges fields_;
    AnnotationChanges annotations_;
    std::vector<Page> pages_;
};

}  // namespace

LaterChanges FindLaterChanges(const IPtr<IPdfStream>& file, PdfParserContext& now, int64_t signedLength,
                              const std::string& password, std::span<const KnownSignature> signatures) {
    const LaterChanges kAnything{.goFurther = true};
    if (now.repairMode || !AreUpdatesOrderly(file, now, signedLength)) return kAnything;
    const IPtr<IPdfStream> signedFile =
        NewMemoryPdfStreamFromBytes(MemoryStreamBytes(file), static_cast<uint64_t>(signedLength));
    PdfParserContext before(signedFile, password, 1);
    std::unique_ptr<XrefTable> signedPlaces = LoadXref(signedFile), places = LoadXref(file);
    if (!signedPlaces || !places || !before.hasTrailer || before.repairMode) return kAnything;

    std::vector<KnownSignature> later;
    std::ranges::copy_if(signatures, std::back_inserter(later), [&](const KnownSignature& signature) {
        return !signature.isBroken && signature.signedEnd > signedLength;
    });
    Revisions revisions(before, std::move(signedPlaces), now, std::move(places));
    ChangeNotes notes{ChangeRights(before)};
    if (revisions.HasOtherLengths(signedFile) || !DocumentComparison(revisions, notes, later).AllowsAll())
        return kAnything;
    // What could not be read may be anything.
    if (before.repairMode || now.repairMode) return kAnything;

    LaterChanges found{.hasNewComments = notes.hasNewComments, .hasOtherComments = notes.hasOtherComments};
    for (const auto& [field, change] : notes.fields)
        (change == FieldChange::FilledIn ? found.filledIn : found.overwritten).push_back(field);
    for (const auto& [field, page] : notes.signatures) found.signatures.push_back({field, page});
    return found;
}

}  // namespace tavro
