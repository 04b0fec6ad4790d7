# Writes when a folder last changed: cmake -DFOLDER=... -DFILE=... -P LastChange.cmake
set(ENV{TZ} UTC)
execute_process(COMMAND git log -1 --date=format-local:%Y-%m-%dT%H:%M --format=%cd -- . WORKING_DIRECTORY ${FOLDER}
  OUTPUT_VARIABLE time OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
if(NOT time) # a copy without its history
  string(TIMESTAMP time %Y-%m-%dT%H:%M UTC)
endif()
file(WRITE ${FILE} ${time})
