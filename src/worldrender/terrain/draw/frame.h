// The ground in a frame. The in-game frame, optics, snapshots and cinematics call these with their camera, in this
// order; drawing needs the graphics device and does nothing without one.
//     polytrn_FramePrepare       mirrors in the water, light
//     polytrn_PrepareFrameView   gets tiles and their pictures ready
//     sky_Draw
//     polytrn_RenderMainPass     sets viewport and camera, draws the ground
//     polytrn_DrawWaterPass      far side (0) and near side (1), between the two halves of the world
#pragma once

struct CameraFrustum;

// Hooks of the graphics modules. Textures load with a mission (pictures/textures.h), these with the device.
void polytrn_RestoreDeviceObjects();
void polytrn_ReleaseDeviceObjects();
void polytrn_OnDeviceReset();   // the buffers are new and empty

void polytrn_SetStartLights();   // at mission start
void polytrn_FramePrepare(const CameraFrustum& camera);
// Zoomed: looking through a scope or binoculars, so that more of the distance is fine.
void polytrn_PrepareFrameView(const CameraFrustum& camera, bool zoomed);
void polytrn_RenderMainPass(const CameraFrustum& camera, bool zoomed);
// `force` has the water drawn in the next frame even when none seems to be in sight.
void polytrn_DrawWaterPass(int side, bool force);

// Views of their own. The scales stretch the picture, for targets of another shape.
void polytrn_PrepareNightView(const CameraFrustum& camera, bool zoomed);   // coarse, unless through a scope
void polytrn_RenderSnapshotPass(const CameraFrustum& camera, float scaleX, float scaleY);
void polytrn_PrepareSmallView(const CameraFrustum& camera);      // coarse and bare: for a picture of a few dozen pixels
void polytrn_RenderCinematicView(const CameraFrustum& camera);   // gets ready, bit by bit, what a cut will show
void polytrn_RenderCinematicPass(const CameraFrustum& camera);
void polytrn_RenderCinematicPassScaled(const CameraFrustum& camera, float scaleX, float scaleY);

void polytrn_FlushDetailCache();   // paints every tile anew
