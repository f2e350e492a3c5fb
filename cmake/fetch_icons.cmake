# Called while building, with DOWNLOADS and TARGET.
include("${CMAKE_CURRENT_LIST_DIR}/fetch_package.cmake")
fetch_package(@phosphor-icons/core 2.1.1
  bf8011beb8a9e2a042226384e6b98f53294e10ae228840fd6722a372fcee7b3a8c6a24404821ca71122ebefc4bfedc2f2e991f9c438308e269e5d3387998a5c5
  "The pictures on the buttons come" archive)
file(ARCHIVE_EXTRACT INPUT "${archive}" DESTINATION "${TARGET}" PATTERNS "package/assets/duotone/*" "package/LICENSE" TOUCH)
