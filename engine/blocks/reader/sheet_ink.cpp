#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <optional>
#include <utility>

#include "engine/blocks/drawings/check_boxes.h"
#include "engine/blocks/drawings/editable_picture_texts.h"
#include "engine/blocks/drawings/inline_pictures.h"
#include "engine/blocks/drawings/laid_areas.h"
#include "engine/blocks/drawings/laid_comments.h"
#include "engine/blocks/drawings/page_pictures.h"
#include "engine/blocks/drawings/picture_rows.h"
#include "engine/blocks/drawings/plots.h"
#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/paragraphs/shaded_texts.h"
#include "engine/blocks/reader/formula_words.h"
#include "engine/blocks/reader/sheet_draft.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/blocks/sheet/word_ledger.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

class InkReader : DraftReader {
  public:
    InkReader(SheetDraft& draft, const std::vector<Fraction>& fractions) : DraftReader(draft), fractions_(fractions) {}

    void Read() {
        AddInk(draft_.sideways);
        FindUnderlines();
        KeepGrounds();
        FindHighlights();
        AddPictureWords();
        AddFormulas();
        AddCheckBoxes();
        if (!isTextAlone_) LayAreas(sheet_, codes_);
    }

  private:
    std::vector<Rect> Placed(std::vector<Rect> boxes) const {
        for (Rect& box : boxes) box = toSheet_.Apply(box);
        return boxes;
    }

    // Whether most letters are light and have no ground of their own. On a page with more words people go on writing.
    bool AreWordsLight(const std::vector<Rect>& shapes) const {
        constexpr size_t kMostWords = 1000;
        if (sheet_.words.size() > kMostWords) return false;
        std::vector<Rect> others = shapes;
        for (const SheetArea& area : sheet_.areas) others.push_back(area.box);
        std::erase_if(others, [&](const Rect& other) { return CoversPage(sheet_, other); });
        const auto isOnGround = [&](const SheetWord& word) {
            return IsLight(LookAt(word.start).color) && !IsInOneOf(others, MiddleOfWord(word));
        };
        return AreMostly(sheet_.words, isOnGround);
    }

    // Whatever shape the ground of a slide with light letters has, it is as good as a photo.
    void AddDarkGround(DrawnBoxes& drawn) const {
        constexpr size_t kMostWords = 150;  // with more it is a text that people go on writing in
        if (!drawn.areWordsLight || sheet_.width <= sheet_.height || sheet_.words.size() > kMostWords) return;
        std::ranges::copy_if(drawn.shapes, std::back_inserter(drawn.images),
                             [&](const Rect& shape) { return CoversPage(sheet_, shape); });
    }

    // The recognised text of some scans lies below their image.
    void FindWordsBelowScan() {
        constexpr size_t kMostStrips = 1000;
        constexpr double kCovered = 0.8;
        std::vector<PageInk::Cover> images = ink_.imageCovers;
        if (images.size() > kMostStrips) return;
        double covered = 0;
        for (PageInk::Cover& image : images) {
            image.box = toSheet_.Apply(image.box).Intersected({0, 0, sheet_.width, sheet_.height});
            if (!image.box.IsEmpty()) covered += AreaOf(image.box);
        }
        if (covered < kCovered * sheet_.width * sheet_.height) return;  // what a photo hides stays in it
        const auto isBelowImage = [&](const SheetWord& word) {
            if (word.start >= flow_.places.size()) return false;  // a sign that is drawn
            const TextRun& run = page_.Run(flow_.places[word.start].run);
            return run.annotation == 0 && std::ranges::any_of(images, [&](const PageInk::Cover& image) {
                       return image.place >= run.OpSeq && image.box.Contains(MiddleOfWord(word));
                   });
        };
        if (!AreMostly(sheet_.words, isBelowImage)) return;
        for (SheetWord& word : sheet_.words) {
            if (word.isInvisible || !isBelowImage(word)) continue;
            word.isInvisible = true;
            ChangeLook(word, [](BlockLook& look) { look.color = 0; });
        }
    }

    void AddInk(const std::vector<Rect>& sideways) {
        for (const PageInk::Area& area : ink_.areas) {
            // Slides are laid on any gradient, as on a picture: it counts as dark.
            const bool isOfSlide = area.isPattern && !area.isSheer && sheet_.width > sheet_.height;
            sheet_.areas.push_back({toSheet_.Apply(area.box), isOfSlide ? 0 : area.color, area.isSheer});
        }
        if (isTextAlone_) {
            ReadFormulas(draft_, fractions_, {});
            return;
        }
        DrawnBoxes drawn{.images = Placed(ink_.images),
                         .shapes = Placed(ink_.shapes),
                         .boxes = Placed(ink_.boxes),
                         .fields = Placed(ink_.fields)};
        std::vector<Rect>&shapes = drawn.shapes, comments = Placed(ink_.drawings);
        std::vector<Rect> dots = Placed(ink_.dots), squares = Placed(ink_.squares);
        codes_ = TakeSquareCodes(sheet_, {&dots, &squares, &shapes, &drawn.images, &drawn.boxes});
        shapes.insert(shapes.begin(), sideways.begin(), sideways.end());
        AddSheerShapes(shapes);
        TakeRoundShapes(shapes);
        drawn.codes = TakeBarcodes(sheet_);
        shapes.insert(shapes.end(), drawn.codes.begin(), drawn.codes.end());
        const std::vector<Rect> hollow = Placed(ink_.hollow);
        const std::vector<Rect> ticks = Placed(page_.ticks);
        std::erase_if(drawn.fields, [&](const Rect& field) { return std::ranges::count(ticks, field) > 0; });
        checkBoxes_ = TakeCheckBoxes(sheet_, hollow, shapes, comments, squares, ticks);
        TickLetters(sheet_, hollow, shapes, comments);
        TakeLetters(shapes, squares);
        const std::vector<Rect> drawings = BoxesOfDrawings(sheet_, drawn.boxes, shapes);
        for (const Rect& box : HollowBoxes(sheet_, drawn.boxes)) shapes.push_back(box);
        shapes.insert(shapes.end(), drawings.begin(), drawings.end());
        plots_ = FindPlots(sheet_, dots, sideways);
        shapes.insert(shapes.end(), plots_.begin(), plots_.end());
        AddTurnedLines(sideways, shapes);
        formulaWords_ = ReadFormulas(draft_, fractions_, shapes);
        drawn.formulas = formulaWords_.braced;
        // Formulas among Hebrew and Arabic are shown as they are drawn.
        for (const Fraction& fraction : fractions_) {
            if (sheet_.isMirrored) drawn.formulas.push_back(fraction.box);
        }
        AddDrawnSigns(shapes, RoundBoxes(shapes));
        const std::vector<Rect> lines = sheet_.rules;
        std::vector<Rect> frames = FindClosedBoxes(sheet_);
        for (const std::vector<Rect>* others : {&drawn.boxes, &shapes})
            frames.insert(frames.end(), others->begin(), others->end());
        FindWordsBelowScan();
        drawn.areWordsLight = AreWordsLight(drawn.shapes);
        AddDarkGround(drawn);
        FindPictures(sheet_, drawn);
        LayComments(sheet_, comments, CoversOfWords(), Placed(ink_.handwriting));
        FindTextsInPictures(lines, frames, WithOwnWords(drawn));
        for (const auto& [box, mark] : ink_.inkMarks) {
            const Point middle = MiddleOf(toSheet_.Apply(box));
            for (SheetPicture& picture : sheet_.pictures) {
                if (picture.mark < 0 && picture.box.Contains(middle)) picture.mark = mark;
            }
        }
    }

    // A line that runs up or down is one picture, such as an archive's stamp. Its words aren't photos in a column.
    static void AddTurnedLines(const std::vector<Rect>& words, std::vector<Rect>& shapes) {
        for (size_t i = 1; i < words.size(); ++i) {
            const Rect both = words[i - 1].United(words[i]);
            if (AreInOneColumn(words[i - 1], words[i]) &&
                both.Height() < words[i - 1].Height() + words[i].Height() + both.Width())
                shapes.push_back(both);
        }
    }

    // An area with two round corners ends a row of cells, which have its colour. By itself it is a drawing, such as a
    // speech bubble.
    void TakeRoundShapes(std::vector<Rect>& shapes) {
        constexpr double kFarthest = 3;
        if (sheet_.areas.size() > kMostCompared) return;
        for (const Rect& end : Placed(ink_.roundEnds)) {
            const auto own = std::ranges::find(sheet_.areas, end, &SheetArea::box);
            const auto isBeside = [&](const SheetArea& one) {
                return one.color == own->color && AreInOneRow(one.box, end) &&
                       std::min(std::abs(one.box.x0 - end.x1), std::abs(one.box.x1 - end.x0)) < kFarthest;
            };
            if (own == sheet_.areas.end() || std::ranges::any_of(sheet_.areas, isBeside)) continue;
            sheet_.areas.erase(own);
            shapes.push_back(end);
        }
    }

    // Whether a bar is an "l" or an "i" of a text whose letters are drawn: it stands on their line, close to one.
    static bool IsLetterAmong(const std::vector<Rect>& shapes, const Rect& bar) {
        constexpr double kHighest = 14, kLine = 0.1, kNear = 1, kLeast = 0.6, kMost = 1.4;  // all but one of its height
        const double height = bar.Height();
        if (height > kHighest || height < 2 * bar.Width()) return false;
        return std::ranges::any_of(shapes, [&](const Rect& letter) {
            const double gap = std::max(letter.x0 - bar.x1, bar.x0 - letter.x1);
            return std::abs(letter.y1 - bar.y1) < kLine * height && gap > 0 && gap < kNear * height &&
                   letter.Height() > kLeast * height && std::max(letter.Width(), letter.Height()) < kMost * height;
        });
    }
    void TakeLetters(std::vector<Rect>& shapes, const std::vector<Rect>& squares) {
        if (shapes.size() > kMostCompared || IsOfLines(sheet_)) return;
        // A box to tick has its shadow beside it.
        const auto bars = std::ranges::stable_partition(sheet_.rules, [&](const Rect& rule) {
            return !IsLetterAmong(shapes, rule) || IsWithinOneOf(squares, rule, 1);
        });
        shapes.insert(shapes.end(), bars.begin(), bars.end());
        sheet_.rules.erase(bars.begin(), bars.end());
    }

    // What keeps its words in its picture: formulas, the digits between the bars of a code, and the labels of a chart,
    // but not those of a poster that has one on it.
    std::vector<Rect> WithOwnWords(const DrawnBoxes& drawn) const {
        std::vector<Rect> found = drawn.formulas;
        std::ranges::copy_if(drawn.codes, std::back_inserter(found), [&](const Rect& code) {
            return std::ranges::count(sheet_.pictures, code, &SheetPicture::box) > 0;
        });
        std::ranges::copy_if(plots_, std::back_inserter(found), [&](const Rect& plot) {
            return std::ranges::any_of(sheet_.pictures, [&](const SheetPicture& picture) {
                return picture.box.Contains(MiddleOf(plot)) && 2 * AreaOf(plot) > AreaOf(picture.box);
            });
        });
        return found;
    }

    // Remarks that are written over words. What only points across some hides none.
    std::vector<Rect> CoversOfWords() const {
        std::vector<Rect> covers = Placed(ink_.covers);
        std::erase_if(covers, [&](const Rect& cover) {
            return std::ranges::none_of(draft_.drawnWords, [&](const SheetDraft::DrawnWord& written) {
                const auto isBelow = [&](const SheetWord& word) { return Overlap(BoxOfWord(word), written.box); };
                return cover.Contains(MiddleOf(written.box)) && std::ranges::any_of(sheet_.words, isBelow);
            });
        });
        return covers;
    }

    // A watermark may be drawn, each letter of "DRAFT" as a shape that one can see through. The text stands on it.
    void AddSheerShapes(std::vector<Rect>& shapes) {
        constexpr size_t kFewest = 3, kMost = 60;
        constexpr double kLongest = 0.4, kMiddle = 0.1, kLetter = 0.1;  // of the page, and of the whole mark
        const std::vector<PageInk::Area>& sheer = ink_.sheerShapes;
        if (sheer.empty()) return;
        Rect box = toSheet_.Apply(sheer[0].box);
        double largest = 0;
        for (const PageInk::Area& shape : sheer) {
            box = box.United(toSheet_.Apply(shape.box));
            largest = std::max({largest, shape.box.Width(), shape.box.Height()});
        }
        const double length = std::max(box.Width(), box.Height());
        const Point middle = MiddleOf(box);
        const bool isMark =
            sheer.size() >= kFewest && sheer.size() <= kMost && length > kLongest * sheet_.width &&
            largest > kLetter * length && std::abs(middle.x - sheet_.width / 2) < kMiddle * sheet_.width &&
            std::abs(middle.y - sheet_.height / 2) < kMiddle * sheet_.height &&
            std::ranges::all_of(sheer, [&](const PageInk::Area& shape) { return shape.color == sheer[0].color; });
        if (isMark) {
            sheet_.grounds.push_back({.box = box, .isDrawnMark = true});
        } else {
            for (const PageInk::Area& shape : sheer) shapes.push_back(toSheet_.Apply(shape.box));
        }
    }

    // What lies over a word as a whole. A line through it does not.
    VisibleContent::Cover CoverOf(const VisibleContent& visible, const SheetWord& word) const {
        using enum VisibleContent::Cover;
        VisibleContent::Cover least = Shape;
        for (size_t i = word.start; i < word.end && least != None; ++i) {
            if (i >= flow_.places.size()) return None;  // a sign that is drawn
            const TextPlace& place = flow_.places[i];
            const TextRun& run = page_.Run(place.run);
            if (run.opIndex < 0) return None;  // what its form paints may lie below it
            const CharExtent letter = CharOffsetInRun(run, static_cast<size_t>(place.unit));
            for (const double height : {0.1, 0.4}) {  // of small letters, in parts of their size
                const Point at = run.At((letter.start + letter.end) / 2, height * run.fontSize * run.font->em);
                least = std::min(least, visible.CoverOf(run.opIndex, at));
            }
        }
        return least;
    }

    // Words that somebody has painted over would come back as text.
    void HideWordsPaintedOver() {
        constexpr ptrdiff_t kFewest = 10;                 // on a scan; a photo may hide a page number
        if (sheet_.words.size() > kMostCompared) return;  // all of them come behind the page
        const VisibleContent visible = draft_.readVisible();
        ptrdiff_t belowImages = 0;
        for (SheetWord& word : sheet_.words) {
            const VisibleContent::Cover cover = CoverOf(visible, word);
            word.isPaintedOver = cover != VisibleContent::Cover::None;
            word.isInvisible |= word.isPaintedOver;
            belowImages += cover == VisibleContent::Cover::Image;
        }
        // The text of some scans lies below their image, which shows it.
        if (belowImages < kFewest || 2 * belowImages <= std::ssize(sheet_.words)) return;
        for (SheetWord& word : sheet_.words) word.isPaintedOver = false;
    }

    void FindTextsInPictures(const std::vector<Rect>& lines, const std::vector<Rect>& frames,
                             std::vector<Rect> others) {
        for (const auto& [start, formula] : formulaWords_.formulas) others.push_back(formula.box);
        // What runs up, down or aslant stays in the drawing below the texts, if nothing else does so there.
        std::vector<size_t> withLabels;
        std::erase_if(sheet_.drawnWords, [&](const SheetWord& word) {
            if (word.turn != TextTurn::None) withLabels.push_back(static_cast<size_t>(word.picture));
            return word.turn != TextTurn::None;
        });
        for (auto& [box, text, isLevel, isOfComment, mark] : draft_.drawnWords) {
            SheetPicture* const picture = PictureAround(sheet_, MiddleOf(box));
            if (!picture) {
                const auto comment = std::ranges::find_if(sheet_.grounds, [&](const SheetGround& one) {
                    return isOfComment && one.isComment && Overlap(one.box, box);
                });
                if (comment != sheet_.grounds.end())
                    AddWordsTo(comment->words, text);
                else
                    sheet_.grounds.push_back(std::move(mark));
                continue;
            }
            AddWordsTo(picture->words, text);
            if (isLevel) others.push_back(box);
            withLabels.push_back(static_cast<size_t>(picture - sheet_.pictures.data()));
        }
        if (sheet_.look == Sheet::Look::Tangled) {
            // Signs that are drawn are still there.
            std::erase_if(sheet_.words, [&](const SheetWord& word) {
                return word.start >= draft_.flow.text.size() && !formulaWords_.formulas.contains(word.start);
            });
            if (draft_.isSteep) return;
            HideWordsPaintedOver();
            LayTexts(sheet_, lines, others);
            return;
        }
        for (const size_t picture : withLabels) {
            const Rect& box = sheet_.pictures[picture].box;
            if (HasTextAslant(sheet_, box)) others.push_back(box);
        }
        // Signs that were found among the strokes of a drawing are still there.
        std::erase_if(sheet_.drawnWords, [&](const SheetWord& word) { return word.start >= draft_.flow.text.size(); });
        if (draft_.isSteep) {
            for (const SheetPicture& picture : sheet_.pictures) {
                const Point middle = MiddleOf(picture.box);
                others.push_back({middle.x, middle.y, middle.x, middle.y});
            }
        }
        FindDrawnTexts(sheet_, lines, frames, others);
    }

    // Circles that stand alone, as round boxes to tick do, when some are ticked. Those of a diagram are joined with its
    // other parts.
    std::vector<Rect> RoundBoxes(const std::vector<Rect>& shapes) const {
        constexpr double kLeast = 8, kLargestTick = 3;  // points, below which there is no picture, and of the circle
        std::vector<Rect> rings = Placed(ink_.rings);
        if (rings.size() + shapes.size() > kMostCompared) return {};
        std::erase_if(rings, [&](const Rect& ring) {
            const auto touches = [&](const Rect& one) { return Overlap(one, ring, 1); };
            const auto isLarge = [&](const Rect& one) {
                return std::max(one.Width(), one.Height()) > kLargestTick * ring.Width() && touches(one);
            };
            return ring.Height() < kLeast || !IsBoxToTick(ring) || std::ranges::any_of(sheet_.rules, touches) ||
                   std::ranges::any_of(shapes, isLarge);
        });
        const auto isTicked = [&](const Rect& ring) {
            return std::ranges::any_of(shapes,
                                       [&](const Rect& one) { return one != ring && one.Contains(MiddleOf(ring)); });
        };
        const auto ticked = std::ranges::count_if(rings, isTicked);
        return ticked > 0 && ticked < std::ssize(rings) ? rings : std::vector<Rect>();
    }

    // Signs that are drawn in front of words, such as the small balls and triangles of slides.
    void AddDrawnSigns(std::vector<Rect>& shapes, const std::vector<Rect>& rings) {
        constexpr double kLeast = 0.15, kMost = 0.8;  // of the size of letters
        constexpr double kLeastStop = 0.05, kLargestStop = 0.35, kTouching = 0.1, kLeastRing = 0.65;
        if (shapes.size() > kMostCompared) return;
        const std::vector<SheetWord>& words = sheet_.words;
        for (size_t i = 0; i < words.size(); ++i) {
            const SheetWord word = words[i];
            const double before = i > 0 && AreOnOneLine(words[i - 1], word) ? words[i - 1].right : -1;
            // Round boxes stay pictures, which show whether there is a tick in them.
            const auto isInRing = [&](const Rect& box) {
                return std::ranges::any_of(rings, [&](const Rect& ring) {
                    return ring.Height() > kLeastRing * word.size && ring.Contains(MiddleOf(box));
                });
            };
            const auto isBullet = [&](const Rect& box) {
                return std::max(box.Width(), box.Height()) < kMost * word.size &&
                       std::min(box.Width(), box.Height()) > kLeast * word.size && IsInFrontOf(box, word) &&
                       !isInRing(box);
            };
            // Forms draw the point in front of the cents. One with other shapes around it is a part of these.
            const auto isStop = [&](const Rect& box) {
                return base::IsDigit(sheet_.text[word.start]) &&
                       std::max(box.Width(), box.Height()) < kLargestStop * word.size &&
                       std::min(box.Width(), box.Height()) > kLeastStop * word.size &&
                       std::abs(box.y1 - word.y) < kTouching * word.size &&
                       std::abs(word.left - box.x1) < kTouching * word.size &&
                       std::ranges::count_if(shapes, [&](const Rect& one) { return Overlap(box, one, 1); }) == 1;
            };
            if (const auto shape = std::ranges::find_if(shapes, isBullet); before < 0 && shape != shapes.end()) {
                InsertSign(i++, *shape, kBullet, word, looks_[word.start])->mark = -1;
                sheet_.words[i].followsBlank = true;
                std::erase_if(shapes, isBullet);  // several make up a ball
            } else if (const auto stop = std::ranges::find_if(shapes, isStop); stop != shapes.end()) {
                InsertSign(i++, *stop, u'.', word, looks_[word.start]);
                sheet_.words[i].followsBlank = false;
                shapes.erase(stop);
            }
        }
    }
    std::vector<SheetWord>::iterator InsertSign(size_t next, const Rect& box, char16_t sign, SheetWord word,
                                                uint32_t look) {
        word.left = static_cast<float>(box.x0);
        word.right = static_cast<float>(box.x1);
        word.start = static_cast<uint32_t>(sheet_.text.size());
        word.end = word.start + 1;
        sheet_.text += sign;
        looks_.push_back(look);
        return sheet_.words.insert(sheet_.words.begin() + static_cast<ptrdiff_t>(next), word);
    }

    void AddPictureWords() {
        sheet_.pictureRows = FindPictureRows(sheet_);
        std::vector<Rect> boxes;
        for (const SheetPicture& picture : sheet_.pictures) boxes.push_back(picture.box);
        const std::vector<InlinePicture> found = FindInlinePictures(sheet_, boxes);
        for (auto inlined = found.rbegin(); inlined != found.rend(); ++inlined) {
            SheetPicture& picture = sheet_.pictures[inlined->picture];
            picture.isWord = true;
            SheetWord& word = InsertSign(kPictureSign, picture.box, *inlined);
            word.right = static_cast<float>(inlined->right);
            word.mark = picture.mark;
            word.picture = static_cast<int32_t>(inlined->picture);
        }
    }

    // Formulas count as pictures of the sheet, behind all others.
    void AddFormulas() {
        for (SheetWord& word : sheet_.words) {
            const auto formula = formulaWords_.formulas.find(word.start);
            if (formula == formulaWords_.formulas.end()) continue;
            word.picture = static_cast<int32_t>(sheet_.pictures.size());
            sheet_.pictures.push_back(formula->second);
        }
    }

    // Boxes to tick are signs of the text: so people can tick them.
    void AddCheckBoxes() {
        // Pictures show the fields that lie on them.
        const auto isInPicture = [&](const CheckBox& one) {
            return PictureAround(sheet_, MiddleOf(one.box)) != nullptr;
        };
        std::erase_if(checkBoxes_, [&](const CheckBox& one) { return one.isField && isInPicture(one); });
        std::vector<Rect> boxes;
        for (const CheckBox& one : checkBoxes_) boxes.push_back(one.box);
        std::erase_if(sheet_.words, [&](const SheetWord& word) {
            if (std::ranges::none_of(checkBoxes_, [&](const CheckBox& one) { return IsTypedTick(one, word); }))
                return false;
            sheet_.lostLetters -= SumOfLetters(TextOfWord(sheet_, word));
            return true;
        });
        std::vector<InlinePicture> found = FindInlinePictures(sheet_, boxes);
        // A box far from any text stands for itself, but for those of a picture, such as in the legend of a chart.
        constexpr double kLargestTick = 12;
        for (size_t i = 0; i < boxes.size() && sheet_.look == Sheet::Look::Text; ++i) {
            if (std::ranges::count(found, i, &InlinePicture::picture) > 0 || isInPicture(checkBoxes_[i])) continue;
            const size_t last = sheet_.words.size();
            const double size = std::min(boxes[i].Height(), kLargestTick);  // the field may be a picture
            found.push_back({.picture = i, .word = last, .like = last, .y = boxes[i].y1, .size = size});
        }
        for (auto inlined = found.rbegin(); inlined != found.rend(); ++inlined) {
            const CheckBox& box = checkBoxes_[inlined->picture];
            const char16_t shown = box.isTicked ? kTickedBox : box.isFilled ? kFilledBox : kEmptyBox;
            SheetWord& sign = InsertSign(shown, box.box, *inlined);
            sign.followsBlank = true;
            const size_t next = static_cast<size_t>(&sign - sheet_.words.data()) + 1;
            if (next < sheet_.words.size()) sheet_.words[next].followsBlank = true;
        }
    }

    SheetWord& InsertSign(char16_t sign, const Rect& box, const InlinePicture& place) {
        std::vector<SheetWord>& words = sheet_.words;
        SheetWord word;
        word.y = static_cast<float>(place.y);
        word.size = static_cast<float>(place.size);
        const uint32_t look = place.like < words.size()
                                  ? looks_[words[place.like].start]
                                  : finder_.Index({.font = u"Times New Roman", .size = RoundedSize(word.size)});
        const auto added = InsertSign(place.word, box, sign, word, look);
        const auto followsBlank = [&](auto one) {
            return one != words.begin() && std::abs(one->left - std::prev(one)->right) > kWordGap * one->size;
        };
        added->followsBlank = followsBlank(added);
        if (std::next(added) != words.end()) std::next(added)->followsBlank = followsBlank(std::next(added));
        return *added;
    }

    bool IsUnseen(const SheetWord& word) const {
        if (word.start >= flow_.places.size()) return false;  // a sign that is drawn
        const TextRun& run = page_.Run(flow_.places[word.start].run);
        return run.annotation == 0 && std::ranges::binary_search(ink_.unseenTexts, run.OpSeq);
    }

    // Light letters can only be read on the colour that they stand on, where that is known.
    void KeepGrounds() {
        for (const SheetWord& word : sheet_.words) {
            if (!IsLight(LookAt(word.start).color) || IsUnseen(word)) continue;
            const Point middle = MiddleOfWord(word);
            const bool isOnPicture = std::ranges::any_of(sheet_.grounds, [&](const SheetGround& one) {
                return one.IsPicture() && !one.isDrawnMark && !one.IsLaid() && one.box.Contains(middle);
            });
            // The colour of a veil over a picture isn't known: it may be as light as they are.
            for (SheetArea& area : sheet_.areas) {
                if (isOnPicture && area.isSheer && area.box.Contains(middle)) area.color = kWhite;
            }
            if (isOnPicture) continue;
            const SheetArea* const ground = AreaAt(sheet_, middle);
            ChangeLook(word, [&](BlockLook& look) {
                if (ground && !IsLight(ground->color))
                    look.highlight = ground->color;
                else
                    look.color = 0;
            });
        }
    }

    // From where to where a letter reaches; nothing for blanks, and for signs that are drawn.
    std::optional<Span> ExtentOfLetter(uint32_t i) const {
        if (i >= flow_.places.size()) return std::nullopt;
        const TextPlace& place = flow_.places[i];
        const TextRun& run = page_.Run(place.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        const double start = toSheet_.Apply(run.At(extent.start, 0)).x, end = toSheet_.Apply(run.At(extent.end, 0)).x;
        return Span{std::min(start, end), std::max(start, end)};
    }

    // The lines of tables end on upright ones. Underlines end earlier, in narrow cells too.
    static bool EndsOnUprights(const Rect& level, const std::vector<Rect>& rules) {
        constexpr double kNear = 0.5;
        const auto isAt = [&](double x) {
            return std::ranges::any_of(rules, [&](const Rect& rule) {
                return !IsLevel(rule) && Overlap(rule, {x, level.y0, x, level.y1}, kNear);
            });
        };
        return isAt(level.x0) && isAt(level.x1);
    }

    // Lines below the heads of columns go on between them, where there are no blanks. In justified lines words are up
    // to 2.2 times their size apart.
    bool HasColumns(const std::vector<uint32_t>& letters, double size) const {
        constexpr double kWidestGap = 2.5;
        std::vector<Span> extents;
        const auto isTypedBlank = [&](uint32_t i) {
            return i < flow_.places.size() && flow_.places[i].run >= 0 && IsBlank(flow_.text[i]);
        };
        for (uint32_t i : letters) {
            do extents.push_back(*ExtentOfLetter(i));
            while (isTypedBlank(++i));
        }
        std::ranges::sort(extents, {}, &Span::left);
        const auto isGap = [&](const Span& one, const Span& next) { return next.left - one.right > kWidestGap * size; };
        return std::ranges::adjacent_find(extents, isGap) != extents.end();
    }

    // A rule below letters or through them, as long as they are, belongs to them. It may go on below the blank behind
    // them, and below the one in front where other words come before.
    void FindUnderlines() {
        constexpr double kNearest = 0.03, kFarthest = 0.3, kThickest = 0.15, kWidestBlank = 0.7;
        if (IsOfLines(sheet_)) return;
        const std::vector<Rect> rules = sheet_.rules;
        std::erase_if(sheet_.rules, [&](const Rect& rule) {
            if (rule.Width() < 2 * rule.Height()) return false;
            double left = HUGE_VAL, right = -HUGE_VAL, size = 0, before = -HUGE_VAL;
            bool isThrough = false;
            std::vector<uint32_t> letters;
            for (const SheetWord& word : sheet_.words) {
                const double below = MiddleOf(rule).y - word.y;
                const bool isUnder = below > kNearest * word.size && below < kFarthest * word.size;
                const bool crosses = below < -0.15 * word.size && below > -0.4 * word.size;
                if (!(isUnder || crosses) || rule.Height() > kThickest * word.size || word.left > rule.x1) continue;
                if (word.right < rule.x0) {
                    before = std::max<double>(before, word.right);
                    continue;
                }
                for (uint32_t i = word.start; i < word.end; ++i) {
                    const std::optional<Span> letter = ExtentOfLetter(i);
                    if (!letter) continue;
                    const double middle = (letter->left + letter->right) / 2;
                    if (middle < rule.x0) before = std::max(before, letter->right);
                    if (middle < rule.x0 || middle > rule.x1) continue;
                    left = std::min(left, letter->left);
                    right = std::max(right, letter->right);
                    letters.push_back(i);
                    isThrough |= crosses;
                    size = std::max<double>(size, word.size);
                }
            }
            const double blank = std::max(kAtOnePlace, kWidestBlank * size);
            const double inFront = rule.x0 - before < kAtOnePlace ? blank : kAtOnePlace;
            if (letters.empty() || left - rule.x0 > inFront || rule.x1 - right > blank) return false;
            if (!isThrough && (EndsOnUprights(rule, rules) || HasColumns(letters, size))) return false;
            for (const uint32_t i : letters)
                ChangeLook(i, [&](BlockLook& look) { (isThrough ? look.isStruck : look.isUnderlined) = true; });
            return true;
        });
    }

    // Words that are marked with a colour have an area of their own behind them.
    void FindHighlights() {
        if (sheet_.areas.empty() || sheet_.areas.size() > kMostCompared) return;
        const std::vector<SheetWord>& words = sheet_.words;
        // Another look begins within a word, or behind the blank in front of it, which may have been stretched.
        const auto reachesWord = [&](double side, size_t neighbour, size_t own) {
            constexpr double kHair = 0.05;  // of the size of letters
            if (neighbour >= words.size()) return false;
            const SheetWord& word = words[neighbour];
            const double hair = kHair * word.size;
            return word.left - hair < side && side < word.right + hair && AreOnOneLine(word, words[own]);
        };
        std::map<const SheetArea*, std::vector<size_t>> marked;
        for (size_t i = 0; i < words.size(); ++i) {
            const SheetArea* const area = AreaAt(sheet_, MiddleOfWord(words[i]));
            if (area && area->color != kWhite) marked[area].push_back(i);
        }
        for (const auto& [area, own] : marked) {
            Span sides = kNowhere;
            double size = 0;
            for (const size_t i : own) {
                sides = sides.United({words[i].left, words[i].right});
                size = std::max<double>(size, words[i].size);
            }
            if (reachesWord(area->box.x0, own.front() - 1, own.front())) sides.left = area->box.x0;
            if (reachesWord(area->box.x1, own.back() + 1, own.back())) sides.right = area->box.x1;
            if (!HugsWords(*area, sides.left, sides.right, size)) continue;
            for (const size_t i : own) ChangeLook(words[i], [&](BlockLook& look) { look.highlight = area->color; });
        }
    }

    const std::vector<Fraction>& fractions_;
    FormulaWords formulaWords_;
    std::vector<CheckBox> checkBoxes_;
    std::vector<Rect> plots_, codes_;
};

}  // namespace

void ReadInk(SheetDraft& draft, const std::vector<Fraction>& fractions) {
    InkReader(draft, fractions).Read();
}

}  // namespace tavro
