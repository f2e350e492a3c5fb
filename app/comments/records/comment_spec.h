#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "app/comments/records/annot_info.h"
#include "app/comments/records/picture_data.h"
#include "engine/api/annotation_details.h"
#include "engine/api/annotations.h"

namespace rireriredor::comments {

// A comment apart from any document, with all that is needed to make one that looks the same. `id` and `inReplyTo`
// are numbers that tie the comments of one list together.
struct CommentSpec : AnnotInfo {
    // The following entries are only for a free text annotation.
    tavro::TFreeTextStrings style;
    tavro::TFreeTextAlign alignment = tavro::kFreeTextLeft;
    std::optional<double> rotation;          // counter-clockwise in user space; a caret without one is upright as shown
    std::optional<tavro::Rect> unturnedBox;  // the box around a slanted text does not tell its sides

    std::string appearance;                       // pdfGetAnnotAppearance
    std::shared_ptr<const PictureData> pictures;  // when it lacks what another one of the list has
    int32_t turns = 0;                            // of a stamp without one: pdfSetAnnotTurns

    tavro::TLineDetails line;
    std::optional<tavro::TAnnotMeasurement> measurement;
    std::string measureUnits;  // pdfGetMeasureUnits

    std::u16string markedWords;       // those under a mark when its file was made
    std::string pageSum;              // of its page at that time: see PageSumOf
    std::optional<int32_t> newFlags;  // without them it gets those that are usual for its type
    bool mayLackDates = false;        // else a date that is missing is that of now
    std::u16string answeredName;      // of the comment that it replies to or belongs to
    bool isPageUnsure = false;        // pages have come or gone since the file was made: see FollowMovedPages
    int32_t existing = 0;             // the handle of the document's comment that it is already: none is made
};

CommentSpec DescribeComment(tavro::Handle document, const AnnotInfo& record);

// Whether a comment has as many points as its type needs.
bool HasEnoughPoints(const AnnotInfo& record);
bool HasEndsToFill(const AnnotInfo& record);  // a line with an arrow head or the like
tavro::Rect BoxAroundPoints(std::span<const float> coordinates);

// Whether both lie on one page. Where pages have come or gone, that may not be known.
bool IsOnPageOf(const CommentSpec& spec, const AnnotInfo& record);

// Makes `newer.existing` say and look what its newer version does; false when nothing was to be changed. That of
// another page has only words for it.
bool RenewComment(tavro::Handle document, const CommentSpec& newer);

// Returns a handle for each comment; 0 where none was made, as for a page that the document does not have, or once
// `goesOn` has said no, which hears how many there are before each.
std::vector<int32_t> CreateAnnotations(tavro::Handle document, std::span<const CommentSpec> specs,
                                       const std::function<bool(size_t done)>& goesOn = {});

}  // namespace rireriredor::comments
