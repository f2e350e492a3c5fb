#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

namespace tavro {

// Walks the entries of one section of a CMap's text. CMaps are PostScript, but nothing in them needs an interpreter: it
// is enough to know the sections' keywords and what stands between them.
class CMapSection {
  public:
    explicit CMapSection(std::string_view text) : text_(text) {}

    // The next byte that is no blank and in no comment, without taking it; 0 at the end.
    char Peek();
    bool Take(char c);                           // takes the byte when it is next
    bool TakeHex(uint32_t& value, int& digits);  // "<82A0>": its last eight digits and how many there are
    bool TakeText(std::u16string& text);         // "<D840DCCC>" as UTF-16
    bool TakeNumber(uint32_t& value);            // decimal, without a sign
    bool TakeValue(uint32_t& value);             // a number or, wrongly, digits in brackets
    bool TakeName(std::string_view& name);       // without its "/"

  private:
    template <class Use>
    bool TakeDigits(Use&& use);

    std::string_view text_;
    size_t position_ = 0;
};

// Calls `read` with each section between "begin" + name and "end" + name; a last one without its end counts too.
template <class Read>
void ForEachCMapSection(std::string_view text, const std::string& name, Read&& read) {
    const std::string begin = "begin" + name, end = "end" + name;
    for (size_t at = text.find(begin); at != std::string_view::npos; at = text.find(begin, at)) {
        at += begin.size();
        const size_t stop = text.find(end, at);
        CMapSection section(text.substr(at, stop - at));
        read(section);
        if (stop == std::string_view::npos) return;
        at = stop + end.size();
    }
}

// Values that are read once by name and shared from then on.
template <class Value>
class SharedByName {
  public:
    // `load` runs without the lock, so that a large one holds up nobody else; what it returns is kept unless it is
    // null.
    template <class Load>
    std::shared_ptr<const Value> Get(std::string_view name, Load&& load) {
        {
            std::lock_guard guard(lock_);
            if (const auto found = values_.find(name); found != values_.end()) return found->second;
        }
        std::shared_ptr<const Value> value = load();
        if (!value) return nullptr;
        std::lock_guard guard(lock_);
        return values_.emplace(name, std::move(value)).first->second;
    }

  private:
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<const Value>, std::less<>> values_;
};

}  // namespace tavro
