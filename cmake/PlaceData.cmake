cmake_policy(VERSION 3.25)

# Ends a step of the data build: moves the files that the step has made in the folder MADE to their places below BUILD
# and lists them in STAMP. Then it removes the data that no step lists, so that an old build folder holds the same as a
# fresh one: the game finds files by looking into folders, and a forgotten one would change it.
file(LOCK ${BUILD}/Made/lock GUARD PROCESS)  # steps run side by side
file(GLOB_RECURSE made RELATIVE ${MADE} ${MADE}/*)
foreach(file IN LISTS made)
  cmake_path(GET file PARENT_PATH folder)
  file(MAKE_DIRECTORY ${BUILD}/${folder})
  file(RENAME ${MADE}/${file} ${BUILD}/${file})
endforeach()
file(REMOVE_RECURSE ${MADE})
list(JOIN made "\n" lines)
file(WRITE ${STAMP} "${lines}\n")

file(GLOB_RECURSE present RELATIVE ${BUILD}
     ${BUILD}/Data/* ${BUILD}/LocaText_*/* ${BUILD}/Objects/* ${BUILD}/MenuStills/*)
file(GLOB stamps ${BUILD}/*.stamp)
foreach(stamp IN LISTS stamps)
  file(STRINGS ${stamp} listed)
  list(REMOVE_ITEM present "" ${listed})
endforeach()
foreach(file IN LISTS present)
  set(neighbours "")
  while(NOT neighbours)  # with the folders that are empty then
    file(REMOVE_RECURSE ${BUILD}/${file})
    cmake_path(GET file PARENT_PATH file)
    file(GLOB neighbours ${BUILD}/${file}/*)
  endwhile()
endforeach()
