#pragma once

#include <functional>
#include <map>
#include <string>

#include "engine/cos/file_writer.h"
#include "engine/cos/object_source.h"

namespace tavro {

// Calls back for each pair of a name tree ("Names") or a number tree ("Nums"), in order. Keys come resolved, values as
// they stand in the file. Broken trees give what can be read of them.
void WalkTree(const ObjectSource& file, const IPtr<IPdfDict>& root, const char* pairsKey,
              const std::function<void(const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value)>& visit);

// The root of one of the catalogue's name trees; null when there is none. Not for the
// document's own table.
IPtr<IPdfDict> NameTreeRoot(const ObjectSource& file, const char* name);

// Readers find a name by bisection, so a name tree has to be in order and to hold each name once.
class NameTree {
  public:
    // A manual has destinations by the ten thousand, so each value is made only when it is written.
    using MakeValue = std::function<IPtr<IPdfObj>()>;

    void Add(const std::string& name, MakeValue value) { pairs_.try_emplace(name, std::move(value)); }
    // Adds an entry that must not get lost when its name is taken.
    void AddUnderFreeName(const std::string& name, const IPtr<IPdfObj>& value);
    // Sets the root under `key`, unless the tree is empty. The leaves of a large tree are written as objects.
    void SetInto(FileWriter& file, const IPtr<IPdfDict>& names, const char* key) const;

  private:
    std::map<std::string, MakeValue> pairs_;
};

}  // namespace tavro
