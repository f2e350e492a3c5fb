#pragma once

#include <cstdint>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// What lies on a page. Positions are in the page's user space: PageMapping leads to the view.
namespace rireriredor {

enum class PageObjectKind : int32_t { Text = 1, Image = 2, Path = 3, Shading = 4 };

// A text is what people take for one, however many pieces its producer has cut it into. What no one can see because of
// its layer, its opacity or a clip is none of a page's objects, and a box ends at its clip.
struct PageObject {
    int32_t record;  // the engine's name for it
    PageObjectKind kind;
    float minX, minY, maxX, maxY;
    float a, b, c, d, e, f;  // from the object's coordinates to the page's
    float angle;             // degrees
};

// The objects of one page, in the order in which they are drawn.
struct PageObjectList {
    PageObjectList() = default;
    ~PageObjectList();
    PageObjectList(const PageObjectList&) = delete;
    PageObjectList& operator=(const PageObjectList&) = delete;

    tavro::Handle context = nullptr;
    int32_t page = 0;  // 0 when nothing is loaded
    uint32_t kinds = 0;
    std::vector<PageObject> objects;
};

void ResetPageObjects(PageObjectList& list);
// `kinds`: 0 for all, else those of one PageObjectKind; paths that are filled with a shading are of both. `before` is a
// list of the same page from before an edit: its texts stay what they are, whatever they touch by now, and
// FollowPageObject knows its objects.
bool LoadPageObjects(tavro::Handle document, PageObjectList& list, int32_t page, uint32_t kinds,
                     const PageObjectList* before = nullptr);
// What an object of an earlier list is now; null when it is gone or can't be seen.
const PageObject* FollowPageObject(const PageObjectList& list, const PageObject& before);

// The object that a click takes, or null: what can be seen at the point, or else beside it, up to `reach` away.
const PageObject* PageObjectAt(const PageObjectList& list, tavro::Point point, double reach);

// Changes an object by a matrix in page coordinates, with all that makes its look. The list is out of date then.
bool TransformPageObject(tavro::Handle document, const PageObjectList& list, const PageObject& object,
                         const tavro::Matrix& matrix);

}  // namespace rireriredor
