#include "engine/blocks/document/whole_text.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/blocks/document/all_paragraphs.h"
#include "engine/blocks/sheet/line_break_marks.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

bool IsHyphen(char16_t unit) {
    return unit == u'-' || unit == 0x2010 || unit == 0x2011;
}
bool IsJoint(char16_t unit) {
    return unit == kLineHyphen || unit == kSoftHyphen || IsLineBreakInWord(unit);
}

// Whether a word is for a program, not a reader: a hyphen in it is never one that divides. Others have a slash between
// two words, too, and the number of a note behind them.
bool IsForPrograms(std::u16string_view word) {
    if (word.starts_with(u"--") || word.starts_with(u"/") || word.find(u"://") != word.npos) return true;
    if (word.find_first_of(u"\\@_=") != word.npos) return true;
    for (size_t i = 1; i + 1 < word.size(); ++i) {
        const bool isBetween = base::IsLetterOrDigit(word[i - 1]) && base::IsLetter(word[i + 1]);
        if (isBetween && (word[i] == u'.' || base::IsDigit(word[i]))) return true;
    }
    return false;
}

class WordSettler {
  public:
    void Settle(DocumentBlocks& document) {
        ForEachParagraph(document, [&](ParagraphBlock& text) { Read(text); });
        if (joints_.empty()) return;
        for (const auto& [word, count] : counts_) words_.push_back(word);
        std::ranges::sort(words_);
        Tally all, ofWords;
        size_t hyphens = 0, likeCompounds = 0;
        for (Joint& joint : joints_) {
            if (IsLineBreakInWord(joint.sign)) {
                joint.proof = ProofOfBreak(joint);
                continue;
            }
            ++hyphens;
            joint.proof = ProofOf(joint);
            joint.isOfWords = IsWord(joint.first) && IsWord(joint.second);
            all.Add(joint.proof);
            if (joint.isOfWords) ofWords.Add(joint.proof);
            const bool isJustified = joint.paragraph->align == ParagraphBlock::Align::Justify;
            likeCompounds += !isJustified && (IsWord(joint.first) || IsWord(joint.second));
        }
        // Where words are divided at all, it happens in one of ten lines or so; few lines end within a compound.
        constexpr size_t kRarest = 200;  // one for so many words
        const bool areMany = hyphens == 1 ? IsAloneDivided() : kRarest * hyphens > wordCount_;
        const bool areProved = all.divided != all.hyphened;
        const bool areDivided = areMany && (areProved ? all.divided > all.hyphened : 2 * likeCompounds < hyphens);
        // Between two words there are more hyphens that stay, but in German, which writes compounds as one.
        const bool areOfWordsDivided = areDivided && ofWords.divided >= ofWords.hyphened;
        for (const Joint& joint : joints_) {
            const bool isUsual = joint.isOfWords ? areOfWordsDivided : areDivided;
            const bool isDivided = joint.proof == Proof::None ? isUsual : joint.proof == Proof::Divided;
            if (isDivided) continue;
            size_t place = joint.place;
            auto piece = joint.paragraph->pieces.begin();
            for (; place >= piece->text.size(); ++piece) place -= piece->text.size();
            piece->text[place] = IsLineBreakInWord(joint.sign) ? u' ' : u'-';
        }
        // The signs that are left divide words. They go all at once: each moves the text behind it.
        ForEachParagraph(document, [](ParagraphBlock& text) {
            for (BlockPiece& piece : text.pieces) {
                if (piece.IsText()) std::erase_if(piece.text, IsJoint);
            }
        });
    }

  private:
    enum class Proof { None, Divided, Hyphened };  // or with a blank, behind a full line
    struct Joint {
        ParagraphBlock* paragraph;
        size_t place;                  // in its text
        std::u16string first, second;  // the letters on both sides
        char16_t sign = u'\0';
        bool isInAddress = false;
        size_t hyphens = 0;  // with which it begins
        Proof proof = Proof::None;
        bool isOfWords = false;
    };
    struct Tally {
        size_t divided = 0, hyphened = 0;
        void Add(Proof proof) {
            divided += proof == Proof::Divided;
            hyphened += proof == Proof::Hyphened;
        }
    };
    // A page by itself has often but one. In justified text that mostly divides a word.
    bool IsAloneDivided() const {
        constexpr size_t kWordsOfPage = 700;
        const Joint& joint = *std::ranges::find_if_not(joints_, IsLineBreakInWord, &Joint::sign);
        return wordCount_ < kWordsOfPage && !joint.isOfWords &&
               joint.paragraph->align == ParagraphBlock::Align::Justify;
    }
    bool IsWord(const std::u16string& letters) const {
        constexpr size_t kShortest = 5;
        return letters.size() >= kShortest && counts_.contains(letters);
    }

    void Read(ParagraphBlock& paragraph) {
        std::u16string text;
        for (const BlockPiece& piece : paragraph.pieces)
            text += piece.IsText() ? piece.text : std::u16string(piece.text.size(), u' ');
        const size_t firstJoint = joints_.size();
        for (size_t from = 0, to = 0; from < text.size(); from = to + 1) {
            for (to = from; to < text.size() && !IsBlank(text[to]);) ++to;
            ReadWord(std::u16string_view(text).substr(from, to - from), from);
        }
        for (size_t i = firstJoint; i < joints_.size(); ++i) joints_[i].paragraph = &paragraph;
    }

    // Reads the letters up to the next blank; `start` is their place in the text.
    void ReadWord(std::u16string_view text, size_t start) {
        const size_t hyphens = std::min(text.find_first_not_of(u'-'), text.size());
        if (hyphens == text.size()) {
            ++dashes_[hyphens];
        } else if (hyphens > 0 && base::IsLetter(text[hyphens])) {
            ++options_[hyphens];
        }
        std::u16string last;
        size_t joint = SIZE_MAX;  // in front of these letters
        bool isBehindHyphen = false;
        for (size_t i = 0, end = 0; i < text.size(); i = end) {
            if (!base::IsLetter(text[i])) {
                end = i + 1;
                isBehindHyphen = IsHyphen(text[i]) && i > 0 && base::IsLetter(text[i - 1]);
                if (!IsJoint(text[i])) continue;
                joint = joints_.size();
                joints_.push_back({nullptr, start + i, last, {}, text[i], IsForPrograms(text), hyphens});
                continue;
            }
            for (end = i + 1; end < text.size() && base::IsLetter(text[end]);) ++end;
            std::u16string letters = base::Folded(text.substr(i, end - i));
            const bool isBeforeJoint = end < text.size() && IsJoint(text[end]);
            if (joint != SIZE_MAX) joints_[joint].second = letters;
            if (joint == SIZE_MAX && !isBeforeJoint) {
                ++counts_[letters];
                ++wordCount_;
                if (isBehindHyphen) {
                    ++firsts_[last];
                    ++compounds_[last + u'-' + letters];
                }
            }
            joint = SIZE_MAX;
            isBehindHyphen = false;
            last = std::move(letters);
        }
    }

    Proof ProofOf(const Joint& joint) const {
        if (joint.isInAddress) return Proof::Hyphened;
        if (joint.sign == kSoftHyphen) return Proof::Divided;
        const std::u16string whole = joint.first + joint.second;
        const size_t divided = CountOf(counts_, whole);
        const size_t hyphened = CountOf(compounds_, joint.first + u'-' + joint.second);
        if (divided + hyphened > 0) return divided > hyphened ? Proof::Divided : Proof::Hyphened;
        // Other forms of the same word
        constexpr size_t kLeastBehind = 3, kLeastStem = 6;
        const std::u16string stem = whole.substr(0, joint.first.size() + std::min(joint.second.size(), kLeastBehind));
        if (stem.size() >= kLeastStem && CountBeginning(stem) > 0) return Proof::Divided;
        // As "self" stands in front of hyphens, and hardly ever begins a longer word
        const size_t asFirst = CountOf(firsts_, joint.first);
        return asFirst > 0 && asFirst >= CountBeginning(joint.first) ? Proof::Hyphened : Proof::None;
    }

    // A part that stands as a word elsewhere is hardly one of a broken word.
    Proof ProofOfBreak(const Joint& joint) const {
        if (joint.sign == kBrokenSigns) return Proof::Divided;
        if (joint.sign == kBrokenOption) {
            constexpr size_t kFewest = 4;  // one of so many
            const bool areOptions = CountOf(options_, joint.hyphens) > kFewest * CountOf(dashes_, joint.hyphens);
            return areOptions ? Proof::Divided : Proof::Hyphened;
        }
        constexpr size_t kShortest = 4;
        const bool hasLetters = !joint.first.empty() && !joint.second.empty();
        if (hasLetters && counts_.contains(joint.first + joint.second)) return Proof::Divided;
        const auto isWord = [&](const std::u16string& part) {
            return part.size() >= kShortest && counts_.contains(part);
        };
        if (joint.sign == kBrokenWord && !isWord(joint.first) && !isWord(joint.second)) return Proof::Divided;
        // Most words of a long text stand there again, their parts don't.
        constexpr size_t kLongText = 2000;
        const bool areParts = hasLetters && wordCount_ > kLongText && !counts_.contains(joint.first) &&
                              (joint.second.size() == 1 || !counts_.contains(joint.second));
        return areParts ? Proof::Divided : Proof::Hyphened;
    }

    using Counts = std::unordered_map<std::u16string, size_t>;
    template <class Key>
    static size_t CountOf(const std::unordered_map<Key, size_t>& counts, const Key& word) {
        const auto found = counts.find(word);
        return found == counts.end() ? 0 : found->second;
    }
    size_t CountBeginning(const std::u16string& stem) const {  // different words
        const auto first = std::ranges::lower_bound(words_, stem);
        return static_cast<size_t>(
            std::find_if(first, words_.end(), [&](std::u16string_view word) { return !word.starts_with(stem); }) -
            first);
    }

    std::vector<Joint> joints_;
    Counts counts_;  // of what stands whole in the document, also between hyphens
    size_t wordCount_ = 0;
    std::vector<std::u16string_view> words_;               // the same, sorted
    Counts compounds_, firsts_;                            // words with a hyphen, and what stands in front of it
    std::unordered_map<size_t, size_t> options_, dashes_;  // what begins with so many hyphens, or is nothing else
};

}  // namespace

void SettleDividedWords(DocumentBlocks& document) {
    WordSettler().Settle(document);
}

}  // namespace tavro
