# Archives from the package registries, fetched into DOWNLOADS if they are not there. PURPOSE begins a sentence for whoever
# has to help, and OUT becomes the archive's path.

# fetch_archive(FILE SHA512 PURPOSE OUT PROGRAM COMMAND...): what COMMAND puts into DOWNLOADS under this name.
function(fetch_archive FILE SHA512 PURPOSE OUT PROGRAM)
  set(archive "${DOWNLOADS}/${FILE}")
  set(${OUT} "${archive}" PARENT_SCOPE)
  set(advice "${PURPOSE} from there. Check the network connection and build again, or put ${FILE} into ${DOWNLOADS} "
    "yourself.")

  if(EXISTS "${archive}")
    file(SHA512 "${archive}" found)
    if(found STREQUAL SHA512)
      return()
    endif()
  endif()
  file(MAKE_DIRECTORY "${DOWNLOADS}")
  find_program(${PROGRAM}_PROGRAM ${PROGRAM})
  if(NOT ${PROGRAM}_PROGRAM)
    message(FATAL_ERROR "The program ${PROGRAM} is missing, so ${FILE} cannot be fetched. " ${advice})
  endif()
  execute_process(COMMAND ${ARGN} RESULT_VARIABLE failed OUTPUT_VARIABLE said ERROR_VARIABLE said)
  if(failed OR NOT EXISTS "${archive}")
    message(FATAL_ERROR "${PROGRAM} could not fetch ${FILE}: ${said}\n" ${advice})
  endif()
  file(SHA512 "${archive}" found)
  if(NOT found STREQUAL SHA512)
    message(FATAL_ERROR "${archive} is not the archive that was expected: its checksum is another. " ${advice})
  endif()
endfunction()

# fetch_package(NAME VERSION SHA512 PURPOSE OUT): an npm package.
function(fetch_package NAME VERSION SHA512 PURPOSE OUT)
  string(REGEX REPLACE "^@" "" file "${NAME}-${VERSION}.tgz")
  string(REPLACE "/" "-" file "${file}")
  fetch_archive("${file}" ${SHA512} "${PURPOSE}" archive
    npm npm pack ${NAME}@${VERSION} --loglevel=error --pack-destination "${DOWNLOADS}")
  set(${OUT} "${archive}" PARENT_SCOPE)
endfunction()

# fetch_debian_source(NAME RELEASE FILE SHA512 PURPOSE OUT): what a Debian release has as a package's original sources.
function(fetch_debian_source NAME RELEASE FILE SHA512 PURPOSE OUT)
  fetch_archive("${FILE}" ${SHA512} "${PURPOSE}" archive
    apt-get "${CMAKE_CURRENT_FUNCTION_LIST_DIR}/fetch_debian_source" ${NAME} ${RELEASE} "${FILE}" "${DOWNLOADS}")
  set(${OUT} "${archive}" PARENT_SCOPE)
endfunction()
