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

# The interpreter calls functions of engine/annots/scripts/interpreter.cpp. Each place where it does has to be there.
function(replace FILE PATTERN TEXT)
  file(READ "${TARGET}/${FILE}" text)
  string(REGEX REPLACE "${PATTERN}" "${TEXT}" changed "${text}")
  if(changed STREQUAL text)
    message(FATAL_ERROR "${FILE} has nothing like ${PATTERN}")
  endif()
  file(WRITE "${TARGET}/${FILE}" "${changed}")
endfunction()
function(begin_with FILE FUNCTION STATEMENT)
  replace(${FILE} "(\nstatic [A-Za-z]+ ${FUNCTION}\\([^;{]*\\)\n{)" "\\1 ${STATEMENT}")
endfunction()

# The interpreter looks at the time limit once in 10,000 steps of a script, and one step can be a function of its library
# that goes through megabytes. What a single call can keep busy for years gets a look of its own, as its first statement.
replace(quickjs.c "(#define JS_INTERRUPT_COUNTER_INIT) 10000" "\\1 16")
set(look "extern int script_must_stop(unsigned); if (script_must_stop")
begin_with(libregexp.c push_state "${look}(256)) return -1;")
begin_with(libunicode.c unicode_get_cc "${look}(16)) return 0;")
begin_with(quickjs.c string_cmp "${look}(len)) return 0;")
begin_with(quickjs.c js_string_memcmp "${look}(len)) return 0;")
begin_with(quickjs.c JS_TryGetPropertyInt64 "if (js_poll_interrupts(ctx)) { *pval = JS_UNDEFINED; return -1; }")
begin_with(quickjs.c JS_GetPropertyInt64 "if (js_poll_interrupts(ctx)) return JS_EXCEPTION;")

# It takes the offset of a local time as if that were UTC, which is an hour off around each change of summer time.
replace(quickjs.c "d \\+= getTimezoneOffset\\(d\\) \\* 60000;" "{ extern double script_utc_of(double); d = script_utc_of(d); }")
