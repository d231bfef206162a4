# Runs during an installation, with NORVANE_SOURCE_DIR and NORVANE_INCLUDE_DIR set. Installs the headers that are of
# use to a host: the interface, every header that exports something, and what these include.
cmake_minimum_required(VERSION 3.25)

file(GLOB_RECURSE headers RELATIVE ${NORVANE_SOURCE_DIR} ${NORVANE_SOURCE_DIR}/norvane/*.h)
set(pending "")
foreach(header IN LISTS headers)
    file(STRINGS ${NORVANE_SOURCE_DIR}/${header} exports REGEX NORVANE_API LIMIT_COUNT 1)
    if(exports OR header MATCHES "^norvane/(api/|Ko\\.h)")
        list(APPEND pending ${header})
    endif()
endforeach()

set(installed "")
while(pending)
    list(POP_FRONT pending header)
    if(header IN_LIST installed)
        continue()
    endif()
    list(APPEND installed ${header})

    cmake_path(GET header PARENT_PATH folder)
    file(INSTALL ${NORVANE_SOURCE_DIR}/${header} DESTINATION ${NORVANE_INCLUDE_DIR}/${folder})

    file(STRINGS ${NORVANE_SOURCE_DIR}/${header} includes REGEX "^#include \"norvane/")
    list(TRANSFORM includes REPLACE "^#include \"([^\"]+)\".*" "\\1")
    list(APPEND pending ${includes})
endwhile()
