#pragma once

#include "engine/authoring/new_file.h"
#include "engine/document/records/authoring_records.h"

namespace tavro {

// An element of /Configs.
IPtr<IPdfDict> LayerConfiguration(const NewFile& file, const LayerConfigRecord& record);

}  // namespace tavro
