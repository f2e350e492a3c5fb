/*
 * Asks the user how to print, through Qt's dialog, and turns the answer into a PrintChoice.
 * AskHowToPrint runs the dialog, carries paper and margins from its fields over to the QPrinter,
 * and only then lets ChoiceOf and PagesOf read that printer, so this order matters.
 * UsualPrintChoice takes the same path for a named printer without asking. The pages come back as
 * a function, because their number may not be known until later.
 */
#include <cups/cups.h>

#include <QAbstractButton>
#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <algorithm>

#include "platform/base/text.h"
#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/printing.h"
#include "platform/ui/windows/modal.h"

using namespace desktop;

namespace {

// Both ends belong to the range and count from 1; {3, 1} prints 3, 2, 1.
struct Range {
    int from, to;  // backwards when `to` is less
};

// "7, 1-3"; nothing when it is anything else.
std::vector<Range> ReadRanges(const QString& text) {
    std::vector<Range> ranges;
    for (const QString& part : text.split(',', Qt::SkipEmptyParts)) {
        // A single number is its own first and last part, so "7" gives {7, 7}. "1-2-3" fails on
        // its three parts and "-3" on its empty first one; one bad part discards the whole text.
        const QStringList ends = part.split('-');
        bool isFrom = false, isTo = false;
        const Range range{ends.first().trimmed().toInt(&isFrom), ends.last().trimmed().toInt(&isTo)};
        if (ends.size() > 2 || !isFrom || !isTo || range.from < 1 || range.to < 1) return {};
        ranges.push_back(range);
    }
    return ranges;
}

class PrintDialog final : public QPrintDialog {
  public:
    using QPrintDialog::QPrintDialog;

    // Reads the typed pages before Qt does, since Qt knows only rising ranges. Without the
    // expected button or field, Qt's own handling stands and `typed` stays empty.
    void accept() override {
        // What an earlier attempt left must not count when the user has since gone back to all
        // pages.
        typed.clear();
        const auto* areTyped = findChild<QAbstractButton*>("pagesRadioButton");
        auto* field = findChild<QLineEdit*>("pagesLineEdit");
        if (!areTyped || !areTyped->isChecked() || !field) return QPrintDialog::accept();
        const QString text = field->text();
        typed = ReadRanges(text);
        if (typed.empty()) {
            QMessageBox::warning(this, "Print", "Type the pages to print, for example 1-3,7.");
            return field->setFocus();
        }
        field->setText("1");  // Qt refuses pages that are not in the document's order
        QPrintDialog::accept();
        // Should the dialog stay open, the user finds their own text again and not the "1".
        field->setText(text);
    }

    // Empty unless pages were typed. When filled, it takes precedence in PagesOf over the
    // printer's own ranges, which then hold just the "1".
    std::vector<Range> typed;
};

// Paper for a file counts only when the user has seen which it is, and margins when they were changed by hand: Qt shows
// those of one printer for the next.
class PropertiesWatch : public QObject {
  public:
    // Qt creates the properties dialog itself, so it can only be caught by watching the events of
    // the whole application for its appearance.
    PropertiesWatch() { qApp->installEventFilter(this); }
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() != QEvent::Show || !object->inherits("QPrintPropertiesDialog")) return false;
        auto* properties = static_cast<QDialog*>(object);
        isMarginTyped_ = false;
        for (QDoubleSpinBox* field : properties->findChildren<QDoubleSpinBox*>()) {
            if (!field->objectName().endsWith("Margin")) continue;
            // Qt also sets these fields from code, for instance when the printer changes. Only a
            // change in the field that has the focus counts as the user's.
            connect(field, &QDoubleSpinBox::valueChanged, this, [=, this] { isMarginTyped_ |= field->hasFocus(); });
        }
        // Counts only once the properties are accepted; after a cancel, the next showing starts
        // from false again. Margins accepted earlier stay chosen.
        connect(properties, &QDialog::accepted, this, [this] {
            isPaperChosen = true;
            areMarginsChosen |= isMarginTyped_;
        });
        return false;
    }

    bool isPaperChosen = false, areMarginsChosen = false;

  private:
    bool isMarginTyped_ = false;
};

// Qt hands over the dialog's layout in millimetres. Where rounding makes a margin smaller than the printer's least, the
// printer refuses all of it and stays with the paper that it had.
void TakeChosenPaper(QPrinter& printer, const QDialog& box) {
    const auto* sizes = box.findChild<QComboBox*>("pageSizeCombo");
    const QVariant chosen = sizes ? sizes->currentData() : QVariant();
    // Without the list, or with an entry that holds no page size, the printer keeps its paper.
    if (chosen.canConvert<QPageSize>()) printer.setPageSize(chosen.value<QPageSize>());
}

void TakeChosenMargins(QPrinter& printer, const QDialog& box) {
    const auto* unit = box.findChild<QComboBox*>("unitCombo");
    if (!unit) return;
    QPageLayout layout = printer.pageLayout();
    // The least margins have to be in points too, as they are compared with the converted ones
    // below.
    layout.setUnits(QPageLayout::Point);
    const QMarginsF least = layout.minimumMargins();
    const auto chosen = [&](const char* name, double smallest) {
        const auto* field = box.findChild<QDoubleSpinBox*>(name);
        // A page layout serves as the converter: the value goes in as the left margin in the
        // dialog's unit and is read back in points. 10 mm gives about 28; 3 mm gives less than 9,
        // so a least margin of 12 would replace it.
        const QMarginsF margin(field ? field->value() : 0, 0, 0, 0);
        const QPageLayout sheet(QPageSize(QPageSize::A0), QPageLayout::Portrait, margin,
                                static_cast<QPageLayout::Unit>(unit->currentData().toInt()));
        return std::max(sheet.margins(QPageLayout::Point).left(), smallest);
    };
    printer.setPageMargins({chosen("leftMargin", least.left()), chosen("topMargin", least.top()),
                            chosen("rightMargin", least.right()), chosen("bottomMargin", least.bottom())},
                           QPageLayout::Point);
}

PrintPaper PaperOf(const QPrinter& printer, bool hasChosenMargins) {
    QPageLayout layout = printer.pageLayout();
    layout.setUnits(QPageLayout::Point);
    const QSizeF size = layout.fullRect().size();
    QMarginsF margins = layout.margins();
    // With no margins chosen for a real printer, what counts is the edge it cannot print on. A PDF
    // file keeps the margins of the layout.
    if (!hasChosenMargins && printer.outputFormat() == QPrinter::NativeFormat) {
        margins = layout.minimumMargins();  // of the upright sheet
        // Turns the edges with the sheet: upright left 10, top 20, right 30, bottom 40 become left
        // 40, top 10, right 20, bottom 30.
        if (layout.orientation() == QPageLayout::Landscape)
            margins = {margins.bottom(), margins.left(), margins.top(), margins.right()};
    }
    return {size.width(),    size.height(),    margins.left(),  margins.top(),
            margins.right(), margins.bottom(), hasChosenMargins};
}

const char* SidesFor(const QPrinter& printer) {
    switch (printer.duplex()) {
        case QPrinter::DuplexNone:
            return "one-sided";
        case QPrinter::DuplexShortSide:
            return "two-sided-short-edge";
        case QPrinter::DuplexAuto:
            if (printer.pageLayout().orientation() == QPageLayout::Landscape) return "two-sided-short-edge";
            break;
        case QPrinter::DuplexLongSide:
            break;
    }
    return "two-sided-long-edge";
}

std::vector<std::pair<std::string, std::string>> OptionsOf(const QPrinter& printer) {
    std::vector<std::pair<std::string, std::string>> options{
        {"media", printer.pageLayout().pageSize().key().toStdString()}, {"sides", SidesFor(printer)}};
    // The service makes one copy by itself, so these options are needed only from two on.
    if (printer.copyCount() > 1) {
        options.emplace_back("copies", std::to_string(printer.copyCount()));
        options.emplace_back("Collate", printer.collateCopies() ? "True" : "False");
    }
    // What was chosen in the properties: names, each followed by its value. The pages are the caller's business.
    constexpr auto kChosenOptions = static_cast<QPrintEngine::PrintEnginePropertyKey>(0xFE00);
    const QStringList chosen = printer.printEngine()->property(kChosenOptions).toStringList();
    // Steps through pairs such as "number-up", "2"; a last name without a value is passed over.
    for (qsizetype i = 0; i + 1 < chosen.size(); i += 2) {
        if (chosen[i] != "page-ranges" && chosen[i] != "page-set")
            options.emplace_back(chosen[i].toStdString(), chosen[i + 1].toStdString());
    }
    return options;
}

PrintChoice ChoiceOf(const QPrinter& printer, bool hasChosenMargins) {
    PrintChoice choice;
    choice.paper = PaperOf(printer, hasChosenMargins);
    // For a file the copies go into fields of their own and `printer` stays empty, by which
    // AskHowToPrint recognises this case. For a printer they are among the options.
    if (printer.outputFormat() == QPrinter::PdfFormat) {
        choice.file = ToText(printer.outputFileName());
        choice.isGray = printer.colorMode() == QPrinter::GrayScale;
        choice.copies = printer.copyCount();
        choice.copyByCopy = printer.collateCopies();
        return choice;
    }
    choice.printer = ToText(printer.printerName());
    choice.options = OptionsOf(printer);
    choice.hasSeveralOnASheet = std::ranges::any_of(
        choice.options, [](const auto& option) { return option.first == "number-up" && option.second != "1"; });
    return choice;
}

// AskHowToPrint casts the list's index straight to this type, so the order must stay the same as
// in the list.
enum class PageSet { All, Odd, Even };  // as the dialog lists them

// The returned function holds copies of all it needs and may outlive the printer. Given {5, 7} and
// {3, 1} with 6 pages, it yields 5, 6, 3, 2, 1; with Odd, 5, 3, 1; and reversed, 1, 3, 5. Pages
// named twice come twice.
std::function<std::vector<int32_t>(int32_t)> PagesOf(const QPrinter& printer, std::vector<Range> ranges, PageSet set) {
    if (ranges.empty()) {
        for (const QPageRanges::Range& range : printer.pageRanges().toRangeList())
            ranges.push_back({range.from, range.to});
    }
    const bool isReversed = printer.pageOrder() == QPrinter::LastPageFirst;
    return [=](int32_t pageCount) {
        std::vector<int32_t> pages;
        const auto add = [&](int page) {
            if (set == PageSet::All || (page % 2 == 1) == (set == PageSet::Odd)) pages.push_back(page);
        };
        for (const Range& range : ranges.empty() ? std::vector{Range{1, pageCount}} : ranges) {
            // At most one of these two loops runs for a range: the first when it rises or is a
            // single page, the second when it falls. Both cut at the last page, so {9, 5} of 6
            // pages gives 6, 5.
            for (int page = range.from; page <= std::min(range.to, pageCount); ++page) add(page);
            for (int page = std::min(range.from, pageCount); page >= range.to && range.to < range.from; --page)
                add(page);
        }
        if (isReversed) std::ranges::reverse(pages);
        return pages;
    };
}

// Qt asks the print service on the thread of the windows, and waits for minutes where it is silent. Meanwhile this one
// takes its place, which refuses everybody at once.
class NoPrintService {
  public:
    NoPrintService() { cupsSetServer("/dev/null"); }
    // Null brings back the usual server; otherwise later print calls would still be refused.
    ~NoPrintService() { cupsSetServer(nullptr); }
};

}  // namespace

std::optional<PrintChoice> AskHowToPrint(HWND owner, int pageCount, const std::u16string& file, PrintTargets targets) {
    // Declared before the printer and the dialog, so that it is still in place while they are
    // destroyed.
    std::optional<NoPrintService> none;
    if (targets == PrintTargets::FilesAlone) none.emplace();
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(ToQString(file.c_str()));  // names the file when it goes into one
    ModalScope modal(owner);
    PrintDialog box(&printer, modal.Parent());
    if (auto* rows = qobject_cast<QBoxLayout*>(box.layout()); none && rows)
        rows->insertWidget(0, new QLabel("No print service answers. The pages can only go into a PDF file."));
    box.setOption(QAbstractPrintDialog::PrintSelection, false);
    box.setOption(QAbstractPrintDialog::PrintPageRange, pageCount > 0);
    // A count of 0 or less means that the number of pages is not known, and no range is offered.
    if (pageCount > 0) {
        box.setMinMax(1, pageCount);
        box.setFromTo(1, pageCount);
    }
    box.setPrintRange(QAbstractPrintDialog::AllPages);
    // Qt still offers a range for printers, and refuses every page of it but the first.
    if (auto* range = box.findChild<QWidget*>("gbPrintRange"); range && pageCount <= 0) range->setEnabled(false);
    // Has to exist before the dialog runs, or it would miss the properties being shown.
    const PropertiesWatch properties;
    const bool isAccepted = RunDesktopDialog(box) == QDialog::Accepted;
    modal.End();
    if (!isAccepted) return std::nullopt;
    // Paper goes first, because the least margins that TakeChosenMargins reads belong to the paper
    // set at that moment.
    TakeChosenPaper(printer, box);
    if (properties.areMarginsChosen) TakeChosenMargins(printer, box);
    PrintChoice choice = ChoiceOf(printer, properties.areMarginsChosen);
    // An empty printer name means a file. Its paper is left open unless the properties were
    // accepted.
    if (choice.printer.empty() && !properties.isPaperChosen) choice.paper.reset();
    const auto* pageSet = box.findChild<QComboBox*>("pageSetCombo");
    choice.pages = PagesOf(printer, box.typed, pageSet ? static_cast<PageSet>(pageSet->currentIndex()) : PageSet::All);
    return choice;
}

PrintChoice UsualPrintChoice(const std::u16string& name) {
    QPrinter printer(QPrinter::HighResolution);
    printer.setPrinterName(ToQString(name.c_str()));
    // Takes the printer's own default paper; if it names none, the one that QPrinter began with
    // remains.
    if (const QPageSize paper = QPrinterInfo(printer).defaultPageSize(); paper.isValid()) printer.setPageSize(paper);
    PrintChoice choice = ChoiceOf(printer, false);
    choice.pages = PagesOf(printer, {}, PageSet::All);
    return choice;
}

std::vector<std::u16string> EnumPrinterNames() {
    // This name does not come from Qt and heads the list even when no printer is installed.
    std::vector<std::u16string> names{kXpsPrinter};
    for (const QString& name : QPrinterInfo::availablePrinterNames()) names.push_back(ToText(name));
    return names;
}
