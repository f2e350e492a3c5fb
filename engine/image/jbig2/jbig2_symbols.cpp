/*
 * Turns a symbol dictionary segment into the list of bitmaps that it exports. The header is parsed
 * first; the reader then starts from the input symbols, appends new ones class by class, where a
 * class shares one height, and finally picks the exported ones by run lengths. A single value
 * reader feeds all these steps, so the order of the reads is the order of the data and must stay
 * as it is. New symbols may be built from earlier ones, and the arithmetic contexts gather
 * statistics from symbol to symbol and can be handed to a later dictionary.
 */
#include "engine/image/jbig2/jbig2_symbols.h"

#include <algorithm>
#include <cstring>

#include "engine/image/coding/ccitt_fax.h"
#include "platform/base/byte_order.h"

namespace tavro::jbig2 {
namespace {

// Charged for each height class, each new symbol and each export run, whatever their size, so that
// empty ones count too.
constexpr uint64_t kCostOfSymbol = 128;

// The table pointers stay null in arithmetic data, where the value reader does not look at them.
// The data is a view into the segment, which has to outlive the header.
struct DictionaryHeader {
    bool isHuffman = false, hasRefinements = false, usesContexts = false, retainsContexts = false;
    const HuffmanTable *heightDelta = nullptr, *widthDelta = nullptr, *bitmapSize = nullptr, *instances = nullptr;
    GenericRegion generic;
    RefinementRegion refinement;
    uint32_t exported = 0, added = 0;
    std::string_view data;

    DictionaryHeader(std::string_view segment, TableChooser chooser) {
        base::BigEndianReader reader(segment);
        const uint16_t flags = reader.U16();
        isHuffman = flags & 1;
        hasRefinements = flags & 2;
        usesContexts = flags & 0x100;
        retainsContexts = flags & 0x200;
        // Two bits give shapes 0 to 3, so the extended shape 4 does not occur here.
        generic.shape = flags >> 10 & 3;
        refinement.shape = flags >> 12 & 1;
        if (isHuffman) {
            // The order of these four calls matters, since each one may take the next of the
            // file's own tables. For the height, selector 0 gives table 4, selector 1 gives table
            // 5, and a higher one takes an own table.
            heightDelta = chooser.Choose(flags >> 2 & 3, {4, 5});
            widthDelta = chooser.Choose(flags >> 4 & 3, {2, 3});
            bitmapSize = chooser.Choose(flags >> 6 & 1, {1});
            instances = chooser.Choose(flags >> 7 & 1, {1});
        }
        const auto readPixels = [&](AdaptivePixel* pixels, size_t count) {
            // Braces evaluate from left to right, so dx is read before dy.
            for (size_t i = 0; i < count; ++i) pixels[i] = {reader.S8(), reader.S8()};
        };
        // Huffman data has no generic region coding for its symbols, so these pixels are present
        // in arithmetic data only.
        if (!isHuffman) readPixels(generic.adaptive.data(), AdaptivePixelCount(generic.shape));
        if (hasRefinements && refinement.shape == 0) readPixels(refinement.adaptive.data(), 2);
        exported = reader.U32();
        added = reader.U32();
        // One check covers all the reads above, and it has to come before the position is used to
        // cut off the data.
        if (reader.Short()) throw Damage();
        data = segment.substr(static_cast<size_t>(reader.Position()));
    }
};

class DictionaryReader {
  public:
    // The code length follows from the input and new symbols together, so it stays the same while
    // the list grows. Huffman data uses at least one bit, even for a single symbol. The header and
    // the budget are kept by reference and must outlive the reader.
    DictionaryReader(const DictionaryHeader& header, const Symbols& input,
                     const std::shared_ptr<const RetainedContexts>& earlier, Budget& budget)
        : header_(header),
          budget_(budget),
          values_(header.data, header.isHuffman),
          symbols_(input),
          total_(input.size() + header.added),
          codeLength_(std::max(CodeLength(total_), header.isHuffman ? 1 : 0)),
          text_(codeLength_) {
        // The earlier contexts are copied, so several dictionaries can go on from the same ones.
        // Without them the statistics start afresh.
        const bool goesOn = header.usesContexts && earlier;
        generic_ = goesOn ? earlier->generic : NewGenericContexts();
        refinement_ = goesOn ? earlier->refinement : NewRefinementContexts();
    }

    // Good for one call, because the contexts and, after damage, the symbols are moved out of the
    // reader.
    SymbolDictionary Read() {
        SymbolDictionary dictionary;
        try {
            for (int64_t height = 0; symbols_.size() < total_;) {
                budget_.Spend(kCostOfSymbol);  // a class may be empty
                // Heights are coded as differences, so the sum runs on from class to class.
                height += values_.ReadNumber(header_.heightDelta, heightDelta_);
                ReadHeightClass(height);
            }
            dictionary.symbols = ReadExported();
        } catch (const Damage&) {
            // The symbols before the damage serve only where their numbers are certain: a wrong letter is worse than
            // none.
            if (header_.exported != total_) throw;
            // If the header exports as many symbols as there are in total, each one's number is
            // its place in the list. The places not yet filled then share one empty bitmap, which
            // keeps the count right for those who refer to the list.
            budget_.Spend(total_ * 16);
            symbols_.resize(total_, std::make_shared<Bitmap>());
            dictionary.symbols = std::move(symbols_);
        }
        if (header_.retainsContexts) {
            dictionary.retained =
                std::make_shared<RetainedContexts>(RetainedContexts{std::move(generic_), std::move(refinement_)});
        }
        return dictionary;
    }

  private:
    // Symbols of one height, each by its width. Huffman data holds them side by side in one bitmap that follows.
    void ReadHeightClass(int64_t height) {
        // With refinements, each symbol must be finished before the next, which may be built from
        // it, so even Huffman data codes them one by one.
        const bool isCollective = header_.isHuffman && !header_.hasRefinements;
        std::vector<uint32_t> widths;
        int64_t width = 0, totalWidth = 0;
        // The out-of-band value ends the class. Differences of 10, 2 and -3 give widths of 10, 12
        // and 9 and a total of 31.
        while (const std::optional<int32_t> delta = values_.Read(header_.widthDelta, widthDelta_)) {
            width += *delta;
            totalWidth += width;
            // In a collective class the new symbols are still in the list of widths, so both lists
            // count towards the limit. The limit on the total width also keeps the later casts to
            // 32 bits exact.
            if (symbols_.size() + widths.size() >= total_ || width < 0 || totalWidth > INT32_MAX || height < 0 ||
                height > INT32_MAX) {
                throw Damage();
            }
            budget_.Spend(kCostOfSymbol);
            if (isCollective) {
                widths.push_back(static_cast<uint32_t>(width));
            } else {
                symbols_.push_back(
                    std::make_shared<Bitmap>(ReadSymbol(static_cast<uint32_t>(width), static_cast<uint32_t>(height))));
            }
        }
        if (!isCollective) return;

        const Bitmap all = ReadCollectiveBitmap(static_cast<uint32_t>(totalWidth), static_cast<uint32_t>(height));
        int64_t x = 0;
        // Cuts the shared bitmap in the order of the widths: 10, 12 and 9 start at columns 0, 10
        // and 22.
        for (const uint32_t each : widths) {
            symbols_.push_back(std::make_shared<Bitmap>(all.Part(x, 0, each, all.Height(), budget_)));
            x += each;
        }
    }

    Bitmap ReadSymbol(uint32_t width, uint32_t height) {
        if (header_.hasRefinements) return ReadRefinedSymbol(width, height);
        Bitmap symbol(width, height, budget_);
        // All symbols use the same decoder and contexts, so each one depends on those decoded
        // before it.
        DecodeGeneric(header_.generic, values_.Arithmetic(), generic_, budget_, symbol);
        return symbol;
    }

    // A symbol made of others: one that is changed, or several put together.
    Bitmap ReadRefinedSymbol(uint32_t width, uint32_t height) {
        const int32_t instances = values_.ReadNumber(header_.instances, instances_);
        const HuffmanTable* offsets = &HuffmanTable::Standard(15);
        // A single instance has a shorter form without strips or positions. It uses the same
        // contexts as the text form, so the statistics carry over between the two.
        if (instances == 1) {
            const uint32_t id = values_.ReadBits(codeLength_, text_.symbol);
            const int32_t dx = values_.ReadNumber(offsets, text_.refinementX);
            const int32_t dy = values_.ReadNumber(offsets, text_.refinementY);
            // The code can express numbers of symbols that are yet to come; only those already in
            // the list can be referred to.
            if (id >= symbols_.size()) throw Damage();
            return DecodeRefinedSymbol(header_.refinement, *symbols_[id], width, height, dx, dy,
                                       &HuffmanTable::Standard(1), values_, refinement_, budget_);
        }
        if (instances < 0) throw Damage();
        TextRegion region;
        region.instances = static_cast<uint32_t>(instances);
        region.hasRefinements = true;
        region.refinement = header_.refinement;
        region.symbolCodeLength = codeLength_;
        // The order is that of the members of TextTables. The last one is null, so symbols are
        // numbered with codes of fixed length.
        region.tables = {&HuffmanTable::Standard(6),
                         &HuffmanTable::Standard(8),
                         &HuffmanTable::Standard(11),
                         offsets,
                         offsets,
                         offsets,
                         offsets,
                         &HuffmanTable::Standard(1),
                         nullptr};
        Bitmap symbol(width, height, budget_);
        DecodeText(region, symbols_, values_, text_, refinement_, budget_, symbol);
        return symbol;
    }

    Bitmap ReadCollectiveBitmap(uint32_t width, uint32_t height) {
        const int32_t size = values_.ReadNumber(header_.bitmapSize, bitmapSize_);
        Bitmap all(width, height, budget_);
        if (size < 0) throw Damage();
        // A size of zero means that the rows follow uncompressed; otherwise it is the number of
        // bytes of fax data.
        if (size > 0) {
            DecodeCcittFax2D(values_.TakeBytes(static_cast<uint32_t>(size)), width, height, all.Row(0), all.RowBytes());
            return all;
        }
        // Multiplied in 64 bits and compared with the data before the cast, so that a huge bitmap
        // cannot wrap round to a small size.
        const uint64_t plainSize = uint64_t{all.RowBytes()} * height;
        if (plainSize > header_.data.size()) throw Damage();
        const std::string_view plain = values_.TakeBytes(static_cast<uint32_t>(plainSize));
        if (!plain.empty()) std::memcpy(all.Row(0), plain.data(), plain.size());
        return all;
    }

    // Runs of symbols that are not exported and that are, in turns.
    Symbols ReadExported() {
        // With two input and three new symbols, runs of 2 and 3 skip the input and export the new
        // ones. A run of zero just switches sides, so a dictionary that exports from its first
        // symbol on starts with one. The result shares the bitmaps instead of copying their
        // pixels.
        Symbols exported;
        bool isExported = false;
        for (size_t index = 0; index < symbols_.size(); isExported = !isExported) {
            const int32_t run = values_.ReadNumber(&HuffmanTable::Standard(1), exportRun_);
            if (run < 0 || static_cast<size_t>(run) > symbols_.size() - index) throw Damage();
            // A run of zero does not advance the index, so the loop is not bounded by the number
            // of symbols alone.
            budget_.Spend(kCostOfSymbol);
            if (isExported) {
                const auto first = symbols_.begin() + static_cast<std::ptrdiff_t>(index);
                exported.insert(exported.end(), first, first + run);
            }
            index += static_cast<size_t>(run);
        }
        return exported;
    }

    const DictionaryHeader& header_;
    Budget& budget_;
    ValueReader values_;
    Symbols symbols_;  // the input, then the new ones
    // Members are initialised in the order of their declaration: the code length needs the total,
    // and the text contexts need the code length.
    const size_t total_;
    const int codeLength_;
    TextContexts text_;
    IntegerContexts heightDelta_, widthDelta_, bitmapSize_, instances_, exportRun_;
    Contexts generic_, refinement_;
};

}  // namespace

SymbolDictionary ReadSymbolDictionary(std::string_view data, const Symbols& inputSymbols,
                                      const std::vector<const HuffmanTable*>& ownTables,
                                      const std::shared_ptr<const RetainedContexts>& earlier, Budget& budget) {
    const DictionaryHeader header(data, TableChooser(ownTables));
    // Checked before the reader is built, because the total, the code length and the size of the
    // symbol contexts all grow with this number.
    if (header.added > kMaxSymbols) throw Damage();
    budget.Spend(1 << 13);  // its contexts
    return DictionaryReader(header, inputSymbols, earlier, budget).Read();
}

}  // namespace tavro::jbig2
