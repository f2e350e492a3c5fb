#pragma once

#include <optional>
#include <vector>

#include "engine/api/text.h"
#include "engine/content/editing/display_list.h"
#include "engine/content/editing/shown_texts.h"
#include "engine/content/editing/visible_content.h"

namespace tavro {

// Finds the object that a click takes. What it looks at has to live as long.
class ObjectFinder {
  public:
    ObjectFinder(const PageText& page, const DisplayList& objects, const ShownTexts& texts,
                 const VisibleContent& visible);

    // An entry of the objects; -1 when there is none. What has a letter, a line or something as small under the point
    // comes first, then what has them beside it, up to `reach` away, and then the smallest object around it. Text that
    // is there without being seen, as over or below the picture of a scan, is found when only text is asked for.
    int32_t At(Point point, double reach, PsrObjectKind kind) const;

  private:
    // The better, the earlier
    enum class Rank : uint8_t {
        On,  // a letter's ink, or a line
        InLetter,
        BesideLetter,
        OnUnseen,
        InUnseenLetter,
        BesideUnseenLetter,
        InSmall,
        Near,
        Around
    };
    static bool IsUnseen(Rank rank) { return rank >= Rank::OnUnseen && rank <= Rank::BesideUnseenLetter; }
    bool IsUnseen(const TextRun& run) const;  // or only as the shape of something else
    struct Claim {
        Rank rank;
        double size;  // of what is hit, or its distance
        int32_t object, op;
        Point at = {};  // where it has to be seen
    };
    struct Target {
        float x0, y0, x1, y1;
        int32_t object;
        int32_t run;  // -1 for everything but a string
        PsrObjectKind kind;
    };

    void AddTarget(const Rect& box, int32_t object, PsrObjectKind kind, int32_t run = -1);
    void AddTexts(const ShownTexts& texts);
    void AddOthers();
    int32_t OpOf(int32_t object) const { return objects_.ranges[static_cast<size_t>(object)].last; }

    std::optional<Claim> ClaimOf(const Target& target, Point point, double reach) const;
    std::optional<Claim> ClaimOfString(const Target& target, Point point, double reach) const;
    std::optional<Claim> ClaimOfPath(const Target& target, Point point, double reach) const;
    static std::optional<Claim> ClaimOfArea(const Target& target, Point point, double reach);
    bool IsOfKind(const Target& target, PsrObjectKind kind) const;
    static double SizeOf(const Target& target);
    static std::vector<Claim>::iterator Best(std::vector<Claim>& claims);

    const PageText& page_;
    const DisplayList& objects_;
    const VisibleContent& visible_;
    std::vector<Target> targets_;
};

}  // namespace tavro
