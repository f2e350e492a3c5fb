// "BUTTON" and "STATIC".

#include <QButtonGroup>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QStyle>

#include "platform/ui/controls/control.h"
#include "platform/ui/windows/input.h"

namespace desktop {
namespace {

constexpr DWORD kButtonKind = 0x000F;

class ButtonControl final : public Control {
  public:
    explicit ButtonControl(const CreateRequest& request) : Control(request), kind_(request.style & kButtonKind) {
        QWidget* owner = request.parent->widget;
        if (kind_ == BS_GROUPBOX) {
            group_ = new QGroupBox(owner);
            Adopt(group_);
            group_->setAttribute(Qt::WA_TransparentForMouseEvents);
            return;
        }
        if (kind_ == BS_CHECKBOX || kind_ == BS_AUTOCHECKBOX) {
            button_ = new QCheckBox(owner);
        } else if (kind_ == BS_AUTORADIOBUTTON) {
            button_ = new QRadioButton(owner);
            // Groups go by WS_GROUP, see ChooseAlone. Without a group of Qt's it would count as a check box for
            // screen readers, or switch off those of others.
            auto* alone = new QButtonGroup(button_);
            alone->setExclusive(false);
            alone->addButton(button_);
        } else {
            auto* push = new QPushButton(owner);
            push->setAutoDefault(false);
            push->setDefault(kind_ == BS_DEFPUSHBUTTON);
            button_ = push;
        }
        Adopt(button_);
        connect(button_, &QAbstractButton::clicked, this, [this] {
            if (kind_ == BS_CHECKBOX) button_->setChecked(!button_->isChecked());  // its owner ticks it
            if (kind_ == BS_AUTORADIOBUTTON) ChooseAlone();
            Command(BN_CLICKED);
        });
    }

    void SetText(const QString& text) override {
        Control::SetText(text);
        group_ ? group_->setTitle(text) : button_->setText(text);
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (IsHeldSpace(message, wParam, lParam)) return 0;
        if (button_) {
            switch (message) {
                case BM_GETCHECK:
                    return button_->isChecked();
                case BM_SETCHECK:
                    button_->setChecked(wParam == BST_CHECKED);
                    return 0;
                case BM_CLICK:
                    button_->click();
                    return 0;
                case WM_KEYDOWN:  // in a dialog the key does not come so far
                    if (wParam != VK_RETURN || kind_ > BS_DEFPUSHBUTTON) break;
                    button_->click();
                    return 0;
            }
        }
        return Control::Default(message, wParam, lParam);
    }

  protected:
    UINT ColourMessage() const override { return kind_ <= BS_DEFPUSHBUTTON ? 0 : WM_CTLCOLORSTATIC; }

  private:
    // Chooses this radio button. The others from one control with WS_GROUP to the next are switched off.
    void ChooseAlone() {
        button_->setChecked(true);
        std::vector<ButtonControl*> together;
        bool own = false;
        for (Window* sibling : parent->children) {
            if (sibling->style & WS_GROUP) {
                if (own) break;
                together.clear();
            }
            auto* radio = dynamic_cast<ButtonControl*>(sibling);
            if (radio && radio->kind_ == BS_AUTORADIOBUTTON) together.push_back(radio);
            own |= sibling == this;
        }
        for (ButtonControl* radio : together) radio->button_->setChecked(radio == this);
    }

    DWORD kind_;
    QAbstractButton* button_ = nullptr;
    QGroupBox* group_ = nullptr;
};

// Clicks on a text go to the window behind it.
class TextLabel final : public QLabel {
  public:
    TextLabel(QWidget* parent, DWORD style) : QLabel(parent), style_(style) {
        setTextFormat(Qt::PlainText);
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setAutoFillBackground(true);
    }

  protected:
    bool event(QEvent* event) override {
        if (event->type() != QEvent::Shortcut) return QLabel::event(event);
        if (Window* label = WindowOf(this)) FocusControlBehind(label);
        return true;
    }
    // A box for one line holds one line, in its middle; only a higher one wraps.
    void resizeEvent(QResizeEvent*) override {
        const bool wrap = !(style_ & (SS_CENTERIMAGE | SS_ENDELLIPSIS)) && height() >= 2 * fontMetrics().height();
        const int across = style_ & SS_CENTER ? Qt::AlignHCenter : style_ & SS_RIGHT ? Qt::AlignRight : Qt::AlignLeft;
        setAlignment(Qt::Alignment(across | (wrap ? Qt::AlignTop : Qt::AlignVCenter)));
        setWordWrap(wrap);
    }
    void paintEvent(QPaintEvent* event) override {
        if (!(style_ & SS_ENDELLIPSIS)) return QLabel::paintEvent(event);
        QPainter painter(this);
        const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, width());
        style()->drawItemText(&painter, rect(), static_cast<int>(alignment()), palette(), isEnabled(), shown,
                              foregroundRole());
    }

  private:
    DWORD style_;
};

class TextControl final : public Control {
  public:
    explicit TextControl(const CreateRequest& request)
        : Control(request), label_(new TextLabel(request.parent->widget, request.style)) {
        Adopt(label_);
    }
    void SetText(const QString& text) override {
        Control::SetText(text);
        // Only for a label with a buddy does "&" mark a key, and "&&" stand for the sign.
        label_->setBuddy(!(style & SS_NOPREFIX) && text.contains('&') ? label_ : nullptr);
        label_->setText(text);
    }

  private:
    TextLabel* label_;
};

}  // namespace

void RegisterButtons() {
    RegisterControl<ButtonControl>(u"BUTTON");
    RegisterControl<TextControl>(u"STATIC");
}

}  // namespace desktop
