#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/content/operators/content_ops.h"

namespace tavro {

// Operations that set again what a stretch of content has set, clips included, without those that later ones undo.
// Saved states are the caller's business.
class GraphicsSettings {
  public:
    GraphicsSettings Within() const;  // of a saved state that begins here

    void Follow(const PsrContent& content, const PsrOp& op);  // ignores what sets nothing
    std::string Text() const;

  private:
    struct Line {
        std::string what, text;
        std::optional<Matrix> matrix;
    };
    void Transform(const Matrix& matrix, std::string text);
    void Forget(const std::string& what);
    void Set(const std::string& what, std::string text);
    void SetColor(PsrOperator op, std::string text);
    void FollowPath(PsrOperator op, const std::string& source);
    void FollowText(const PsrOp& op, const std::string& source);

    struct OpenClip {
        std::string source;
        bool clips = false;
    };
    void End(OpenClip& clip, const std::string& end);

    std::vector<Line> lines_;
    int32_t renderMode_ = 0;
    OpenClip path_, text_;  // some producers draw paths within text objects
};

}  // namespace tavro
