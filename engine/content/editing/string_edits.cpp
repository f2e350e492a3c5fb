/*
 * Turns edits of shown strings into changes of the page's content. Edits are sorted and grouped by
 * run; for each run, the bytes that stay and the codes that come in pass through one writer in the
 * order of the string. The result replaces the string operand or, where a lone string can't hold
 * it, the whole operation. If codes change, the actual text that covers the run may have to go
 * too. One overlap within a run makes the whole call return nothing.
 */
#include "engine/content/editing/string_edits.h"

#include <algorithm>
#include <span>
#include <tuple>
#include <utility>

#include "engine/content/operators/text_state.h"
#include "engine/content/reading/actual_text.h"
#include "engine/cos/number_format.h"

namespace tavro {
namespace {

// Writes the codes of one string as items of a TJ array. For codes of another font it ends the array, selects that
// font and begins a new one.
class StringWriter {
  public:
    StringWriter(const PsrContent& content, const TextRun& run, bool asHex)
        : content_(content), run_(run), asHex_(asHex) {}

    // Font, size and rise are taken from each piece anew, so bytes that stay, which come with the
    // defaults, lead back to the run's own font and line.
    void Add(const CodePiece& piece) {
        if (piece.bytes.empty() && piece.number == 0) return;
        UseFont(piece.fontAlias, piece.scale, piece.size);
        Rise(piece.rise);
        if (!piece.actualText.empty()) {
            std::string span = "/Span <</ActualText <FEFF";
            for (const char16_t unit : piece.actualText) AppendHex(span, unit, 4);
            Interrupt(span + ">>> BDC");
        }
        bytes_ += piece.bytes;
        if (piece.number != 0) {
            // Runs even when no codes wait: numbers are appended without a blank, and the empty
            // string keeps -50 and -30 in a row from becoming one token.
            if (!text_.empty() || !bytes_.empty()) EndString();
            // TJ numbers count in thousandths of the selected size: at 0.8 of the size, 80 is
            // written as 100 to move equally far.
            text_ += FormatRealPattern("0.###", piece.number / scale_);
        }
        if (piece.endsActualText) Interrupt("EMC");
    }

    // What follows the string relies on the run's own font and rise, so both are set back. The
    // last string is written even if empty, which leaves a Tj its operand when all codes are
    // deleted.
    std::string Finish() {
        Rise(0);
        UseFont({});
        EndString();
        return std::move(text_);
    }

  private:
    void EndString() {
        text_ += asHex_ || !otherFont_.empty() ? "<" + BytesToHex(bytes_) + ">"
                                               : SerializeOperand(PsrOperand::OfText(PsrOperandKind::String, bytes_));
        bytes_.clear();
    }

    // Ends the array for other operations.
    void Interrupt(const std::string& operations) {
        EndString();
        text_ += "] TJ " + operations + " [";
    }

    void UseFont(const std::string& alias, double scale = 1, double size = 1) {
        if (alias == otherFont_ && size == size_) return;
        const TextGState own = TextStateAt(content_, run_.opIndex);
        const PsrOperand name = PsrOperand::OfText(PsrOperandKind::Name, alias.empty() ? own.fontAlias : alias);
        const double factor = size * (alias.empty() ? 1 : run_.font->em * scale);
        // Has to precede the new alias: the waiting bytes belong to the old font, and `otherFont_`
        // decides how they are written.
        EndString();
        otherFont_ = alias;
        scale_ = factor;
        size_ = size;
        text_ += "] TJ " + SerializeOperand(name) + " " +
                 SerializeOperation({own.fontSize * factor}, PsrOperator::Font) + " [";
    }

    void Rise(double rise) {
        if (rise == rise_) return;
        rise_ = rise;
        // Adds to the rise the run already has: with size 10, em 1 and an own rise of 2, a piece
        // at 0.3 gets 5.
        const TextGState own = TextStateAt(content_, run_.opIndex);
        Interrupt(SerializeOperation({own.rise + rise * own.fontSize * run_.font->em}, PsrOperator::TextRise));
    }

    const PsrContent& content_;
    const TextRun& run_;
    const bool asHex_;
    std::string text_, bytes_, otherFont_;
    double scale_ = 1, size_ = 1, rise_ = 0;
};

// The string with its edits; nothing when two touch the same bytes.
std::optional<std::string> SpliceString(const PsrContent& content, const TextRun& run,
                                        std::span<const StringEdit> edits, bool asHex) {
    StringWriter writer(content, run, asHex);
    size_t at = 0;
    for (const StringEdit& edit : edits) {
        if (edit.start < at) return {};
        writer.Add({std::string(run.raw.substr(at, edit.start - at))});
        for (const CodePiece& piece : edit.codes) writer.Add(piece);
        at = edit.end;
    }
    writer.Add({std::string(run.raw.substr(at))});
    return writer.Finish();
}

// Whether an edit changes codes, and does not only move them.
bool ChangesCodes(const StringEdit& edit) {
    return edit.start != edit.end ||
           std::ranges::any_of(edit.codes, [](const CodePiece& p) { return !p.bytes.empty(); });
}

bool NeedsArray(const StringEdit& edit) {
    return std::ranges::any_of(edit.codes, [](const CodePiece& p) {
        return p.number != 0 || p.rise != 0 || p.size != 1 || !p.fontAlias.empty();
    });
}

bool AddChangesOfRun(const PsrContent& content, const TextRun& run, std::span<const StringEdit> edits,
                     std::vector<ContentChange>& changes) {
    const PsrOp& op = content.ops[static_cast<size_t>(run.opIndex)];
    const std::span<const PsrOperand> items = ShownItems(op);
    auto index = static_cast<size_t>(run.itemIndex);
    const PsrOperand& string = items[index];
    const std::optional<std::string> text = SpliceString(content, run, edits, content.text[string.start] == '<');
    if (!text) return false;
    // The operator has to become TJ as well, so replacing the operand alone would not do.
    if (std::ranges::any_of(edits, NeedsArray) && op.operands.front().kind != PsrOperandKind::Array) {
        changes.push_back({op.start, op.end, BeforeShowing(op) + "[" + *text + "] TJ"});
        return true;
    }
    // In [(A) -200 (B)], such an edit of B makes the change begin at -200; the walk stops at A,
    // which has text.
    if (std::ranges::any_of(edits, &StringEdit::closesGap)) {
        while (index > 0 && items[index - 1].Text().empty()) --index;
    }
    changes.push_back({items[index].start, string.end, *text});
    return true;
}

}  // namespace

std::optional<std::vector<ContentChange>> SpliceStrings(const PsrContent& content, const PageText& page,
                                                        std::vector<StringEdit> edits) {
    // The end counts too: of (2, 2) and (2, 5) the insertion must come first, or `at` would
    // already be 5 and the pair would pass for an overlap. Equal insertions keep the caller's
    // order.
    std::ranges::stable_sort(edits, {}, [](const StringEdit& e) { return std::tie(e.run, e.start, e.end); });
    std::vector<ContentChange> changes;
    for (auto first = edits.begin(); first != edits.end();) {
        const TextRun& run = page.Run(first->run);
        const auto end = std::find_if(first, edits.end(), [&](const StringEdit& e) { return e.run != first->run; });
        if (!AddChangesOfRun(content, run, {first, end}, changes)) return {};
        if (std::any_of(first, end, ChangesCodes)) {
            if (auto dropped = DropActualText(content, page, run)) changes.push_back(std::move(*dropped));
        }
        first = end;
    }
    return changes;
}

}  // namespace tavro
