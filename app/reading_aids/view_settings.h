#pragma once

#include <cstdint>

namespace rireriredor::reading_aids {

// A setting that is asked for at every paint: read once, written at each change. Values run from 0 to `highest`.
class Setting {
  public:
    Setting(const char16_t* name, int32_t otherwise, int32_t highest = 1);

    int32_t Value() const { return value_; }
    bool IsOn() const { return value_ != 0; }
    void Set(int32_t value);
    void Toggle() { Set(!IsOn()); }

  private:
    const char16_t* const name_;
    int32_t value_;
};

}  // namespace rireriredor::reading_aids
