#pragma once

#include <cstdint>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// What lies on a page. Positions are in the page's user space: PageMapping leads to the view.
namespace rireriredor {

enum class PageObjectKind : int32_t { Text = 1, Image = 2, Path = 3 };

// A text is what people take for one, however many pieces its producer has cut it into.
struct PageObject {
    int32_t record;  // the engine's name for it
    PageObjectKind kind;
    int32_t ordinal;  // among all of its kind on the page, from 1
    float minX, minY, maxX, maxY;
    float a, b, c, d, e, f;  // from the object's coordinates to the page's
    float angle;             // degrees
    bool isInvisible;        // a text that only search and copying find, as over the picture of a scanned page
};

// The objects of one page, in the order in which they are drawn.
struct PageObjectList {
    PageObjectList() = default;
    ~PageObjectList();
    PageObjectList(const PageObjectList&) = delete;
    PageObjectList& operator=(const PageObjectList&) = delete;

    tavro::Handle context = nullptr;
    int32_t page = 0;         // 0 when nothing is loaded
    int32_t recordCount = 0;  // of all that the engine lists for the page, objects or not
    std::vector<PageObject> objects;
};

void ResetPageObjects(PageObjectList& list);
// `kinds`: 0 for all, else those of one PageObjectKind.
bool LoadPageObjects(tavro::Handle document, PageObjectList& list, int32_t page, uint32_t kinds);
// Changes an object by a matrix in page coordinates and lists the objects again.
bool TransformPageObject(tavro::Handle document, PageObjectList& list, PageObjectKind kind, int32_t ordinal,
                         const tavro::Matrix& matrix, uint32_t kinds);
bool MovePageObject(tavro::Handle document, PageObjectList& list, PageObjectKind kind, int32_t ordinal, float dx,
                    float dy, uint32_t kinds);

}  // namespace rireriredor
