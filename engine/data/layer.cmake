# Packs the fonts and CMaps that the engine carries into one file, which packed_data.cpp takes into the program.
set(FONT_FOLDER /usr/share/fonts/truetype CACHE PATH "Where liberation2/ and crosextra/ lie")
set(CMAP_FOLDER /usr/share/poppler/cMap CACHE PATH "Where the Adobe-* folders of CMaps lie")
set(LICENCE_FOLDER /usr/share/doc CACHE PATH "Where the licences of the data lie, by package")

set(manifest)
function(pack_file NAME PATH PACKAGE)
  if(NOT EXISTS "${PATH}")
    message(FATAL_ERROR "${PATH} is missing. Install the package ${PACKAGE}, or run scripts/setup.")
  endif()
  set(manifest ${manifest} "${NAME}\t${PATH}" PARENT_SCOPE)
endfunction()

foreach(family Sans Serif Mono)
  foreach(style Regular Bold Italic BoldItalic)
    pack_file(font/Liberation${family}-${style} "${FONT_FOLDER}/liberation2/Liberation${family}-${style}.ttf" fonts-liberation2)
  endforeach()
endforeach()
foreach(style Regular Bold Italic BoldItalic)
  pack_file(font/Carlito-${style} "${FONT_FOLDER}/crosextra/Carlito-${style}.ttf" fonts-crosextra-carlito)
endforeach()

# Of each collection: the text of its CIDs, and every encoding that leads to them.
foreach(collection GB1 CNS1 Japan1 Korea1)
  set(folder "${CMAP_FOLDER}/Adobe-${collection}")
  file(GLOB encodings RELATIVE "${folder}" "${folder}/*")
  list(FILTER encodings EXCLUDE REGEX "^Adobe-|^UCS2-|-UCS2C?$|Hojo")
  foreach(cmap Adobe-${collection}-UCS2 ${encodings})
    pack_file(cmap/${cmap} "${folder}/${cmap}" poppler-data)
  endforeach()
endforeach()

foreach(script form_objects form_util form_functions)
  pack_file(script/${script} "${CMAKE_CURRENT_LIST_DIR}/scripts/${script}.js" "")
endforeach()

foreach(package fonts-liberation2 fonts-crosextra-carlito poppler-data)
  pack_file(licence/${package} "${LICENCE_FOLDER}/${package}/copyright" ${package})
endforeach()

pack_files(fonts_and_cmaps SOURCE "${CMAKE_CURRENT_LIST_DIR}/packed_data.cpp" LINES ${manifest})
