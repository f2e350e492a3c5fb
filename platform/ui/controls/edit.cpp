// "EDIT": one line or several.

#include <QFontDatabase>
#include <QLineEdit>
#include <QMimeData>
#include <QMouseEvent>
#include <QPainter>
#include <QPlainTextDocumentLayout>
#include <QPlainTextEdit>
#include <QPointer>
#include <QScrollBar>
#include <QSyntaxHighlighter>
#include <QTextBlock>
#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>
#include <vector>

#include "platform/base/system_fonts.h"
#include "platform/ui/controls/control.h"
#include "platform/ui/controls/one_line_edit.h"

namespace desktop {
namespace {

// Gives the window class "EDIT" a Qt widget and translates between the two. RegisterEdit looks at
// the style at creation and makes a LineControl for one line or a TextAreaControl for several. In
// both, messages come in through Default, which answers the edit messages and hands the rest to
// Control::Default, while Qt's signals go out as EN_ notices through Command. The area leans on
// three helpers: TextArea cuts pastes and paints rules, SpacedLayout places the lines, and
// SlantedArabic picks a face for Arabic letters. Selections in the area pass through FromOutside
// and ToOutside on their way in and out.
Qt::Alignment Alignment(DWORD style) {
    return style & ES_CENTER ? Qt::AlignHCenter : style & ES_RIGHT ? Qt::AlignRight : Qt::AlignLeft;
}

// Whether a limit on the length has cut a character in two at the end.
bool EndsInHalfACharacter(const QString& text, int end) {
    // Positions count UTF-16 units, so an emoji takes two. In "a" and an emoji, end 2 is no cut
    // while the low half still follows it; once the text itself is shortened to 2 units, the high
    // half stands alone at the end and the answer is true.
    return end > 0 && end <= text.size() && text[end - 1].isHighSurrogate() &&
           (end == text.size() || !text[end].isLowSurrogate());
}

// Selections count in characters of the text with "\r\n"; the widgets end a line with one character.
class LineControl final : public Control {
  public:
    explicit LineControl(const CreateRequest& request)
        : Control(request), edit_(new OneLineEdit(request.parent->widget)) {
        edit_->setFrame((style & WS_BORDER) || (exStyle & WS_EX_CLIENTEDGE));
        edit_->setReadOnly(style & ES_READONLY);
        edit_->setAlignment(Qt::AlignVCenter | Alignment(style));
        if (style & ES_PASSWORD) edit_->setEchoMode(QLineEdit::Password);
        if (style & ES_NUMBER) {
            // Qt emits textEdited for the user's edits and not for setText, so putting the digits
            // back below does not come round to this handler again.
            connect(edit_, &QLineEdit::textEdited, this, [this](const QString& text) {
                QString digits;  // of any script
                for (const QChar c : text) {
                    // digitValue turns the digits of other scripts into 0 to 9, so an Arabic-Indic
                    // three is kept as "3" while a letter or a sign is dropped.
                    if (c.isDigit()) digits += QString::number(c.digitValue());
                }
                if (digits == text) return;
                // setText moves the cursor to the end, so its place has to be read before.
                const int cursor = edit_->cursorPosition();
                edit_->setText(digits);
                edit_->setCursorPosition(cursor);
            });
        }
        // The maximum length counts UTF-16 units and can let in the first half of a pair. That
        // half then stands just before the cursor, where it is selected and deleted.
        connect(edit_, &QLineEdit::textEdited, this, [this](const QString& text) {
            const int end = edit_->cursorPosition();
            if (!EndsInHalfACharacter(text, end)) return;
            edit_->setSelection(end - 1, 1);
            edit_->del();
        });
        Adopt(edit_);
        connect(edit_, &QLineEdit::textChanged, this, [this] { Command(EN_CHANGE); });
        // Qt emits inputRejected when a key or a paste does not fit within the maximum length,
        // even if a part of it was taken.
        connect(edit_, &QLineEdit::inputRejected, this, [this] { Command(EN_MAXTEXT); });
    }

    QString Text() const override { return edit_->text(); }
    // The caret goes to the start, where setText would leave it at the end. A text that differs
    // from the old one sends EN_CHANGE from here, unlike in TextAreaControl, where setting_ holds
    // it back.
    void SetText(const QString& text) override {
        edit_->setText(text);
        edit_->setCursorPosition(0);
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            // A negative start removes the selection and a negative end stands for the end of the
            // text. With 5 characters, 0 and -1 select all of them, and 2 and 9 select the last
            // three. An end before the start gives a negative length, which Qt takes as a
            // selection towards the left.
            case EM_SETSEL: {
                const int size = static_cast<int>(edit_->text().size());
                const int from = std::min(static_cast<int>(wParam), size), to = static_cast<int>(lParam);
                if (from < 0) {
                    edit_->deselect();
                } else {
                    const int end = to < 0 ? size : std::min(to, size);
                    edit_->setSelection(from, end - from);
                    // An empty range selects nothing and has to place the caret instead.
                    if (from == end) edit_->setCursorPosition(from);
                }
                return 0;
            }
            case EM_GETSEL: {
                const bool selected = edit_->hasSelectedText();
                // Without a selection both ends are the caret. Either pointer may be null, and the
                // packed result holds 16 bits for each end, so positions above 65535 come out
                // whole through the pointers alone.
                const int from = selected ? edit_->selectionStart() : edit_->cursorPosition();
                const int to = selected ? edit_->selectionEnd() : from;
                if (wParam) *reinterpret_cast<DWORD*>(wParam) = static_cast<DWORD>(from);
                if (lParam) *reinterpret_cast<DWORD*>(lParam) = static_cast<DWORD>(to);
                return MAKELPARAM(from, to);
            }
            case EM_CANUNDO:
                return edit_->isUndoAvailable();
            case EM_CHARFROMPOS:
                return edit_->cursorPositionAt({LOWORD(lParam), HIWORD(lParam)});
            case EM_REPLACESEL:
                edit_->insert(ToQString(reinterpret_cast<LPCWSTR>(lParam)));
                return 0;
            case EM_LIMITTEXT:
                // Zero asks for the largest limit, which here is 32767, Qt's own default for a
                // line. Qt shortens a text that is already longer than the new limit.
                edit_->setMaxLength(wParam == 0 ? 32767 : static_cast<int>(wParam));
                return 0;
            case EM_SETREADONLY:
                edit_->setReadOnly(wParam != 0);
                return TRUE;
            case EM_SETMARGINS: {
                QMargins margins = edit_->textMargins();
                // Each side changes only if its flag is set, so the present margins are read first
                // and the other side keeps its value.
                if (wParam & EC_LEFTMARGIN) margins.setLeft(LOWORD(lParam));
                if (wParam & EC_RIGHTMARGIN) margins.setRight(HIWORD(lParam));
                edit_->setTextMargins(margins);
                return 0;
            }
            case EM_SETALIGNMENT:
                // AlignAbsolute keeps left and right as they were asked for; without it Qt swaps
                // them in a right-to-left layout.
                edit_->setAlignment(Qt::AlignVCenter | Qt::AlignAbsolute | Alignment(static_cast<DWORD>(wParam)));
                return TRUE;
            case EM_SETCUEBANNER:
                edit_->setPlaceholderText(ToQString(reinterpret_cast<LPCWSTR>(lParam)));
                return TRUE;
        }
        return Control::Default(message, wParam, lParam);
    }

  protected:
    // A read-only field asks its owner for the colours of a static text. The state is read at each
    // call, so EM_SETREADONLY changes the answer too.
    UINT ColourMessage() const override { return edit_->isReadOnly() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT; }
    void FocusChanged(bool in) override { Command(in ? EN_SETFOCUS : EN_KILLFOCUS); }

  private:
    QLineEdit* edit_;
};

// What is pasted is cut to the limit before it is laid out, which for a megabyte would take minutes.
class TextArea final : public QPlainTextEdit {
  public:
    using QPlainTextEdit::QPlainTextEdit;
    // Zero means no limit. A line break counts as one character. Here the limit shortens a single
    // paste; what the whole text has too much is taken back by TakeBackExcess.
    int limit = 0;
    // Called without a test for being empty, so it must be set before a limited paste can happen.
    // onComposed is tested and may be left out.
    std::function<void()> onCut;
    std::function<void()> onComposed;  // what an input method shows there has changed, and is no text yet
    // Lines below and through the text as a page draws them; a font has them elsewhere.
    struct {
        // Taken from the font by EM_SETLINESPACING, which then removes them from the font, so that
        // Qt does not draw its own lines as well.
        bool under = false, through = false;
        // The height of a letter in pixels. While it is 0, IsOnLetters measures by the height of
        // the font.
        double letters = 0;
    } rules;

    // Whether a point is on a line, or a little behind its last letter.
    bool IsOnLetters(QPointF at) const {
        // Picks the last line whose letters begin at or above the point, or else the first visible
        // line, and tests the point against it. With letters 20 high and a baseline at 50, the
        // line reaches from 30 to 55, since kLetterPart adds a quarter below. To the left and
        // right, one height of a letter, here 20, still counts as on it.
        const double height = rules.letters > 0 ? rules.letters : fontMetrics().height();
        QRectF nearest;
        for (QTextBlock block = firstVisibleBlock(); block.isValid(); block = block.next()) {
            const QPointF origin = blockBoundingGeometry(block).topLeft() + contentOffset();
            for (int i = 0; i < block.layout()->lineCount(); ++i) {
                const QTextLine line = block.layout()->lineAt(i);
                const double baseline = origin.y() + line.y() + line.ascent();
                const QRectF text = line.naturalTextRect().translated(origin);
                if (nearest.isNull() || at.y() >= baseline - height)
                    nearest = QRectF(text.left(), baseline - height, std::max(text.width(), 1.0), kLetterPart * height);
            }
        }
        return at.y() < nearest.bottom() && at.x() >= nearest.left() - height && at.x() < nearest.right() + height;
    }

  protected:
    // A press on selected letters sets the caret, as one beside them does. A drag of the desktop would begin there,
    // which has no place to go and keeps the release.
    void mousePressEvent(QMouseEvent* event) override {
        // With Shift held the press extends the selection, so the selection must stay for the base
        // class to work on. Otherwise it is dropped before the base class sees the press.
        const bool isPlain = event->button() == Qt::LeftButton && !(event->modifiers() & Qt::ShiftModifier);
        if (isPlain && textCursor().hasSelection()) setTextCursor(cursorForPosition(event->position().toPoint()));
        QPlainTextEdit::mousePressEvent(event);
    }
    void paintEvent(QPaintEvent* event) override {
        // The text is painted first and the rules go over it.
        QPlainTextEdit::paintEvent(event);
        if (!rules.under && !rules.through) return;
        QPainter painter(viewport());
        for (QTextBlock block = firstVisibleBlock(); block.isValid(); block = block.next()) {
            const QPointF origin = blockBoundingGeometry(block).topLeft() + contentOffset();
            // Blocks run from top to bottom, so the first one that begins below the viewport ends
            // the work. That keeps painting a long text cheap.
            if (origin.y() > viewport()->height()) break;
            for (int i = 0; i < block.layout()->lineCount(); ++i) DrawRules(painter, block.layout()->lineAt(i), origin);
        }
    }
    void inputMethodEvent(QInputMethodEvent* event) override {
        QPlainTextEdit::inputMethodEvent(event);
        // An empty commit string means that composing goes on or was given up. Text that is
        // committed changes the document and is reported through textChanged instead.
        if (event->commitString().isEmpty() && onComposed) onComposed();
    }
    void insertFromMimeData(const QMimeData* source) override {
        // Line breaks become one character first, so that the paste is measured as the limit
        // counts.
        const QString text = source->text().replace("\r\n", "\n");
        if (!limit || text.size() <= limit) return QPlainTextEdit::insertFromMimeData(source);
        QMimeData cut;
        // If the cut would split a pair, one unit less is taken. With a limit of 3, "ab" followed
        // by an emoji is cut to "ab".
        cut.setText(text.left(EndsInHalfACharacter(text.left(limit), limit) ? limit - 1 : limit));
        // The paste alone now fits, but together with the text already there it may not. Inserting
        // it raises textChanged, where TakeBackExcess removes the rest, so EN_CHANGE goes out
        // before onCut reports the cut.
        QPlainTextEdit::insertFromMimeData(&cut);
        onCut();
    }

  private:
    static constexpr double kLetterPart = 1.25;  // with what hangs below the line, in heights of a letter

    void DrawRules(QPainter& painter, const QTextLine& line, QPointF origin) const {
        // All are parts of the height of a letter, and the levels are measured from the baseline,
        // downwards if positive. Letters 50 high give rules 3 thick, one centred 7 below the
        // baseline and one 13 above it.
        constexpr double kUnder = 0.14, kThrough = -0.26, kThickness = 0.06;
        const QRectF text = line.naturalTextRect().translated(origin);
        const double baseline = origin.y() + line.y() + line.ascent(), thickness = kThickness * rules.letters;
        const auto draw = [&](double level) {
            const double top = baseline + level * rules.letters - thickness / 2;
            painter.fillRect(QRectF(text.left(), top, text.width(), thickness), palette().color(QPalette::Text));
        };
        if (rules.under) draw(kUnder);
        if (rules.through) draw(kThrough);
    }
};

// Lines at a distance of their own, as a page has them.
class SpacedLayout final : public QPlainTextDocumentLayout {
  public:
    using QPlainTextDocumentLayout::QPlainTextDocumentLayout;

    // Stores the values and moves nothing. Lines take their new places when blockBoundingRect is
    // next asked about their block.
    void SetSpacing(const LINESPACING& spacing) { spacing_ = spacing; }
    QRectF blockBoundingRect(const QTextBlock& block) const override {
        // The base class lays the block out if that has not been done, so the lines exist before
        // they are moved below.
        QRectF bounds = QPlainTextDocumentLayout::blockBoundingRect(block);
        // Without a positive pitch the lines stay where Qt has put them.
        if (spacing_.pitch <= 0 || !block.isValid() || !block.isVisible()) return bounds;
        const QTextLayout& lines = *block.layout();
        const double above = block.previous().isValid() ? 0 : spacing_.above;
        for (int i = 0; i < lines.lineCount(); ++i) {
            QTextLine line = lines.lineAt(i);
            // A line is placed by its top, so its ascent is taken off the wanted baseline. With
            // above 4, baseline 16, pitch 20 and an ascent of 12, the first two lines begin at 8
            // and 28.
            line.setPosition({line.position().x(), above + spacing_.baseline + i * spacing_.pitch - line.ascent()});
        }
        // The height is a whole number of pitches, so the first baseline of the next block follows
        // the last one here at the same distance. Only the first block has the space above and
        // only the last one the margin below.
        bounds.setHeight(above + lines.lineCount() * spacing_.pitch +
                         (block.next().isValid() ? 0 : document()->documentMargin()));
        return bounds;
    }

  private:
    LINESPACING spacing_;
};

// The common fonts with Arabic letters have none in their slanted faces, for which Qt then looks nowhere else. It
// slants the letters itself when it is given the upright face by its name.
class SlantedArabic final : public QSyntaxHighlighter {
  public:
    using QSyntaxHighlighter::QSyntaxHighlighter;

  protected:
    void highlightBlock(const QString& text) override {
        const auto isArabic = [](QChar c) { return c.script() == QChar::Script_Arabic; };
        const QFont font = document()->defaultFont();
        // Upright text and blocks without Arabic letters need no format, and leaving here spares
        // them the search through the fonts.
        if (!font.italic() || std::ranges::none_of(text, isArabic)) return;
        const QTextCharFormat slanted = FormatLike(font);
        for (int i = 0; i < text.size(); ++i) {
            // The format is set letter by letter, so other scripts in the same block keep the face
            // of the document.
            if (isArabic(text[i])) setFormat(i, 1, slanted);
        }
    }

  private:
    // Looks for a font that has the letter U+0639 and takes the upright, uncondensed face whose
    // weight is closest to that font's. If normal weight, 400, is wanted and the faces weigh 500
    // and 300, both are 100 away and the one listed first stays.
    static QTextCharFormat FormatLike(const QFont& font) {
        constexpr char32_t kAin = 0x639;
        QTextCharFormat format;
        const auto file = base::FindSystemFontFor(kAin, {}, font.bold(), false);
        const QString family = file ? QString::fromStdString(file->family) : QString();
        int nearest = INT_MAX;
        for (const QString& face : QFontDatabase::styles(family)) {
            const int distance =
                std::abs(QFontDatabase::weight(family, face) - (file->bold ? QFont::Bold : QFont::Normal));
            if (QFontDatabase::italic(family, face) || face.contains("Oblique") || face.contains("Condensed") ||
                distance >= nearest)
                continue;
            nearest = distance;
            format.setFontFamilies({family});
            format.setFontStyleName(face);
        }
        // No face was found, so the slant is given up for these letters.
        if (nearest == INT_MAX) format.setFontItalic(false);
        return format;
    }
};

class TextAreaControl final : public Control {
  public:
    explicit TextAreaControl(const CreateRequest& request)
        : Control(request), edit_(new TextArea(request.parent->widget)) {
        // The document belongs to the widget, and the layout and the highlighter belong to the
        // document, so none of them is deleted by hand. The layout must be in place before
        // setDocument, because QPlainTextEdit takes only documents laid out by a
        // QPlainTextDocumentLayout.
        auto* document = new QTextDocument(edit_);
        document->setDocumentLayout(layout_ = new SpacedLayout(document));
        edit_->setDocument(document);
        new SlantedArabic(document);
        const bool framed = (style & WS_BORDER) || (exStyle & WS_EX_CLIENTEDGE);
        edit_->setFrameShape(framed ? QFrame::StyledPanel : QFrame::NoFrame);
        edit_->setLineWrapMode(style & ES_AUTOHSCROLL ? QPlainTextEdit::NoWrap : QPlainTextEdit::WidgetWidth);
        edit_->setTabChangesFocus(false);
        Align(Alignment(style));
        // A bar that comes when it is needed wraps the text anew, which can send it away again, without end.
        edit_->setVerticalScrollBarPolicy(style & WS_VSCROLL ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
        if (edit_->lineWrapMode() != QPlainTextEdit::NoWrap)
            edit_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        SetReadOnly(style & ES_READONLY);
        Adopt(edit_, edit_->viewport());
        // The alignment follows the letters even while SetText runs; the notices do not. The
        // excess is taken back before EN_CHANGE, so an owner that reads the text on that notice
        // gets it within what the limit allows.
        connect(edit_, &QPlainTextEdit::textChanged, this, [this] {
            if (alignsByLetters_) Align(edit_->toPlainText().isRightToLeft() ? Qt::AlignRight : Qt::AlignLeft);
            if (setting_) return;
            const bool isCut = TakeBackExcess();
            Command(EN_CHANGE);
            if (isCut) Command(EN_MAXTEXT);
        });
        edit_->onCut = [this] { Command(EN_MAXTEXT); };
        // The widget holds this function and nothing disconnects it when the control goes, as
        // happens with the signals connected above. The pointer turns null then, and the call does
        // nothing.
        edit_->onComposed = [this, alive = QPointer<QObject>(this)] {
            if (alive) Command(EN_CHANGE);
        };
    }

    QString Text() const override { return edit_->toPlainText().replace('\n', "\r\n"); }
    // Removing every "\r" leaves one character for each line break. With setting_ on, neither a
    // notice nor the limit applies, so a longer text is kept whole. length_ is brought up to date,
    // so that the next edit is measured against this text.
    void SetText(const QString& text) override {
        setting_ = true;
        edit_->setPlainText(QString(text).remove('\r'));
        setting_ = false;
        length_ = edit_->document()->characterCount() - 1;
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case WM_GETTEXTLENGTH:
                return Length();
            case EM_SETSEL: {
                QTextCursor cursor = edit_->textCursor();
                if (static_cast<int>(wParam) < 0) {
                    cursor.clearSelection();
                } else {
                    // The first position also sets the anchor, and the second keeps it and so
                    // spans the selection. A negative end means the end of the document, whose
                    // character count includes a closing separator that is no text.
                    cursor.setPosition(FromOutside(static_cast<int>(wParam)));
                    cursor.setPosition(
                        lParam < 0 ? edit_->document()->characterCount() - 1 : FromOutside(static_cast<int>(lParam)),
                        QTextCursor::KeepAnchor);
                }
                edit_->setTextCursor(cursor);
                return 0;
            }
            case EM_GETSEL: {
                const QTextCursor cursor = edit_->textCursor();
                const int from = ToOutside(cursor.selectionStart()), to = ToOutside(cursor.selectionEnd());
                if (wParam) *reinterpret_cast<DWORD*>(wParam) = static_cast<DWORD>(from);
                if (lParam) *reinterpret_cast<DWORD*>(lParam) = static_cast<DWORD>(to);
                return MAKELPARAM(from, to);
            }
            case EM_CANUNDO:
                return edit_->document()->isUndoAvailable();
            case EM_CHARFROMPOS:
                return ToOutside(edit_->cursorForPosition({LOWORD(lParam), HIWORD(lParam)}).position());
            case EM_ISONLETTERS:
                return edit_->IsOnLetters(QPointF(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)));
            case EM_GETCARETRECT:
                *reinterpret_cast<RECT*>(lParam) = ToRect(edit_->cursorRect());
                return TRUE;
            case EM_SCROLLCARET:
                edit_->ensureCursorVisible();
                return TRUE;
            case EM_REPLACESEL:
                // Qt replaces the selection, if there is one. The change passes through the
                // textChanged handler like typing, so the limit and EN_CHANGE apply to it.
                edit_->insertPlainText(ToQString(reinterpret_cast<LPCWSTR>(lParam)).remove('\r'));
                return 0;
            case EM_LIMITTEXT:
                // Nothing is cut here: a text that is already longer stays until something is
                // added to it.
                edit_->limit = static_cast<int>(wParam);
                return 0;
            case EM_SETREADONLY:
                SetReadOnly(wParam != 0);
                return TRUE;
            case EM_SETMARGINS: {
                // The document has one margin for all its sides, so one value is taken, the left
                // one if both are given.
                const int side = wParam & EC_LEFTMARGIN ? LOWORD(lParam) : HIWORD(lParam);
                QTextDocument& document = *edit_->document();
                if (document.documentMargin() == side) return 0;
                // The extra step may be cleared only if there were no others, or the user's own
                // steps would be lost with it.
                const bool isUntouched = !document.isUndoAvailable();
                document.setDocumentMargin(side);  // for which Qt makes a step
                if (isUntouched) document.clearUndoRedoStacks();
                return 0;
            }
            case EM_SETCUEBANNER:
                edit_->setPlaceholderText(ToQString(reinterpret_cast<LPCWSTR>(lParam)));
                return TRUE;
            case EM_SETALIGNMENT:
                // From now on the direction of the text no longer changes the alignment.
                alignsByLetters_ = false;
                Align(Alignment(static_cast<DWORD>(wParam)));
                return TRUE;
            case EM_MEASURELINES:
                *reinterpret_cast<SIZE*>(lParam) = MeasureLines(static_cast<double>(wParam));
                return TRUE;
            // These are the document's own positions, with one character for each line break. For
            // "ab" and "cd" on two lines they are 0 and 3, where EM_GETSEL would give 4 for the
            // second. A wrapped line has an entry of its own.
            case EM_GETLINESTARTS: {
                auto& starts = *reinterpret_cast<std::vector<size_t>*>(lParam);
                starts.clear();
                for (QTextBlock block = edit_->document()->begin(); block.isValid(); block = block.next()) {
                    for (int i = 0; i < block.layout()->lineCount(); ++i)
                        starts.push_back(static_cast<size_t>(block.position() + block.layout()->lineAt(i).textStart()));
                }
                return TRUE;
            }
            case EM_SETLINESPACING: {
                const auto& spacing = *reinterpret_cast<const LINESPACING*>(lParam);
                // The spacing is stored before the font changes, so that the layout which follows
                // the new font already uses it.
                layout_->SetSpacing(spacing);
                QFont exact = edit_->font();
                if (spacing.letters > 0) {
                    // Turns pixels into points: 20 pixels at 96 dots per inch are 15 points. The
                    // stretch below makes up for the rounding of sizes: at 20.4 pixels and a width
                    // of 1 it is 102 percent of a 20 pixel font.
                    exact.setPointSizeF(spacing.letters * 72 / edit_->logicalDpiY());
                    exact.setHintingPreference(QFont::PreferNoHinting);
                    exact.setKerning(false);
                    // Sizes are whole pixels.
                    exact.setStretch(static_cast<int>(
                        std::lround(100 * spacing.width * spacing.letters / std::round(spacing.letters))));
                    exact.setLetterSpacing(QFont::AbsoluteSpacing, spacing.betweenLetters);
                    exact.setWordSpacing(spacing.betweenWords);
                    // Copied before the font loses them in the next two lines; paintEvent draws
                    // them from here.
                    edit_->rules = {exact.underline(), exact.strikeOut(), spacing.letters};
                    exact.setUnderline(false);
                    exact.setStrikeOut(false);
                }
                edit_->setFont(exact);
                if (spacing.tabs > 0) edit_->setTabStopDistance(spacing.tabs);
                edit_->viewport()->update();
                return TRUE;
            }
        }
        return Control::Default(message, wParam, lParam);
    }

  protected:
    UINT ColourMessage() const override { return edit_->isReadOnly() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT; }
    LRESULT DialogCode(int key) const override {
        // Return is claimed if the style wants it as a line break. Otherwise the dialog may use
        // it.
        return key == VK_RETURN && (style & ES_WANTRETURN) ? DLGC_WANTALLKEYS : 0;
    }
    void FocusChanged(bool in) override { Command(in ? EN_SETFOCUS : EN_KILLFOCUS); }

  private:
    void Align(Qt::Alignment alignment) {
        QTextOption option = edit_->document()->defaultTextOption();
        // This runs at each change of the text, and setting the option lays out the whole
        // document, so an unchanged alignment must stop here.
        if (option.alignment() == alignment) return;
        option.setAlignment(alignment);
        edit_->document()->setDefaultTextOption(option);
    }
    void SetReadOnly(bool readOnly) {
        if (readOnly == edit_->isReadOnly()) return;
        edit_->setReadOnly(readOnly);
        // Qt's setReadOnly leaves selecting with the mouse alone, so the keyboard is added again.
        // Making the text editable brings back the full set by itself.
        if (readOnly) edit_->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    }
    // Lays the text out a second time at the given width, apart from what is shown. The result
    // holds the widest line in pixels, rounded up, and as its height the number of lines, not
    // pixels. A width of 0 means no wrapping: lines of 30.2 and 41.5 with a blank of 4 give 46 and
    // 2.
    SIZE MeasureLines(double width) const {
        constexpr double kEndless = 1e6;
        const double blank = QFontMetricsF(edit_->font()).horizontalAdvance(' ');  // one may have been typed last
        double widest = 0;
        int count = 0;
        for (QTextBlock block = edit_->document()->begin(); block.isValid(); block = block.next()) {
            // With what is being composed
            const QTextLayout& shown = *block.layout();
            const QString text = shown.preeditAreaText().isEmpty()
                                     ? block.text()
                                     : block.text().insert(shown.preeditAreaPosition(), shown.preeditAreaText());
            QTextLayout lines(text, edit_->font());
            lines.setTextOption(edit_->document()->defaultTextOption());
            lines.beginLayout();
            for (QTextLine line = lines.createLine(); line.isValid(); line = lines.createLine(), ++count) {
                // The width decides how much text a line takes, so it must be set before the next
                // line is created. An empty block still counts as one line.
                line.setLineWidth(width > 0 ? width : kEndless);
                widest = std::max(widest, line.naturalTextWidth() + blank);
            }
            lines.endLayout();
        }
        return {static_cast<LONG>(std::ceil(widest)), count};
    }
    // Adds one for each line break, to match Text(). For "ab" and "cd" that is 6 - 1 + 2 - 1 = 6.
    int Length() const { return edit_->document()->characterCount() - 1 + edit_->blockCount() - 1; }

    // The end of what was just typed or pasted, as far as it is beyond the limit, for which a line break is one
    // character.
    bool TakeBackExcess() {
        // With a limit of 10, a text of 8 and a paste of 5, the length is 13 and 3 characters go.
        // If SetText had put in 15, typing one more gives min(6, 1) = 1, so the older text is left
        // alone. After a deletion the growth is negative and nothing happens.
        const int length = edit_->document()->characterCount() - 1, inserted = length - std::exchange(length_, length);
        const int excess = edit_->limit ? std::min(length - edit_->limit, inserted) : 0;
        if (excess <= 0) return false;
        QTextCursor cursor = edit_->textCursor();
        // The removal changes the text as well; without this the textChanged handler would run
        // again inside itself.
        setting_ = true;
        const int end = std::max(0, cursor.position() - excess);
        const bool isWithin = EndsInHalfACharacter(edit_->toPlainText().left(end), end);
        // The cursor stands behind what was inserted, so the excess is what lies just before it.
        // One unit more goes if the cut would split a pair.
        cursor.setPosition(isWithin ? end - 1 : end, QTextCursor::KeepAnchor);
        cursor.removeSelectedText();
        setting_ = false;
        length_ = edit_->document()->characterCount() - 1;
        return true;
    }
    // The number of a block is the number of line breaks before it, each of which counts one more
    // outside.
    int ToOutside(int position) const { return position + edit_->document()->findBlock(position).blockNumber(); }
    int FromOutside(int position) const {
        const QTextDocument* document = edit_->document();
        int low = 0, high = document->blockCount() - 1;  // the last line that begins at or before the position
        while (low < high) {
            // Rounded up, because low = middle would make no progress with two blocks left. In
            // "ab\r\ncd", position 4 finds the second block, which begins at 3 + 1, and becomes 3.
            // Positions outside the text end up at its nearer end.
            const int middle = (low + high + 1) / 2;
            if (document->findBlockByNumber(middle).position() + middle <= position) {
                low = middle;
            } else {
                high = middle - 1;
            }
        }
        return std::clamp(position - low, 0, document->characterCount() - 1);
    }

    TextArea* edit_;
    SpacedLayout* layout_;
    // On while the control itself changes the text, which keeps the textChanged handler from
    // cutting and reporting.
    bool setting_ = false;
    bool alignsByLetters_ = !(style & (ES_CENTER | ES_RIGHT));  // the first one decides
    // The length after the last change, in the document's characters. TakeBackExcess learns from
    // it how much was added, so each way of changing the text has to keep it current.
    int length_ = 0;
};

}  // namespace

void RegisterEdit() {
    WindowClass type;
    type.name = u"EDIT";
    type.make = [](const CreateRequest& request) -> std::unique_ptr<Window> {
        // One class name stands for two types of control, so the choice is made here for each
        // request.
        if (request.style & ES_MULTILINE) return std::make_unique<TextAreaControl>(request);
        return std::make_unique<LineControl>(request);
    };
    Register(std::move(type));
}

}  // namespace desktop
