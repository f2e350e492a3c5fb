/*
 * Installs a hook that replaces plain standard fonts by TrueType substitutes while objects are
 * carried. Fonts with the same base name share one substitute.
 */
#include <map>

#include "engine/document/records/output_records.h"
#include "engine/generate/font_objects.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
void EmbedStandardFonts(SaveContext& save) {
    save.carried.replaceFont = [&save, written = std::map<std::string, IPtr<IPdfDict>>()](
                                   const ObjectSource& from, const IPtr<IPdfDict>& font) mutable -> IPtr<IPdfDict> {
        if (!IsPlainStandardFont(from, font)) return nullptr;
        const auto [known, isNew] = written.try_emplace(from.NameKey(font, "BaseFont"));
        const auto add = [&](const IPtr<IPdfObj>& object) { return Reference(save.file.Add(object)); };
        // The result stays in the map even when it is null, so each name is tried only once.
        if (isNew) known->second = TrueTypeSubstitute(known->first, save.doc.output->compression, add);
        return known->second;
    };
}

}  // namespace tavro
