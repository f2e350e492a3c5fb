// "tooltips_class32".

#include "platform/ui/controls/tooltips.h"

#include <QToolTip>

#include "platform/ui/controls/control.h"

namespace desktop {
namespace {

// Keeps the tools that a program adds by message and shows their texts through QToolTip. TTM_
// messages arrive in Default, which edits tools_; ShowTooltip later asks the controls in all, in
// order of creation, for a tool at a client point, and the first hit ends the search. A control is
// in all from its construction to its destruction, so the list holds plain pointers and owns
// nothing.
class TooltipControl final : public Window {
  public:
    explicit TooltipControl(const CreateRequest& request) : Window(request) {
        widget = new QWidget;  // never shown: the desktop's tooltip does that
        all.push_back(this);
    }
    ~TooltipControl() override { std::erase(all, this); }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        const auto* given = reinterpret_cast<const TOOLINFOW*>(lParam);
        switch (message) {
            case TTM_ADDTOOLW:
                // A tool is known by hwnd and uId together; removing first makes a second add
                // replace the tool instead of listing it twice.
                Remove(*given);
                tools_.push_back({*given, ToQString(given->lpszText)});
                return TRUE;
            case TTM_DELTOOLW:
                Remove(*given);
                return 0;
            case TTM_NEWTOOLRECTW:
                if (Tool* tool = Same(*given)) tool->info.rect = given->rect;
                return 0;
            case TTM_UPDATETIPTEXTW:
                if (Tool* tool = Same(*given)) tool->text = ToQString(given->lpszText);
                return 0;
            case TTM_POP:
                QToolTip::hideText();
                return 0;
            case TTM_SETMAXTIPWIDTH:  // long texts are wrapped anyhow
                return 0;
        }
        return Window::Default(message, wParam, lParam);
    }

    bool Show(Window* window, QPoint point) const {
        for (const Tool& tool : tools_) {
            const bool whole = tool.info.uFlags & TTF_IDISHWND;
            // With TTF_IDISHWND, uId holds the handle of the window that is the tool, and rect is
            // not used; otherwise hwnd names the window and rect the area in it.
            const uintptr_t subject = whole ? tool.info.uId : reinterpret_cast<uintptr_t>(tool.info.hwnd);
            const QRect area = whole ? window->widget->rect() : ToQRect(tool.info.rect);
            if (subject != reinterpret_cast<uintptr_t>(window->handle) || !area.contains(point)) continue;
            // As rich text it is wrapped; nothing in it is taken for markup.
            const QString shown = "<qt>" + tool.text.toHtmlEscaped().replace('\n', "<br>") + "</qt>";
            // An empty text makes showText hide the current tip, yet the tool still counts as
            // found, so no later one is tried.
            QToolTip::showText(window->ToScreen(point), tool.text.isEmpty() ? QString() : shown, window->widget,
                               area.translated(window->Client().topLeft()));
            return true;
        }
        return false;
    }

    static inline std::vector<TooltipControl*> all;

  private:
    // The copied info still carries the sender's lpszText pointer, which may not outlive the
    // message; only text is read later.
    struct Tool {
        TOOLINFOW info;
        QString text;
    };
    Tool* Same(const TOOLINFOW& info) {
        for (Tool& tool : tools_) {
            if (tool.info.hwnd == info.hwnd && tool.info.uId == info.uId) return &tool;
        }
        return nullptr;
    }
    void Remove(const TOOLINFOW& info) {
        std::erase_if(tools_,
                      [&](const Tool& tool) { return tool.info.hwnd == info.hwnd && tool.info.uId == info.uId; });
    }

    std::vector<Tool> tools_;
};

}  // namespace

bool ShowTooltip(Window* window, QPoint client) {
    for (const TooltipControl* tooltip : TooltipControl::all) {
        if (!tooltip->destroying && tooltip->Show(window, client)) return true;
    }
    return false;
}

void RegisterTooltips() {
    RegisterControl<TooltipControl>(u"tooltips_class32");
}

}  // namespace desktop
