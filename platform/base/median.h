#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

namespace base {

struct WeightedValue {
    double value, weight;
};

// The value below which half of the weight lies; 0 when there is none.
inline double MedianOf(std::vector<WeightedValue> values) {
    std::ranges::sort(values, {}, &WeightedValue::value);
    double rest = 0;
    for (const WeightedValue& each : values) rest += each.weight / 2;
    for (const WeightedValue& each : values) {
        rest -= each.weight;
        if (rest < 0) return each.value;
    }
    return 0;
}
inline double MedianOf(std::vector<double> values) {
    if (values.empty()) return 0;
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

}  // namespace base
