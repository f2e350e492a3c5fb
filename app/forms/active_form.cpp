/*
 * Keeps one form model for each document and wraps every change of field values in a single edit
 * with its own undo step. The model is read when EnsureFormModel first needs it, and FollowEdit
 * drops or rereads it after edits that come from elsewhere. EditForm runs the caller's change,
 * then calculations and formats, and tells the user afterwards what was cut off, missed or
 * stopped. While it works, isEditing keeps FollowEdit from replacing the model that is in use. The
 * remaining functions answer where fields lie in the window and which pages depend on each other.
 */
#include "app/forms/active_form.h"

#include <algorithm>
#include <set>

#include "app/forms/active_script_host.h"
#include "app/forms/notice.h"
#include "app/shell/package.h"
#include "engine/api/fields.h"
#include "engine/api/imports.h"
#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"

namespace rireriredor::forms {
namespace {

constexpr int32_t kOnlyCount = -1;

// The model has three states: no value means that nothing is known yet, a model without fields
// that the document has none, and one with fields that they have been read. KnownFormModel gives
// null for the first two.
struct FormsState {
    std::optional<FormModel> model;
    bool isEditing = false;  // the edit under way keeps the model in step itself
    bool hasToldMissed = false;
};
PerDocument<FormsState> state;

// Undo and redo share one step number and differ only in the engine call. The closures copy what
// they need, because they run long after this call has returned, and ask for the active document
// only then. They leave isEditing false, so FollowEdit reads the restored values into a fresh
// model.
void PushFieldUndo(const std::u16string& label, int32_t step, int32_t page, const std::set<int32_t>& pages) {
    const auto through = [=](int32_t (*put)(tavro::Handle, int32_t)) {
        return [=] {
            EditScope scope(label, page);
            for (const int32_t each : pages) scope.AddPage(each);
            return put(ActiveDocument(), step) != 0;
        };
    };
    PushUndo({label, through(tavro::pdfUndoFieldChanges), through(tavro::pdfRedoFieldChanges), page});
}

// Formats fields whose values have not been formatted yet, right after the model was read. The
// pages are gathered first, since the scope has to know them before FormatNewFields changes
// anything. Fields with page 0 add no page, and no undo step is pushed.
void ShowNewValues(FormModel& model) {
    constexpr std::chrono::seconds kUnasked{4};  // nobody has done anything yet but open the file
    ActiveScriptHost host(kUnasked);
    FieldScripts scripts(model, host);
    std::set<int32_t> pages;
    for (const FormField& field : model.fields) {
        if (scripts.IsUnformatted(field) && field.page > 0) pages.insert(field.page);
    }
    if (pages.empty()) return;
    // Without this, FollowEdit could reset the model while `scripts` still refers to it. It is
    // cleared only after the block below has closed the scope.
    state->isEditing = true;
    {
        EditScope scope(u"Format fields", *pages.begin());
        scope.KeepClean();
        for (const int32_t page : pages) scope.AddPage(page);
        scripts.FormatNewFields();
    }
    state->isEditing = false;
}

// Runs `change` between the engine's begin and end calls, which give the number of the step for
// undo. The flags of all fields are cleared first, so that afterwards they tell of this edit
// alone.
bool EditInScope(const std::u16string& label, int32_t page, FormModel& model, const std::function<bool()>& change) {
    EditScope scope(label, page);
    for (FormField& field : model.fields) field.changed = field.hasNewValue = false;
    tavro::pdfBeginFieldChanges(model.document);
    const bool isDone = change();
    const int32_t step = tavro::pdfEndFieldChanges(model.document);
    // A change that succeeds but alters nothing gives step 0: the scope is cancelled and no undo
    // entry appears, yet the answer is true.
    if (!isDone || step == 0) {
        scope.Cancel();
        return isDone;
    }
    std::set<int32_t> pages;
    for (const FormField& field : model.fields) {
        // The set lets a page through once, however many of its fields have changed.
        if (field.changed && pages.insert(field.page).second) scope.AddPage(field.page);
    }
    PushFieldUndo(label, step, page, pages);
    return true;
}

// What stands in a field may be longer than its box, and the page shows no more than that has room for.
void TellWhatIsNotSeen(const FormModel& model) {
    constexpr size_t kLongestName = 60;
    const RECT area = DocumentArea();
    std::vector<std::u16string> names;
    int32_t beside = 0;
    for (const FormField& field : model.fields) {
        const bool isLine = field.type == tavro::kFieldText || field.type == tavro::kFieldComboBox;
        // Only lines of text are measured, and a password is left out, so that its field is not
        // named for a text that is not shown anyway.
        if (!field.changed || !isLine || field.flags & tavro::kFieldFlagPassword) continue;
        if (DoesFitItsBoxes(model, field, TextOnPage(model, field))) continue;
        const std::optional<RECT> rect = FieldWindowRect(field);
        RECT shown;
        // The notice goes beside the first such field that overlaps the visible area. If none
        // does, this stays 0.
        if (!beside && rect && IntersectRect(&shown, &*rect, &area)) beside = field.number;
        const std::u16string name = base::OneLine(field.SpokenName(), kLongestName);
        // Fields whose shortened names are equal count once, so three names give the first "and 2
        // more".
        if (!std::ranges::count(names, name)) names.push_back(name);
    }
    if (names.empty()) return;
    const std::u16string others = names.size() > 1 ? u" and " + base::IntToWide(std::ssize(names) - 1) + u" more" : u"";
    ShowNotice(u"The page has no room for all of \"" + names.front() + u"\"" + others + u".", beside);
}

void TellWhatIsMissed(const std::set<std::u16string>& fields) {
    constexpr size_t kMostNamed = 3, kLongestName = 40;
    // The empty set is tested first; otherwise an edit that misses nothing would use up the one
    // notice that a document gets.
    if (fields.empty() || std::exchange(state->hasToldMissed, true)) return;
    std::u16string names;
    size_t open = fields.size();
    for (const std::u16string& field : fields) {
        names += (names.empty() ? u"\"" : u", \"") + base::OneLine(field, kLongestName) + u"\"";
        // `open` counts the fields not yet named. With 5 fields it is 2 after the third name, and
        // 5 - 2 = 3 ends the loop, leaving "and 2 more". With 3 fields it ends at 0 and nothing is
        // added.
        if (fields.size() - --open == kMostNamed) break;
    }
    if (open) names += u" and " + base::IntToWide(static_cast<int64_t>(open)) + u" more";
    ShowNotice(u"Not in this document, but needed to calculate: " + names + u".");
}

int64_t Area(const RECT& rect) {
    // Widened before the multiplication, which could overflow 32 bits.
    return int64_t{rect.right - rect.left} * (rect.bottom - rect.top);
}

}  // namespace

bool HasFormFields() {
    return state->model ? !state->model->fields.empty() : HasDocument() && tavro::pdfHasFormFields(ActiveDocument());
}

FormModel* KnownFormModel() {
    return state->model && !state->model->fields.empty() ? &*state->model : nullptr;
}

// An empty model is stored only when no pages are pending. Until then the state stays unknown, and
// the next call asks the engine again.
FormModel* EnsureFormModel() {
    if (state->model || !HasDocument()) return KnownFormModel();
    if (HasFormFields()) {
        state->model = ReadFormFields(ActiveDocument());
        ShowNewValues(*state->model);
        InvalidateDocumentArea();  // for the highlight
    } else if (tavro::pdfProcessPendingPages(ActiveDocument(), kOnlyCount) == 0) {
        state->model.emplace();  // no widget can turn up any more, so the engine is not asked again
    }
    return KnownFormModel();
}

void FollowEdit() {
    if (state->isEditing) return;
    const bool hadFields = state->model && !state->model->fields.empty();
    // A document that had no fields goes back to unknown, as the edit may have brought some. One
    // that had fields is read again at once, so pointers into the old model are no longer valid.
    state->model.reset();
    if (hadFields) state->model = ReadFormFields(ActiveDocument());
}

bool EditForm(const std::u16string& label, int32_t page, const std::function<bool(FormModel&, FieldScripts&)>& change) {
    FormModel* model = EnsureFormModel();
    if (!model) return false;
    // Held in an optional so that it can end before this function does.
    std::optional<ActiveScriptHost> host(std::in_place);
    FieldScripts scripts(*model, *host);
    state->isEditing = true;
    const bool isDone = EditInScope(label, page, *model, [&] {
        if (!change(*model, scripts)) return false;
        // Calculations come before formats, because they may change further fields that then need
        // formatting too.
        scripts.RunCalculations();
        scripts.FormatChangedFields();
        return true;
    });
    state->isEditing = false;
    // Ends the busy state and closes the progress window before any message appears. From here on
    // `scripts` is asked only for its results.
    host.reset();
    if (isDone) TellWhatIsNotSeen(*model);
    TellWhatIsMissed(scripts.Missed());
    if (scripts.WasStopped()) {
        Warn(u"A script of this form did not finish and was stopped. Calculated values may be out of date.",
             kFormFieldTitle);
    }
    if (!scripts.Messages().empty()) Inform(scripts.Messages(), kFormFieldTitle);
    return isDone;
}

bool AreCalculatedElsewhere(const std::vector<int32_t>& pages) {
    const FormModel* model = EnsureFormModel();
    if (!model) return false;
    const auto isHere = [&](const FormField& field) { return std::ranges::binary_search(pages, field.page); };
    std::set<int32_t> forms;
    for (const FormField& field : model->fields) {
        if (isHere(field)) forms.insert(field.form);
    }
    return std::ranges::any_of(model->fields, [&](const FormField& field) {
        // Fields with page 0 do not count. For pages 2 and 3, a calculated field on page 5 counts
        // if its form also has a field on page 2 or 3.
        const bool isElsewhere = field.page > 0 && !isHere(field);
        return isElsewhere && forms.contains(field.form) && FindScript(*model, field, tavro::kFieldCalculation);
    });
}

std::optional<RECT> FieldWindowRect(const FormField& field) {
    const std::optional<PageMapping> mapping = ClientMapping(field.page);
    return mapping ? std::optional(mapping->ToView(field.rect)) : std::nullopt;
}

const FormField* FieldAtPoint(int x, int y) {
    // Only a model that is already known is used, so a hit test never starts reading the form.
    const FormModel* model = KnownFormModel();
    if (!model) {
        FormsLog("FieldAtPoint(%d,%d): model INVALID", x, y);
        return nullptr;
    }
    const RECT area = DocumentArea();
    const int32_t page = PageAtPoint(x - area.left, y - area.top);
    FormsLog("FieldAtPoint(%d,%d): page=%d docRect=(%d,%d,%d,%d) fields=%zu", x, y, page, area.left, area.top,
             area.right, area.bottom, model->fields.size());
    const FormField* best = nullptr;
    int64_t bestArea = INT64_MAX;
    for (const FormField& field : model->fields) {
        const std::optional<RECT> rect =
            field.page == page && field.IsFillable() ? FieldWindowRect(field) : std::nullopt;
        if (!rect) continue;
        const bool isHit = PtInRect(&*rect, {x, y});
        FormsLog("   field[%td] page=%d fillable=1 rect=(%d,%d,%d,%d) hit=%d", &field - model->fields.data(), page,
                 rect->left, rect->top, rect->right, rect->bottom, isHit);
        // The smaller rectangle wins: a field of 100 by 20 (2000) beats one of 200 by 100 (20000)
        // around it. Of equal areas, the first in the model stays.
        if (!isHit || Area(*rect) >= bestArea) continue;
        best = &field;
        bestArea = Area(*rect);
    }
    return best;
}

}  // namespace rireriredor::forms
