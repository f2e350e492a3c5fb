#pragma once

#include <cstdint>
#include <initializer_list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "engine/cos/object_source.h"
#include "engine/cos/xref.h"

namespace tavro {

// The document as it was signed and as it is today, to be compared from the trailer down: by what stands at a place,
// whatever number it has and whatever it calls itself. Files lead around in circles, from an annotation to its page and
// back, so pages, fields and annotations are matched first and compared each at its own place.
class Revisions {
  public:
    // With the tables of both, which say what each reference leads to.
    Revisions(PdfParserContext& signedFile, std::unique_ptr<XrefTable> signedPlaces, PdfParserContext& todaysFile,
              std::unique_ptr<XrefTable> todaysPlaces);

    const ObjectSource before, now;

    // Notes that two objects stand at the same place. What one leads to without using it, a link's page or a widget's
    // field, is the same when the other leads to its counterpart.
    void Match(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later);
    bool AreMatched(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later) const;

    enum class Reach {
        Everything,   // for all that is drawn: every object is compared that it is made of
        UpToMatches,  // for texts, actions, destinations and the like; what is drawn on the way is compared whole
        FontList      // of resources: as Everything, but it may have got fonts that nothing signed draws with
    };
    bool IsSame(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later, Reach reach = Reach::Everything);
    // Compares two dictionaries without the entries of these names.
    bool HasSameEntries(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later,
                        std::span<const std::string_view> exceptions, Reach reach = Reach::UpToMatches);

    // Whether the later revision may have added a font to a list of them. Programs do that for a letter that its fonts
    // lack. A text that names a font which was not there would show only now, or otherwise.
    bool IsUnusedFont(const std::string& name, const IPtr<IPdfObj>& font);

    // What an entry has, or null: other programs follow a reference only to an object of its generation.
    IPtr<IPdfObj> Before(const IPtr<IPdfObj>& value) const { return Follow(before, *signedPlaces_, value); }
    IPtr<IPdfObj> Now(const IPtr<IPdfObj>& value) const { return Follow(now, *todaysPlaces_, value); }

    // Programs write one text in one byte a letter or in two. That counts for all strings that nothing is drawn with.
    static bool IsSameText(const std::string& old, const std::string& later);

    // What readers tell of the document.
    IPtr<IPdfDict> InfoBefore() const { return AsDict(Before(signedPlaces_->info)); }
    IPtr<IPdfDict> InfoNow() const { return AsDict(Now(todaysPlaces_->info)); }

    // Whether an unchanged stream has its /Length in an object that is another number now. Its data would end elsewhere
    // for some programs.
    bool HasOtherLengths(const IPtr<IPdfStream>& signedFile) const;

  private:
    using Pair = std::pair<int32_t, int32_t>;  // numbers of objects
    struct Comparison;

    static bool LeadsNowhere(const XrefTable& places, const IPtr<IPdfObj>& value);
    static IPtr<IPdfObj> Follow(const ObjectSource& source, const XrefTable& places, const IPtr<IPdfObj>& value);
    bool IsUntouched(int32_t number) const;

    const std::unique_ptr<XrefTable> signedPlaces_, todaysPlaces_;
    std::map<int32_t, int32_t> matches_;
    std::set<int32_t> matchedNow_;
    std::set<Pair> same_[3];                            // that are known to be, by reach
    std::optional<std::set<std::string>> signedNames_;  // in all streams and strings of the signed document
};

}  // namespace tavro
