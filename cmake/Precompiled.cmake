# Reading the library's headers is two fifths of the time that one of our files takes to compile. They are compiled once,
# in three sets, and precompiled(TARGET SET) hands a set to a target.
set(standard_headers <algorithm> <array> <atomic> <charconv> <chrono> <cmath> <deque> <filesystem> <functional> <map>
  <memory> <mutex> <optional> <set> <span> <string> <thread> <unordered_map> <unordered_set> <variant> <vector>)

function(header_set SET)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "HEADERS;USES")
  set(source "${PROJECT_BINARY_DIR}/headers_${SET}.cpp")
  file(CONFIGURE OUTPUT "${source}" CONTENT "")
  add_library(headers_${SET} OBJECT "${source}")
  target_link_libraries(headers_${SET} PRIVATE ${arg_USES})
  target_precompile_headers(headers_${SET} PRIVATE ${standard_headers} ${arg_HEADERS})
endfunction()

header_set(standard)
header_set(tests HEADERS <gtest/gtest.h> USES GTest::gtest)
header_set(qt HEADERS <QApplication> <QPainter> <QWidget> <QtEvents> USES Qt6::Widgets Qt6::PrintSupport)

# The tests' own code is not worth optimising: that would take longer than running it.
target_compile_options(headers_tests PRIVATE -O0)

function(precompiled TARGET SET)
  target_precompile_headers(${TARGET} REUSE_FROM headers_${SET})
  target_compile_options(${TARGET} PRIVATE -fPIC)  # as the set was compiled, in programs too
  if(SET STREQUAL tests)
    target_compile_options(${TARGET} PRIVATE -O0)
  endif()
endfunction()
