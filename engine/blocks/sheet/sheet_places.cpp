#include "engine/blocks/sheet/sheet_places.h"

#include <algorithm>
#include <cmath>

namespace tavro {

size_t MostAtOnePlace(const std::vector<double>& places, double apart) {
    size_t most = 0;
    for (const double one : places) {
        const auto isSame = [&](double other) { return std::abs(one - other) < apart; };
        most = std::max(most, static_cast<size_t>(std::ranges::count_if(places, isSame)));
    }
    return most;
}

}  // namespace tavro
