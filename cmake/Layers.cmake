# layer(FOLDER USES ... WITHIN ...) makes one static library of the sources in a folder and its subfolders. Whoever uses it
# may also include what it uses, but not what stands behind WITHIN.
#
# Includes are written from the top of the tree ("engine/cos/object.h"). The top itself is on no include path: each
# library offers a folder in the build tree that holds a link to its own sources only, so that a file is found when the
# library that owns it is linked, and not otherwise.
#
# A subfolder that is a layer itself comes first, and its sources are not those of the folder around it.

# g++ 12 sees overlapping or endless copies in every "text" + string.
set(OWN_WARNINGS -Wall -Wextra -Wshadow -Wconversion
  "$<$<CXX_COMPILER_ID:GNU>:-Wno-restrict;-Wno-stringop-overflow;-Wno-stringop-overread;-Wno-array-bounds>")
if(WARNINGS_AS_ERRORS)
  list(APPEND OWN_WARNINGS -Werror)
endif()

function(target_of FOLDER OUT)
  string(REPLACE "/" "_" name "${FOLDER}")
  set(${OUT} ${name} PARENT_SCOPE)
endfunction()

function(targets_of OUT)
  set(result)
  foreach(item IN LISTS ARGN)
    if(item MATCHES "^(engine|platform|app)/")  # a folder, with or without sources yet
      target_of(${item} item)
    endif()
    list(APPEND result ${item})
  endforeach()
  set(${OUT} ${result} PARENT_SCOPE)
endfunction()

function(layer FOLDER)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "USES;WITHIN")
  target_of(${FOLDER} name)
  targets_of(uses ${arg_USES})
  targets_of(within ${arg_WITHIN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS "${PROJECT_SOURCE_DIR}/${FOLDER}/*.cpp" "${PROJECT_SOURCE_DIR}/${FOLDER}/*.h")
  get_property(layers GLOBAL PROPERTY LAYER_FOLDERS)
  foreach(other IN LISTS layers)
    list(FILTER sources EXCLUDE REGEX "^${PROJECT_SOURCE_DIR}/${other}/")
  endforeach()
  set_property(GLOBAL APPEND PROPERTY LAYER_FOLDERS ${FOLDER})
  set(view "${PROJECT_BINARY_DIR}/include/${name}")
  get_filename_component(parent "${view}/${FOLDER}" DIRECTORY)
  file(MAKE_DIRECTORY "${parent}")
  file(CREATE_LINK "${PROJECT_SOURCE_DIR}/${FOLDER}" "${view}/${FOLDER}" SYMBOLIC)
  if(sources MATCHES "\\.cpp(;|$)")
    add_library(${name} STATIC ${sources})
    set_property(GLOBAL APPEND PROPERTY LAYER_LIBRARIES ${name})
    target_compile_options(${name} PRIVATE ${OWN_WARNINGS})
    target_include_directories(${name} PUBLIC "${view}")
    target_link_libraries(${name} PUBLIC ${uses} PRIVATE ${within})
    if("Qt6::Widgets" IN_LIST uses)
      precompiled(${name} qt)
    else()
      precompiled(${name} standard)
    endif()
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE "${view}")
    target_link_libraries(${name} INTERFACE ${uses})
  endif()
  if(EXISTS "${PROJECT_SOURCE_DIR}/${FOLDER}/layer.cmake")
    include("${PROJECT_SOURCE_DIR}/${FOLDER}/layer.cmake")
  endif()
endfunction()

# A library that passes on code but no headers other than the flat API's.
function(engine_library NAME)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "USES")
  targets_of(uses ${arg_USES})
  add_library(${NAME} INTERFACE)
  target_link_libraries(${NAME} INTERFACE engine_api)
  foreach(item IN LISTS uses)
    target_link_libraries(${NAME} INTERFACE $<LINK_ONLY:${item}>)
  endforeach()
endfunction()

# One header that stands in no layer.
function(header_library NAME HEADER)
  set(view "${PROJECT_BINARY_DIR}/include/${NAME}")
  get_filename_component(parent "${view}/${HEADER}" DIRECTORY)
  file(MAKE_DIRECTORY "${parent}")
  file(CREATE_LINK "${PROJECT_SOURCE_DIR}/${HEADER}" "${view}/${HEADER}" SYMBOLIC)
  add_library(${NAME} INTERFACE)
  target_include_directories(${NAME} INTERFACE "${view}")
endfunction()
