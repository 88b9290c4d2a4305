# Everything the program needs at run time lies in one place, as it does once installed.
set(TALVO_BIN ${CMAKE_BINARY_DIR}/bin)
set(TALVO_PLUGINS ${TALVO_BIN}/Plugins)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${TALVO_BIN})
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${TALVO_BIN})

# AUTOMOC does not notice new files by itself: CMake has run again because of them, so let it look again too.
function(talvo_notice_new_files name)
  file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
endfunction()

# talvo_library(name LINKS ...): a shared library of every source below the calling folder.
function(talvo_library name)
  cmake_parse_arguments(arg "" "" "LINKS;EXCLUDE" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
  foreach(pattern ${arg_EXCLUDE})
    list(FILTER sources EXCLUDE REGEX ${pattern})
  endforeach()
  add_library(${name} SHARED ${sources})
  talvo_notice_new_files(${name})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
  target_link_libraries(${name} PUBLIC Qt6::Widgets ${arg_LINKS})
  set_property(GLOBAL APPEND PROPERTY TALVO_PARTS ${name})
endfunction()

# talvo_addon(name): a plug-in that the editor server finds in its Plugins folder. It has addons/common and the
# libraries that this needs.
# Only talvo2_factory leaves the library, so that plug-ins may share class names. WINDOWS lists the entries that
# open windows: each of them is tested.
function(talvo_addon name)
  cmake_parse_arguments(arg "" "" "WINDOWS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
  add_library(${name} MODULE ${sources})
  talvo_notice_new_files(${name})
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR})
  target_link_libraries(${name} PRIVATE Qt6::Widgets talvo2_addoncommon)
  set_target_properties(${name} PROPERTIES
    CXX_VISIBILITY_PRESET hidden VISIBILITY_INLINES_HIDDEN ON
    LIBRARY_OUTPUT_DIRECTORY ${TALVO_PLUGINS} BUILD_RPATH ${TALVO_BIN})
  if(arg_WINDOWS)
    list(JOIN arg_WINDOWS ":" windows)
    set_property(GLOBAL APPEND PROPERTY TALVO_WINDOWS ${name}:${windows})
    set_property(GLOBAL APPEND PROPERTY TALVO_WINDOW_ADDONS ${name})
  endif()
  set_property(GLOBAL APPEND PROPERTY TALVO_PARTS ${name})
endfunction()

# talvo_test(folder LINKS ... [THREADS] [PARTS n]): one test program per folder of tests/. Programs marked THREADS are
# the ones worth running under the thread sanitizer. Those that take long run in parts beside each other. WAITS is for
# those that mostly wait, and for nothing outside of the program: time flies for them.
function(talvo_test folder)
  cmake_parse_arguments(arg "THREADS;WAITS" "PARTS" "LINKS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
  set(name test_${folder})
  add_executable(${name} ${sources})
  talvo_notice_new_files(${name})
  target_compile_options(${name} PRIVATE -Wno-subobject-linkage) # fixtures are local to their files
  target_compile_options(${name} PRIVATE -include ${PROJECT_SOURCE_DIR}/tests/printtext.h)
  # Optimising a test takes longer than it then saves.
  target_compile_options(${name} PRIVATE -O0)
  target_link_options(${name} PRIVATE -Wl,--version-script=${PROJECT_SOURCE_DIR}/cmake/tests.map)
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR})
  target_link_libraries(${name} PRIVATE talvo2_testmain ${arg_LINKS})
  if(arg_WAITS AND NOT TALVO_SANITIZE STREQUAL thread)
    target_sources(${name} PRIVATE equality/hurry.cpp)
  endif()
  set_property(GLOBAL APPEND PROPERTY TALVO_TESTS ${name})
  # Those with the most parts start first, so that none is left over at the end.
  if(NOT arg_PARTS)
    set(arg_PARTS 1)
  endif()
  math(EXPR last "${arg_PARTS} - 1")
  # A limit is for what hangs, not for what is slow on a busy machine.
  set(limit 300)
  if(last OR arg_WAITS)
    set(limit 1200)
  endif()
  foreach(part RANGE ${last})
    set(test ${folder})
    if(part)
      string(APPEND test _${part})
    endif()
    # To keep more of the freed memory from use, and longer stacks, takes a fifth more time.
    set(environment QT_QPA_PLATFORM=offscreen GTEST_TOTAL_SHARDS=${arg_PARTS} GTEST_SHARD_INDEX=${part}
      ASAN_OPTIONS=quarantine_size_mb=16:malloc_context_size=10
      "TSAN_OPTIONS=suppressions='${PROJECT_SOURCE_DIR}/cmake/tsan.supp'")
    add_test(NAME ${test} COMMAND ${name})
    set_tests_properties(${test} PROPERTIES COST ${last} TIMEOUT ${limit} ENVIRONMENT "${environment}")
    if(arg_THREADS)
      set_tests_properties(${test} PROPERTIES LABELS threads)
    endif()
  endforeach()
  if(arg_THREADS)
    set_property(GLOBAL APPEND PROPERTY TALVO_THREADED_TESTS ${name})
  endif()
endfunction()
