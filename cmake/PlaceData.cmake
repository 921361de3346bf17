cmake_policy(VERSION 3.25)

# Ends a step of the data build. Moves the files that the step has made in the folder MADE to their places below BUILD,
# and lists them in STAMP. Then removes all data that no step lists. So an old build folder has the same content as a
# fresh one. This is important because the game searches folders, and a forgotten file would change it.
file(LOCK ${BUILD}/Made/lock GUARD PROCESS)  # steps run in parallel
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
  while(NOT neighbours)  # also removes empty folders
    file(REMOVE_RECURSE ${BUILD}/${file})
    cmake_path(GET file PARENT_PATH file)
    file(GLOB neighbours ${BUILD}/${file}/*)
  endwhile()
endforeach()
