#pragma once

#include <functional>
#include <map>
#include <string>

#include "engine/cos/object.h"
#include "engine/writer/file_writer.h"

namespace tavro {

// Readers find a name by bisection, so a name tree has to be in order and to hold each name once.
class NameTree {
  public:
    // A manual has destinations by the ten thousand, so each value is made only when it is written.
    using MakeValue = std::function<IPtr<IPdfObj>()>;

    void Add(const std::string& name, MakeValue value) { pairs_.try_emplace(name, std::move(value)); }
    // For an entry that must not get lost when its name is taken.
    void AddUnderFreeName(const std::string& name, const IPtr<IPdfObj>& value);
    // Sets the root under `key`, unless the tree is empty. The leaves of a large tree are written as objects.
    void SetInto(FileWriter& file, const IPtr<IPdfDict>& names, const char* key) const;

  private:
    std::map<std::string, MakeValue> pairs_;
};

}  // namespace tavro
