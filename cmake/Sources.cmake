# Finds all .cpp files in a folder and below it.
function(vael_find_sources result folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Compiles a target's files in batches, because most of the time for a single file is spent on standard headers. A batch
# never contains files of different directories, so file-local names only have to be unique within their directory.
function(vael_unity target)
  if(NOT VAEL_UNITY)
    return()
  endif()
  set(batchSize 8)
  get_target_property(sources ${target} SOURCES)
  foreach(source IN LISTS sources)
    file(RELATIVE_PATH directory ${CMAKE_SOURCE_DIR} ${source})
    get_filename_component(directory ${directory} DIRECTORY)
    string(MAKE_C_IDENTIFIER ${directory} directory)
    math(EXPR batch "(${count_${directory}} + 0) / ${batchSize}")
    math(EXPR count_${directory} "${count_${directory}} + 1")
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${directory}_${batch})
  endforeach()
  set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
endfunction()
