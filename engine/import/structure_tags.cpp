/*
 * Flattens a structure tree into a list of tags, one for each piece of marked content on a known
 * page. ReadStructureTags takes the tree from the document once its catalogue is there, otherwise
 * from the primary source, and maps the objects of pages to page numbers from 1. TagReader then
 * walks the tree in reading order, each element handing its kids a changed copy of the tag it got,
 * while CellPlaces keeps the grid of each table. Widths of tables and nested tables are settled
 * after the walk, before the tags are sorted.
 */
#include "engine/import/structure_tags.h"

#include <algorithm>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/document/objects.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/structure.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/import/opened_source.h"

namespace tavro {
namespace {

// Elements within a paragraph (ISO 32000-2, 14.8.4.7).
constexpr std::string_view kInline[] = {"Span",  "Quote", "Note", "Reference", "BibEntry", "Code",     "Link",
                                        "Annot", "Ruby",  "RB",   "RT",        "RP",       "Warichu",  "WT",
                                        "WP",    "Em",    "Sub",  "Lbl",       "Strong",   "NonStruct"};

// Where the cells of a table come to lie.
class CellPlaces {
  public:
    void BeginRow() {
        ++row_;
        column_ = 0;
    }
    // Skips columns still held by cells from rows above. After a first cell with a RowSpan of 2 in
    // row 0, freeFrom_[0] is 2; in row 1 that is greater than 1, so the first cell there lands in
    // column 1. Before the first row, or beyond the last column allowed, the cell comes back
    // unplaced.
    TaggedCell Add(int32_t rows, int32_t columns) {
        constexpr int32_t kMostColumns = 500, kMostRows = 100'000;
        while (column_ < std::ssize(freeFrom_) && freeFrom_[static_cast<size_t>(column_)] > row_) ++column_;
        if (row_ < 0 || column_ >= kMostColumns) return {};
        TaggedCell cell{.row = row_, .column = column_};
        cell.rows = std::clamp(rows, 1, kMostRows);
        // The test above leaves column_ below kMostColumns, so the upper bound is at least 1, as
        // std::clamp needs. Spans of zero or less become 1.
        cell.columns = std::clamp(columns, 1, kMostColumns - column_);
        const int32_t end = column_ + cell.columns;
        if (std::ssize(freeFrom_) < end) freeFrom_.resize(static_cast<size_t>(end));
        // Cuts the span short at a column that a cell from above still holds. With freeFrom_ at
        // {1, 2}, a cell two columns wide in row 1 starts in column 0 and stops before column 1,
        // so it keeps one column. The first column is known to be free, hence the test at the end.
        do {
            ++column_;
        } while (column_ < end && freeFrom_[static_cast<size_t>(column_)] <= row_);
        cell.columns = column_ - cell.column;
        std::fill(freeFrom_.begin() + cell.column, freeFrom_.begin() + column_, row_ + cell.rows);
        return cell;
    }
    int32_t Columns() const { return static_cast<int32_t>(freeFrom_.size()); }

  private:
    int32_t row_ = -1, column_ = 0;
    std::vector<int32_t> freeFrom_;  // the row from which on a column has no cell yet
};

class TagReader {
  public:
    // Pages by the objects that stand for them.
    TagReader(const ObjectSource& objects, std::unordered_map<int32_t, int32_t> pages)
        : table_(objects), pages_(std::move(pages)) {}

    // Good for one call: the counters and tables are not reset, and the tags are moved out.
    std::vector<ContentTag> Read(const IPtr<IPdfDict>& root) {
        roles_ = table_.ResolveKeyDict(root, "RoleMap");
        std::vector<Kid> open{{root, {}}};
        std::unordered_set<const IPdfDict*> seen;
        while (!open.empty()) {
            const Kid kid = std::move(open.back());
            open.pop_back();
            const IPtr<IPdfDict> dict = table_.ResolveDict(kid.object);
            if (!dict) {
                // A plain number is a mark on the page of its parent. Anything else that is no
                // dictionary turns into -1, which Add drops.
                Add(kid.parent.tag, GetIntOr(table_.Resolve(kid.object), -1));
            } else if (dict->Has("MCID")) {
                ContentTag tag = kid.parent.tag;
                if (dict->Has("Pg")) tag.page = PageOf(dict);
                // Marks of forms count by themselves.
                if (!dict->Has("Stm")) Add(tag, table_.IntKey(dict, "MCID", -1));
            } else if ((dict == root || dict->Has("S")) && seen.insert(dict.get()).second) {
                const Element element = dict == root ? Element() : ElementOf(dict, kid.parent);
                const IPtr<IPdfArray> array = table_.ResolveKeyArray(dict, "K");
                // Pushed from last to first, so that the first kid comes off first. Blocks, rows
                // and cells are numbered on the way and depend on that order. A single kid counts
                // as an array of one, and a missing K ends up as a mark of -1.
                for (uint32_t i = array ? static_cast<uint32_t>(array->Size()) : 1; i-- > 0;)
                    open.push_back({array ? array->Get(i) : dict->Get("K"), element});
            }
        }
        for (ContentTag& tag : tags_) {
            // What holds other tables lays out a page.
            if (outerTables_.contains(tag.cell.table)) tag.cell = {};
            if (tag.cell.table) tag.cell.allColumns = tables_[static_cast<size_t>(tag.cell.table) - 1].Columns();
        }
        // Tags with the same page and mark stay in the order of the tree.
        std::ranges::stable_sort(tags_, {}, [](const ContentTag& tag) { return std::tuple(tag.page, tag.mark); });
        return std::move(tags_);
    }

  private:
    struct Element {
        ContentTag tag;     // what it gives its kids
        int32_t table = 0;  // that it is in, also outside of a cell
    };
    struct Kid {
        IPtr<IPdfObj> object;
        Element parent;
    };

    // 0 for a page that is not in the map. Add then drops the marks, instead of leaving them on
    // the page of the parent.
    int32_t PageOf(const IPtr<IPdfDict>& dict) const {
        const auto page = pages_.find(RefObjNum(dict->Get("Pg")));
        return page == pages_.end() ? 0 : page->second;
    }

    // Follows the role map from name to name: with "Heading1" mapped to "H1", the result is "H1".
    // The number of steps is bounded because A may map to B and B back to A.
    std::string RoleOf(const IPtr<IPdfDict>& dict) const {
        constexpr int kMostSteps = 8;
        std::string role = table_.NameKey(dict, "S");
        for (int i = 0; roles_ && i < kMostSteps && roles_->Has(role.c_str()); ++i) {
            const std::string next = table_.NameKey(roles_, role.c_str());
            if (next.empty() || next == role) break;
            role = next;
        }
        return role;
    }

    // How many rows or columns a cell spans.
    int32_t SpanOf(const IPtr<IPdfDict>& dict, const char* key) const {
        const IPtr<IPdfArray> array = table_.ResolveKeyArray(dict, "A");
        for (uint32_t i = 0; i < (array ? static_cast<uint32_t>(array->Size()) : 1); ++i) {
            // The first attribute dictionary with the key decides. Other entries of the array,
            // such as revision numbers, are passed over.
            const IPtr<IPdfDict> attributes = table_.ResolveDict(array ? array->Get(i) : dict->Get("A"));
            if (attributes && attributes->Has(key)) return static_cast<int32_t>(table_.IntKey(attributes, key, 1));
        }
        return 1;
    }

    Element ElementOf(const IPtr<IPdfDict>& dict, const Element& parent) {
        Element element = parent;
        ContentTag& tag = element.tag;
        if (dict->Has("Pg")) tag.page = PageOf(dict);
        if (dict->Has("Alt"))
            tag.alternate = std::make_shared<const std::u16string>(PdfTextToWide(table_.TextBytes(dict->Get("Alt"))));
        const std::string role = RoleOf(dict);
        if (role == "Lbl") tag.isLabel = true;
        // Inline elements stay in the block of their parent: a Span in block 7 is block 7 too.
        // "Lbl" is one of them, so its flag has to be set before this.
        if (std::ranges::count(kInline, role)) return element;
        tag.block = ++blocks_;
        const bool isLevel = role.size() == 2 && role[0] == 'H' && role[1] >= '1' && role[1] <= '6';
        // Set for every new block, so a paragraph within a heading does not inherit its level.
        // "H3" gives 3, "H7" gives 0.
        tag.heading = isLevel ? role[1] - '0' : role == "H" || role == "Title" ? 1 : 0;
        if (role == "L") {
            ++tag.listLevel;
        } else if (role == "LI" && tag.listLevel > 0) {
            tag.item = ++items_;
        } else if (role == "Table") {
            // Marking the nearest table is enough, as that one marked its own outer table when it
            // was met.
            if (parent.table) outerTables_.insert(parent.table);
            tables_.emplace_back();
            // Numbers of tables start at 1, so that 0 can mean none; the index into tables_ is one
            // less.
            element.table = static_cast<int32_t>(tables_.size());
            tag.cell = {};
        } else if (role == "TR" && element.table) {
            tables_[static_cast<size_t>(element.table) - 1].BeginRow();
        } else if ((role == "TD" || role == "TH") && element.table) {
            tag.cell =
                tables_[static_cast<size_t>(element.table) - 1].Add(SpanOf(dict, "RowSpan"), SpanOf(dict, "ColSpan"));
            if (tag.cell.columns) tag.cell.table = element.table;
            tag.cell.isHeading = role == "TH";
            // A list around the table does not reach into its cells, where lists count from level
            // 1 again.
            tag.item = tag.listLevel = 0;
        }
        return element;
    }

    void Add(ContentTag tag, int64_t mark) {
        constexpr int64_t kMostMarks = 1'000'000;
        // The upper bound also keeps the cast below in range.
        if (mark < 0 || mark > kMostMarks || tag.page < 1) return;
        tag.mark = static_cast<int32_t>(mark);
        tag.order = static_cast<int32_t>(tags_.size());
        tags_.push_back(std::move(tag));
    }

    const ObjectSource table_;
    IPtr<IPdfDict> roles_;
    const std::unordered_map<int32_t, int32_t> pages_;
    std::vector<ContentTag> tags_;
    std::vector<CellPlaces> tables_;
    std::unordered_set<int32_t> outerTables_;
    int32_t blocks_ = 0, items_ = 0;
};

}  // namespace

std::vector<ContentTag> ReadStructureTags(const TTavroPdfDoc& doc) {
    if (!doc.authoring->structure.elements.empty()) return {};
    std::unordered_map<int32_t, int32_t> pages;
    // The tree comes into the document when the rest of its catalogue does, before anything is changed.
    if (doc.catalog->structTreeRoot) {
        const IPtr<IPdfDict> root = AsDict(doc.objects.Get(static_cast<uint32_t>(doc.catalog->structTreeRoot)));
        for (const PagePlaceholder& placeholder : PagePlaceholders(doc)) {
            const TTavroPdfPage* page = doc.PageAt(doc.PageOfSource(placeholder.page));
            // Pages left out here have no number, and so their marks are dropped.
            if (page && IsInStructure(doc, *page))
                pages[static_cast<int32_t>(placeholder.objectNumber)] = page->Index() + 1;
        }
        return root ? TagReader(ObjectSource(&doc.objects), std::move(pages)).Read(root) : std::vector<ContentTag>();
    }
    const OpenedSource* source = PrimarySource(doc);
    // Once the catalogue is imported, the root in the document is the one that counts, and the
    // branch above has found none.
    if (!source || source->catalogImported || source->cameAsTemplates) return {};
    const IPtr<IPdfDict> root = source->Objects().ResolveKeyDict(source->parser->GetCatalog(), "StructTreeRoot");
    if (!root) return {};
    const std::vector<int32_t> objects = source->parser->GetPageObjNums();
    for (size_t i = 0; i < objects.size(); ++i) {
        // Pages may have moved or gone since the file was opened. If its first page was removed,
        // its second now counts as page 1.
        const int32_t page = doc.PageOfSource({source->id, static_cast<int32_t>(i)});
        if (objects[i] && page >= 0) pages[objects[i]] = page + 1;
    }
    return TagReader(source->Objects(), std::move(pages)).Read(root);
}

}  // namespace tavro
