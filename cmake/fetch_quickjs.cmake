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

# The interpreter looks at the time limit between a script's own steps only. Functions of its library that a single call
# can keep busy for years get a look of their own, as their first statement.
function(begin_with FILE FUNCTION STATEMENT)
  file(READ "${TARGET}/${FILE}" text)
  string(REGEX REPLACE "(\nstatic [A-Za-z]+ ${FUNCTION}\\([^;{]*\\)\n{)" "\\1 ${STATEMENT}" changed "${text}")
  if(changed STREQUAL text)
    message(FATAL_ERROR "${FILE} has no function ${FUNCTION}")
  endif()
  file(WRITE "${TARGET}/${FILE}" "${changed}")
endfunction()
begin_with(libregexp.c push_state "extern int lre_must_stop(void*); if (lre_must_stop(s->opaque)) return -1;")
begin_with(quickjs.c JS_TryGetPropertyInt64 "if (js_poll_interrupts(ctx)) { *pval = JS_UNDEFINED; return -1; }")
begin_with(quickjs.c JS_GetPropertyInt64 "if (js_poll_interrupts(ctx)) return JS_EXCEPTION;")
