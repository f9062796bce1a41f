#pragma once

// The formats in which cameras and recorders write, by FFmpeg's names. Nothing else is ever opened: above all
// no playlists and no image sequences, which make a reader open other files.
constexpr char mediaFormats[] = "mov,mxf,mpegts,avi,matroska,wav,w64,aiff,mp3,flac,caf,cine,r3d";
