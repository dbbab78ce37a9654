# Copies the files that the build makes to the tree where the game runs. The level editor saves there, too, so edited files must
# not be overwritten.
#
#     kv_lay_out(MADE FILE [REPLACE])
#
# adds the build step that copies MADE to FILE, a file in KV_TREE. FILE was edited if its checksum isn't that of the last copy.
# An edited FILE is kept and not replaced. With REPLACE, which is for packages that other files need in their new version, it is
# moved to the tree's folder Edited, and then replaced. A different FILE that exists before the first copy is always moved, as it
# may be edited. The build prints what it has kept or moved. As long as MADE stays the same, an edited FILE is left alone.
#
#     kv_lay_out_now(SOURCE LAST NAME)
#
# copies SOURCE to the file NAME in KV_TREE while CMake runs, for texts and settings that the tools of the build need. The copy
# gets the time of SOURCE, because newer default settings reset those of the user. The file LAST has the version that was copied
# last. If NAME was edited, it is left alone until SOURCE changes, and then moved to Edited.

# Moves a file of the tree to the folder Edited. Result gets its new path.
function(kv_set_aside Tree Name Result)
    cmake_path(GET Name STEM Stem)
    cmake_path(GET Name EXTENSION Extension)
    set(Aside ${Stem}_edited)
    foreach(Number RANGE 2 1000)
        if(NOT EXISTS ${Tree}/Edited/${Aside}${Extension})
            break()
        endif()
        set(Aside ${Stem}_edited${Number})
    endforeach()
    file(MAKE_DIRECTORY ${Tree}/Edited)
    file(RENAME ${Tree}/${Name} ${Tree}/Edited/${Aside}${Extension})
    set(${Result} ${Tree}/Edited/${Aside}${Extension} PARENT_SCOPE)
endfunction()

if(NOT CMAKE_SCRIPT_MODE_FILE)
    set(KV_LAY_OUT_SCRIPT ${CMAKE_CURRENT_LIST_FILE})
    function(kv_lay_out Made File)
        file(RELATIVE_PATH Name ${KV_TREE} ${File})
        add_custom_command(OUTPUT ${File}
                           COMMAND ${CMAKE_COMMAND} -D MADE=${Made} -D TREE=${KV_TREE} -D NAME=${Name} -D REPLACE=${ARGN}
                                   -D SCRIPTS=${CMAKE_CURRENT_SOURCE_DIR}/Script -P ${KV_LAY_OUT_SCRIPT}
                           DEPENDS ${Made} ${KV_LAY_OUT_SCRIPT}
                           COMMENT "Laying out ${Name}"
                           VERBATIM)
    endfunction()

    function(kv_lay_out_now Source Last Name)
        set(File ${KV_TREE}/${Name})
        set(IsKept FALSE)
        if(EXISTS ${File})
            file(SHA256 ${Source} New)
            set(Old "none")
            if(EXISTS ${Last})
                file(SHA256 ${Last} Old)
            endif()
            file(SHA256 ${File} Present)
            if(Present STREQUAL New)
                set(IsKept TRUE) # with its time: after a change of branch and back, the source is newer but the same
            elseif(NOT Present STREQUAL Old)
                if(New STREQUAL Old)
                    set(IsKept TRUE)
                else()
                    kv_set_aside(${KV_TREE} ${Name} Aside)
                    message(STATUS "${Name} was edited, but the game needs its new version. The edited file is now ${Aside}")
                endif()
            endif()
        endif()
        configure_file(${Source} ${Last} COPYONLY)
        if(NOT IsKept)
            file(REMOVE ${File}) # or COPY would keep an old version with the same time
            cmake_path(GET File PARENT_PATH Folder)
            file(COPY ${Source} DESTINATION ${Folder})
        endif()
    endfunction()
    return()
endif()

cmake_minimum_required(VERSION 3.25)
set(File ${TREE}/${NAME})
set(Record ${MADE}.laid-out)

# Moves the file out of the way, and tells how to go on with it.
function(set_aside)
    kv_set_aside(${TREE} ${NAME} Path)
    cmake_path(GET NAME STEM Package)
    cmake_path(GET Path STEM Aside)
    cmake_path(GET Path EXTENSION Extension)
    if(Last STREQUAL "none")
        message("The game comes with its own ${NAME}. The file that was there is now")
    else()
        message("${NAME} was edited, but the game needs its new version. The edited package is now")
    endif()
    message("    ${TREE}/Edited/${Aside}${Extension}")
    if(Extension STREQUAL ".kv")
        message("If it has classes of your own, bring them along:\n"
                "  1. Open that file in the level editor's class browser, and choose \"Export All Scripts\" there.\n"
                "  2. Copy the texts of your classes from\n"
                "         ${TREE}/Script/${Aside}\n"
                "     to\n"
                "         ${SCRIPTS}/${Package}\n"
                "  3. Where a text names ${Aside}, write ${Package}. Then build again.")
    else()
        message("If you changed it, what you made is still there: open it in the level editor.")
    endif()
endfunction()

file(SHA256 ${MADE} New)
set(Last "none")
if(EXISTS ${Record})
    file(READ ${Record} Last)
endif()
set(Present "none")
if(EXISTS ${File})
    file(SHA256 ${File} Present)
endif()

set(IsEdited TRUE)
if(Present STREQUAL "none" OR Present STREQUAL New OR Present STREQUAL Last)
    set(IsEdited FALSE)
endif()
if(IsEdited AND New STREQUAL Last)
    return()
endif()
if(Last STREQUAL "none")
    set(REPLACE TRUE)
endif()
if(IsEdited AND REPLACE)
    set_aside()
elseif(IsEdited)
    message("${NAME} was edited and stays as it is, although the game has a new version of it.\n"
            "To get the new version, move this file elsewhere and build again:\n"
            "    ${File}")
endif()
if(NOT IsEdited OR REPLACE)
    file(COPY_FILE ${MADE} ${File}.new)
    file(RENAME ${File}.new ${File})
endif()
file(WRITE ${Record} ${New})
