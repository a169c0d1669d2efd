# pelora_module(<name> [QT] [SOURCES pattern...] [USES target...] [PRIVATE_USES target...])
#
# One folder, one static library: it takes every source below the current
# folder (or the given patterns) and may include only what its USES offer.
# QT modules share one precompiled header, and name each other's headers from
# the module: "Shell/LQShell.h", "platform/Paths.h".
function(pelora_module name)
  cmake_parse_arguments(arg "QT" "" "SOURCES;USES;PRIVATE_USES" ${ARGN})
  if(NOT arg_SOURCES)
    set(arg_SOURCES *.cpp *.h)
  endif()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} ${arg_SOURCES})
  add_library(${name} STATIC ${sources})
  target_link_libraries(${name} PUBLIC ${arg_USES} PRIVATE ${arg_PRIVATE_USES})
  if(arg_QT)
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/client)
    target_link_libraries(${name} PUBLIC Qt6::Widgets)
    target_precompile_headers(${name} REUSE_FROM qt_headers)
  else()
    target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
    set_target_properties(${name} PROPERTIES AUTOMOC OFF)
  endif()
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
  set_tests_properties(${name} PROPERTIES TIMEOUT 300)
endfunction()
