/*
 * Draws the widgets flat, in the program's own colours, on top of Qt's Fusion style. FlatStyle
 * answers Qt's questions about sizes, places and looks where they differ, and passes the rest on
 * to Fusion. Its colours come by two ways: Hue reads CurrentColours at the time of painting, while
 * palette roles arrive in the style option and are set by UseColours. Both have to stem from the
 * same Colours, or a widget would be painted in a mixture of two schemes. Lengths are written for
 * 96 dpi and go through Scaled.
 */
#include "platform/ui/controls/style.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QProxyStyle>
#include <QStyleOption>
#include <QToolTip>
#include <QTreeView>
#include <algorithm>

#include "platform/ui/screen.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

// Shared by the cells of lists and the labels of headers, which stay in line only while both use
// it.
constexpr int kCellPadding = 7;

// MulDiv rounds to the nearest whole pixel: 7 becomes 11 at 144 dpi, from 10.5.
int Scaled(int length) {
    return MulDiv(length, ScreenDpi(), 96);
}
// Takes a member of Colours and looks it up anew at each call, so that a repaint is enough to show
// changed colours.
QColor Hue(COLORREF Colours::*colour) {
    return ToColor(CurrentColours().*colour);
}

// A part of 0 gives a, and 1 gives b. Fractions are cut off: from 0 to 255 at 0.04 is 10.
// Transparency is not carried over.
QColor Mix(const QColor& a, const QColor& b, double part) {
    auto channel = [part](int from, int to) { return static_cast<int>(from + (to - from) * part); };
    return {channel(a.red(), b.red()), channel(a.green(), b.green()), channel(a.blue(), b.blue())};
}

// An invalid colour, as {} gives, leaves out the fill or the line. A pen paints half its width to
// either side of the path, so the path moves inwards by that half: with a width of 1 it runs
// through the middle of the outermost pixels, and the line stays sharp and within rect.
void RoundBox(QPainter* painter, const QRect& rect, const QColor& fill, const QColor& line, double radius,
              double width = 1) {
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setBrush(fill.isValid() ? QBrush(fill) : QBrush());
    painter->setPen(line.isValid() ? QPen(line, width) : QPen(Qt::NoPen));
    const double inset = line.isValid() ? width / 2 : 0;
    painter->drawRoundedRect(QRectF(rect).adjusted(inset, inset, -inset, -inset), radius, radius);
    painter->restore();
}

// A tree has the room of its branches at the left.
bool IsFlatList(const QWidget* widget) {
    // The tree has to be asked about first, since it is an item view as well and would pass the
    // general test. No widget at all counts as no list.
    const auto* tree = qobject_cast<const QTreeView*>(widget);
    return tree ? !tree->rootIsDecorated() : qobject_cast<const QAbstractItemView*>(widget) != nullptr;
}

// Fusion asks its proxy, which is this object, for sizes and places while it draws. A value
// changed here therefore also changes what Fusion paints by itself.
class FlatStyle final : public QProxyStyle {
  public:
    FlatStyle() : QProxyStyle("Fusion") {}

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        switch (metric) {
            // The same number that a program gets when it asks the system, so room it reserves for
            // a bar fits the bar.
            case PM_ScrollBarExtent:
                return GetSystemMetrics(SM_CXVSCROLL);
            // Has to agree with the shortest thumb in subControlRect.
            case PM_ScrollBarSliderMin:
                return Scaled(28);
            case PM_SliderThickness:
            case PM_SliderControlThickness:
                return Scaled(18);
            // Room for the knob of DrawSlider at its largest: at 96 dpi a radius of 6, and 1 more
            // with the focus or while held, makes 14 across.
            case PM_SliderLength:
                return Scaled(14);
            // With no shift, the label of a button stays in place while it is pressed.
            case PM_ScrollView_ScrollBarSpacing:
            case PM_ButtonShiftHorizontal:
            case PM_ButtonShiftVertical:
                return 0;
            case PM_CheckBoxLabelSpacing:
            case PM_RadioButtonLabelSpacing:
                return Scaled(6);
            case PM_FocusFrameHMargin:  // in a list, one pixel less than the room beside a cell's text
                // Qt adds one pixel to this margin when it places the text of an item. At 96 dpi 6
                // is returned, and the text begins 7 pixels from the edge of its cell.
                if (IsFlatList(widget)) return Scaled(kCellPadding) - 1;
                return QProxyStyle::pixelMetric(metric, option, widget);
            case PM_MessageBoxIconSize:
                return Scaled(36);
            case PM_MenuHMargin:
            case PM_MenuVMargin:
                return Scaled(4);
            case PM_IndicatorWidth:
            case PM_IndicatorHeight:
            case PM_ExclusiveIndicatorWidth:
            case PM_ExclusiveIndicatorHeight:
                return Scaled(15);
            default:
                return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        switch (hint) {
            case SH_Slider_AbsoluteSetButtons:  // the knob comes to the pointer
                return Qt::LeftButton;
            // With 0, a box without an edit field opens a plain list too, and not one in the
            // manner of a menu. Such a list keeps to maxVisibleItems, which DropDown relies on
            // when it adds the width of a scroll bar.
            case SH_ComboBox_Popup:
            case SH_DialogButtonBox_ButtonsHaveIcons:
            case SH_EtchDisabledText:
            case SH_ScrollBar_ContextMenu:
                return 0;
            case SH_Menu_Scrollable:  // columns of hundreds of fonts would go beyond the screen
                return 1;
            default:
                return QProxyStyle::styleHint(hint, option, widget, result);
        }
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override {
        QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        if (type == CT_ItemViewItem || type == CT_HeaderSection || type == CT_MenuItem) {
            // The cast gives null for cells and headers, which then get the extra height like
            // ordinary menu items. Separators stay thin.
            const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
            if (!item || item->menuItemType != QStyleOptionMenuItem::Separator) size.rheight() += Scaled(6);
        }
        if (type == CT_MenuItem) size.rwidth() += Scaled(8);  // else the longest row is cut on a fine screen
        if (type == CT_ComboBox) size.rwidth() += Scaled(8);  // its text is indented, and ends before the arrow
        // A least size: longer labels still widen the button.
        if (type == CT_PushButton) size = size.expandedTo({Scaled(80), Scaled(26)});
        if ((type == CT_ComboBox || type == CT_LineEdit) && option) {  // equally high, at any resolution
            // With a font 16 pixels high, this asks for at least 25 at 96 dpi. ComboControl fixes
            // the height of its box from the hint that comes out of here, so a change shows there
            // too.
            size.setHeight(std::max(size.height(), option->fontMetrics.height() + Scaled(9)));
        }
        return size;
    }

    QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const override {
        const QRect rect = QProxyStyle::subElementRect(element, option, widget);
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        // An edit field without a frame, like the one inside a combo box, has a line width of 0
        // and keeps its full room.
        const bool edge = element == SE_LineEditContents && frame && frame->lineWidth > 0;
        return edge ? rect.adjusted(Scaled(4), 0, -Scaled(4), 0) : rect;
    }

    // Scroll bars have no arrows: the thumb runs over the whole length.
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override {
        // Qt asks here both to find what is under the mouse and, through DrawScrollBar, to paint
        // the thumb. Changing the geometry in one place keeps the two together.
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !bar) {
            const QRect rect = QProxyStyle::subControlRect(control, option, part, widget);
            const auto* box = qstyleoption_cast<const QStyleOptionComboBox*>(option);
            // An editable box is left out, as its text belongs to a line edit of its own.
            const bool text = control == CC_ComboBox && part == SC_ComboBoxEditField && box && !box->editable;
            return text ? rect.adjusted(Scaled(4), 0, 0, 0) : rect;
        }
        const bool across = bar->orientation == Qt::Horizontal;
        const QRect all = bar->rect;
        const int length = across ? all.width() : all.height();
        // The difference of two ints may not fit into an int.
        const int64_t range = int64_t{bar->maximum} - bar->minimum;
        int thumb = length;
        if (range > 0) {
            // The thumb is to the bar as the page is to the whole. For 100 lines with 10 in view,
            // ScrollBar::Set gives a maximum of 90 and a page step of 10; on a bar of 200 pixels
            // that makes 10 * 200 / (90 + 10) = 20, which is then raised to 28 at 96 dpi.
            thumb = static_cast<int>(int64_t{bar->pageStep} * length / (range + bar->pageStep));
            // On a bar shorter than the least thumb, the lower bound must shrink with it, as
            // std::clamp needs bounds in order.
            thumb = std::clamp(thumb, std::min(Scaled(28), length), length);
        }
        // The thumb travels over what it leaves free. With 28 of 200 pixels taken, 172 remain, and
        // the value 45 of 90 puts its start at 86.
        const int start =
            sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - thumb, bar->upsideDown);
        // Turns a stretch along the bar into a rectangle across its full thickness, so that the
        // cases below need not know the direction.
        auto piece = [&](int from, int size) {
            return across ? QRect(all.left() + from, all.top(), size, all.height())
                          : QRect(all.left(), all.top() + from, all.width(), size);
        };
        // The two page areas and the thumb fill the bar without gap or overlap: 86 + 28 + 86 = 200
        // in the example above. The arrows fall to the default and get an empty rectangle, so they
        // take no clicks.
        switch (part) {
            case SC_ScrollBarSlider:
                return piece(start, thumb);
            case SC_ScrollBarGroove:
                return all;
            case SC_ScrollBarSubPage:
                return piece(0, start);
            case SC_ScrollBarAddPage:
                return piece(start + thumb, length - start - thumb);
            default:
                return {};
        }
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override {
        // The casts check the kind of option as well as that it is there. A control that comes
        // with another kind goes to Fusion in the last branch.
        const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control == CC_ScrollBar && slider) {
            DrawScrollBar(*slider, painter, widget);
        } else if (control == CC_Slider && slider) {
            DrawSlider(*slider, painter, widget);
        } else if (const auto* box = qstyleoption_cast<const QStyleOptionComboBox*>(option);
                   control == CC_ComboBox && box) {
            DrawCombo(*box, painter, widget);
        } else if (const auto* group = qstyleoption_cast<const QStyleOptionGroupBox*>(option);
                   control == CC_GroupBox && group) {
            DrawGroup(*group, painter);
        } else {
            QProxyStyle::drawComplexControl(control, option, painter, widget);
        }
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        const bool enabled = option->state & State_Enabled, focused = option->state & State_HasFocus;
        // Shared by the edit fields and the plain frame below. A disabled widget does not get the
        // accent even if its state still says focus.
        const QColor line = focused && enabled ? Hue(&Colours::accent) : Hue(&Colours::border);
        switch (element) {
            case PE_PanelLineEdit:
            case PE_FrameLineEdit: {
                const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
                // Without a line the field is a part of something else that draws the border, so
                // it is filled to its corners.
                if (frame && frame->lineWidth == 0) {
                    painter->fillRect(option->rect, option->palette.base());
                } else {
                    RoundBox(painter, option->rect, option->palette.color(QPalette::Base), line, Scaled(4));
                }
                return;
            }
            case PE_PanelButtonCommand:
                DrawButton(*option, painter);
                return;
            case PE_IndicatorCheckBox:
            case PE_IndicatorItemViewItemCheck:
            case PE_IndicatorRadioButton:
                DrawTick(element == PE_IndicatorRadioButton, *option, painter);
                return;
            case PE_FrameFocusRect:
                // The mark appears once the user moves the focus by keys, and not after a click.
                // Item views go without it, as their current row is marked by its background.
                if (!(option->state & State_KeyboardFocusChange) || qobject_cast<const QAbstractItemView*>(widget))
                    return;
                RoundBox(painter, option->rect, {}, Hue(&Colours::accent), Scaled(3));
                return;
            case PE_Frame:
                painter->setPen(line);
                painter->setBrush(Qt::NoBrush);
                // A pen one pixel wide draws the right and bottom lines one pixel beyond the size
                // of the rectangle, hence the -1.
                painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
                return;
            case PE_PanelTipLabel:
                painter->fillRect(option->rect, Hue(&Colours::field));
                painter->setPen(Hue(&Colours::border));
                painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
                return;
            default:
                QProxyStyle::drawPrimitive(element, option, painter, widget);
        }
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (element == CE_MenuItem && item && (item->state & State_Selected)) {
            // The rounded mark is painted first, and Fusion then draws the item as if it were not
            // selected. With the flag left on, it would lay its own square highlight over the
            // mark. The copy is needed because the option is const. A disabled item gets no mark.
            QStyleOptionMenuItem plain(*item);
            plain.state &= ~State_Selected;
            if (item->state & State_Enabled) RoundBox(painter, item->rect, Hue(&Colours::hover), {}, Scaled(4));
            return QProxyStyle::drawControl(element, &plain, painter, widget);
        }
        if (const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option);
            element == CE_HeaderLabel && header) {  // in line with the cells below it
            QStyleOptionHeader inset(*header);
            // The header's own margin is already in Fusion's layout, so just the difference is
            // added: with a margin of 2 at 96 dpi, the label moves in by 5 more on both sides.
            const int more = Scaled(kCellPadding) - pixelMetric(PM_HeaderMargin, option, widget);
            inset.rect.adjust(more, 0, -more, 0);
            return QProxyStyle::drawControl(element, &inset, painter, widget);
        }
        if (element != CE_HeaderSection && element != CE_HeaderEmptyArea) {
            return QProxyStyle::drawControl(element, option, painter, widget);
        }
        // Replaces Fusion's shaded header by a plain area with one line below. QRect::bottom is
        // the last row inside the rectangle, so the line does not run into the first cell.
        const QRect& rect = option->rect;
        painter->fillRect(rect, option->palette.color(QPalette::Base));
        painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), Hue(&Colours::border));
    }

    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override {
        struct Sign {
            StandardPixmap icon;
            QRgb color;
            const char* text;
        };
        static constexpr Sign kSigns[] = {{SP_MessageBoxInformation, 0xFF2563EB, "i"},
                                          {SP_MessageBoxQuestion, 0xFF7C3AED, "?"},
                                          {SP_MessageBoxWarning, 0xFFD97706, "!"},
                                          {SP_MessageBoxCritical, 0xFFDC2626, "\u00D7"}};
        for (const Sign& sign : kSigns) {
            // The sign for errors lies outside ASCII, so the text has to be read as UTF-8.
            if (sign.icon == icon) return DrawSign(QColor(sign.color), QString::fromUtf8(sign.text));
        }
        return QProxyStyle::standardIcon(icon, option, widget);
    }

  private:
    // Paints a filled disc with a white sign in its middle. The size equals PM_MessageBoxIconSize,
    // so the picture need not be stretched in a message box; at 96 dpi it is 36 pixels with a sign
    // of 24.
    static QIcon DrawSign(const QColor& color, const QString& text) {
        const int size = Scaled(36);
        QPixmap picture(size, size);
        // A new pixmap has undefined contents, which would show around the disc.
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        RoundBox(&painter, picture.rect(), color, {}, size / 2.0);
        QFont font = QApplication::font();
        font.setPixelSize(size * 2 / 3);
        font.setBold(true);
        painter.setFont(font);
        painter.setPen(Qt::white);
        painter.drawText(picture.rect(), Qt::AlignCenter, text);
        return {picture};
    }

    // The title stands in a gap of the frame.
    static void DrawGroup(const QStyleOptionGroupBox& option, QPainter* painter) {
        // The frame starts half a line of text lower, so that its upper edge runs through the
        // middle of the title: 8 pixels down for a height of 16. The frame must be drawn before
        // the title's background, which then covers a piece of the edge. Without a title the edge
        // stays whole.
        const QFontMetrics& metrics = option.fontMetrics;
        const QRect frame = option.rect.adjusted(0, metrics.height() / 2, 0, 0);
        RoundBox(painter, frame, {}, Hue(&Colours::border), Scaled(5));
        if (option.text.isEmpty()) return;
        // Measured with the same flag as it is drawn, so that an ampersand marking a shortcut
        // takes no width. The 8 added leave 4 on either side at 96 dpi.
        const int width = metrics.size(Qt::TextShowMnemonic, option.text).width();
        const QRect title(option.rect.left() + Scaled(10), option.rect.top(), width + Scaled(8), metrics.height());
        painter->fillRect(title, option.palette.window());
        painter->setPen(option.palette.color(QPalette::WindowText));
        painter->drawText(title, Qt::AlignCenter | Qt::TextShowMnemonic, option.text);
    }

    void DrawScrollBar(const QStyleOptionSlider& option, QPainter* painter, const QWidget* widget) const {
        const Colours& colours = CurrentColours();
        const QColor face = ToColor(colours.face), text = ToColor(colours.text);
        painter->fillRect(option.rect, Mix(face, text, 0.04));
        // The empty groove remains when there is nothing to scroll, as for a bar that its window
        // asked to keep.
        if (!(option.state & State_Enabled) || option.maximum <= option.minimum) return;
        const QRect thumb = subControlRect(CC_ScrollBar, &option, SC_ScrollBarSlider, widget);
        const bool held = option.state & State_Sunken, near = option.state & State_MouseOver;
        // The thumb grows a little and gets stronger as the pointer comes near and when it is
        // held. Mixing from the face towards the text colour does this in light and in dark
        // schemes alike.
        const int margin = Scaled(near || held ? 2 : 3);
        const QRect shown = thumb.adjusted(margin, margin, -margin, -margin);
        RoundBox(painter, shown,
                 Mix(face, text,
                     held   ? 0.55
                     : near ? 0.42
                            : 0.28),
                 {}, std::min(shown.width(), shown.height()) / 2.0);
    }

    void DrawSlider(const QStyleOptionSlider& option, QPainter* painter, const QWidget* widget) const {
        const bool across = option.orientation == Qt::Horizontal, enabled = option.state & State_Enabled;
        const QRect handle = subControlRect(CC_Slider, &option, SC_SliderHandle, widget);
        const int thickness = Scaled(3), radius = Scaled(6);
        const QPoint middle = option.rect.center(), knob = handle.center();
        // The track begins with no length, and the next statement sets its far end. It stops a
        // knob's radius short of both ends of the widget.
        QRect track = across ? QRect(option.rect.left() + radius, middle.y() - thickness / 2, 0, thickness)
                             : QRect(middle.x() - thickness / 2, option.rect.top() + radius, thickness, 0);
        across ? track.setRight(option.rect.right() - radius) : track.setBottom(option.rect.bottom() - radius);
        RoundBox(painter, track, Hue(&Colours::border), {}, thickness / 2.0);
        const QColor accent = enabled ? Hue(&Colours::accent) : Hue(&Colours::secondaryText);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Qt::NoPen);
        painter->setBrush(accent);
        // QRect::center names a whole pixel; the half moves the point to the middle of that pixel,
        // so the circle is not off to the upper left.
        const QPointF centre = across ? QPointF(knob.x() + 0.5, track.center().y() + 0.5)
                                      : QPointF(track.center().x() + 0.5, knob.y() + 0.5);
        const double size = radius + ((option.state & State_HasFocus) || (option.state & State_Sunken) ? 1 : 0);
        painter->drawEllipse(centre, size, size);
        painter->restore();
    }

    void DrawCombo(const QStyleOptionComboBox& option, QPainter* painter, const QWidget* widget) const {
        const bool focused = option.state & State_HasFocus, near = option.state & State_MouseOver;
        // An editable box looks like an edit field and does not react to the pointer. The other
        // kind looks and reacts like a button.
        const QColor fill = option.editable ? option.palette.color(QPalette::Base)
                            : near          ? Hue(&Colours::hover)
                                            : option.palette.color(QPalette::Button);
        if (option.frame) {
            RoundBox(painter, option.rect, fill, focused ? Hue(&Colours::accent) : Hue(&Colours::border), Scaled(4));
        }
        const QRect arrow = subControlRect(CC_ComboBox, &option, SC_ComboBoxArrow, widget);
        const double reach = Scaled(4);
        // Qt's rectangle for the arrow decides its height in the box, while its distance from the
        // right edge is fixed here.
        const QPointF middle(option.rect.right() - Scaled(11), QRectF(arrow).center().y());
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(
            QPen(Hue(&Colours::secondaryText), Scaled(3) / 2.0, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        // An open angle pointing down: with a reach of 4 it is 8 wide and 4 high, centred on the
        // middle.
        const QPointF points[] = {middle + QPointF(-reach, -reach / 2), middle + QPointF(0, reach / 2),
                                  middle + QPointF(reach, -reach / 2)};
        painter->drawPolyline(points, 3);
        painter->restore();
    }

    static void DrawButton(const QStyleOption& option, QPainter* painter) {
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(&option);
        // A checkable button that is on looks the same as one held down.
        const bool enabled = option.state & State_Enabled, held = option.state & (State_Sunken | State_On);
        const bool preset = button && (button->features & QStyleOptionButton::DefaultButton);
        const bool focused = option.state & State_HasFocus;
        QColor fill = option.palette.color(QPalette::Button);
        // Being held goes before the pointer being over it, since both are usually true during a
        // click. A disabled button shows neither.
        if (enabled && held) {
            fill = Hue(&Colours::pressed);
        } else if (enabled && (option.state & State_MouseOver)) {
            fill = Hue(&Colours::hover);
        }
        // The default button and the focused one share the accent colour. The focused one is told
        // apart by its thicker line, 1.5 pixels at 96 dpi.
        const QColor line = enabled && (preset || focused) ? Hue(&Colours::accent) : Hue(&Colours::border);
        RoundBox(painter, option.rect, fill, line, Scaled(4), focused && enabled ? Scaled(3) / 2.0 : 1);
    }

    static void DrawTick(bool round, const QStyleOption& option, QPainter* painter) {
        const bool on = option.state & State_On, enabled = option.state & State_Enabled;
        const QColor accent = enabled ? Hue(&Colours::accent) : Hue(&Colours::secondaryText);
        const int side = std::min(option.rect.width(), option.rect.height());
        // The largest square that fits, in the middle of the given room, so that a radio button is
        // a circle even in an oblong rectangle.
        const QRect box = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {side, side}, option.rect);
        const bool marked = option.state & (State_HasFocus | State_MouseOver);
        // An unmarked box gets a line stronger than the usual border, a quarter of the way to the
        // text colour.
        const QColor line = on || marked ? accent : Mix(Hue(&Colours::border), Hue(&Colours::text), 0.25);
        RoundBox(painter, box, on ? accent : Hue(&Colours::field), line, round ? side / 2.0 : Scaled(3));
        if (!on) return;
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        if (round) {
            painter->setPen(Qt::NoPen);
            painter->setBrush(Qt::white);
            painter->drawEllipse(QRectF(box).center(), side * 0.2, side * 0.2);
        } else {
            painter->setPen(QPen(Qt::white, side / 8.0, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            const QPointF corner = box.topLeft();
            // The tick is given in parts of the side, to grow with the box. For a side of 15 it
            // goes from (3.9, 7.95) down to (6.45, 10.5) and up to (11.25, 4.95).
            const QPointF points[] = {corner + QPointF(0.26, 0.53) * side, corner + QPointF(0.43, 0.70) * side,
                                      corner + QPointF(0.75, 0.33) * side};
            painter->drawPolyline(points, 3);
        }
        painter->restore();
    }
};

}  // namespace

// The style is new at each call and belongs to the caller until it is handed on, as to
// QApplication::setStyle, which takes it over.
QStyle* NewStyle() {
    return new FlatStyle;
}

namespace {

QPalette PaletteOf(const Colours& colours) {
    const QColor face = ToColor(colours.face), text = ToColor(colours.text), field = ToColor(colours.field);
    const QColor soft = ToColor(colours.secondaryText);
    QPalette palette(text, face);
    // In a dark scheme buttons stand out by being a little lighter than the window: a face of 32
    // and a text of 232 give 48. In a light one they have the colour of the fields.
    const std::pair<QPalette::ColorRole, QColor> roles[] = {
        {QPalette::Window, face},
        {QPalette::WindowText, text},
        {QPalette::Base, field},
        {QPalette::AlternateBase, Mix(field, text, 0.03)},
        {QPalette::Text, text},
        {QPalette::Button, colours.dark ? Mix(face, text, 0.08) : field},
        {QPalette::ButtonText, text},
        {QPalette::PlaceholderText, Mix(field, text, 0.65)},
        {QPalette::Highlight, ToColor(colours.accent)},
        {QPalette::HighlightedText, colours.dark ? face : Qt::white},
        {QPalette::Link, ToColor(colours.accent)},
        {QPalette::ToolTipBase, field},
        {QPalette::ToolTipText, text},
        {QPalette::Light, Mix(face, Qt::white, 0.2)},
        {QPalette::Midlight, Mix(face, text, 0.05)},
        {QPalette::Mid, ToColor(colours.border)},
        {QPalette::Dark, Mix(face, text, 0.35)},
        {QPalette::Shadow, Mix(face, Qt::black, 0.6)}};
    for (const auto& [role, color] : roles) palette.setColor(role, color);
    // setColor without a group has just set the roles for disabled widgets too, so these
    // exceptions must come after it.
    for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText}) {
        palette.setColor(QPalette::Disabled, role, soft);
    }
    // A disabled field takes on the colour of the window around it.
    palette.setColor(QPalette::Disabled, QPalette::Base, face);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, ToColor(colours.border));
    return palette;
}

}  // namespace

// The general palette has to be set first, as setting it overrides those for single classes. Tool
// tips keep a palette of their own and need it separately.
void UseColours(const Colours& colours) {
    const QPalette palette = PaletteOf(colours);
    QApplication::setPalette(palette);
    QToolTip::setPalette(palette);
    // Rows and menu items are marked softly, with their own text colour.
    QPalette soft = palette;
    soft.setColor(QPalette::HighlightedText, ToColor(colours.text));
    soft.setColor(QPalette::Highlight, ToColor(colours.pressed));
    QApplication::setPalette(soft, "QAbstractItemView");
    // The same copy serves menus with a lighter mark, so the views must have received theirs
    // before this line. hover is also what drawControl paints behind a selected menu item.
    soft.setColor(QPalette::Highlight, ToColor(colours.hover));
    QApplication::setPalette(soft, "QMenu");
}

}  // namespace desktop
