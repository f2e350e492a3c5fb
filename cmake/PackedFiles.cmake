# pack_files(NAME SOURCE FILE LINES LINE...) packs files into one that SOURCE takes into the program, as PACKED_FILES;
# platform/base/packed_files.h reads it. A line is the name that a file gets, a tab and its path.
add_executable(pack_files cmake/pack_files.cpp)
target_compile_options(pack_files PRIVATE ${OWN_WARNINGS})
target_link_libraries(pack_files PRIVATE ZLIB::ZLIB)

function(pack_files NAME)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "SOURCE" "LINES")
  set(packed "${PROJECT_BINARY_DIR}/data/${NAME}")
  list(JOIN arg_LINES "\n" manifest)
  file(CONFIGURE OUTPUT "${packed}.manifest" CONTENT "${manifest}\n" @ONLY)
  list(TRANSFORM arg_LINES REPLACE "^.*\t" "" OUTPUT_VARIABLE files)
  add_custom_command(
    OUTPUT "${packed}"
    COMMAND pack_files "${packed}.manifest" "${packed}"
    DEPENDS pack_files "${packed}.manifest" ${files}
    COMMENT "Packing ${NAME}"
    VERBATIM)
  set_source_files_properties("${arg_SOURCE}" PROPERTIES
    OBJECT_DEPENDS "${packed}" COMPILE_DEFINITIONS "PACKED_FILES=\"${packed}\"")
endfunction()
