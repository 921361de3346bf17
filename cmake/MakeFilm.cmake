# Makes a film: the game takes the stills without a display, then VaelFilms animates them.
#   -DDRIVE=program -DFILMS=program -DSOURCE=data/films/name -DSTILLS=folder -DDATA=folder -DFILM=file.wmv
file(MAKE_DIRECTORY ${STILLS})
configure_file(${SOURCE}.drive ${STILLS}/stills.drive COPYONLY)
execute_process(COMMAND ${DRIVE} stills.drive WORKING_DIRECTORY ${STILLS} TIMEOUT 300 RESULT_VARIABLE result
                OUTPUT_VARIABLE output ERROR_VARIABLE output)
if(NOT result EQUAL 0)
  # The game skips a missing film, so that it can also be built on a machine that can't render without a display.
  message(WARNING "${SOURCE}.drive failed (${result}), so ${FILM} is not made:\n${output}")
  return()
endif()
execute_process(COMMAND ${FILMS} ${SOURCE}.xml ${STILLS} ${DATA} ${FILM} COMMAND_ERROR_IS_FATAL ANY)
