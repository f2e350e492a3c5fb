#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/content/operators/content_ops.h"

namespace tavro {

// Operations that set again what a stretch of content has set, without those that later ones undo. Saved states are
// the caller's business.
class GraphicsSettings {
  public:
    void Follow(const PsrContent& content, const PsrOp& op);  // ignores what sets nothing
    void AddClip(std::string path) { lines_.push_back({{}, std::move(path), {}}); }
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

    std::vector<Line> lines_;
};

}  // namespace tavro
