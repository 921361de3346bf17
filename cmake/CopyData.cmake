cmake_policy(VERSION 3.25)

# Lays the game data beside the program:
#   data/program  ->  the program's own folder
#   data/game     ->  Data
#   data/texts/xx ->  LocaText_xx
# Files whose source has gone are removed, so that a deleted file is missed here as it will be by players. Files that
# tools have made there stay: a list beside the folder tells what was copied.
function(mirror source target)
  file(GLOB_RECURSE files RELATIVE ${source} ${source}/*)
  if(EXISTS ${target}.copied)
    file(STRINGS ${target}.copied old)
    foreach(file IN LISTS old)
      if(NOT file IN_LIST files)
        file(REMOVE ${target}/${file})
      endif()
    endforeach()
  endif()
  file(COPY ${source}/ DESTINATION ${target})
  list(JOIN files "\n" lines)
  file(WRITE ${target}.copied "${lines}\n")
endfunction()

file(COPY ${SOURCE}/program/ DESTINATION ${TARGET})
file(GLOB languages RELATIVE ${SOURCE}/texts ${SOURCE}/texts/*)

# A build that takes its data from another one only links to that build's folders.
if(FINISHED)
  list(TRANSFORM languages PREPEND LocaText_)
  foreach(folder IN ITEMS Data ${languages})
    file(REMOVE_RECURSE ${TARGET}/${folder})
    file(CREATE_LINK ${FINISHED}/${folder} ${TARGET}/${folder} SYMBOLIC)
  endforeach()
  return()
endif()

mirror(${SOURCE}/game ${TARGET}/Data)

# The typefaces of the interface come from their Debian packages, with their licences.
set(fonts ${TARGET}/Data/GUI/Fonts)
foreach(face IN ITEMS Lato-Medium Lato-Semibold Lato-Bold Vollkorn-Medium Vollkorn-SemiBold)
  string(REGEX REPLACE "-.*" "" family ${face})
  string(TOLOWER ${family} family)
  file(COPY /usr/share/fonts/truetype/${family}/${face}.ttf DESTINATION ${fonts})
  if(EXISTS /usr/share/doc/fonts-${family}/copyright)
    file(COPY_FILE /usr/share/doc/fonts-${family}/copyright ${fonts}/${family}-licence.txt ONLY_IF_DIFFERENT)
  endif()
endforeach()

foreach(language IN LISTS languages)
  mirror(${SOURCE}/texts/${language} ${TARGET}/LocaText_${language})
endforeach()
