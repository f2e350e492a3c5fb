/*
 * Turns the command list that the engine makes of one page into boxes in user space, and answers
 * clicks and edits from them. LoadPageObjects opens an engine context and sends its commands in
 * drawing order through ObjectWalk, which tracks the matrix as a PDF interpreter does and adds
 * what can be seen. An object's record is an index into those commands and means something only
 * with their context, so both are replaced together. Later questions go to the engine, and
 * ObjectOf turns the entry it answers with back into an object of the list.
 */
#include "app/rendering/page_objects.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_map>

#include "engine/api/page_objects.h"
#include "engine/api/text.h"

namespace rireriredor {

namespace {

constexpr double kSmallest = 0.01;
constexpr tavro::Rect kUnitSquare{0, 0, 1, 1};

tavro::Matrix MatrixOf(const float* m) {
    return {m[0], m[1], m[2], m[3], m[4], m[5]};
}

double AngleOf(const tavro::Matrix& m) {
    return std::atan2(m.b, m.a) * 180 / std::numbers::pi;
}

// A text operator that shows no glyph, such as one that only advances where text was deleted, has no box.
tavro::Rect TextBox(const tavro::PsrTextRecord& text) {
    if (!text.measure || text.measure->heightFactor <= 0) return {};
    // A size of 0 counts as 1, and a missing width as half the size. With size 12, width 3 and
    // height factor 0.7 the box runs from 0 to 36 and from -3, below the baseline, to 8.4. A
    // negative size swaps the corners, hence Normalised.
    const double size = text.fontSize != 0 ? text.fontSize : 1;
    const double width = text.measure->width > 0 ? text.measure->width : 0.5;
    return tavro::Rect{0, -size / 4, size * width, size * text.measure->heightFactor}.Normalised();
}

tavro::Rect ImageBox(const float* measured) {
    return measured ? tavro::Rect{measured[0], measured[1], measured[2], measured[3]} : kUnitSquare;
}

// Walks over what a page draws and keeps the matrix that is in force.
class ObjectWalk {
  public:
    ObjectWalk(PageObjectList& list, uint32_t kinds) : objects_(list.objects), context_(list.context), kinds_(kinds) {}

    void Visit(int32_t record, const tavro::PsrCommand& command) {
        switch (command.kind) {
            case tavro::kPsrSave:
                saved_.push_back(matrix_);
                break;
            case tavro::kPsrRestore:
                // A restore without its save leaves the matrix as it is; popping an empty vector
                // would be undefined.
                if (saved_.empty()) break;
                matrix_ = saved_.back();
                saved_.pop_back();
                break;
            case tavro::kPsrConcat:
                // The new matrix stands on the left, so it acts first: with a scale of 2 in force,
                // a move by 10 shifts what follows by 20 on the page.
                if (command.data) matrix_ = MatrixOf(static_cast<const float*>(command.data)) * matrix_;
                break;
            case tavro::kPsrText:
                if (const auto* text = static_cast<const tavro::PsrTextRecord*>(command.data)) {
                    AddText(record, *text);
                }
                break;
            case tavro::kPsrXObject:  // a form XObject counts as an image
                AddPageObject(record, PageObjectKind::Image, ImageBox(static_cast<const float*>(command.data)),
                              matrix_);
                break;
            case tavro::kPsrInlineImage:
                AddPageObject(record, PageObjectKind::Image, kUnitSquare, matrix_);
                break;
            case tavro::kPsrPath:
                if (const auto* path = static_cast<const tavro::PsrPathRecord*>(command.data)) {
                    AddPageObject(record, PageObjectKind::Path, {path->x0, path->y0, path->x1, path->y1}, matrix_);
                }
                break;
            case tavro::kPsrShading:
                AddShading(record);
                break;
            default:
                break;
        }
    }

  private:
    void AddText(int32_t record, const tavro::PsrTextRecord& text) {
        const size_t before = objects_.size();
        AddPageObject(record, PageObjectKind::Text, TextBox(text), MatrixOf(text.textMatrix) * matrix_);
        // Nothing was added, as the text is unwanted or out of sight, so back() would be another
        // object or none.
        if (objects_.size() == before) return;
        tavro::PsrFindResult match{};
        // Refers to the new object's own record, so the call below overwrites the piece's entry
        // with the one at which its text begins. ObjectOf searches by that entry.
        int32_t& first = objects_.back().record;
        tavro::pdfPSRObjectText(context_, record, &match, &first);
        // The first piece seen keeps its place in the list and stands for the text, with its
        // matrix and angle; later ones only widen its box. Pieces from 10 to 40 and from 42 to 80
        // become one from 10 to 80.
        const auto [known, isNew] = texts_.try_emplace(first, before);
        if (isNew) return;
        const PageObject piece = objects_.back();
        objects_.pop_back();
        PageObject& whole = objects_[known->second];
        whole.minX = std::min(whole.minX, piece.minX);
        whole.minY = std::min(whole.minY, piece.minY);
        whole.maxX = std::max(whole.maxX, piece.maxX);
        whole.maxY = std::max(whole.maxY, piece.maxY);
    }

    bool IsWanted(int32_t record, PageObjectKind kind) const {
        // A path that passes because it is filled with a shading still enters the list as a Path.
        const auto wanted = static_cast<PageObjectKind>(kinds_);
        return !kinds_ || wanted == kind ||
               (wanted == PageObjectKind::Shading && tavro::pdfPSRIsShading(context_, record));
    }

    // Adds a shading: it paints all that its clip leaves to it.
    void AddShading(int32_t record) {
        tavro::Rect seen;
        if (!matrix_.IsInvertible() || !tavro::pdfPSRSeenArea(context_, record, &seen)) return;
        // The seen area is in page space already, so no matrix is applied to it; the object still
        // stores the one in force.
        AddPageObject(record, PageObjectKind::Shading, seen, tavro::Matrix());
    }

    void AddPageObject(int32_t record, PageObjectKind kind, const tavro::Rect& own, const tavro::Matrix& toPage) {
        if (!IsWanted(record, kind)) return;
        tavro::Rect box = toPage.Apply(own), seen;
        // Both sides must be tiny for an object to be left out, so a rule of 200 by 0 stays.
        if ((box.Width() < kSmallest && box.Height() < kSmallest) || !tavro::pdfPSRSeenArea(context_, record, &seen)) {
            return;
        }
        box = box.Intersected(seen);
        // Negated so that a NaN side fails too, while a side of 0 passes.
        if (!(box.Width() >= 0 && box.Height() >= 0)) return;
        const auto f = [](double value) { return static_cast<float>(value); };
        // This leaves out a text's own matrix, while the angle comes from `toPage`, which includes
        // it. Text turned only by a text matrix of {0, 1, -1, 0} has an angle of 90 beside an
        // unturned matrix.
        const tavro::Matrix& m = matrix_;
        objects_.push_back({record, kind, f(box.x0), f(box.y0), f(box.x1), f(box.y1), f(m.a), f(m.b), f(m.c), f(m.d),
                            f(m.e), f(m.f), f(AngleOf(toPage))});
    }

    std::vector<PageObject>& objects_;
    const tavro::Handle context_;
    const uint32_t kinds_;
    std::unordered_map<int32_t, size_t> texts_;  // objects, by the entry with which a text begins
    tavro::Matrix matrix_;
    std::vector<tavro::Matrix> saved_;
};

// Any entry of a text names the whole of it.
const PageObject* ObjectOf(const PageObjectList& list, int32_t record) {
    tavro::PsrFindResult match{};
    // `record` goes in as some entry of a text and comes out as its first. An object that the list
    // left out gives null; a pointer that is returned lasts until the list is reset or loaded
    // again.
    tavro::pdfPSRObjectText(list.context, record, &match, &record);
    const auto found = std::ranges::find(list.objects, record, &PageObject::record);
    return found == list.objects.end() ? nullptr : &*found;
}

}  // namespace

PageObjectList::~PageObjectList() {
    ResetPageObjects(*this);
}

void ResetPageObjects(PageObjectList& list) {
    tavro::pdfDeletePSRContext(&list.context);
    list.page = 0;
    list.kinds = 0;
    list.objects.clear();
}

bool LoadPageObjects(tavro::Handle document, PageObjectList& list, int32_t page, uint32_t kinds,
                     const PageObjectList* before) {
    // `before` must be another list, since this one's context is deleted here. After a failure the
    // list is empty and its page 0.
    ResetPageObjects(list);
    if (!document || page < 1) return false;
    list.context = tavro::pdfCreatePSRContext(document, 0, 0);
    tavro::PsrCommandList commands{};
    if (!tavro::pdfPSRLoadPage(document, list.context, 0, nullptr, page, tavro::kPsrLoadMeasureText, 0, &commands)) {
        ResetPageObjects(list);
        return false;
    }
    list.page = page;
    list.kinds = kinds;
    // Has to come before the walk, which asks the context where each text begins.
    if (before) tavro::pdfPSRFollow(list.context, before->context);
    ObjectWalk walk(list, kinds);
    for (int32_t i = 0; i < commands.count; ++i) walk.Visit(i, commands.commands[i]);
    return true;
}

const PageObject* FollowPageObject(const PageObjectList& list, const PageObject& before) {
    int32_t record = 0;
    return tavro::pdfPSRFollowedObject(list.context, before.record, &record) ? ObjectOf(list, record) : nullptr;
}

const PageObject* PageObjectAt(const PageObjectList& list, tavro::Point point, double reach) {
    int32_t record = 0;
    // The engine is asked for the same kinds that the list was loaded with, so that ObjectOf can
    // find its answer.
    const auto kind = static_cast<tavro::PsrObjectKind>(list.kinds);
    return tavro::pdfPSRObjectAt(list.context, &point, reach, kind, &record) ? ObjectOf(list, record) : nullptr;
}

bool TransformPageObject(tavro::Handle document, const PageObjectList& list, const PageObject& object,
                         const tavro::Matrix& matrix) {
    // Of the object only the record is used, with the list's context and page, so object and list
    // must come from the same load.
    return tavro::pdfPSRMoveObjectToPage(document, list.context, object.record, list.page, &matrix) != 0;
}

}  // namespace rireriredor
