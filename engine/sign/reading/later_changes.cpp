/*
 * Decides whether the part of a PDF that follows a signed revision only adds comments, filled-in
 * fields and signatures, or goes further. FindLaterChanges opens the first signedLength bytes as a
 * document of their own, and DocumentComparison sets it against today's file. It first pairs
 * pages, annotations and fields, then judges the catalog, the form, each page and the description
 * in turn. The first refusal ends the walk. Findings and the cause of a refusal gather in one
 * shared ChangeNotes, from which the result is put together at the end.
 */
#include "engine/sign/reading/later_changes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <string_view>

#include "engine/cos/xref.h"
#include "engine/document/values/pdf_text.h"
#include "engine/sign/reading/annotation_changes.h"
#include "engine/sign/reading/appended_updates.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

using Keys = std::vector<std::string_view>;

// What may differ at each place that all documents have. What a walk goes into is judged there; the rest says nothing
// of the document. All that stands in no row is a change.
const Keys kOfCatalog = {"Pages",      "AcroForm", "Metadata", "Perms",  // walked into
                         "DSS",                                          // validation data (12.8.4.3)
                         "Extensions", "Version"};
const Keys kOfPermissions = {"UR", "UR3"};  // usage rights, which end with the first change
// Title, Author and the other entries of the information dictionary are in no row, so changing one
// of them is refused.
const Keys kOfInfo = {"ModDate", "Producer"};
const Keys kOfPage = {"Annots",       "Parent",  // walked into
                      "LastModified", "Tabs",    "Resources",
                      "MediaBox",     "CropBox", "Rotate"};  // compared with what is inherited

// The texts that describe a document: in its XMP packet by their names, in any order. Dates, identifiers and names of
// programs change with any save.
using Description = std::multimap<std::string, std::string>;

// Hands the nearest known name down the tree, because XMP wraps a text in containers. With a title
// element around Alt around li, the words in li are filed under "title". Names are compared with
// their case, so the wrapper Description is not taken for the text description.
void AddDescription(const base::XmlElement& element, std::string_view of, Description& texts) {
    constexpr std::string_view kNames[] = {"title", "description", "subject", "creator", "rights", "Keywords"};
    const auto isText = [&](std::string_view name) { return std::ranges::count(kNames, name) > 0; };
    const std::string_view name = isText(element.name) ? element.name : of;
    const auto add = [&](std::string_view key, const std::string& text) {
        // Blank text is left out, otherwise the indentation between elements would count as a text
        // and another layout of the packet as a change.
        if (text.find_first_not_of(" \t\r\n") != text.npos) texts.emplace(key, text);
    };
    if (!name.empty()) add(name, element.text);
    // XMP may write a simple property as an attribute. An attribute counts only under its own
    // name, never under the inherited one, so a language mark on a title does not become a title.
    for (const auto& [key, value] : element.attributes) {
        if (isText(key)) add(key, value);
    }
    for (const base::XmlElement& child : element.children) AddDescription(child, name, texts);
}

// A packet that cannot be parsed gives the same empty result as one without texts. The catalog
// must not be null.
Description DescriptionIn(const ObjectSource& source, const IPtr<IPdfDict>& catalog) {
    Description texts;
    const auto packet = base::ParseXml(source.GetDecodedStream(catalog->Get("Metadata")));
    if (packet) AddDescription(*packet, "", texts);
    return texts;
}

// Meant for one run: AllowsAll fills pages_ and the notes and does not clear them first. It keeps
// references to the revisions and notes and hands the span of signatures on, so all three must
// outlive it.
class DocumentComparison {
  public:
    DocumentComparison(Revisions& revisions, ChangeNotes& notes, std::span<const KnownSignature> signatures)
        : revisions_(revisions),
          notes_(notes),
          pictures_(*revisions.before.File()),
          fields_(revisions, notes, pictures_, signatures),
          annotations_(revisions, notes, pictures_, fields_) {}

    // Reads what the notes have gathered, so it has to come after AllowsAll. Pages whose
    // description names no signature, field, comment or covering are dropped.
    std::vector<LaterOnPage> SeenChanges() {
        std::vector<LaterOnPage> pages;
        for (const auto& [index, added] : notes_.pages) {
            LaterOnPage page = Describe(pictures_, index, added);
            if (!page.signatures.empty() || !page.fields.empty() || page.comments || page.isCovered)
                pages.push_back(std::move(page));
        }
        return pages;
    }

    bool AllowsAll() {
        const IPtr<IPdfDict> oldTrailer = revisions_.before.File()->GetTrailer(),
                             trailer = revisions_.now.File()->GetTrailer();
        const IPtr<IPdfDict> old = AsDict(revisions_.Before(oldTrailer->Get("Root"))),
                             catalog = AsDict(revisions_.Now(trailer->Get("Root")));
        // These first checks return false without a cause, so the caller then learns only that the
        // changes go further.
        if (!old || !catalog || !revisions_.IsSame(oldTrailer->Get("Encrypt"), trailer->Get("Encrypt"))) return false;
        // The first half of /ID is a part of the key.
        const auto id = [](const ObjectSource& source, const IPtr<IPdfDict>& from) {
            const IPtr<IPdfArray> halves = source.ResolveKeyArray(from, "ID");
            return halves ? GetStringBytes(source.Resolve(halves->Get(0))) : std::string();
        };
        // Without encryption the ID has no part in reading the file, so it may differ there.
        if (trailer->Has("Encrypt") && id(revisions_.before, oldTrailer) != id(revisions_.now, trailer)) return false;

        if (!MatchPages(old->Get("Pages"), catalog->Get("Pages")))
            return notes_.Refuse(u"Pages were added, removed or exchanged.");
        // Every page and the form are matched before the first judgement below. Keep the two
        // passes apart, so that no page is judged while others are still unmatched.
        for (size_t i = 0; i < pages_.size(); ++i)
            annotations_.MatchPage(static_cast<int32_t>(i), pages_[i].old, pages_[i].later);
        fields_.MatchFields();

        // A missing dictionary stands for an empty one. Dropping a Perms that held only UR3
        // therefore passes, while adding one with any entry outside the list is a change.
        const auto permissions = [](const ObjectSource& source, const IPtr<IPdfDict>& from) {
            const IPtr<IPdfDict> dict = source.ResolveKeyDict(from, "Perms");
            return dict ? dict : NewPdfDict();
        };
        if (!revisions_.HasSameEntries(old, catalog, kOfCatalog) ||
            !revisions_.HasSameEntries(permissions(revisions_.before, old), permissions(revisions_.now, catalog),
                                       kOfPermissions)) {
            return notes_.Refuse(u"Something that belongs to the whole document was changed.");
        }
        if (!fields_.AllowsForm()) return notes_.Refuse(u"The form has other fields, or its fields work otherwise.");
        for (size_t i = 0; i < pages_.size(); ++i) {
            const auto& [before, now] = pages_[i];
            const auto index = static_cast<int32_t>(i);
            const std::u16string page = u"page " + base::IntToWide(index + 1);
            // The list lets Resources, the boxes and Rotate differ as written, and
            // HasSameAttributes then compares their effective values. Contents is not in the list,
            // so a changed page content is refused here.
            if (!revisions_.HasSameEntries(before, now, kOfPage) || !HasSameAttributes(index))
                return notes_.Refuse(u"What " + page + u" shows was changed.");
            if (!annotations_.AllowsPage(index))
                return notes_.Refuse(u"Something on " + page + u" is neither a comment nor filled in.");
        }
        return HasSameDescription(old, catalog) ||
               notes_.Refuse(u"The document has another title, author or description.");
    }

  private:
    struct Page {
        IPtr<IPdfDict> old, later;
    };

    // Some programs write out what a page inherits, and what holds without a word.
    bool HasSameAttributes(int32_t page) {
        // The index fits both files because MatchPages has walked both trees in step and checked
        // the number of pages.
        const IPtr<IPdfDict> old = revisions_.before.File()->GetPageDict(page),
                             later = revisions_.now.File()->GetPageDict(page);
        // A page without a CropBox is cropped to its MediaBox. Writing out a CropBox equal to the
        // MediaBox is thus no difference.
        const auto cropBox = [](const IPtr<IPdfDict>& of) {
            return of->Get(of->Has("CropBox") ? "CropBox" : "MediaBox");
        };
        // No picture shows such a difference.
        const auto areAlike = [&](const IPtr<IPdfObj>& one, const IPtr<IPdfObj>& other) {
            constexpr double kTrace = 0.02;  // points
            const IPtr<IPdfArray> a = AsArray(revisions_.Before(one)), b = AsArray(revisions_.Now(other));
            bool isSame = a && b && a->Size() == b->Size();
            for (uint32_t i = 0; isSame && i < a->Size(); ++i) {
                // An entry that is not a number becomes NAN, and every comparison with NAN is
                // false, so such a box never passes, even if both files hold the same.
                const double before = GetRealOr(revisions_.Before(a->Get(i)), NAN),
                             now = GetRealOr(revisions_.Now(b->Get(i)), NAN);
                // A width of 612 against 612.01 passes, 612 against 612.05 does not.
                isSame = std::abs(before - now) < kTrace;
            }
            return isSame;
        };
        return old && later && revisions_.IsSame(old->Get("Resources"), later->Get("Resources")) &&
               areAlike(old->Get("MediaBox"), later->Get("MediaBox")) && areAlike(cropBox(old), cropBox(later)) &&
               revisions_.before.IntKey(old, "Rotate", 0) == revisions_.now.IntKey(later, "Rotate", 0);
    }

    // The information dictionaries must agree first, because the second half relies on them. If
    // the signed file had no packet, each text of a new one must equal some value in the
    // dictionary: with the Title "Lease", a packet title "Lease" passes and "Lease 2" does not.
    // Without a packet today there is nothing to compare, and that passes.
    bool HasSameDescription(const IPtr<IPdfDict>& oldCatalog, const IPtr<IPdfDict>& catalog) {
        const auto orEmpty = [](const IPtr<IPdfDict>& info) { return info ? info : NewPdfDict(); };
        const IPtr<IPdfDict> oldInfo = orEmpty(revisions_.InfoBefore()), info = orEmpty(revisions_.InfoNow());
        if (!revisions_.HasSameEntries(oldInfo, info, kOfInfo)) return false;
        const Description texts = DescriptionIn(revisions_.now, catalog);
        // Equal names keep their order in a multimap, so two creators that changed places count as
        // a difference, while a title moved behind them does not. A packet that has since lost its
        // texts differs too.
        if (oldCatalog->Has("Metadata")) return DescriptionIn(revisions_.before, oldCatalog) == texts;
        // A packet that a program has made out of the information dictionary
        return std::ranges::all_of(texts, [&](const auto& text) {
            for (uint32_t i = 0; i < info->Count(); ++i) {
                // The dictionary holds PDF text strings, so they are brought to UTF-8 before they
                // are compared with the text of the packet.
                if (base::EncodeUtf8(PdfTextToWide(GetStringBytes(revisions_.now.Resolve(info->ValueAt(i))))) ==
                    text.second) {
                    return true;
                }
            }
            return false;
        });
    }

    // Goes down both page trees at once. Readers find pages by /Kids, /Count and /Parent, so all of these have to
    // agree.
    bool MatchPages(const IPtr<IPdfObj>& oldRoot, const IPtr<IPdfObj>& root) {
        // The parents are the references through which the node was reached, null for the root.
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
            // A kid that is no dictionary in either file is passed over; in only one of them it is
            // a change.
            if (!old || !later) {
                if (old || later) return false;
                continue;
            }
            // A wrong Parent is refused only where the signed file had the right one. A tree that
            // was already wrong when signed is not held against the later changes.
            if (RefObjNum(later->Get("Parent")) != RefObjNum(node.parent) &&
                RefObjNum(old->Get("Parent")) == RefObjNum(node.oldParent)) {
                return false;
            }
            revisions_.Match(node.old, node.later);
            const IPtr<IPdfArray> oldKids = revisions_.before.ResolveKeyArray(old, "Kids"),
                                  kids = revisions_.now.ResolveKeyArray(later, "Kids");
            // A page in one file must not be a node with kids in the other.
            if (!oldKids != !kids || pages_.size() > kMostPages) return false;
            if (!kids) {
                pages_.push_back({old, later});
                continue;
            }
            if (oldKids->Size() != kids->Size()) return false;
            // Inner nodes of the older tree are entered once by object number, so a tree that
            // leads back to itself still ends. Nodes without a number of their own are not
            // tracked.
            if (RefObjNum(node.old) && !walked.insert(RefObjNum(node.old)).second) continue;
            nodes.emplace_back(old, later);
            // Pushed from last to first, since the stack gives back the last one first: kids A, B,
            // C go in as C, B, A and come out as A, B, C. That keeps pages_ in page order, on
            // which each later index depends.
            for (auto i = static_cast<uint32_t>(kids->Size()); i-- > 0;)
                open.push_back({oldKids->Get(i), kids->Get(i), node.old, node.later});
        }
        // In a damaged tree, a page would be drawn for another.
        if (static_cast<size_t>(revisions_.before.File()->GetPageCount()) != pages_.size()) return false;
        // What pages inherit from above is compared with each page. Programs leave notes of their own beside that.
        return std::ranges::all_of(nodes, [&](const auto& node) {
            return revisions_.IsSame(node.first->Get("Type"), node.second->Get("Type")) &&
                   revisions_.IsSame(node.first->Get("Count"), node.second->Get("Count"));
        });
    }

    Revisions& revisions_;
    ChangeNotes& notes_;
    // Must stay declared before fields_ and annotations_, which are given it when they are
    // constructed; members are set up in the order of declaration. The same holds for fields_
    // before annotations_.
    PagePictures pictures_;
    FieldChanges fields_;
    AnnotationChanges annotations_;
    std::vector<Page> pages_;
};

}  // namespace

// Expects signedLength to lie between 0 and the length of the file. A result with goFurther set
// means that the changes could not be shown to be harmless, whether one was refused or the file
// could not be read well enough.
LaterChanges FindLaterChanges(const IPtr<IPdfStream>& file, PdfParserContext& now, int64_t signedLength,
                              const std::string& password, std::span<const KnownSignature> signatures,
                              CheckDepth depth) {
    const LaterChanges kAnything{.goFurther = true};
    const IPtr<IPdfStream> signedFile =
        NewMemoryPdfStreamFromBytes(MemoryStreamBytes(file), static_cast<uint64_t>(signedLength));
    std::unique_ptr<XrefTable> signedPlaces = LoadXref(signedFile), places = LoadXref(file);
    // The null checks have to stand before the call, which dereferences signedPlaces. Both tables
    // are moved into the revisions further down and must not be used after that.
    if (now.repairMode || !signedPlaces || !places || !AreUpdatesOrderly(file, now, signedLength, *signedPlaces))
        return kAnything;
    PdfParserContext before(signedFile, password, 1);
    if (!before.hasTrailer || before.repairMode) return kAnything;

    std::vector<KnownSignature> later;
    std::ranges::copy_if(signatures, std::back_inserter(later), [&](const KnownSignature& signature) {
        // With a signedLength of 50000, the signature that ends there is left out and one that
        // ends at 82000 is kept. A broken signature is not handed on as a known one.
        return !signature.isBroken && signature.signedEnd > signedLength;
    });
    Revisions revisions(before, std::move(signedPlaces), now, std::move(places));
    ChangeNotes notes{ChangeRights(before)};
    DocumentComparison comparison(revisions, notes, later);
    if (revisions.HasOtherLengths(signedFile) || !comparison.AllowsAll())
        return {.goFurther = true, .cause = notes.cause};
    // Only the deeper check asks for the pages. Repair mode is looked at once more afterwards, as
    // reading objects during the comparison may have switched it on.
    std::vector<LaterOnPage> pages = depth == CheckDepth::Pages ? comparison.SeenChanges() : std::vector<LaterOnPage>();
    // What could not be read may be anything.
    if (before.repairMode || now.repairMode) return kAnything;

    LaterChanges found{.hasNewComments = notes.hasNewComments,
                       .hasOtherComments = notes.hasOtherComments,
                       .signatures{notes.signatures.begin(), notes.signatures.end()},
                       .pages = std::move(pages)};
    // Each field lands in exactly one list: any change other than FilledIn counts as overwritten.
    // Presets are reported for filled-in fields alone.
    for (const auto& [field, change] : notes.fields) {
        (change == FieldChange::FilledIn ? found.filledIn : found.overwritten).push_back(field);
        const auto preset = notes.presets.find(field);
        if (change == FieldChange::FilledIn && preset != notes.presets.end())
            found.presets.push_back({field, preset->second.first, preset->second.second});
    }
    return found;
}

}  // namespace tavro
