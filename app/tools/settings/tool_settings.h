#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/annotwriters/records/shape.h"

// What the tools remember between runs.
namespace rireriredor::tools {

// The current style, and what the controller knows to be chosen by the user. The colours of marks on text, of Area
// Highlight and of the pencil are not among what is kept: each run begins with the usual ones.
void LoadToolSettings();
void SaveToolSettings();

enum class SignatureKind : int32_t { Drawn, Typed, Image };
struct FsSignature {
    SignatureKind kind = SignatureKind::Drawn;
    std::u16string text;  // what was typed, or the path of the image
    std::vector<PdfPt> points;
    std::vector<size_t> strokeSizes;  // as a shape has them
    int32_t colour = 0;
};
std::vector<FsSignature> LoadFsSignatures();  // the newest first
// Ten signatures are kept. A text or an image that is there already is not added again.
void AddFsSignature(SignatureKind kind, const std::u16string& text, const std::vector<PdfPt>& points,
                    const std::vector<size_t>& strokeSizes = {});
void SaveFsSignatures(const std::vector<FsSignature>& signatures);

}  // namespace rireriredor::tools
