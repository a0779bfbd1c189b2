# One library for each folder, one test program for each library.

include(GoogleTest)
find_package(GTest REQUIRED)
find_package(Python3 REQUIRED COMPONENTS Interpreter)

# Code and data that the build generates. A generated header is included by the path it would have under src/.
set(PLOTVISTA_GENERATED_DIR ${CMAKE_BINARY_DIR}/generated)
file(MAKE_DIRECTORY ${PLOTVISTA_GENERATED_DIR})

# The standard headers cost more to parse than most of our files, so they are compiled once and reused.
function(_plotvista_precompile name)
  file(CONFIGURE OUTPUT ${PLOTVISTA_GENERATED_DIR}/${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${PLOTVISTA_GENERATED_DIR}/${name}.cpp)
  target_precompile_headers(${name} PRIVATE <algorithm> <array> <atomic> <chrono> <cmath> <filesystem> <functional>
                            <map> <memory> <mutex> <optional> <span> <string> <thread> <vector> ${ARGN})
endfunction()
_plotvista_precompile(standard-headers)
_plotvista_precompile(test-headers <gtest/gtest.h> <gmock/gmock.h>)
target_link_libraries(test-headers PRIVATE GTest::gmock)

# The sources of the current folder and the folders below it.
function(_plotvista_sources result)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Adds every folder directly below `parent` that has a CMakeLists.txt.
function(plotvista_add_folders parent)
  file(GLOB lists CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${parent}/*/CMakeLists.txt)
  foreach(list IN LISTS lists)
    cmake_path(GET list PARENT_PATH folder)
    add_subdirectory(${folder})
  endforeach()
endfunction()

# plotvista_library(<name> [USES <library>...] [GENERATED <file>...])
# The library of the current folder: all its sources but main.cpp.
function(plotvista_library name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "USES;GENERATED")
  _plotvista_sources(sources)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  add_library(${name} STATIC ${sources} ${arg_GENERATED})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR} ${PLOTVISTA_GENERATED_DIR})
  target_link_libraries(${name} PUBLIC ${arg_USES})
  target_precompile_headers(${name} REUSE_FROM standard-headers)
endfunction()

# plotvista_program(<name> USES <library>...)
# The program of the current folder's main.cpp, in build/bin.
function(plotvista_program name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "USES")
  add_executable(${name} main.cpp)
  target_link_libraries(${name} PRIVATE ${arg_USES})
  target_precompile_headers(${name} REUSE_FROM standard-headers)
endfunction()

# All test programs, and nothing that they do not need.
add_custom_target(test-programs)

# Only threaded suites run under the thread sanitizer, so its build leaves out the test files that have none.
function(_plotvista_keep_threaded_tests list)
  foreach(source IN LISTS ${list})
    file(STRINGS ${source} suites REGEX "^TEST(_F|_P)?\\([A-Za-z0-9]*Threads,")
    if(suites OR NOT source MATCHES "_test\\.cpp$")
      list(APPEND kept ${source})
    endif()
  endforeach()
  set(${list} ${kept} PARENT_SCOPE)
endfunction()

# plotvista_tests(<name> [LABEL <label>] [USES <library>...] [NEEDS <target>...])
# The program <name>-tests from the current folder's sources; its tests carry the label, by default <name>.
# NEEDS names programs and data that the tests use at run time.
# Suites whose names end in "Threads" also run under the thread sanitizer in CI.
function(plotvista_tests name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "LABEL" "USES;NEEDS")
  if(NOT arg_LABEL)
    set(arg_LABEL ${name})
  endif()
  _plotvista_sources(sources)
  if(PLOTVISTA_SANITIZE STREQUAL "thread")
    _plotvista_keep_threaded_tests(sources)
    if(NOT sources MATCHES "_test\\.cpp")
      return()
    endif()
  endif()
  add_executable(${name}-tests ${sources})
  add_dependencies(test-programs ${name}-tests)
  set_target_properties(${name}-tests PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests/bin)
  target_link_libraries(${name}-tests PRIVATE test-support ${arg_USES} GTest::gmock GTest::gtest_main)
  target_compile_options(${name}-tests PRIVATE ${PLOTVISTA_TEST_OPTIONS})
  target_precompile_headers(${name}-tests REUSE_FROM test-headers)
  if(arg_NEEDS)
    add_dependencies(${name}-tests ${arg_NEEDS})
  endif()
  gtest_discover_tests(${name}-tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 NO_PRETTY_VALUES
                       PROPERTIES LABELS ${arg_LABEL} TIMEOUT 300)
endfunction()

# Test code is mostly assertion macros, which take long to optimise and gain nothing from it.
set(PLOTVISTA_TEST_OPTIONS -O0)
target_compile_options(test-headers PRIVATE ${PLOTVISTA_TEST_OPTIONS})
