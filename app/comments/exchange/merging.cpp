#include "app/comments/exchange/merging.h"

#include <algorithm>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "app/comments/editing/comment_edits.h"
#include "app/comments/exchange/comment_names.h"
#include "app/comments/exchange/xfdf_names.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/state.h"
#include "app/shell/package.h"
#include "engine/api/annotations.h"
#include "platform/base/pdf_date.h"

namespace rireriredor::comments {
namespace {

// The comments of the document by the names that an export gives them.
class KnownNames {
  public:
    KnownNames() {
        CommentNames names;
        for (const AnnotInfo& record : AllComments()) byName_[names.NameOf(record)].push_back(&record);
    }

    // Copied pages have comments of one name.
    const AnnotInfo* Find(const std::u16string& name, int32_t page) const {
        const auto found = byName_.find(name);
        if (name.empty() || found == byName_.end()) return nullptr;
        const auto onPage = std::ranges::find(found->second, page, &AnnotInfo::page);
        return onPage == found->second.end() ? found->second.front() : *onPage;
    }

    const AnnotInfo* Twin(const CommentSpec& spec) const {
        const auto isTwin = [&](const AnnotInfo* record) { return record && record->type == spec.type; };
        const AnnotInfo* twin = Find(spec.name, spec.page);
        if (isTwin(twin)) return twin;
        // Another program has given a name to what had none here.
        AnnotInfo nameless = spec;
        nameless.name.clear();
        twin = Find(CommentNames().NameOf(nameless), spec.page);
        return isTwin(twin) && twin->name.empty() ? twin : nullptr;
    }

  private:
    std::unordered_map<std::u16string, std::vector<const AnnotInfo*>> byName_;
};

bool SaysTheSame(const AnnotInfo& a, const AnnotInfo& b) {
    return WithLineBreaks(a.contents, u"\n") == WithLineBreaks(b.contents, u"\n");
}

bool IsNewer(const CommentSpec& spec, const AnnotInfo& record) {
    const auto theirs = base::PdfDateToSeconds(spec.modificationDate),
               ours = base::PdfDateToSeconds(record.modificationDate);
    return theirs && (!ours || *theirs > *ours);
}

// Ties the comments to those that the document has.
void FindTwins(std::vector<CommentSpec>& specs, std::vector<CommentSpec>& newer, std::vector<int32_t>& differing) {
    const KnownNames known;
    std::vector<CommentSpec> answered;
    int32_t lastId = 0;
    for (const CommentSpec& spec : specs) lastId = std::max(lastId, spec.id);
    for (CommentSpec& spec : specs) {
        if (const AnnotInfo* twin = known.Twin(spec)) {
            spec.existing = twin->id;
            if (IsNewer(spec, *twin)) {
                newer.push_back(spec);
            } else if (!SaysTheSame(spec, *twin)) {
                differing.push_back(twin->id);
            }
        } else if (const AnnotInfo* root =
                       spec.type == tavro::kTypeText ? known.Find(spec.answeredName, spec.page) : nullptr) {
            CommentSpec& place = answered.emplace_back();
            place.id = spec.inReplyTo = ++lastId;
            place.existing = root->id;
        }
    }
    specs.insert(specs.end(), answered.begin(), answered.end());
}

std::vector<int32_t> CommentsThatAreAbsent(std::span<const CommentSpec> specs) {
    std::unordered_set<int32_t> present;
    for (const CommentSpec& spec : specs) present.insert(spec.existing);
    std::vector<int32_t> absent;
    for (const AnnotInfo& record : AllComments()) {
        const bool travels = std::ranges::count(kXfdfElements, record.type, &XfdfElement::type) > 0;
        if (travels && HasEnoughPoints(record) && !present.contains(record.id)) absent.push_back(record.id);
    }
    return absent;
}

}  // namespace

MergedComments MergeComments(const std::u16string& label, std::vector<CommentSpec> specs) {
    MergedComments merged;
    std::vector<CommentSpec> newer;
    FindTwins(specs, newer, merged.differing);
    merged.known = static_cast<int32_t>(std::ranges::count_if(
        specs, [](const CommentSpec& spec) { return spec.existing && spec.type != tavro::kTypeUnknown; }));
    if (merged.known) merged.absent = CommentsThatAreAbsent(specs);
    EditScope scope(label, 0, EditOf::Annotations);
    if (!scope.IsOpen()) return {};
    std::vector<tavro::AnnotSnapshot> before, after;
    for (const CommentSpec& spec : newer) {
        const tavro::AnnotSnapshot old = tavro::pdfSnapshotAnnot(ActiveDocument(), spec.existing);
        if (!RenewComment(ActiveDocument(), spec)) continue;
        before.push_back(old);
        after.push_back(tavro::pdfSnapshotAnnot(ActiveDocument(), spec.existing));
        merged.renewed.push_back(spec.existing);
    }
    merged.added = CreateAnnotations(ActiveDocument(), specs);
    for (size_t i = 0; i < specs.size(); ++i) merged.refused += !specs[i].existing && merged.added[i] <= 0;
    std::erase_if(merged.added, [](int32_t handle) { return handle <= 0; });
    if (merged.added.empty() && merged.renewed.empty()) {
        scope.Cancel();
        return merged;
    }
    const auto restore = [](const std::vector<tavro::AnnotSnapshot>& snapshots) {
        bool isDone = false;
        for (const auto& snapshot : snapshots)
            isDone |= tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), snapshot) != 0;
        return isDone;
    };
    PushUndo({label,
              [=, added = merged.added] {
                  const bool isBack = restore(before);
                  return TakeOutComments(added) || isBack;
              },
              [=, added = merged.added] {
                  const bool isAgain = PutBackComments(added);
                  return restore(after) || isAgain;
              }});
    return merged;
}

}  // namespace rireriredor::comments
