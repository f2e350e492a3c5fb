# Called while building, with DOWNLOADS and TARGET.
include("${CMAKE_CURRENT_LIST_DIR}/fetch_package.cmake")
fetch_debian_source(quickjs trixie quickjs_2025.04.26.orig.tar.xz
  b912221ab310fe778f8cdd2dc831d7f16d6f66b8a10e42107b61454e59968b02eb3b9559c93ccff2159555ab984b070670079d01787a13f3a4dbc7fc1d705b09
  "The sources of the script interpreter come" archive)

set(folder quickjs-2025.04.26)
file(ARCHIVE_EXTRACT INPUT "${archive}" DESTINATION "${TARGET}" PATTERNS "${folder}/*.c" "${folder}/*.h" TOUCH)
file(GLOB sources "${TARGET}/${folder}/*.c" "${TARGET}/${folder}/*.h")
foreach(source IN LISTS sources)
  get_filename_component(name "${source}" NAME)
  file(RENAME "${source}" "${TARGET}/${name}")
endforeach()
file(REMOVE_RECURSE "${TARGET}/${folder}")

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
  replace(${FILE} "(\n[A-Za-z ]+ ${FUNCTION}\\([^;{]*\\)\n{)" "\\1 ${STATEMENT}")
endfunction()

# The interpreter looks at the time limit once in 10,000 steps of a script, and one step can be a function of its library
# that goes through megabytes. What a single call can keep busy for years gets a look of its own, as its first statement.
replace(quickjs.c "(#define JS_INTERRUPT_COUNTER_INIT) 10000" "\\1 16")
set(look "extern int script_must_stop(unsigned); if (script_must_stop")
begin_with(libunicode.c unicode_get_cc "${look}(16)) return 0;")
begin_with(quickjs.c string_cmp "${look}(len)) return 0;")
begin_with(quickjs.c js_string_memcmp "${look}(len)) return 0;")
begin_with(quickjs.c JS_TryGetPropertyInt64 "if (js_poll_interrupts(ctx)) { *pval = JS_UNDEFINED; return -1; }")
foreach(function JS_GetPropertyInt64 JS_GetPropertyUint32)
  begin_with(quickjs.c ${function} "if (js_poll_interrupts(ctx)) return JS_EXCEPTION;")
endforeach()
begin_with(quickjs.c JS_DeletePropertyInt64 "if (js_poll_interrupts(ctx)) return -1;")
begin_with(quickjs.c JS_SetPropertyInt64 "if (js_poll_interrupts(ctx)) { JS_FreeValue(ctx, val); return -1; }")

# It takes the offset of a local time as if that were UTC, which is an hour off around each change of summer time.
replace(quickjs.c "tv \\+= getTimezoneOffset\\(ti\\) \\* 60000;"
  "{ extern double script_utc_of(double); tv = script_utc_of(tv); }")

# An error that finds no memory for itself is null, and noting where that came from would be an error again, without end.
# One that takes the place of another while that is noted must not free it.
begin_with(quickjs.c build_backtrace "if (!JS_IsObject(error_obj)) return; JS_DupValue(ctx, error_obj);")
replace(quickjs.c "(JS_DefinePropertyValue\\(ctx, error_obj, JS_ATOM_stack, str,[^;]*;)" "\\1 JS_FreeValue(ctx, error_obj);")

# A script of the document goes on behind a statement that has failed. What is declared there with let or const has been
# declared before, without a value.
replace(quickjs.c "prs = find_own_property1\\(p, prop\\);(\n    if \\(prs)(\\) {\n    fail_redeclaration:)"
  "JSProperty *pr; prs = find_own_property(&pr, p, prop);\\1 && !JS_IsUninitialized(pr->u.value)\\2")
