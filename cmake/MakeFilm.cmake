# Makes a film: the game photographs its stills without a display, then VaelFilms puts them in motion.
#   -DDRIVE=program -DFILMS=program -DSOURCE=data/films/name -DSTILLS=folder -DDATA=folder -DFILM=file.wmv
file(MAKE_DIRECTORY ${STILLS})
configure_file(${SOURCE}.drive ${STILLS}/stills.drive COPYONLY)
execute_process(COMMAND ${DRIVE} stills.drive WORKING_DIRECTORY ${STILLS} TIMEOUT 300 RESULT_VARIABLE result
                OUTPUT_VARIABLE output ERROR_VARIABLE output)
if(NOT result EQUAL 0)
  # The game skips a missing film, so a machine that can't draw off screen still gets a game to play.
  message(WARNING "${SOURCE}.drive failed (${result}), so ${FILM} is not made:\n${output}")
  return()
endif()
execute_process(COMMAND ${FILMS} ${SOURCE}.xml ${STILLS} ${DATA} ${FILM} COMMAND_ERROR_IS_FATAL ANY)
