// Fonts and text on device contexts.

#include <QFontDatabase>
#include <QWidget>
#include <algorithm>
#include <cmath>

#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/window.h"

namespace desktop {

QFont InterfaceFont(int dpi) {
    QFont font = QFontDatabase::systemFont(QFontDatabase::GeneralFont);
    font.setPixelSize(std::max(1, MulDiv(9, dpi, 72)));
    return font;
}

}  // namespace desktop

using namespace desktop;

namespace {

QString Text(LPCWSTR text, int length) {
    return length < 0 ? ToQString(text) : QString(reinterpret_cast<const QChar*>(text), length);
}

// The folder is shortened, the name only when nothing else is left.
QString ElidePath(const QFontMetrics& metrics, const QString& path, int width) {
    if (metrics.horizontalAdvance(path) <= width) return path;
    const qsizetype cut = std::max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
    if (cut > 0) {
        const QString name = path.mid(cut);
        const int room = width - metrics.horizontalAdvance(name);
        if (room > metrics.horizontalAdvance(QChar(0x2026))) {
            return metrics.elidedText(path.left(cut), Qt::ElideRight, room) + name;
        }
    }
    return metrics.elidedText(path, Qt::ElideMiddle, width);
}

}  // namespace

HFONT CreateFontW(int height, int, int escapement, int, int weight, DWORD italic, DWORD underline, DWORD strikeOut,
                  DWORD, DWORD, DWORD, DWORD, DWORD pitchAndFamily, LPCWSTR given) {
    static constexpr std::u16string_view kInterface[] = {u"", u"Segoe UI", u"MS Shell Dlg", u"MS Shell Dlg 2",
                                                         u"Tahoma"};
    const std::u16string_view face = given ? given : u"";
    const bool fixed = face == u"Consolas" || (face.empty() && (pitchAndFamily & FIXED_PITCH));
    QFont font;
    if (fixed) {
        font.setFamilies(QFontDatabase::systemFont(QFontDatabase::FixedFont).families());
        font.setFixedPitch(true);
    } else if (std::find(std::begin(kInterface), std::end(kInterface), face) != std::end(kInterface)) {
        font.setFamilies(QFontDatabase::systemFont(QFontDatabase::GeneralFont).families());
    } else {
        font.setFamilies({ToQString(given)});
    }
    const int pixels = std::clamp(std::abs(height), 0, 10000);
    font.setPixelSize(pixels > 0 ? pixels : InterfaceFont(static_cast<int>(GetDpiForWindow(nullptr))).pixelSize());
    if (height > 0) {  // of the line, not of the characters
        const double ratio = pixels / std::max(1.0, QFontMetricsF(font).height());
        font.setPixelSize(std::max(1, static_cast<int>(std::floor(pixels * ratio))));
    }
    if (weight > 0) font.setWeight(static_cast<QFont::Weight>(std::clamp(weight, 1, 1000)));
    font.setItalic(italic != 0);
    font.setUnderline(underline != 0);
    font.setStrikeOut(strikeOut != 0);
    auto* made = new FontObject(font);
    made->escapement = escapement;
    return made;
}

// ---- Measures

BOOL GetTextExtentPoint32W(HDC dc, LPCWSTR text, int length, SIZE* size) {
    const QFontMetrics& metrics = dc->now.font->metrics;
    *size = {metrics.horizontalAdvance(Text(text, length)), metrics.height()};
    return TRUE;
}

// ---- Attributes

int SetBkMode(HDC dc, int mode) {
    return std::exchange(dc->now.backMode, mode);
}
COLORREF SetBkColor(HDC dc, COLORREF colour) {
    return std::exchange(dc->now.backColour, colour);
}
COLORREF SetTextColor(HDC dc, COLORREF colour) {
    return std::exchange(dc->now.textColour, colour);
}
// ---- Drawing

int DrawTextW(HDC dc, LPCWSTR given, int length, RECT* rect, UINT format) {
    const QFontMetrics& metrics = dc->now.font->metrics;
    QString text = Text(given, length).remove('\r');
    const bool single = format & DT_SINGLELINE, marks = !(format & DT_NOPREFIX);
    if (single) text.replace('\n', ' ');
    const QRect area(rect->left, rect->top, std::max(0, rect->right - rect->left),
                     std::max(0, rect->bottom - rect->top));

    if (single && !(format & DT_CALCRECT) && (format & (DT_END_ELLIPSIS | DT_WORD_ELLIPSIS | DT_PATH_ELLIPSIS))) {
        if (format & DT_PATH_ELLIPSIS) text = ElidePath(metrics, text, area.width());
        text = metrics.elidedText(text, Qt::ElideRight, area.width(), marks ? Qt::TextShowMnemonic : 0);
    }

    int flags = 0;
    if (single) flags |= Qt::TextSingleLine;
    if (marks) flags |= Qt::TextShowMnemonic;
    if ((format & DT_WORDBREAK) && !single) flags |= Qt::TextWordWrap;
    if (format & DT_EDITCONTROL) flags |= Qt::TextWrapAnywhere;
    if (format & DT_EXPANDTABS) flags |= Qt::TextExpandTabs;
    const QRect bounds = metrics.boundingRect(
        QRect(0, 0, flags & Qt::TextWordWrap ? area.width() : QWIDGETSIZE_MAX, QWIDGETSIZE_MAX), flags, text);
    if (format & DT_CALCRECT) {
        const int width = single ? metrics.horizontalAdvance(marks ? WithoutMarks(text) : text) : bounds.width();
        rect->right = rect->left + width;
        rect->bottom = rect->top + bounds.height();
        return bounds.height();
    }

    QPainter* painter = dc->Painter();
    if (!painter) return 0;
    const QRect placed = area.translated(dc->now.origin);
    dc->Touched(format & DT_NOCLIP ? placed | bounds.translated(placed.topLeft()) : placed);
    if (format & DT_NOCLIP) flags |= Qt::TextDontClip;
    flags |= format & DT_CENTER ? Qt::AlignHCenter : format & DT_RIGHT ? Qt::AlignRight : Qt::AlignLeft;
    if (single && (format & DT_VCENTER)) {
        flags |= Qt::AlignVCenter;
    } else {
        flags |= single && (format & DT_BOTTOM) ? Qt::AlignBottom : Qt::AlignTop;
    }
    painter->setFont(dc->now.font->font);
    painter->setPen(ToColor(dc->now.textColour));
    if (dc->now.backMode == OPAQUE)
        painter->fillRect(painter->boundingRect(placed, flags, text) & placed, ToColor(dc->now.backColour));
    painter->drawText(placed, flags, text);
    return bounds.height();
}

BOOL TextOutW(HDC dc, int x, int y, LPCWSTR given, int length) {
    QPainter* painter = dc->Painter();
    if (!painter) return FALSE;
    const QString text = Text(given, length);
    const FontObject& font = *dc->now.font.get();
    const QPoint corner = QPoint(x, y) + dc->now.origin;
    const QSize size(font.metrics.horizontalAdvance(text), font.metrics.height());
    const int turned = font.escapement ? size.width() : 0;  // how far it may reach to any side
    dc->Touched(QRect(corner, size).adjusted(-size.height() - turned, -turned, size.height(), size.height() + turned));
    painter->save();
    painter->translate(corner);
    painter->rotate(-font.escapement / 10.0);
    if (dc->now.backMode == OPAQUE) painter->fillRect(QRect(QPoint(), size), ToColor(dc->now.backColour));
    painter->setFont(font.font);
    painter->setPen(ToColor(dc->now.textColour));
    painter->drawText(0, font.metrics.ascent(), text);
    painter->restore();
    return TRUE;
}
