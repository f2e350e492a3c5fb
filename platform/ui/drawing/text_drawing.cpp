// Fonts and text on device contexts.

#include <QFontDatabase>
#include <QTextLayout>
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

void DrawTextAt(HDC dc, QPoint topLeft, const QString& text, const QSize& size) {
    QPainter* painter = dc->Painter();
    if (!painter) return;
    const FontObject& font = *dc->now.font.get();
    const QRect area(topLeft, size);
    dc->Touched(area.adjusted(-size.height(), 0, size.height(), 0));
    if (dc->now.backMode == OPAQUE) painter->fillRect(area, ToColor(dc->now.backColour));
    painter->setFont(font.font);
    painter->setPen(ToColor(dc->now.textColour));
    painter->drawText(topLeft + QPoint(0, font.metrics.ascent()), text);
}

}  // namespace

HFONT CreateFontIndirectW(const LOGFONTW* wanted) {
    static constexpr std::u16string_view kInterface[] = {u"", u"Segoe UI", u"MS Shell Dlg", u"MS Shell Dlg 2",
                                                         u"Tahoma"};
    const std::u16string_view face = wanted->lfFaceName;
    const bool fixed = face == u"Consolas" || (face.empty() && (wanted->lfPitchAndFamily & FIXED_PITCH));
    QFont font;
    if (fixed) {
        font.setFamilies(QFontDatabase::systemFont(QFontDatabase::FixedFont).families());
        font.setFixedPitch(true);
    } else if (std::find(std::begin(kInterface), std::end(kInterface), face) != std::end(kInterface)) {
        font.setFamilies(QFontDatabase::systemFont(QFontDatabase::GeneralFont).families());
    } else {
        font.setFamilies({ToQString(wanted->lfFaceName)});
    }
    const int height = std::clamp(std::abs(wanted->lfHeight), 0, 10000);
    font.setPixelSize(height > 0 ? height : InterfaceFont(static_cast<int>(GetDpiForWindow(nullptr))).pixelSize());
    if (wanted->lfHeight > 0) {  // of the line, not of the characters
        const double ratio = height / std::max(1.0, QFontMetricsF(font).height());
        font.setPixelSize(std::max(1, static_cast<int>(std::floor(height * ratio))));
    }
    if (wanted->lfWeight > 0) font.setWeight(static_cast<QFont::Weight>(std::clamp(wanted->lfWeight, 1, 1000)));
    font.setItalic(wanted->lfItalic);
    font.setUnderline(wanted->lfUnderline);
    font.setStrikeOut(wanted->lfStrikeOut);
    auto* made = new FontObject(font);
    made->escapement = wanted->lfEscapement;
    return made;
}

HFONT CreateFontW(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                  DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality,
                  DWORD pitchAndFamily, LPCWSTR face) {
    LOGFONTW font;
    font.lfHeight = height;
    font.lfWidth = width;
    font.lfEscapement = escapement;
    font.lfOrientation = orientation;
    font.lfWeight = weight;
    font.lfItalic = italic != 0;
    font.lfUnderline = underline != 0;
    font.lfStrikeOut = strikeOut != 0;
    font.lfCharSet = static_cast<BYTE>(charSet);
    font.lfOutPrecision = static_cast<BYTE>(outPrecision);
    font.lfClipPrecision = static_cast<BYTE>(clipPrecision);
    font.lfQuality = static_cast<BYTE>(quality);
    font.lfPitchAndFamily = static_cast<BYTE>(pitchAndFamily);
    CopyText(ToQString(face), font.lfFaceName, std::size(font.lfFaceName));
    return CreateFontIndirectW(&font);
}

// ---- Measures

BOOL GetTextExtentPoint32W(HDC dc, LPCWSTR text, int length, SIZE* size) {
    const QFontMetrics& metrics = dc->now.font->metrics;
    *size = {metrics.horizontalAdvance(Text(text, length)), metrics.height()};
    return TRUE;
}

BOOL GetTextExtentExPointW(HDC dc, LPCWSTR text, int length, int width, int* fit, int* advances, SIZE* size) {
    const QString all = Text(text, length);
    QTextLayout layout(all, dc->now.font->font);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    layout.endLayout();
    int fitting = 0;
    for (int i = 1; line.isValid() && i <= all.size(); ++i) {
        const int advance = static_cast<int>(std::ceil(line.cursorToX(i)));
        if (advances) advances[i - 1] = advance;
        if (advance <= width) fitting = i;
    }
    if (fit) *fit = fitting;
    return GetTextExtentPoint32W(dc, text, length, size);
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
    if (text.isEmpty()) return TRUE;
    const QFontMetrics& metrics = dc->now.font->metrics;
    const QPoint start = QPoint(x, y) + dc->now.origin;
    const QSize size(metrics.horizontalAdvance(text), metrics.height());
    const int escapement = dc->now.font->escapement;
    if (escapement) {
        const QPoint reach(size.width() + size.height(), size.width() + size.height());
        dc->Touched(QRect(start - reach, start + reach));
        painter->save();
        painter->translate(start);
        painter->rotate(-escapement / 10.0);
        painter->translate(-start);
    }
    DrawTextAt(dc, start, text, size);
    if (escapement) painter->restore();
    return TRUE;
}
