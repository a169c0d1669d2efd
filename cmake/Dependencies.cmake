# Everything comes from the packages listed in scripts/packages.
find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)
find_package(ZLIB REQUIRED)
find_package(GTest REQUIRED)
find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Widgets OpenGLWidgets Network DBus Svg QuickWidgets WebEngineCore WebEngineWidgets Test)
set(CMAKE_AUTOMOC ON)
# What later versions deprecate has no substitute in the oldest.
add_compile_definitions(QT_WARN_DEPRECATED_UP_TO=0x060400)

# The HTTP library's headers call libcrypto by themselves.
foreach(library IN ITEMS
    avformat:libavformat avcodec:libavcodec avutil:libavutil swresample:libswresample
    flac:flac amrnb:opencore-amrnb soundtouch:soundtouch curl:libcurl rtmp:librtmp
    pulse:libpulse sqlite:sqlite3 cryptopp:libcrypto++ taglib:taglib uchardet:uchardet
    minizip:minizip qrencode:libqrencode httplib:cpp-httplib:libcrypto x11:x11 xcb:xcb xkb:xcb-xkb xtest:xcb-xtest zbar:zbar)
  string(REPLACE ":" ";" packages ${library})
  list(POP_FRONT packages name)
  pkg_check_modules(${name} REQUIRED IMPORTED_TARGET GLOBAL ${packages})
  add_library(Lib::${name} ALIAS PkgConfig::${name})
endforeach()
# Its -D_REENTRANT, of no use for long, would keep the precompiled header out.
set_target_properties(PkgConfig::pulse PROPERTIES INTERFACE_COMPILE_OPTIONS "")
