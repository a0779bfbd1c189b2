# Runs within `cmake --install`, as only then the prefix is known. The entry has the program's full path, since
# desktops often start without ~/.local/bin in their $PATH.

get_filename_component(program ${CMAKE_INSTALL_PREFIX}/bin/plotvista ABSOLUTE)
set(share $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share)
set(entry ${share}/applications/plotvista.desktop)
message(STATUS "Installing: ${entry}")
configure_file(${CMAKE_CURRENT_LIST_DIR}/../data/plotvista.desktop ${entry} @ONLY)
list(APPEND CMAKE_INSTALL_MANIFEST_FILES ${CMAKE_INSTALL_PREFIX}/share/applications/plotvista.desktop)

# Tells desktops that what they remember of the icons is out of date.
file(TOUCH_NOCREATE ${share}/icons/hicolor)
