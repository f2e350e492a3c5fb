/*
 * Names comments for exchange: a comment without a name of its own gets one from a hash of its
 * type, page, rectangle, creation date and author, with a number behind it when that name was
 * given before.
 */
#include "app/comments/exchange/comment_names.h"

#include "app/comments/exchange/xfdf_writer.h"
#include "platform/base/hash.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::comments {
namespace {

std::u16string StandInName(const AnnotInfo& record) {
    // The contents stay out of the hash, so that rewriting a comment does not change its name.
    std::string what = base::FormatInt(record.type) + ' ' + base::FormatInt(record.page);
    for (const double number : {record.rect.x0, record.rect.y0, record.rect.x1, record.rect.y1})
        what += ' ' + FormatXfdfNumber(number);
    what += ' ' + record.creationDate + ' ' + base::EncodeUtf8(record.author);
    return u"tavro-" + base::DecodeUtf8(base::HashText(what));
}

}  // namespace

std::u16string CommentNames::NameOf(const AnnotInfo& record) {
    if (!record.name.empty()) return record.name;
    const std::u16string first = StandInName(record);
    std::u16string name = first;
    // The insertion fails for a name that was given already, so three alike become x, x-2 and x-3,
    // in the order in which they are asked for.
    for (int64_t number = 2; !given_.insert(name).second; ++number) name = first + u"-" + base::IntToWide(number);
    return name;
}

}  // namespace rireriredor::comments
