# How the project's libraries, tests and programs are built.

add_compile_options(-Wall -Wextra -Wcomma -Wno-invalid-offsetof -Wno-missing-field-initializers
                    -Wno-inconsistent-missing-override -Wno-unused-const-variable -Wno-unused-value
                    -Wno-potentially-evaluated-expression -Wno-unused-lambda-capture -Wno-bitwise-instead-of-logical
                    -Wno-deprecated-declarations  # which the standard library trips over by itself
                    -pthread -ffp-contract=off -fno-math-errno -gline-tables-only)
# No number from outside can make arithmetic undefined: whole numbers wrap around, as they do on the servers, and a
# fraction that doesn't fit becomes the nearest one that does.
add_compile_options(-fwrapv -fno-strict-float-cast-overflow)
if(SANITIZE)
  # What the address sanitizer finds as well is left to it: these checks triple the time of a build.
  add_compile_options(-fsanitize=address,undefined -fno-sanitize=vptr,null,alignment,function,pointer-overflow
                      -fno-sanitize=nonnull-attribute,signed-integer-overflow,float-cast-overflow
                      -fno-sanitize-recover=undefined
                      -fsanitize-address-use-after-return=never -fsanitize-address-outline-instrumentation
                      -fno-omit-frame-pointer)
  # Each test is a process of its own. With fixed addresses it starts faster, as none of its pointers has to be moved.
  add_link_options(-fsanitize=address,undefined -no-pie)
elseif(SANITIZE_THREAD)
  add_compile_options(-fsanitize=thread)
  add_link_options(-fsanitize=thread)
endif()
# Under the sanitizers only the libraries marked HOT are optimised; a release spends less effort on the others.
set(CMAKE_CXX_FLAGS_RELEASE -DNDEBUG)
if(SANITIZE OR SANITIZE_THREAD)
  set(HOT -O1)
  set(COLD -O0)
else()
  set(HOT -O2)
  set(COLD -O1)
  # Bytes from strangers that overwrite the stack end the program, and the addresses of library functions can't be
  # overwritten. _FORTIFY_SOURCE isn't set, as records are written up to a third slower with it.
  add_compile_options(-fstack-protector-strong)
  add_link_options(-Wl,-z,relro,-z,now)
endif()

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/tools/compile ${CMAKE_SOURCE_DIR})
  add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()
# Libraries only name their objects.
set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcTS <TARGET> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_APPEND "<CMAKE_AR> qTS <TARGET> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_FINISH "")
if(NOT MOLD)
  set(CMAKE_CXX_ARCHIVE_FINISH "<CMAKE_RANLIB> <TARGET>")
endif()
set(CMAKE_OPTIMIZE_DEPENDENCIES ON)

# Everything of a project library is linked, also what only registers itself.
function(link_whole target scope)
  foreach(lib ${ARGN})
    set(own OFF)
    if(TARGET ${lib})
      get_target_property(own ${lib} CLIENT_LIBRARY)
    endif()
    if(own)
      target_link_libraries(${target} ${scope} $<LINK_LIBRARY:WHOLE_ARCHIVE,${lib}>)
    else()
      target_link_libraries(${target} ${scope} ${lib})
    endif()
  endforeach()
endfunction()

# The sources that fit the patterns below a folder of the project, in its subfolders too.
function(find_sources result folder)
  set(found)
  if(ARGN)
    list(TRANSFORM ARGN PREPEND ${CMAKE_SOURCE_DIR}/${folder}/)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${ARGN})
  endif()
  set(${result} ${found} PARENT_SCOPE)
endfunction()

# `header` is precompiled for the target if it is a file, else that of the target of this name is used.
function(use_header target header)
  if(TARGET ${header})
    target_precompile_headers(${target} REUSE_FROM ${header})
    get_target_property(options ${header} COMPILE_OPTIONS)
    set_target_properties(${target} PROPERTIES COMPILE_OPTIONS "${options}")
  else()
    target_precompile_headers(${target} PRIVATE ${CMAKE_SOURCE_DIR}/${header})
  endif()
endfunction()

# Scripts can replace the methods of the sources that are compiled with CLIENT_HOOKS, and call those of
# the ones with CLIENT_CALLS; see tools/add_script_hooks.cpp.
add_executable(hooks tools/add_script_hooks.cpp)
set_target_properties(hooks PROPERTIES COMPILE_OPTIONS -O2 LINK_OPTIONS "")
function(client_hooks target definition)
  if(ARGN)
    set_property(SOURCE ${ARGN} APPEND PROPERTY COMPILE_DEFINITIONS ${definition})
    set_property(SOURCE ${ARGN} APPEND PROPERTY OBJECT_DEPENDS ${CMAKE_BINARY_DIR}/hooks)
    set_target_properties(${target} PROPERTIES CXX_COMPILER_LAUNCHER
                          "${CMAKE_BINARY_DIR}/hooks;${CMAKE_CXX_COMPILER_LAUNCHER}")
    add_dependencies(${target} hooks)
  endif()
endfunction()

# The sources of FOLDERS, or else of src/NAME. HOOKS: scripts can replace all its methods, but not those in the
# sources of CLOSED_IN. HOOKS_IN and CALLS_IN name single sources whose methods scripts can replace, or only call.
function(client_library name)
  cmake_parse_arguments(LIB "HOOKS;HOT" "HEADER" "FOLDERS;BUT;USES;HOOKS_IN;CALLS_IN;CLOSED_IN" ${ARGN})
  if(NOT LIB_FOLDERS)
    set(LIB_FOLDERS src/${name})
  endif()
  if(LIB_HOOKS)
    set(LIB_HOOKS_IN *.cpp)
  endif()
  add_library(${name} STATIC)
  set_target_properties(${name} PROPERTIES CLIENT_LIBRARY ON)
  target_compile_options(${name} PRIVATE $<IF:$<BOOL:${LIB_HOT}>,${HOT},${COLD}>)
  foreach(folder ${LIB_FOLDERS})
    find_sources(sources ${folder} *.cpp)
    find_sources(others ${folder} ${LIB_BUT})
    list(REMOVE_ITEM sources none ${others})
    target_sources(${name} PRIVATE ${sources})
    find_sources(closed ${folder} ${LIB_CLOSED_IN})
    find_sources(hooked ${folder} ${LIB_HOOKS_IN})
    find_sources(called ${folder} ${LIB_CALLS_IN})
    list(REMOVE_ITEM hooked none ${closed})
    list(REMOVE_ITEM called none ${closed} ${hooked})
    client_hooks(${name} CLIENT_HOOKS ${hooked})
    client_hooks(${name} CLIENT_CALLS ${called})
  endforeach()
  if(LIB_HEADER)
    use_header(${name} ${LIB_HEADER})
  endif()
  link_whole(${name} PUBLIC ${LIB_USES})
endfunction()

function(client_program name)
  cmake_parse_arguments(PROGRAM "" "HEADER" "USES" ${ARGN})
  add_executable(${name} ${PROGRAM_UNPARSED_ARGUMENTS})
  add_dependencies(${name} check)
  target_compile_options(${name} PRIVATE ${COLD})
  if(PROGRAM_HEADER)
    use_header(${name} ${PROGRAM_HEADER})
  endif()
  link_whole(${name} PRIVATE ${PROGRAM_USES})
endfunction()

# The test program NAME_tests, of all *_test.cpp below tests/NAME, or below the FOLDERS of tests/. All together are the
# target "tests".
# HOOKS_IN: those whose own classes have hooks for scripts.
function(client_tests name)
  cmake_parse_arguments(TESTS "" "HEADER" "FOLDERS;USES;HOOKS_IN" ${ARGN})
  if(NOT TESTS_FOLDERS)
    set(TESTS_FOLDERS ${name})
  endif()
  list(TRANSFORM TESTS_FOLDERS APPEND /*_test.cpp)
  find_sources(sources tests ${TESTS_FOLDERS})
  client_program(${name}_tests ${sources} HEADER ${TESTS_HEADER} USES ${TESTS_USES} test_support GTest::gtest_main)
  add_dependencies(tests ${name}_tests)
  find_sources(hooked tests/${name} ${TESTS_HOOKS_IN})
  client_hooks(${name}_tests CLIENT_HOOKS ${hooked})
  # Each test is a process of its own, which takes less time if it asks the system for few large pages of memory.
  gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 1200
                       PROPERTIES TIMEOUT 1200 ENVIRONMENT GLIBC_TUNABLES=glibc.malloc.hugetlb=1)
endfunction()

# bench/NAME.cpp is the benchmark program NAME_bench, for the layer that NAME is or begins with
# ("model_actions"), or else for the whole client with its server; all together are the target "bench".
function(client_benchmarks)
  cmake_parse_arguments(BENCH "" "" "HOOKS_IN" ${ARGN})
  if(SANITIZE OR SANITIZE_THREAD)
    return()
  endif()
  # Nothing else needs these, so ./play and ./test don't install them.
  add_custom_target(bench_packages USES_TERMINAL VERBATIM
                    COMMAND ${CMAKE_SOURCE_DIR}/tools/prepare libbenchmark-dev libmsgpack-cxx-dev)
  add_custom_target(bench)
  client_library(bench_fixtures HOT FOLDERS tests/support BUT project.cpp sanitizer.cpp
                 HEADER tests/support/client_pch.h USES server GTest::gtest)
  set_target_properties(bench_fixtures PROPERTIES EXCLUDE_FROM_ALL ON)
  find_sources(sources bench *.cpp)
  foreach(source ${sources})
    get_filename_component(name ${source} NAME_WE)
    string(REGEX REPLACE "_.*" "" library ${name})
    add_executable(${name}_bench EXCLUDE_FROM_ALL ${source})
    target_compile_options(${name}_bench PRIVATE ${HOT} -Wno-mismatched-tags -Wno-for-loop-analysis)
    if(NOT library IN_LIST LAYERS)
      set(library bench_fixtures)
      if(NOT name STREQUAL codec)  # which describes the records anew
        use_header(${name}_bench bench_fixtures)
      endif()
    endif()
    link_whole(${name}_bench PRIVATE ${library} test_support benchmark_main benchmark)
    if(name IN_LIST BENCH_HOOKS_IN)
      client_hooks(${name}_bench CLIENT_HOOKS ${source})
    endif()
    add_dependencies(${name}_bench content bench_packages)
    add_dependencies(bench ${name}_bench)
  endforeach()
endfunction()
