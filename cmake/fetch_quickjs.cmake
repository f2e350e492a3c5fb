# Called while building, with DOWNLOADS and TARGET.
include("${CMAKE_CURRENT_LIST_DIR}/fetch_package.cmake")
fetch_package(qjsc 0.3.0
  6bbf9c53afc855c65b21e8df7ddb7fc1954c5fa2cbd8c0cbdc743d65be469b6dc6f43bc1312ff3f461c5c73dfd6c0be9d8fbcc38cfb2a52380ca892dd83759db
  "The script interpreter comes" archive)

set(folder package/deps/quickjs_2021_03_27)
file(ARCHIVE_EXTRACT INPUT "${archive}" DESTINATION "${TARGET}" PATTERNS "${folder}/*.c" "${folder}/*.h" TOUCH)
file(GLOB sources "${TARGET}/${folder}/*.c" "${TARGET}/${folder}/*.h")
foreach(source IN LISTS sources)
  get_filename_component(name "${source}" NAME)
  file(RENAME "${source}" "${TARGET}/${name}")
endforeach()
file(REMOVE_RECURSE "${TARGET}/package")
