#pragma once

#include <algorithm>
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

}  // namespace base
