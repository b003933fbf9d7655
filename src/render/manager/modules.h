// The lists of the graphics modules: what each one makes and frees, in the order that they rely on. A new module adds
// its lines on both sides. The graphics manager runs the lists, and only when there is a device.
#pragma once

// From the display mode on until the program ends: buffers that everybody shares, effects.
void gfxmgr_CreateSharedObjects();
void gfxmgr_ReleaseSharedObjects();

// For a mission, in this order. `first` is where the loading bar stands, in percent.
void gfxmgr_CreateTargets(int first);
void gfxmgr_RestoreBuffers(int first);               // those that a reset empties
void gfxmgr_LoadMedia(int first, bool reloadOnly);   // textures and shaders
// And back. To keep the media is for a caller who also keeps all textures and materials; no mission end does.
void gfxmgr_UnloadMedia(bool keep);
void gfxmgr_InvalidateBuffers();
void gfxmgr_DestroyTargets();

// What a device reset empties is released and made again. For Ghw::SetResetCallbacks: one pair while the menus run,
// the other in a mission.
void gfxmgr_PreResetMenu();
void gfxmgr_PostResetMenu();
void gfxmgr_PreResetGame();
void gfxmgr_PostResetGame();
