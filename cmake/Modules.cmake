# pelora_module(<name> [QT] [SOURCES pattern...] [USES target...] [PRIVATE_USES target...])
#
# One folder, one static library: it takes every source below the current
# folder (or the given patterns), but for folders that have a list of their
# own, and may include only what its USES offer.
#
# QT modules share one precompiled header and have their folder's name. They
# name each other's headers from the module, "Shell/LQShell.h"; an include of a
# module that isn't among the USES stops the build.
set(room_roots ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/client ${CMAKE_SOURCE_DIR}/client/Foundation
    ${CMAKE_SOURCE_DIR}/client/Features ${CMAKE_SOURCE_DIR}/client/Windows)

function(pelora_module name)
  cmake_parse_arguments(arg "QT" "" "SOURCES;USES;PRIVATE_USES" ${ARGN})
  if(NOT arg_SOURCES)
    set(arg_SOURCES *.cpp *.h)
  endif()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} ${arg_SOURCES})
  file(GLOB_RECURSE lists CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CMakeLists.txt)
  foreach(list IN LISTS lists)
    cmake_path(GET list PARENT_PATH folder)
    if(folder)
      list(FILTER sources EXCLUDE REGEX "^${folder}/")
    endif()
  endforeach()
  add_library(${name} STATIC ${sources})
  target_link_libraries(${name} PUBLIC ${arg_USES} PRIVATE ${arg_PRIVATE_USES})
  if(arg_QT)
    cmake_path(GET CMAKE_CURRENT_SOURCE_DIR PARENT_PATH root)
    target_include_directories(${name} PUBLIC ${root})
    target_link_libraries(${name} PUBLIC Qt6::Widgets)
    target_precompile_headers(${name} REUSE_FROM qt_headers)
    check_includes(${name} "${sources}" ${arg_USES} ${arg_PRIVATE_USES})
  else()
    target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
    set_target_properties(${name} PROPERTIES AUTOMOC OFF)
  endif()
endfunction()

function(check_includes name sources)
  set(stamp ${CMAKE_CURRENT_BINARY_DIR}/${name}-includes)
  string(REPLACE ";" "," uses "${ARGN}")
  string(REPLACE ";" "," roots "${room_roots}")
  add_custom_command(OUTPUT ${stamp}
    COMMAND ${CMAKE_COMMAND} -DMODULE=${name} -DUSES=${uses} -DFOLDER=${CMAKE_CURRENT_SOURCE_DIR} -DROOTS=${roots}
            -DSTAMP=${stamp} -P ${CMAKE_SOURCE_DIR}/cmake/CheckIncludes.cmake
    DEPENDS ${sources} CMakeLists.txt ${CMAKE_SOURCE_DIR}/cmake/CheckIncludes.cmake VERBATIM)
  target_sources(${name} PRIVATE ${stamp})
endfunction()

# pelora_test(<name> [DESKTOP] [BYTES] [SOURCES file...] [USES target...])
#
# One test program from the current folder's sources. DESKTOP gives it a
# display, a session bus and a sound server of its own; BYTES marks readers of
# outside bytes, which also run in the sanitized build.
function(pelora_test name)
  cmake_parse_arguments(arg "DESKTOP;BYTES" "" "SOURCES;USES" ${ARGN})
  if(PELORA_SANITIZE AND NOT arg_BYTES)
    return()
  endif()
  if(NOT arg_SOURCES)
    file(GLOB arg_SOURCES CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp *.h)
  endif()
  add_executable(${name} ${arg_SOURCES})
  target_include_directories(${name} PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
  add_dependencies(all_tests ${name})
  if(arg_DESKTOP)
    target_link_libraries(${name} PRIVATE ${arg_USES} desktop_test_main)
    target_precompile_headers(${name} REUSE_FROM qt_headers)
    add_test(NAME ${name} COMMAND ${CMAKE_SOURCE_DIR}/tests/support/desktop $<TARGET_FILE:${name}>)
    set_tests_properties(${name} PROPERTIES PROCESSORS 2)
  else()
    target_link_libraries(${name} PRIVATE ${arg_USES} GTest::gmock GTest::gtest_main)
    set_target_properties(${name} PROPERTIES AUTOMOC OFF)
    add_test(NAME ${name} COMMAND ${name})
  endif()
  set_tests_properties(${name} PROPERTIES TIMEOUT 900)
endfunction()
