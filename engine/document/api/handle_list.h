#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <unordered_map>
#include <utility>

namespace tavro {

// Records in the order in which they came, found by their handles. Records never move.
template <class Record, int32_t Record::*kHandle>
class HandleList {
  public:
    Record& Append(Record record) {
        index_[record.*kHandle] = records_.size();
        records_.push_back(std::move(record));
        return records_.back();
    }
    Record* Find(int32_t handle) {  // null when there is none
        const auto found = index_.find(handle);
        return found == index_.end() ? nullptr : &records_[found->second];
    }
    const Record* Find(int32_t handle) const { return const_cast<HandleList*>(this)->Find(handle); }

    size_t Count() const { return records_.size(); }
    auto begin() { return records_.begin(); }
    auto end() { return records_.end(); }
    auto begin() const { return records_.begin(); }
    auto end() const { return records_.end(); }
    Record& operator[](size_t position) { return records_[position]; }
    const Record& operator[](size_t position) const { return records_[position]; }

  private:
    std::deque<Record> records_;
    std::unordered_map<int32_t, size_t> index_;
};

}  // namespace tavro
