#include "engine/document/pages/page.h"

#include "engine/document/source/import_source.h"

namespace tavro {

TTavroPdfPage::TTavroPdfPage(double pageWidth, double pageHeight) : width(pageWidth), height(pageHeight) {
    HandleRegistry::Register(this);
}

TTavroPdfPage::~TTavroPdfPage() {
    HandleRegistry::Unregister(this);
}

PageGeometry TTavroPdfPage::Geometry() const {
    return {mediaBox.value_or(Rect{0, 0, width, height}), cropBox.value_or(Rect{}), rotation, userUnit};
}

int32_t TTavroPdfPage::NormalisedRotation() const {
    return (rotation % 360 + 360) % 360;
}

}  // namespace tavro
