# The program's pictures: drawings out of an npm package, fetched once into build/downloads, and those in resources/.
# resources/icons.tsv says which one stands behind each name.
set(package "${PROJECT_BINARY_DIR}/icons/package")
set(table "${PROJECT_SOURCE_DIR}/resources/icons.tsv")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS "${table}")

set(lines "licence\t${package}/LICENSE")
set(fetched "${package}/LICENSE")
file(STRINGS "${table}" rows REGEX "^[^#]")
foreach(row IN LISTS rows)
  string(REPLACE "\t" ";" row "${row}")
  list(GET row 0 name)
  list(GET row 1 picture)
  if(picture MATCHES "\\.svg$")
    set(file "${PROJECT_SOURCE_DIR}/resources/${picture}")
  else()
    set(file "${package}/assets/duotone/${picture}-duotone.svg")
    list(APPEND fetched "${file}")
  endif()
  list(APPEND lines "${name}\t${file}")
endforeach()
list(REMOVE_DUPLICATES fetched)

add_custom_command(
  OUTPUT ${fetched}
  COMMAND "${CMAKE_COMMAND}" "-DDOWNLOADS=${PROJECT_SOURCE_DIR}/build/downloads"
    "-DTARGET=${PROJECT_BINARY_DIR}/icons" -P "${CMAKE_CURRENT_LIST_DIR}/fetch_icons.cmake"
  DEPENDS "${CMAKE_CURRENT_LIST_DIR}/fetch_icons.cmake" "${CMAKE_CURRENT_LIST_DIR}/fetch_package.cmake"
  COMMENT "Fetching the pictures on the buttons"
  VERBATIM)
pack_files(icons SOURCE "${PROJECT_SOURCE_DIR}/app/chrome/pictures.cpp" LINES ${lines})
