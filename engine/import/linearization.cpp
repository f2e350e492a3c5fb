#include <string>

#include "engine/import/opened_source.h"
#include "engine/import/source_facts.h"
#include "platform/base/numbers.h"

namespace tavro {

// The parameter dictionary is the first object and lies within the first kilobyte. It no longer holds when its /L is
// not the length of the file: an update was appended (ISO 32000-2, F.3.3).
bool ImportIsLinearized(const TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return false;
    const IPtr<IPdfStream> bytes = source->parser->FileBytes();
    std::string head(1024, 0);
    bytes->Seek(0, 0);
    head.resize(bytes->Read(head.data(), head.size()));
    const size_t keyword = head.find(" 0 obj");
    if (keyword == std::string::npos) return false;
    const size_t begin = head.find_last_not_of("0123456789", keyword - 1) + 1;
    const int64_t number = base::ParseInteger(head.substr(begin, keyword - begin)).value_or(0);
    const IPtr<IPdfDict> first = AsDict(source->parser->GetObject(static_cast<int32_t>(number)));
    return first && first->Get("Linearized") && GetRealOr(first->Get("L"), -1) == static_cast<double>(bytes->Size());
}

}  // namespace tavro
