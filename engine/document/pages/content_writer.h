#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"

namespace tavro {

// The operators that make up a page, a template or an appearance. Drawing appends to them.
class ContentStreamWriter {
  public:
    // One operation on a line of its own.
    ContentStreamWriter& operator()(std::initializer_list<double> operands, std::string_view op) {
        return (*this)(std::span(operands.begin(), operands.size()), op);
    }
    ContentStreamWriter& operator()(std::span<const double> operands, std::string_view op);
    ContentStreamWriter& operator()(std::string_view name, std::string_view op);  // "/name op"

    std::string text;

    // What the drawing functions have set in this text and have to know again.
    struct State {
        int32_t fillColor = 0, fillColorMode = 0;
        int32_t textRenderMode = 0;
        double wordSpacing = 0;
        Matrix matrix;  // all transformations of coordinates
    };
    State state;
    std::vector<State> saved;
    bool pathOpen = false;
};

}  // namespace tavro
