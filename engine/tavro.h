#pragma once

// The flat API of the engine: plain functions over opaque handles. This is all that the application sees. Every
// function checks its handle, catches every exception and answers with a plain result.

#include "engine/api/annotation_figures.h"
#include "engine/api/annotations.h"
#include "engine/api/contents.h"
#include "engine/api/documents.h"
#include "engine/api/drawing.h"
#include "engine/api/fields.h"
#include "engine/api/fonts.h"
#include "engine/api/free_text.h"
#include "engine/api/handles.h"
#include "engine/api/imports.h"
#include "engine/api/outline.h"
#include "engine/api/page_output.h"
#include "engine/api/page_walk.h"
#include "engine/api/pages.h"
#include "engine/api/pictures.h"
#include "engine/api/render.h"
#include "engine/api/save.h"
#include "engine/api/templates.h"
#include "engine/api/text.h"
