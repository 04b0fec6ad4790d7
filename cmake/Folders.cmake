# One folder, one target. A folder's CMakeLists.txt says what it needs; its sources are what lies in it.

# Adds each of the folders that has a CMakeLists.txt. The glob makes a build notice a new one.
function(add_folders)
  file(GLOB known CONFIGURE_DEPENDS */CMakeLists.txt)
  foreach(folder ${ARGN})
    if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/CMakeLists.txt)
      add_subdirectory(${folder})
    endif()
  endforeach()
endfunction()

# folder_library(platform_data NEEDS Qt6::Core ...): a static library of this folder's sources.
# Give AUTOMOC after the name when a class of the folder has Q_OBJECT.
function(folder_library name)
  cmake_parse_arguments(PARSE_ARGV 1 ARG "AUTOMOC" "" "NEEDS")
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
  add_library(${name} STATIC ${sources})
  set_target_properties(${name} PROPERTIES AUTOMOC ${ARG_AUTOMOC} POSITION_INDEPENDENT_CODE ON)
  target_link_libraries(${name} PUBLIC ${ARG_NEEDS})
endfunction()

# What a small screen of a shop has.
set(TEST_SCREEN "QT_QPA_PLATFORM=offscreen:configfile=${CMAKE_SOURCE_DIR}/tests/support/screen.json")

# folder_tests(NEEDS platform_data ...): each *Test.cpp of this folder is a program of its own under ctest.
# Give DATABASE when they need the test server; ctest then starts it for them.
function(folder_tests)
  cmake_parse_arguments(PARSE_ARGV 0 ARG "DATABASE" "" "NEEDS")
  file(GLOB sources CONFIGURE_DEPENDS *Test.cpp)
  foreach(source ${sources})
    cmake_path(GET source STEM name)
    add_executable(${name} ${source})
    set_target_properties(${name} PROPERTIES AUTOMOC ON)
    target_link_libraries(${name} PRIVATE Qt6::Test ${ARG_NEEDS})
    add_test(NAME ${name} COMMAND ${name})
    set_tests_properties(${name} PROPERTIES
      ENVIRONMENT "${TEST_SCREEN};LC_ALL=C.UTF-8" TIMEOUT 300)
    if(ARG_DATABASE)
      add_dependencies(${name} starter_shop)
      set_tests_properties(${name} PROPERTIES FIXTURES_REQUIRED server)
    endif()
  endforeach()
endfunction()
