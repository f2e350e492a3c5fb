# The interpreter for the scripts in forms: C sources from Debian, fetched once into build/downloads.
set(names quickjs.c libregexp.c libunicode.c cutils.c dtoa.c)
list(TRANSFORM names PREPEND "${PROJECT_BINARY_DIR}/quickjs/" OUTPUT_VARIABLE sources)
add_custom_command(
  OUTPUT ${sources} "${PROJECT_BINARY_DIR}/quickjs/quickjs.h"
  COMMAND "${CMAKE_COMMAND}" "-DDOWNLOADS=${PROJECT_SOURCE_DIR}/build/downloads"
    "-DTARGET=${PROJECT_BINARY_DIR}/quickjs" -P "${CMAKE_CURRENT_LIST_DIR}/fetch_quickjs.cmake"
  DEPENDS "${CMAKE_CURRENT_LIST_DIR}/fetch_quickjs.cmake" "${CMAKE_CURRENT_LIST_DIR}/fetch_package.cmake"
    "${CMAKE_CURRENT_LIST_DIR}/fetch_debian_source"
  COMMENT "Fetching the script interpreter"
  VERBATIM)

add_library(quickjs STATIC ${sources} "${PROJECT_BINARY_DIR}/quickjs/quickjs.h")
target_include_directories(quickjs SYSTEM PUBLIC "${PROJECT_BINARY_DIR}/quickjs")
target_compile_definitions(quickjs PRIVATE _GNU_SOURCE CONFIG_VERSION="2025-04-26")
target_compile_options(quickjs PRIVATE -w -fwrapv -fno-sanitize=undefined)
