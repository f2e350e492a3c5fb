# Packs the fonts and CMaps that the engine carries into one file, which packed_data.cpp takes into the program.
set(FONT_FOLDER /usr/share/fonts/truetype CACHE PATH "Where liberation2/ and crosextra/ lie")
set(CMAP_FOLDER /usr/share/poppler/cMap CACHE PATH "Where the Adobe-* folders of CMaps lie")
set(UNICODE_FOLDER /usr/share/unicode CACHE PATH "Where the Unicode character database lies")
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

set(cmaps_GB1 GB-EUC-H GB-EUC-V GBpc-EUC-H GBpc-EUC-V GBK-EUC-H GBK-EUC-V GBKp-EUC-H GBKp-EUC-V GBK2K-H GBK2K-V
  UniGB-UCS2-H UniGB-UCS2-V UniGB-UTF16-H UniGB-UTF16-V)
set(cmaps_CNS1 B5pc-H B5pc-V HKscs-B5-H HKscs-B5-V ETen-B5-H ETen-B5-V ETenms-B5-H ETenms-B5-V CNS-EUC-H CNS-EUC-V
  UniCNS-UCS2-H UniCNS-UCS2-V UniCNS-UTF16-H UniCNS-UTF16-V)
set(cmaps_Japan1 83pv-RKSJ-H 90ms-RKSJ-H 90ms-RKSJ-V 90msp-RKSJ-H 90msp-RKSJ-V 90pv-RKSJ-H 90pv-RKSJ-V Add-RKSJ-H
  Add-RKSJ-V EUC-H EUC-V Ext-RKSJ-H Ext-RKSJ-V H V UniJIS-UCS2-H UniJIS-UCS2-V UniJIS-UCS2-HW-H UniJIS-UCS2-HW-V
  UniJIS-UTF16-H UniJIS-UTF16-V)
set(cmaps_Korea1 KSC-EUC-H KSC-EUC-V KSCms-UHC-H KSCms-UHC-V KSCms-UHC-HW-H KSCms-UHC-HW-V KSCpc-EUC-H KSCpc-EUC-V
  UniKS-UCS2-H UniKS-UCS2-V UniKS-UTF16-H UniKS-UTF16-V)
foreach(collection GB1 CNS1 Japan1 Korea1)
  foreach(cmap Adobe-${collection}-UCS2 ${cmaps_${collection}})
    pack_file(cmap/${cmap} "${CMAP_FOLDER}/Adobe-${collection}/${cmap}" poppler-data)
  endforeach()
endforeach()

pack_file(unicode/UnicodeData "${UNICODE_FOLDER}/UnicodeData.txt" unicode-data)

foreach(package fonts-liberation2 fonts-crosextra-carlito poppler-data unicode-data)
  pack_file(licence/${package} "${LICENCE_FOLDER}/${package}/copyright" ${package})
endforeach()

pack_files(fonts_and_cmaps SOURCE "${CMAKE_CURRENT_LIST_DIR}/packed_data.cpp" LINES ${manifest})
