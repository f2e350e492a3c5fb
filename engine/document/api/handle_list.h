#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <unordered_map>
#include <utility>

namespace tavro {

// Records in the order in which they came, found by their handles. A record's address holds until records are removed.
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

    template <class Condition>
    void RemoveIf(Condition condition) {
        if (!std::erase_if(records_, condition)) return;
        index_.clear();
        for (size_t i = 0; i < records_.size(); ++i) index_[records_[i].*kHandle] = i;
    }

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
