/*
 * Brings comments read from a file into the active document. Each one is first tied to a record
 * that the document already has, and from then on its `existing` field decides its way: a newer
 * version overwrites the record, an equal or older one leaves it alone, and one without a record
 * is created. Names have to be given before the tying, which looks comments up by name. Snapshots
 * from before and after each overwrite, with the handles of the new comments, serve cancelling,
 * undo and redo.
 */
#include "app/comments/exchange/merging.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "app/comments/editing/comment_edits.h"
#include "app/comments/exchange/xfdf_names.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/state.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/annotation_names.h"
#include "engine/api/annotations.h"
#include "platform/base/numbers.h"
#include "platform/base/pdf_date.h"

namespace rireriredor::comments {
namespace {

// The comments of the document, by their names. Each is tied to one comment of the file.
class OwnComments {
  public:
    OwnComments() {
        for (const AnnotInfo& record : AllComments()) {
            byName_[record.name].push_back(&record);
            if (tavro::IsStandInName(record.name)) nameless_.emplace(std::pair(record.page, record.rect.x0), &record);
        }
    }

    enum class Where { OnItsPage, Anywhere };  // copied pages have comments of one name
    template <class Accepts>
    const AnnotInfo* Find(const std::u16string& name, int32_t page, Where where, const Accepts& accepts) const {
        // A match on the asked page wins at once. The first one from another page is only
        // remembered, since a later record may still be on the right page.
        const auto found = byName_.find(name);
        if (name.empty() || found == byName_.end()) return nullptr;
        const AnnotInfo* elsewhere = nullptr;
        for (const AnnotInfo* record : found->second) {
            if (!accepts(*record)) continue;
            if (record->page == page) return record;
            if (!elsewhere) elsewhere = record;
        }
        return where == Where::Anywhere ? elsewhere : nullptr;
    }

    const AnnotInfo* TakeTwin(const CommentSpec& spec, Where where) {
        const auto isSuch = [&](const AnnotInfo& record) { return record.type == spec.type; };
        const auto isFree = [&](const AnnotInfo& record) { return isSuch(record) && !taken_.contains(record.id); };
        const AnnotInfo* twin = Find(spec.name, spec.page, where, isFree);
        // Another program has given a name to what had none, or has rounded its place.
        if (!twin) twin = Find(tavro::StandInName(spec), spec.page, Where::OnItsPage, isFree);
        if (!twin) twin = FindNameless(spec, isFree);
        // Here a taken record will do. If the file has "a" twice on page 3 and the document once,
        // both are tied to that record and no second copy is made.
        if (!twin) twin = Find(spec.name, spec.page, Where::OnItsPage, isSuch);  // that the file has twice
        if (twin) taken_.insert(twin->id);
        return twin;
    }

  private:
    template <class Accepts>
    const AnnotInfo* FindNameless(const CommentSpec& spec, const Accepts& accepts) const {
        constexpr double kRounding = 0.5;
        const tavro::Rect& at = spec.rect;
        const auto isNear = [](double a, double b) { return std::abs(a - b) <= kRounding; };
        // Pairs sort by page first, so the range stays on one page. For page 2 and a left edge of
        // 100 it covers 99.5 to 100.5; the other three edges, the author and the date are compared
        // one by one.
        const auto end = nameless_.upper_bound({spec.page, at.x0 + kRounding});
        for (auto place = nameless_.lower_bound({spec.page, at.x0 - kRounding}); place != end; ++place) {
            const AnnotInfo& record = *place->second;
            const tavro::Rect& r = record.rect;
            if (isNear(r.y0, at.y0) && isNear(r.x1, at.x1) && isNear(r.y1, at.y1) && accepts(record) &&
                record.author == spec.author && record.creationDate == spec.creationDate)
                return &record;
        }
        return nullptr;
    }

    std::unordered_map<std::u16string, std::vector<const AnnotInfo*>> byName_;
    std::multimap<std::pair<int32_t, double>, const AnnotInfo*> nameless_;  // by page and left edge
    std::unordered_set<int32_t> taken_;
};

// Gives names to comments without one, so that they are known when the file comes a second time.
void GiveNames(std::vector<CommentSpec>& specs) {
    tavro::TakenNames taken;
    // Names from the whole file are entered first, so that those further down also count as taken
    // when a new one is made.
    for (const CommentSpec& spec : specs) taken.emplace(spec.name, 1);
    for (CommentSpec& spec : specs) {
        if (spec.name.empty()) spec.name = tavro::TakeFreeName(tavro::StandInName(spec), taken);
    }
}

bool SaysTheSame(const AnnotInfo& a, const AnnotInfo& b) {
    // Line breaks are brought to one form, so that a mere difference in these is no difference in
    // the words.
    return WithLineBreaks(a.contents, u"\n") == WithLineBreaks(b.contents, u"\n");
}

bool IsNewer(const CommentSpec& spec, const AnnotInfo& record) {
    const auto theirs = base::PdfDateToSeconds(spec.modificationDate),
               ours = base::PdfDateToSeconds(record.modificationDate);
    // A comment without a readable date is never newer. One with a date beats a record without;
    // equal dates leave the record as it is.
    return theirs && (!ours || *theirs > *ours);
}

// Ties the comments to those that the document has.
void FindTwins(std::vector<CommentSpec>& specs, std::vector<CommentSpec>& newer, std::vector<int32_t>& differing) {
    using enum OwnComments::Where;
    OwnComments own;
    // The pages come first for all comments. Say the document has "a" on pages 2 and 5, and the
    // file on 7 and 2: in a single pass the one on 7 could take the record of page 2 from the
    // comment that belongs there.
    for (const OwnComments::Where where : {OnItsPage, Anywhere}) {
        for (CommentSpec& spec : specs) {
            const AnnotInfo* twin = spec.existing ? nullptr : own.TakeTwin(spec, where);
            if (!twin) continue;
            spec.existing = twin->id;
            if (IsNewer(spec, *twin)) {
                // The copy is made after `existing` is set, because the overwriting finds its
                // record by that.
                newer.push_back(spec);
            } else if (!SaysTheSame(spec, *twin)) {
                differing.push_back(twin->id);
            }
        }
    }
    // A new reply may answer a comment that only the document has. For this an extra entry is made
    // that stands for that record, and the reply points to its id. With 7 as the highest id in the
    // file, the first such entry gets 8. They are gathered apart, since growing `specs` inside the
    // loop would invalidate its references.
    std::vector<CommentSpec> answered;
    int32_t lastId = 0;
    for (const CommentSpec& spec : specs) lastId = std::max(lastId, spec.id);
    for (CommentSpec& spec : specs) {
        const AnnotInfo* root =
            spec.existing ? nullptr
                          : own.Find(spec.answeredName, spec.page, Anywhere, [](const AnnotInfo&) { return true; });
        if (!root) continue;
        CommentSpec& place = answered.emplace_back();
        place.id = spec.inReplyTo = ++lastId;
        place.existing = root->id;
    }
    specs.insert(specs.end(), answered.begin(), answered.end());
}

std::vector<int32_t> CommentsThatAreAbsent(std::span<const CommentSpec> specs) {
    std::unordered_set<int32_t> present;
    for (const CommentSpec& spec : specs) present.insert(spec.existing);
    std::vector<int32_t> absent;
    for (const AnnotInfo& record : AllComments()) {
        // Types without an XFDF element, and records with too few points, are not reported as
        // absent: that the file lacks them tells nothing.
        const bool travels = std::ranges::count(kXfdfElements, record.type, &XfdfElement::type) > 0;
        if (travels && HasEnoughPoints(record) && !present.contains(record.id)) absent.push_back(record.id);
    }
    return absent;
}

}  // namespace

MergedComments MergeComments(const std::u16string& label, std::vector<CommentSpec> specs) {
    MergedComments merged;
    std::vector<CommentSpec> newer;
    GiveNames(specs);
    FindTwins(specs, newer, merged.differing);
    merged.known = static_cast<int32_t>(std::ranges::count_if(specs, [](const CommentSpec& spec) {
        return spec.type != tavro::kTypeUnknown && spec.existing && !FindComment(spec.existing)->IsPart();
    }));
    // Has to come before anything is created, or the new comments would themselves count as
    // absent.
    merged.absent = CommentsThatAreAbsent(specs);
    EditScope scope(label, 0);
    if (!scope.IsOpen()) return {};
    std::vector<tavro::AnnotSnapshot> before, after;
    const auto merge = [&, document = ActiveDocument()](Progress& progress) {
        const auto goesOn = [&](size_t done) {
            progress.Report(u"Comment " + base::IntToWide(done + 1) + u" of " + base::IntToWide(specs.size()),
                            static_cast<int64_t>(done), std::ssize(specs));
            return !progress.Cancelled();
        };
        for (const CommentSpec& spec : newer) {
            const tavro::AnnotSnapshot old = tavro::pdfSnapshotAnnot(document, spec.existing);
            AnnotInfo record;
            ReadAnnotation(document, spec.existing, record);
            if (!record.IsReply() && !IsOnPageOf(spec, record)) merged.movedThere.push_back(spec.existing);
            // The old state is read before this call, which overwrites it. Only a success is
            // recorded, so `before` and `after` hold the same comments in the same order.
            if (!RenewComment(document, spec)) continue;
            if (!record.contents.empty() && !SaysTheSame(spec, record))
                merged.replaced.emplace_back(spec.existing, record.contents);
            before.push_back(old);
            after.push_back(tavro::pdfSnapshotAnnot(document, spec.existing));
            merged.renewed.push_back(spec.existing);
        }
        // The result is read by position below: entry i belongs to specs[i], and zero or less
        // means that nothing was created for it.
        merged.added = CreateAnnotations(document, specs, goesOn);
    };
    const auto restore = [](const std::vector<tavro::AnnotSnapshot>& snapshots) {
        bool isDone = false;
        for (const auto& snapshot : snapshots)
            isDone |= tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), snapshot) != 0;
        return isDone;
    };
    const bool isComplete = RunWithProgress(label, u"Importing comments", merge, Appears::WhenItTakesLong);
    if (isComplete) {
        for (size_t i = 0; i < specs.size(); ++i) {
            merged.refused += !specs[i].existing && merged.added[i] <= 0;
            if (merged.added[i] <= 0) continue;
            if (specs[i].isPageUnsure && !specs[i].IsReply()) merged.unsure.push_back(merged.added[i]);
            if (!specs[i].markedWords.empty()) merged.marks.emplace_back(merged.added[i], specs[i].markedWords);
        }
    }
    // Ends the match between positions in `added` and `specs`, so it must follow the loop above.
    // Both the cancelling and the undo step need the bare handles.
    std::erase_if(merged.added, [](int32_t handle) { return handle <= 0; });
    if (!isComplete) {
        TakeOutComments(merged.added);
        restore(before);
        scope.Cancel();
        return {.isCancelled = true};
    }
    // Without a change there is no undo step, but the counts and lists of known, differing and
    // absent comments still go back to the caller.
    if (merged.added.empty() && merged.renewed.empty()) {
        scope.Cancel();
        return merged;
    }
    PushUndo({label,
              [=, added = merged.added] {
                  // Both calls run before their results are joined; inside the `||` a success of
                  // the first would skip the second. The same holds for redo below.
                  const bool areOut = TakeOutComments(added), areBack = restore(before);
                  return areOut || areBack;
              },
              [=, added = merged.added] {
                  const bool areBack = PutBackComments(added);
                  return restore(after) || areBack;
              }});
    return merged;
}

}  // namespace rireriredor::comments
