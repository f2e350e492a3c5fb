#include "app/shell/navigation/screen_reader.h"

#include <utility>

#include "app/rendering/spoken_text.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/shown_names.h"
#include "app/shell/state.h"
#include "app/shell/window/timers.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

struct ShownPage {
    uint64_t document = 0;
    int32_t page = 0;
    friend bool operator==(const ShownPage&, const ShownPage&) = default;
};

ShownPage PageNow() {
    return App().hasDocument ? ShownPage{DocumentSerial(), App().CurrentPage()} : ShownPage();
}

bool IsKnown(const ShownPage& now) {
    return now == ShownPage{App().spoken.document, App().spoken.page};
}

// With the document's name where that is news.
std::u16string NameOf(const ShownPage& now) {
    if (IsKnown(now)) return App().spoken.name;
    const std::string place =
        "age " + base::FormatInt(now.page) + " of " + base::FormatInt(App().document.working.pageCount);
    return now.document == App().spoken.document ? base::DecodeUtf8("P" + place)
                                                 : ShownName(App().document.path) + base::DecodeUtf8(", p" + place);
}

RECT BoxInWindow(int32_t page, const tavro::Rect& box) {
    const std::optional<PageMapping> mapping = ClientMapping(page);
    return mapping ? mapping->ToView(box) : RECT();
}

void Tell(const ShownPage& now, const SpokenText& spoken, const char16_t* ofItsText) {
    SpokenState& told = App().spoken;
    told.name = NameOf(now);
    told.document = now.document;
    told.page = now.page;
    told.isTextMissing = false;
    PAINTEDPAGE page{told.name + ofItsText, spoken.text, {}, {}};
    std::vector<tavro::Rect> boxes;
    for (const SpokenText::Line& line : spoken.lines) {
        page.lines.push_back(line.begin);
        boxes.push_back(line.box);
    }
    page.lineAt = [number = now.page, boxes = std::move(boxes)](size_t line) {
        return BoxInWindow(number, boxes[line]);
    };
    SetPaintedPage(MainWindow(), &page);
}

void Read(const ShownPage& wanted) {
    App().spoken.readingSince = base::MonotonicMilliseconds();
    App().spoken.isOutOfDate = false;
    const tavro::Handle document = App().document.working.document;
    const auto read = [document, wanted] {
        RunLater([wanted, spoken = SpokenTextOf(PageText(document, wanted.page))] {
            App().spoken.readingSince = 0;
            if (PageNow() == wanted) Tell(wanted, spoken, spoken.text.empty() ? u", no text" : u"");
        });
    };
    ParkReader(document, read, MainWindow());
}

}  // namespace

void TellScreenReadersOfPage() {
    constexpr uint64_t kPatience = 1000;
    if (!IsScreenReaderOn() || App().openEditScopes) return;
    SpokenState& told = App().spoken;
    const ShownPage now = PageNow();
    if (!now.page) {
        if (std::exchange(told.page, 0)) SetPaintedPage(MainWindow(), nullptr);
    } else if (!told.readingSince) {
        if (!IsKnown(now) || told.isOutOfDate || told.isTextMissing) Read(now);
    } else if (!IsKnown(now) && base::MonotonicMilliseconds() - told.readingSince > kPatience) {
        Tell(now, {}, u"");
        told.isTextMissing = true;  // it comes later
    }
}

void ReadPageToThemAnew() {
    App().spoken.isOutOfDate = true;
}

}  // namespace rireriredor
