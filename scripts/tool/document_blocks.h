#pragma once

#include "engine/api/page_blocks.h"

tavro::DocumentBlocks BlocksOf(const char* path, const char* password);  // of all pages
