# What `cmake --install` installs: the programs, and what they need besides packages. The target "programs" builds it.

set(programs plotvista plotvista-mkmap plotvista-receiver plotvista-solve)
add_custom_target(programs DEPENDS ${programs} maps)
install(TARGETS ${programs} DESTINATION bin)
install(FILES ${CMAKE_BINARY_DIR}/maps/basemap.vxb data/maps/detail_layers.txt DESTINATION share/plotvista-maps)
# The notices of the fonts go with every copy of the program.
install(FILES data/fonts/README.md DESTINATION share/doc/plotvista RENAME fonts.md)

foreach(size IN LISTS PLOTVISTA_ICON_SIZES)
  install(FILES ${CMAKE_BINARY_DIR}/icons/${size}.png DESTINATION share/icons/hicolor/${size}x${size}/apps
          RENAME plotvista.png)
endforeach()
install(FILES data/artwork/plotvista.svg DESTINATION share/icons/hicolor/scalable/apps)
install(SCRIPT cmake/InstallMenuEntry.cmake)

# The list that CMake writes at the end. One that root has left could not be written again by the user.
install(CODE "file(REMOVE [[${CMAKE_BINARY_DIR}/install_manifest.txt]])")
