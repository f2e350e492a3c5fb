/*
 * Turns a line of a script into a Plan for the player. PlanStep reads the verb and hands the rest,
 * as one shared Words, to the function that the verb names. Reading, and checks such as whether a
 * page exists, happen at once; most input is sent only when the deed runs. Deeds therefore keep
 * copies of what was read, since Words is gone by then. A plan with neither deed nor failure makes
 * the player ask again with the same line. Points on a page pass through RevealPagePoint, which
 * scrolls them into view, while plain mouse steps use positions in the active window.
 */
#include "scripts/driver/steps.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <set>
#include <sstream>
#include <utility>

#include "app/chrome/commands.h"
#include "app/shell/host.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/state.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/testing.h"

namespace rireriredor::driver {
namespace {

namespace input = desktop::testing;
using input::Button;

constexpr int kMovesInADrag = 8, kViewMargin = 4;

// Reads a line from left to right. Each call goes on where the last one stopped, so the order of
// calls is the grammar of a step. At the end Word and Rest give empty strings.
class Words {
  public:
    explicit Words(const std::string& line) : stream_(line) {}

    std::string Word() {
        std::string word;
        stream_ >> word;
        return word;
    }
    // Blanks at the end are kept, which matters for typed text; callers that do not want them use
    // Trimmed.
    std::string Rest() {
        std::string rest;
        std::getline(stream_ >> std::ws, rest);
        return rest;
    }
    // A word that is no number stays unread.
    std::optional<double> Real() {
        // The place is kept so that optional numbers can stand before words: in "10 20 right" two
        // calls give 10 and 20, the third gives nothing, and Word still finds "right".
        const std::streampos before = stream_.tellg();
        const std::optional<double> number = base::ParseReal(Word());
        // The bound makes the casts to int and LONG fit, and it refuses NaN as well, for which the
        // comparison is false.
        if (number && std::abs(*number) <= INT32_MAX) return number;
        stream_.clear();
        stream_.seekg(before);
        return {};
    }
    // Cuts off the fraction, so 2.7 becomes 2. Without a number the variable keeps its value,
    // which callers use as the default.
    bool Int(int& number) {
        const std::optional<double> real = Real();
        if (real) number = static_cast<int>(*real);
        return real.has_value();
    }

  private:
    std::istringstream stream_;
};

Plan Do(std::function<void()> deed) {
    return {.deed = {std::move(deed)}};
}
Plan Fail(std::string why) {
    return {.failure = std::move(why)};
}
Plan Unreadable() {
    return Fail("the step cannot be read");
}

std::string Trimmed(const std::string& text) {
    // For " a b " first is 1 and the last letter is at 3, so 3 + 1 - 1 = 3 characters are kept.
    const size_t first = text.find_first_not_of(" \t");
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(" \t") + 1 - first);
}

// --- Keys ------------------------------------------------------------------------------------------------------------

constexpr std::pair<std::string_view, int> kKeyNames[] = {
    {"Tab", VK_TAB},        {"Enter", VK_RETURN},  {"Esc", VK_ESCAPE},  {"Escape", VK_ESCAPE}, {"Space", VK_SPACE},
    {"PageUp", VK_PRIOR},   {"PageDown", VK_NEXT}, {"Home", VK_HOME},   {"End", VK_END},       {"Left", VK_LEFT},
    {"Right", VK_RIGHT},    {"Up", VK_UP},         {"Down", VK_DOWN},   {"Insert", VK_INSERT}, {"Delete", VK_DELETE},
    {"Backspace", VK_BACK}, {"+", VK_OEM_PLUS},    {"-", VK_OEM_MINUS}, {"[", VK_OEM_4},       {"]", VK_OEM_6}};

// "Ctrl+Shift+S"; without a key only the modifiers. False when it makes no sense.
bool ReadKey(std::string text, int& key, unsigned& modifiers) {
    static constexpr std::pair<std::string_view, unsigned> kPrefixes[] = {
        {"Ctrl+", input::kControl}, {"Shift+", input::kShift}, {"Alt+", input::kAlt}};
    key = 0;
    // Passes go on until one strips nothing, so the prefixes may come in any order. "Shift+Ctrl+S"
    // loses "Shift+" in the first pass and "Ctrl+" in the second. Modifiers are added to those the
    // caller has, so that several words of a gesture can each bring one.
    for (bool again = true; std::exchange(again, false);) {
        for (auto [prefix, modifier] : kPrefixes) {
            if (!text.starts_with(prefix)) continue;
            text.erase(0, prefix.size());
            modifiers |= modifier;
            again = true;
        }
    }
    if (text.empty()) return true;
    // The virtual key codes of letters and digits are their ASCII codes, with letters in upper
    // case.
    if (text.size() == 1 && std::isalnum(static_cast<unsigned char>(text[0]))) key = std::toupper(text[0]);
    // A lone "F" is the letter. "F5" gives VK_F1 + 5 - 1, which is VK_F5.
    if (text.size() > 1 && text[0] == 'F') {
        if (const auto number = base::ParseInteger(text.substr(1))) key = VK_F1 + static_cast<int>(*number) - 1;
    }
    // "Ctrl++" also ends up here: the prefix is gone and "+" is left, which is a name in the
    // table.
    for (const auto& [name, virtualKey] : kKeyNames) {
        if (text == name) key = virtualKey;
    }
    return key != 0;
}

Plan KeyStep(Words& words) {
    int key = 0;
    unsigned modifiers = input::kNone;
    // ReadKey accepts modifiers alone, for the sake of gestures; a key step needs a key.
    if (!ReadKey(words.Word(), key, modifiers) || !key) return Unreadable();
    return Do([=] { input::Key(key, modifiers); });
}

Plan TypeStep(Words& words) {
    return Do([text = base::DecodeUtf8(words.Rest())] { input::Type(text); });
}

// --- The mouse -------------------------------------------------------------------------------------------------------

struct Gesture {
    Button button = Button::Left;
    unsigned modifiers = input::kNone;
    bool twice = false;
    int key = 0;  // pressed in the middle of a drag, with the modifiers
};

// The words may come in any order. One that is neither a button, "double", a key nor a modifier
// makes the whole step unreadable.
std::optional<Gesture> ReadGesture(Words& words) {
    Gesture gesture;
    for (std::string word; !(word = words.Word()).empty();) {
        if (word == "right" || word == "middle") {
            gesture.button = word == "right" ? Button::Right : Button::Middle;
        } else if (word == "double") {
            gesture.twice = true;
        } else if (!ReadKey(word, gesture.key, gesture.modifiers)) {
            return {};
        }
    }
    return gesture;
}

void Click(HWND window, POINT at, const Gesture& gesture) {
    // A double click is sent without the button and the modifiers of the gesture.
    if (gesture.twice) return input::DoubleClick(window, at.x, at.y);
    input::Click(window, at.x, at.y, gesture.button, gesture.modifiers);
}

struct Point {
    double x, y;
};

// The points are asked for when the pointer is about to go there, since the view may move on the way.
void Drag(HWND window, const std::vector<Point>& way, const Gesture& gesture,
          const std::function<POINT(Point)>& inWindow) {
    POINT at = inWindow(way.front());
    // When a key is pressed during the drag, the modifiers belong to that key and the mouse moves
    // without them.
    const unsigned held = gesture.key ? input::kNone : gesture.modifiers;
    input::PressMouse(window, at.x, at.y, gesture.button, held);
    for (size_t leg = 1; leg < way.size(); ++leg) {
        const Point from = way[leg - 1], to = way[leg];
        for (int move = 1; move <= kMovesInADrag; ++move) {
            // The shares run from 1/8 to 1, so the last move of each leg lands on its end point.
            // From 0 to 80 the moves go to 10, 20 and so on up to 80.
            const double share = double{1} * move / kMovesInADrag;
            at = inWindow({std::lerp(from.x, to.x, share), std::lerp(from.y, to.y, share)});
            input::MoveMouse(window, at.x, at.y, held);
            // The fourth of eight moves, halfway along the first leg. The drag is then under way,
            // so Esc, for example, meets it in progress.
            if (gesture.key && leg == 1 && move == kMovesInADrag / 2) input::Key(gesture.key, gesture.modifiers);
        }
    }
    input::ReleaseMouse(window, at.x, at.y, gesture.button, held);
}

// Reads points; nothing when a number is left over.
std::vector<Point> ReadPoints(Words& words, size_t most = SIZE_MAX) {
    std::vector<Point> points;
    // The limit is checked before a number is read, so a number behind the last wanted point stays
    // for the caller.
    for (std::optional<double> x; points.size() < most && (x = words.Real());) {
        const std::optional<double> y = words.Real();
        if (!y) return {};
        points.push_back({*x, *y});
    }
    return points;
}

POINT Rounded(Point point) {
    return {static_cast<LONG>(std::lround(point.x)), static_cast<LONG>(std::lround(point.y))};
}

Plan WindowMouseStep(const std::string& verb, Words& words) {
    const bool drag = verb == "drag";
    // "wheel 100 200 -120" is one point and then the delta. Only a drag takes as many points as
    // there are.
    const std::vector<Point> points = ReadPoints(words, drag ? SIZE_MAX : 1);
    int delta = 0;
    if (points.size() < (drag ? 2u : 1u) || (verb == "wheel" && !words.Int(delta))) return Unreadable();
    const POINT at = Rounded(points.front());
    const HWND window = GetActiveWindow();
    // Comes before ReadGesture, which would take the words of the file name for keys.
    if (verb == "drop") return Do([=, file = words.Rest()] { input::Drop(window, at.x, at.y, {file}); });
    const std::optional<Gesture> gesture = ReadGesture(words);
    if (!gesture || (gesture->key && !drag)) return Unreadable();
    if (drag) return Do([=] { Drag(window, points, *gesture, Rounded); });
    if (verb == "wheel") return Do([=] { input::Wheel(window, at.x, at.y, delta, gesture->modifiers); });
    if (verb == "move") return Do([=] { input::MoveMouse(window, at.x, at.y, gesture->modifiers); });
    return Do([=] { Click(window, at, *gesture); });
}

// Where a point of a page is, from the top left corner of the view.
POINT InView(int page, Point point) {
    const auto x = static_cast<float>(point.x), y = static_cast<float>(point.y);
    RECT rect;
    // PageToView converts rectangles, so the point goes in as one without width or height, and its
    // top left corner comes back as the answer.
    App().view.PageToView(page, {x, y, x, y}, App().document.scroll, &rect);
    return {rect.left, rect.top};
}

// With a size of 100 the positions 4 to 95 count as in view.
bool IsInView(int position, int size) {
    return position >= kViewMargin && position < size - kViewMargin;
}

// All of the points where they fit into the view, and the first in any case.
void Reveal(int page, const std::vector<Point>& points) {
    const ApplicationState& app = App();
    std::vector<int32_t> visible;
    app.view.VisiblePages(app.document.scroll, &visible);
    // First of all, because the distances below are measured from where the view then stands.
    if (!std::ranges::count(visible, page)) GoToPage(page);
    // How far to scroll along one axis: 0 if all points are in view, else as far as brings their
    // middle to the middle of the view. Points at 1200 and 1400 in a view of 1000 give (2600 -
    // 1000) / 2 = 800 and end up at 400 and 600.
    const auto shift = [&](LONG POINT::*axis, int size) {
        const int first = InView(page, points.front()).*axis;
        int low = first, high = first;
        for (const Point& point : points) {
            low = std::min(low, InView(page, point).*axis);
            high = std::max(high, InView(page, point).*axis);
        }
        // In a view of 1000, points that lie 992 or more apart cannot all keep the margin, so only
        // the first one counts.
        if (high - low >= size - 2 * kViewMargin) low = high = first;
        return IsInView(low, size) && IsInView(high, size) ? 0 : (low + high - size) / 2;
    };
    if (const int right = shift(&POINT::x, app.ViewWidth())) ScrollToX(app.view.ScrollX() + right);
    if (const int down = shift(&POINT::y, app.ViewHeight())) {
        // Where pages are shown one at a time, the view must not pass on to the next.
        RECT frame;
        app.view.PageRect(page, app.document.scroll, &frame);
        // The view goes no further than the page's edge and its margin. With a view height of 1000
        // and a page from -200 to 900, least is -204 and most is 0, so a wish to go down by 300
        // becomes 0. The zeros also keep least from exceeding most, which std::clamp requires.
        const int least = std::min(0, frame.top - kViewMargin);
        const int most = std::max(0, frame.bottom + kViewMargin - app.ViewHeight());
        ScrollToY(app.document.scroll + std::clamp(down, least, most));
    }
}

// Pages are counted from 1 here.
bool HasPage(int page) {
    return App().hasDocument && page >= 1 && page <= App().document.working.pageCount;
}

Plan PageStep(Words& words) {
    int page = 0;
    if (!words.Int(page)) return Unreadable();
    const std::string verb = words.Word();
    const std::vector<Point> points = ReadPoints(words);
    const std::optional<Gesture> gesture = ReadGesture(words);
    // Another verb does not fit, whatever its points. The wording is checked before the state of
    // the reader, so a misspelt step is called unreadable even while a dialog is open.
    const bool fits = verb == "drag" ? points.size() > 1 : (verb == "click" || verb == "move") && points.size() == 1;
    if (!gesture || !fits || (gesture->key && verb != "drag")) return Unreadable();
    if (input::WaitingForUser().identity) return Fail("the window takes no input");
    if (!HasPage(page)) return Fail("there is no such page");
    return Do([=] {
        const HWND main = App().window.main;
        // A key may have led to another document.
        auto inWindow = [page, at = POINT{}](Point point) mutable {
            // Each point is converted anew, as the view may have scrolled since the last. When the
            // page is gone, the last position is used again, so that a drag can still release its
            // button.
            return HasPage(page) ? at = RevealPagePoint(page, point.x, point.y) : at;
        };
        // Brings the whole way into view where it fits, so that the view need not scroll in the
        // middle of a drag.
        Reveal(page, points);
        if (verb == "drag") return Drag(main, points, *gesture, inWindow);
        const POINT at = inWindow(points.front());
        verb == "move" ? input::MoveMouse(main, at.x, at.y, gesture->modifiers) : Click(main, at, *gesture);
    });
}

// --- Commands and dialogs --------------------------------------------------------------------------------------------

Plan CommandStep(Words& words) {
    const std::string id = words.Word();
    // A command may be given by its id or by its number; the number is tried when the id is not
    // known.
    const int32_t command = CommandFromId(id.c_str());
    const CommandDef* row =
        CommandByNumber(command ? command : static_cast<int32_t>(base::ParseInteger(id).value_or(0)));
    int argument = 0;
    words.Int(argument);
    // An argument that is no number was left unread by Int and is found here, so it is refused and
    // not taken as 0.
    if (!words.Rest().empty()) return Unreadable();
    if (!row) return Fail("there is no such command");
    if (input::WaitingForUser().identity) return Fail("the window takes no input");
    // A failure and not an empty plan: the player does not wait for a command to become enabled.
    if (!AppHost()->IsEnabled(row->number)) return Fail("the command is not enabled");
    return Do([=] { AppHost()->Execute(row->number, argument); });
}

void PrintCommands(std::ostream& output) {
    std::set<std::string_view> printed;
    for (const CommandDef& row : CommandTable()) {
        // Of rows that share an id only the first is printed, with its state.
        if (!printed.insert(row.id).second) continue;
        output << row.id << (AppHost()->IsEnabled(row.number) ? " enabled\n" : " disabled\n");
    }
    // An "exit" step ends the process through quick_exit, which would lose what is still buffered.
    output.flush();
}

// Both the label and the value may have a "=" of their own.
Plan SetStep(Words& words) {
    const std::string rest = words.Rest();
    if (rest.find('=') == std::string::npos) return Unreadable();
    // Each "=" is tried as the divider, from the left, until a setting is found. "a=b=c" is first
    // label "a" with value "b=c", then label "a=b" with value "c". If none fits, the empty plan
    // makes the player try again, as the dialog may still be coming.
    for (size_t sign = 0; (sign = rest.find('=', sign)) != std::string::npos; ++sign) {
        input::Deed deed = input::FindSetting(Trimmed(rest.substr(0, sign)), Trimmed(rest.substr(sign + 1)));
        if (deed.run) return {.deed = std::move(deed)};
    }
    return {};
}

Plan PressStep(Words& words) {
    return {.deed = input::FindPress(Trimmed(words.Rest()))};
}

Plan FileStep(Words& words) {
    return {.deed = input::FindFileAnswer(Trimmed(words.Rest()))};
}

Plan ExpectStep(Words& words) {
    // The deed does nothing; it only tells the player to go on. Until the text shows, the empty
    // plan keeps the step waiting.
    return input::Shows(words.Rest()) ? Do([] {}) : Plan();
}

// --- The window ------------------------------------------------------------------------------------------------------

Plan WaitStep(Words& words) {
    // All of the waiting lies in the pause, which the player counts from the moment the step is
    // run.
    Plan plan = Do([] {});
    return words.Int(plan.pause) ? plan : Unreadable();
}

Plan SizeStep(Words& words) {
    int width = 0, height = 0;
    if (!words.Int(width) || !words.Int(height)) return Unreadable();
    return Do([=] {
        SetWindowPos(App().window.main, nullptr, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    });
}

Plan DpiStep(Words& words) {
    int dpi = 0;
    return words.Int(dpi) && dpi >= 0 ? Do([=] { input::SetDpi(dpi); }) : Unreadable();
}

Plan ShotStep(Words& words) {
    // The picture is taken while planning. Both results settle the step, so it is not planned, and
    // the picture not taken, a second time.
    return input::SaveScreenshot(nullptr, Trimmed(words.Rest())) ? Do([] {}) : Fail("the picture cannot be written");
}

Plan CloseStep(Words&) {
    if (input::WaitingForUser().identity) return Fail("the window takes no input");
    // SendMessageW returns only when the window has dealt with the message. If closing brings up a
    // dialog, the steps after this one answer it in the meantime.
    return Do([] { SendMessageW(App().window.main, WM_CLOSE, 0, 0); });
}

constexpr std::pair<std::string_view, Plan (*)(Words&)> kSteps[] = {
    {"command", CommandStep}, {"page", PageStep}, {"set", SetStep},    {"press", PressStep}, {"file", FileStep},
    {"expect", ExpectStep},   {"key", KeyStep},   {"type", TypeStep},  {"wait", WaitStep},   {"size", SizeStep},
    {"dpi", DpiStep},         {"shot", ShotStep}, {"close", CloseStep}};
// Kept apart from kSteps because all five share one function, which needs the verb as well.
constexpr std::string_view kWindowMouseSteps[] = {"move", "click", "drag", "wheel", "drop"};

}  // namespace

Plan PlanStep(const std::string& line, std::ostream* output) {
    Words words(line);
    const std::string verb = words.Word();
    for (const auto& [name, plan] : kSteps) {
        if (verb == name) return plan(words);
    }
    if (std::ranges::count(kWindowMouseSteps, verb)) return WindowMouseStep(verb, words);
    if (verb == "commands") return Do([output] { output ? PrintCommands(*output) : void(); });
    if (verb != "exit") return Fail("there is no such step");
    int code = 0;
    words.Int(code);
    // Without a number the code is 0. The process ends at once, and destructors of static objects
    // do not run.
    return Do([code] { std::quick_exit(code); });
}

// Only these lines are tried while a progress window is open; other steps wait until it has gone.
bool MayInterrupt(const std::string& line) {
    Words words(line);
    const std::string verb = words.Word();
    return verb == "expect" || (verb == "press" && words.Word() == "Cancel");
}

POINT RevealPagePoint(int page, double x, double y) {
    Reveal(page, {{x, y}});
    const POINT at = InView(page, {x, y});
    // InView counts from the corner of the view. With the document area at (200, 80), a point at
    // (30, 40) in the view is at (230, 120) in the window.
    return {at.x + App().window.documentArea.left, at.y + App().window.documentArea.top};
}

}  // namespace rireriredor::driver
