cmake_policy(VERSION 3.25)

# Copies the game data that needs no tool:
#   data/program  ->  the program's own folder
#   data/game     ->  Data, without the folders of SCENES, a regular expression: their own steps make those
#   data/texts/xx ->  LocaText_xx
file(COPY ${SOURCE}/program/ DESTINATION ${TARGET})
file(COPY ${SOURCE}/game/ DESTINATION ${TARGET}/Data REGEX "/game/(${SCENES})$" EXCLUDE)
file(GLOB languages RELATIVE ${SOURCE}/texts ${SOURCE}/texts/*)
foreach(language IN LISTS languages)
  file(COPY ${SOURCE}/texts/${language}/ DESTINATION ${TARGET}/LocaText_${language})
endforeach()

# The typefaces of the interface come from their Debian packages, with their licences.
set(fonts ${TARGET}/Data/GUI/Fonts)
foreach(face IN ITEMS Lato-Medium Lato-Semibold Lato-Bold Vollkorn-Medium Vollkorn-SemiBold)
  string(REGEX REPLACE "-.*" "" family ${face})
  string(TOLOWER ${family} family)
  file(COPY /usr/share/fonts/truetype/${family}/${face}.ttf DESTINATION ${fonts})
  if(EXISTS /usr/share/doc/fonts-${family}/copyright)
    file(COPY_FILE /usr/share/doc/fonts-${family}/copyright ${fonts}/${family}-licence.txt)
  endif()
endforeach()
