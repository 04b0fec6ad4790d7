# Writes the day on which a folder last changed: cmake -DFOLDER=... -DFILE=... -P LastChange.cmake
execute_process(COMMAND git log -1 --format=%cs -- . WORKING_DIRECTORY ${FOLDER}
  OUTPUT_VARIABLE day OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
if(NOT day) # a copy without its history
  string(TIMESTAMP day %Y-%m-%d)
endif()
file(WRITE ${FILE} ${day})
