# What the folders' CMakeLists.txt are written with. TESTS are GoogleTest sources for a program
# NAME_test, which also links TEST_LINKS.
#
# Shared headers are included with their folder's name: "regridding/regridding.h". Only the header
# that a library is known by, and those with C names, are found without it: "qorfits.h".

# suite_library(NAME [FILE FILENAME] [MODULE] [SOURCES ...] [OBJECTS ...] [LINKS ...]
#               [SUPPLIED ...] [TESTS ...] [TEST_LINKS ...])
#
# A shared library lib<FILENAME>.so (FILENAME defaults to NAME) whose folder holds its public
# headers. A MODULE is only loaded by programs, never linked, and its file has no "lib". OBJECTS are
# suite_objects that become part of it. It has no SONAME. What SUPPLIED libraries define comes from
# the program that loads it; the library itself only needs their headers. Only what a public header
# declares between "#pragma GCC visibility push(default)" and "pop" is exported; if the folder has
# an exports.txt, a test compares it with the names that the library really exports.
function(suite_library name)
  cmake_parse_arguments(ARG "MODULE" "FILE" "SOURCES;OBJECTS;LINKS;SUPPLIED;TESTS;TEST_LINKS"
                        ${ARGN})
  if(NOT ARG_FILE)
    set(ARG_FILE ${name})
  endif()
  if(ARG_MODULE)
    add_library(${name} MODULE ${ARG_SOURCES})
    set_target_properties(${name} PROPERTIES PREFIX "")
  else()
    add_library(${name} SHARED ${ARG_SOURCES})
  endif()
  target_link_libraries(${name} PRIVATE ${ARG_OBJECTS})
  set_target_properties(${name} PROPERTIES OUTPUT_NAME ${ARG_FILE} NO_SONAME ON)
  target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR}
                                             ${CMAKE_CURRENT_SOURCE_DIR}/..)
  target_link_libraries(${name} PUBLIC ${ARG_LINKS} INTERFACE ${ARG_SUPPLIED})
  foreach(supplied IN LISTS ARG_SUPPLIED)
    target_include_directories(${name} PRIVATE
                               $<TARGET_PROPERTY:${supplied},INTERFACE_INCLUDE_DIRECTORIES>)
  endforeach()
  if(ARG_TESTS)
    suite_tests(${name}_test SOURCES ${ARG_TESTS} LINKS ${name} ${ARG_TEST_LINKS})
  endif()
  if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/exports.txt)
    add_test(NAME ${name}_exports
             COMMAND ${CMAKE_SOURCE_DIR}/cmake/check-exports $<TARGET_FILE:${name}>
                     ${CMAKE_CURRENT_SOURCE_DIR}/exports.txt)
  endif()
endfunction()

# suite_objects(NAME [DELIVERED] SOURCES ... [LINKS ...])
#
# Code compiled once for several libraries that export it. DELIVERED ones consist of one source; the
# object file is also left as lib/NAME.o, for programs to link.
function(suite_objects name)
  cmake_parse_arguments(ARG "DELIVERED" "" "SOURCES;LINKS" ${ARGN})
  add_library(${name} OBJECT ${ARG_SOURCES})
  target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR}
                                             ${CMAKE_CURRENT_SOURCE_DIR}/..)
  target_link_libraries(${name} PUBLIC ${ARG_LINKS})
  if(ARG_DELIVERED)
    set(object ${CMAKE_LIBRARY_OUTPUT_DIRECTORY}/${name}.o)
    add_custom_command(OUTPUT ${object} DEPENDS $<TARGET_OBJECTS:${name}>
                       COMMAND ${CMAKE_COMMAND} -E copy $<TARGET_OBJECTS:${name}> ${object})
    add_custom_target(${name}_object ALL DEPENDS ${object})
  endif()
endfunction()

# suite_part(NAME [SOURCES ...] [LINKS ...] [TESTS ...] [TEST_LINKS ...])
#
# Code that becomes part of each library and program that links it, and is only built for them.
# Without SOURCES it consists of headers.
function(suite_part name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINKS;TESTS;TEST_LINKS" ${ARGN})
  if(ARG_SOURCES)
    add_library(${name} STATIC EXCLUDE_FROM_ALL ${ARG_SOURCES})
    set(scope PUBLIC)
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${CMAKE_CURRENT_SOURCE_DIR}/..)
  target_link_libraries(${name} ${scope} ${ARG_LINKS})
  if(ARG_TESTS)
    suite_tests(${name}_test SOURCES ${ARG_TESTS} LINKS ${name} ${ARG_TEST_LINKS})
  endif()
endfunction()

# suite_tool(NAME [FILE FILENAME] [FRAME LIBRARY] [SOURCES ...] [LINKS ...] [TESTS ...]
#            [TEST_LINKS ...])
#
# The program FILENAME (defaults to NAME) from main.cpp, its calculations (SOURCES, the library
# NAME_core that its tests link too) and its parameter file FILENAME.par. FRAME is what starts and
# ends it: toolrun, the standard frame, unless it says zwapprun, the frame with an application
# record, zwinitrun, that of the older tools, or taskrun, that of the oldest. A program that does it
# by itself names the library with which it reads its parameters, such as vuq. LINKS needn't repeat
# what the frame links.
function(suite_tool name)
  cmake_parse_arguments(ARG "" "FILE;FRAME" "SOURCES;LINKS;TESTS;TEST_LINKS" ${ARGN})
  if(NOT ARG_FILE)
    set(ARG_FILE ${name})
  endif()
  if(NOT ARG_FRAME)
    set(ARG_FRAME toolrun)
  endif()
  add_executable(${name} main.cpp)
  set_target_properties(${name} PROPERTIES OUTPUT_NAME ${ARG_FILE})
  target_link_libraries(${name} PRIVATE ${ARG_FRAME} ${ARG_LINKS})
  set(core "")
  if(ARG_SOURCES)
    set(core ${name}_core)
    suite_part(${core} SOURCES ${ARG_SOURCES} LINKS ${ARG_FRAME} ${ARG_LINKS})
    target_link_libraries(${name} PRIVATE ${core})
  endif()
  if(ARG_TESTS)
    suite_tests(${name}_test SOURCES ${ARG_TESTS}
                LINKS ${core} ${ARG_LINKS} ${ARG_TEST_LINKS} PROGRAMS ${name})
  endif()
endfunction()

# suite_script(NAME [RUNS ...] [TESTS ...] [TEST_LINKS ...])
#
# The Python program NAME.py, which is also the name of its target. RUNS are the programs and
# modules that it uses.
function(suite_script name)
  cmake_parse_arguments(ARG "" "" "RUNS;TESTS;TEST_LINKS" ${ARGN})
  set(source ${CMAKE_CURRENT_SOURCE_DIR}/${name}.py)
  set(program ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${name}.py)
  add_custom_command(OUTPUT ${program} DEPENDS ${source}
                     COMMAND ${CMAKE_COMMAND} -E copy ${source} ${program})
  add_custom_target(${name}.py ALL DEPENDS ${program})
  if(ARG_RUNS)
    add_dependencies(${name}.py ${ARG_RUNS})
  endif()
  if(ARG_TESTS)
    suite_tests(${name}_test SOURCES ${ARG_TESTS} LINKS ${ARG_TEST_LINKS} PROGRAMS ${name}.py)
  endif()
endfunction()

# suite_tests(NAME SOURCES ... [LINKS ...] [PROGRAMS ...])
#
# A GoogleTest program; PROGRAMS are those that it runs.
function(suite_tests name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINKS;PROGRAMS" ${ARGN})
  # The first library that has a main supplies it, and one of the suite's exports its own.
  suite_test_program(${name} SOURCES ${ARG_SOURCES}
                     LINKS GTest::gmock_main ${ARG_LINKS} testsupport)
  if(ARG_PROGRAMS)
    add_dependencies(${name} ${ARG_PROGRAMS})
  endif()
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 300
                       PROPERTIES TIMEOUT 300)
endfunction()

# suite_test_program(NAME SOURCES ... [LINKS ...])
#
# A program that only tests need, in the build folder's test/. Its own code isn't what is tested, so
# it is compiled as fast as possible.
function(suite_test_program name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINKS" ${ARGN})
  add_executable(${name} ${ARG_SOURCES})
  target_include_directories(${name} PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
  target_link_libraries(${name} PRIVATE ${ARG_LINKS})
  target_compile_options(${name} PRIVATE -O0)
  if(SANITIZE)
    target_compile_options(${name} PRIVATE -fno-sanitize=undefined)
  endif()
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/test)
  if(NOT BUILD_TESTING)
    set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ON)
  endif()
endfunction()

# check_layout(LAYOUT PARTS)
#
# Stops the build where a target of one of PARTS (CMakeLists.txt files) links a library from a later
# folder of LAYOUT.
function(check_layout layout parts)
  foreach(part IN LISTS parts)
    get_filename_component(folder ${part} DIRECTORY)
    string(REGEX REPLACE "/.*" "" top ${folder})
    list(FIND layout ${top} floor)
    get_property(targets DIRECTORY ${folder} PROPERTY BUILDSYSTEM_TARGETS)
    foreach(target IN LISTS targets)
      set(floor_${target} ${floor})
      list(APPEND all ${target})
    endforeach()
  endforeach()
  foreach(target IN LISTS all)
    get_target_property(libraries ${target} LINK_LIBRARIES)
    foreach(library IN LISTS libraries)
      if(DEFINED floor_${library} AND floor_${library} GREATER floor_${target})
        message(SEND_ERROR "${target} links ${library} from a later folder")
      endif()
    endforeach()
  endforeach()
endfunction()
