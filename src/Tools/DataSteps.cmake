# The steps that make game data, with one step for each kind of output and each scene. A step runs again when its own
# sources have changed. A change to the engine alone does not run it.
set(source ${CMAKE_SOURCE_DIR}/data)
set(data ${CMAKE_BINARY_DIR}/Data)
set(engine ${CMAKE_SOURCE_DIR}/src/Engine)
file(GLOB languages CONFIGURE_DEPENDS RELATIVE ${source}/texts ${source}/texts/*)

if(VAEL_DATA_FROM)
  foreach(name IN ITEMS config_definition.xml Data ${languages})
    if(name IN_LIST languages)
      string(PREPEND name LocaText_)
    endif()
    file(REMOVE_RECURSE ${CMAKE_BINARY_DIR}/${name})
    file(CREATE_LINK ${VAEL_DATA_FROM}/${name} ${CMAKE_BINARY_DIR}/${name} SYMBOLIC)
  endforeach()
  foreach(target IN ITEMS GameData MadeData MadeFilms)
    add_custom_target(${target})
  endforeach()
  return()
endif()

# vael_step(NAME COMMENT [COPY folder target] COMMAND ... [DEPENDS files and targets] [SOURCES patterns] [AFTER steps])
# The command reads finished data in ${data}. It writes below MADE, an empty folder with the structure of the build
# folder. No two steps make the same file, or one of them alone would undo the other. (The index of textures is the
# exception: it is made again when the pictures of the levels have been added.)
function(vael_step name comment)
  cmake_parse_arguments(step "" "" "COPY;COMMAND;DEPENDS;SOURCES;AFTER" ${ARGN})
  set(sources "")
  if(step_SOURCES)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${step_SOURCES})
  endif()
  string(MD5 sourceList "${sources}")  # makes the step run again when a file was removed
  set(made ${CMAKE_BINARY_DIR}/Made/${name})
  list(TRANSFORM step_COMMAND REPLACE "MADE" ${made})
  if(step_COPY)
    list(TRANSFORM step_COPY REPLACE "MADE" ${made})
    list(PREPEND step_COPY COMMAND ${CMAKE_COMMAND} -E copy_directory)
  endif()
  list(TRANSFORM step_AFTER REPLACE "(.+)" "${CMAKE_BINARY_DIR}/\\1.stamp")
  set(stamp ${CMAKE_BINARY_DIR}/${name}.stamp)
  add_custom_command(
    OUTPUT ${stamp}
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${made}
    ${step_COPY}
    COMMAND ${step_COMMAND}
    COMMAND ${CMAKE_COMMAND} -DMADE=${made} -DBUILD=${CMAKE_BINARY_DIR} -DSTAMP=${stamp} -DSOURCES=${sourceList}
            -P ${CMAKE_SOURCE_DIR}/cmake/PlaceData.cmake
    DEPENDS ${step_DEPENDS} ${sources} ${step_AFTER} COMMENT ${comment} VERBATIM)
  set(steps ${steps} ${stamp} PARENT_SCOPE)
endfunction()

file(GLOB scenes CONFIGURE_DEPENDS RELATIVE ${source}/places ${source}/places/*)
list(FILTER scenes EXCLUDE REGEX "\\.")
list(JOIN scenes "|" sceneFolders)
set(copyData ${CMAKE_SOURCE_DIR}/cmake/CopyData.cmake)
vael_step(GameData "Game data"
          COMMAND ${CMAKE_COMMAND} -DSOURCE=${source} -DTARGET=MADE -DSCENES=${sceneFolders} -P ${copyData}
          SOURCES ${source}/program/* ${source}/game/* ${source}/texts/* DEPENDS ${copyData})
add_custom_target(GameData ALL DEPENDS ${steps})

# Textures

vael_step(Textures "Textures" COMMAND VaelTextures paint MADE/Data SOURCES Textures/*
          DEPENDS ${engine}/Render/Images/TextureFile.cpp ${engine}/Render/Images/CompressionHelper.cpp)
vael_step(InterfaceTextures "Textures of the interface"
          COMMAND VaelInterface shapes ${source}/interface/shapes.txt ${data}/GUI/Fonts MADE/Data
          SOURCES Interface/* DEPENDS ${source}/interface/shapes.txt GameData)
vael_step(TextureIndex "Index of textures" COMMAND VaelTextures index ${data} MADE/Data
          AFTER Textures InterfaceTextures Characters)

# Sounds

set(sounds ${source}/sounds)
vael_step(SoundEffects "Sound effects and events" COMMAND VaelSounds effects ${sounds} MADE/Data
          SOURCES Sounds/* ${sounds}/*)
vael_step(Music "Music" COMMAND VaelSounds music ${sounds} MADE/Data SOURCES Sounds/* DEPENDS ${sounds}/music.txt)
foreach(language IN LISTS languages)
  set(texts ${source}/texts/${language}/texts.csv)
  vael_step(Voices_${language} "Voices (${language})"
            COMMAND VaelSounds voices ${sounds} ${texts} MADE/Data/Localization_Common/Voices/${language}
            SOURCES Sounds/* DEPENDS ${sounds}/sounds.txt ${texts})
endforeach()

# Characters and animations

file(GLOB persons CONFIGURE_DEPENDS ${source}/characters/*.person)
vael_step(Characters "Characters" COMMAND VaelCharacters MADE/Data ${persons} SOURCES Characters/*
          DEPENDS ${persons} ${engine}/Animation/HumanoidRig.cpp ${engine}/Scene/Meshes/MeshFile.cpp)
vael_step(Motion "Animations" COMMAND VaelMotion make ${source}/motion/all.motion MADE/Data
          SOURCES Motion/* ${source}/motion/*
          DEPENDS ${engine}/Animation/HumanoidRig.cpp ${engine}/Animation/AnimationChunks.cpp)
vael_step(AnimationCatalogue "Catalogue of models and animations" COMMAND VaelMotion list ${data} MADE/Data
          AFTER Motion Characters)

# Scenes

set(meshFormat ${engine}/Scene/Meshes/MeshFile.cpp)
vael_step(SharedModels "Shared models" COMMAND VaelPlaces shared ${source}/places MADE/Data
          SOURCES Places/* Textures/* DEPENDS ${source}/places/models.xml ${meshFormat})

foreach(scene IN LISTS scenes)
  vael_step(Places${scene} "${scene}: meshes and baked light"
            COMMAND VaelPlaces scene ${source}/places/${scene} MADE/Data MADE/Objects/${scene}
            SOURCES Places/* Textures/* ${source}/places/${scene}/* DEPENDS ${meshFormat})
  vael_step(Zones${scene} "${scene}: zones"
            COPY ${source}/game/${scene} MADE/Data/${scene}
            COMMAND VaelPlaces merge ${source}/game/${scene} ${CMAKE_BINARY_DIR}/Objects/${scene} MADE/Data/${scene}
            SOURCES ${source}/game/${scene}/* AFTER Places${scene})
  vael_step(Navigation${scene} "${scene}: navigation mesh" COMMAND VaelNavigation ${data} ${scene} MADE/Data
            SOURCES Navigation/* DEPENDS ${engine}/Navigation/NavMeshFile.cpp AFTER Zones${scene} SharedModels)
  list(APPEND zoneSteps Zones${scene})
endforeach()

vael_step(Levels "Checking the levels, behaviour trees and definitions"
          COMMAND VaelLevels ${source}/game ${data} MADE/Data
          SOURCES ${source}/game/*.xml ${source}/game/*.gsf ${source}/game/*.csv DEPENDS VaelLevels
          AFTER ${zoneSteps} SharedModels Textures Characters Motion SoundEffects GameData)

# Pictures for the menus, taken in the finished levels. They need all data, but are only taken again when a place, a
# texture or the list of views has changed.

add_custom_target(LevelData DEPENDS ${steps})
vael_step(Stills "Pictures of the levels" COMMAND VaelStills ${source}/interface/stills.xml MADE/MenuStills
          DEPENDS LevelData ${source}/interface/stills.xml AFTER PlacesMuseum PlacesSanctuary Textures)
vael_step(StillTextures "Textures of the levels' pictures"
          COMMAND VaelInterface stills ${CMAKE_BINARY_DIR}/MenuStills MADE/Data AFTER Stills)
vael_step(StillIndex "Index of textures, with the levels' pictures" COMMAND VaelTextures index ${data} MADE/Data
          AFTER StillTextures)

add_custom_target(MadeData ALL DEPENDS ${steps})

# Films. They have a separate target, because the game itself takes their pictures and must be built first.

set(dataSteps ${steps})
set(steps "")
foreach(file common/intro en/closing_time)  # the folder is the language, if any
  get_filename_component(film ${file} NAME)
  vael_step(Film_${film} "The film ${film}"
            COMMAND ${CMAKE_COMMAND} -DDRIVE=$<TARGET_FILE_DIR:VaelDrive>/VaelDrive
                    -DFILMS=$<TARGET_FILE_DIR:VaelFilms>/VaelFilms -DSOURCE=${source}/films/${film}
                    -DSTILLS=${CMAKE_BINARY_DIR}/Stills/${film} -DDATA=${data}
                    -DFILM=MADE/Data/Localization_Common/Video/${file}.wmv
                    -P ${CMAKE_SOURCE_DIR}/cmake/MakeFilm.cmake
            SOURCES Films/* ${source}/films/${film}.* ${source}/game/materialsvael.xml AFTER PlacesMuseum SoundEffects Music Voices_en)
endforeach()
add_custom_target(MadeFilms ALL DEPENDS ${steps})
add_dependencies(MadeFilms MadeData VaelDrive VaelFilms)

# Removes the stamps of steps that no longer exist. The next run of another step removes their files.
file(GLOB oldSteps ${CMAKE_BINARY_DIR}/*.stamp)
list(REMOVE_ITEM oldSteps ${dataSteps} ${steps})
if(oldSteps)
  file(REMOVE ${oldSteps} ${CMAKE_BINARY_DIR}/GameData.stamp)
endif()
