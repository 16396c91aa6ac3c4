# Converts content/ to the files that the game loads. Ninja starts the first targets first, and baking takes almost as
# long as compiling, so this file is included before all modules.

# The baked files are in data/ beside the program. Other presets of the same source tree use the same folder.
set(CONTENT_BUILD_DIR ${CMAKE_BINARY_DIR}/data CACHE PATH "the folder of the baked files")
if(NOT CONTENT_BUILD_DIR STREQUAL ${CMAKE_BINARY_DIR}/data)
  file(CREATE_LINK ${CONTENT_BUILD_DIR} ${CMAKE_BINARY_DIR}/data SYMBOLIC)
endif()

file(GLOB bake_sources CONFIGURE_DEPENDS tools/bake/[^.]*.cpp)
add_executable(bake ${bake_sources})
set_target_properties(bake PROPERTIES RUNTIME_OUTPUT_DIRECTORY tools)
target_link_libraries(bake PRIVATE warnings fmt::fmt nlohmann_json::nlohmann_json PkgConfig::RSVG PkgConfig::PNG
  PkgConfig::FREETYPE PkgConfig::HARFBUZZ_SUBSET PkgConfig::SNDFILE PkgConfig::ZSTD Threads::Threads)

file(GLOB_RECURSE content_files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/content/[^.]*)
# Ninja compares only dates, which don't show that a file was removed or renamed. This list shows it.
file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/content_files.txt CONTENT "${content_files}" @ONLY)
set(content_stamp ${CMAKE_CURRENT_BINARY_DIR}/content.stamp)
add_custom_command(OUTPUT ${content_stamp} BYPRODUCTS ${CONTENT_BUILD_DIR}/manifest.txt
  COMMAND ${CMAKE_COMMAND} -E env ASAN_OPTIONS=detect_leaks=0 $<TARGET_FILE:bake> ${CMAKE_SOURCE_DIR}/content ${CONTENT_BUILD_DIR}
  # Writes app-icon-0.png for the desktop, which can't read the game's image format.
  COMMAND ${CMAKE_COMMAND} -E env ASAN_OPTIONS=detect_leaks=0 $<TARGET_FILE:bake> --look ${CONTENT_BUILD_DIR}/pictures/app-icon ${CONTENT_BUILD_DIR}
  # The key bindings and the build number. Increase the number with every release: the game asks for an update if a
  # higher one is required.
  COMMAND ${CMAKE_COMMAND} -E copy_if_different ${CMAKE_SOURCE_DIR}/content/input.txt ${CMAKE_SOURCE_DIR}/content/pipeline_version.txt ${CONTENT_BUILD_DIR}
  COMMAND sync -f ${CONTENT_BUILD_DIR}  # a power cut after the build must not leave empty files
  COMMAND ${CMAKE_COMMAND} -E touch ${content_stamp}
  DEPENDS bake ${content_files} ${CMAKE_CURRENT_BINARY_DIR}/content_files.txt
  COMMENT "Baking images, sounds and texts" VERBATIM)
add_custom_target(content ALL DEPENDS ${content_stamp})
