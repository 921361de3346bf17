# Lays the game data beside the program:
#   data/program  ->  the program's own folder
#   data/game     ->  Data
#   data/texts/xx ->  LocaText_xx
# Files whose source has gone are removed, so that a deleted file is missed here as it will be by players.
function(mirror source target)
  file(GLOB_RECURSE old RELATIVE ${target} ${target}/*)
  foreach(file IN LISTS old)
    if(NOT EXISTS ${source}/${file})
      file(REMOVE ${target}/${file})
    endif()
  endforeach()
  file(COPY ${source}/ DESTINATION ${target})
endfunction()

file(COPY ${SOURCE}/program/ DESTINATION ${TARGET})
mirror(${SOURCE}/game ${TARGET}/Data)
file(GLOB languages RELATIVE ${SOURCE}/texts ${SOURCE}/texts/*)
foreach(language IN LISTS languages)
  mirror(${SOURCE}/texts/${language} ${TARGET}/LocaText_${language})
endforeach()
