/*
 * Turns short contents into display lists with InterpretGraphicsOps and checks the entries. Listed
 * keeps a page together with its list, in which commands and ranges run in parallel: a range names
 * the first and last operation behind an entry. Entries prints kinds and ranges, and Data gives
 * the record of one entry for closer checks.
 */
#include "engine/content/editing/display_list.h"
#include "engine/api/page_objects.h"

#include <gtest/gtest.h>

#include "engine/api/text.h"
#include "text_page.h"

namespace tavro {
namespace {

struct Listed {
    explicit Listed(const std::string& text, uint32_t flags = kPsrLoadMeasureText)
        : page(text), list(InterpretGraphicsOps(*page.ops, *page.text, flags)) {}

    // Each entry as "kind:first-last".
    std::string Entries() const {
        std::string result;
        for (size_t i = 0; i < list.commands.size(); ++i) {
            result += std::to_string(list.commands[i].kind) + ":" + std::to_string(list.ranges[i].first) + "-" +
                      std::to_string(list.ranges[i].last) + " ";
        }
        return result;
    }
    template <class Record>
    const Record& Data(size_t entry) const {
        // The pointer carries no type, so Record must be the one that belongs to the kind of this
        // entry.
        return *static_cast<const Record*>(list.commands[entry].data);
    }

    // Stands before list because members are built in this order and the list is made from this
    // page.
    TextPage page;
    DisplayList list;
};

TEST(DisplayList, NamesTheOperationsOfEachObject) {
    // Filling the second of two rectangles again after 1 g joins the first fill, giving 8:0-5
    // around the colour's own 3-3. With a q in between the two fills stay apart, as 0-2 and 4-5.
    const struct {
        const char *content, *entries;
    } cases[] = {
        {"q 1 0 0 1 0 0 cm Q", "23:0-0 20:1-1 22:2-2 "},
        {"0 0 m 10 0 l 10 10 l h f", "8:0-4 "},
        {"0 0 9 9 re W n", "4:0-2 "},
        {"0 0 9 9 re W* f", "4:0-2 8:0-2 "},
        {"BT /F1 9 Tf (a) Tj T* ET /Im Do", "3:0-0 30:1-1 43:2-2 15:4-4 6:5-5 "},
        {"0 0 9 9 re 3 3 3 3 re f* 1 g 3 3 3 3 re f 4 4 1 1 re f", "8:0-5 26:3-3 8:6-7 "},
        {"0 0 9 9 re 3 3 3 3 re f* q 3 3 3 3 re f Q", "8:0-2 23:3-3 8:4-5 22:6-6 "},
        {"Unknown 1 2 Other", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Listed(c.content).Entries(), c.entries) << c.content;
}

TEST(DisplayList, DescribesObjects) {
    const Listed path("2 g 5 6 10 20 re W* B");
    const auto& clip = path.Data<PsrPathRecord>(1);
    EXPECT_EQ(clip.evenOddClip, -1);
    EXPECT_EQ(clip.paint, 6);
    const auto& box = path.Data<PsrPathRecord>(2);
    EXPECT_EQ(box.paint, 2);
    EXPECT_EQ(std::vector(box.points, box.points + 2 * box.pointCount),
              (std::vector<float>{5, 6, 15, 6, 15, 26, 5, 26}));
    const Listed colors("1 rg q 0 g Q 0.5 0 1 sc");
    EXPECT_EQ(colors.Data<PsrColorRecord>(0).count, 3);
    // Q brings back the colour space that rg had set, so sc does not count in the one of g.
    EXPECT_EQ(colors.Data<PsrColorRecord>(4).space, 0);
    EXPECT_EQ((std::vector{box.x0, box.y0, box.x1, box.y1}), (std::vector{5.F, 6.F, 15.F, 26.F}));
    EXPECT_EQ(Listed("5 6 10 20 re f", kPsrLoadNoPathBounds).Data<PsrPathRecord>(0).x1, 0);

    // Text behind other text begins where that ended.
    const Listed text("2 0 0 2 0 0 cm BT /F1 10 Tf 7 8 Td (ab) Tj [(c) -1000 (d)] TJ ET");
    const auto& second = text.Data<PsrTextRecord>(4);
    // The first text began at 7 and its two letters take 5 each, which gives 17. The matrix of the
    // page doubles that to the 34 in measure.
    EXPECT_EQ(second.textMatrix[4], 17);
    EXPECT_EQ(second.textMatrix[5], 8);
    EXPECT_EQ(second.fontSize, 10);
    // In units of the font size: two letters of 0.5 and a gap of 1.
    EXPECT_EQ(second.width, 2);
    EXPECT_EQ(second.measure->x, 34);

    const Listed image("BI /W 4 /H 2 /BPC 8 /CS /RGB ID 123456789012345678901234 EI");
    const auto& record = image.Data<PsrInlineImageRecord>(0);
    EXPECT_EQ(record.width, 4);
    EXPECT_EQ(record.components, 3);
    EXPECT_EQ(record.size, 24);
    EXPECT_EQ(Listed("/OC /L BDC").Data<PsrMarkedContentRecord>(0).kind, 0);
    EXPECT_STREQ(Listed("/Span <</MCID 5>> BDC").Data<PsrMarkedContentRecord>(0).tag, "Span");
}

}  // namespace
}  // namespace tavro
