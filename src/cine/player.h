// The cinematic player: the list of events, the tick that it has reached, and the cameras that events move.
// cine_Tick advances it; sequences, the file reader and the editor fill and walk the list.
// Safe without a device.
#pragma once
#include "cine/cine.h"
#include "cine/event.h"

inline constexpr int CINE_CAMERAS = 4;   // 0 is the player's own view
inline constexpr Fixed CINE_FOV = 80 * FIXED_ONE;

struct CineCamera {
    FixedPose pose, before;   // now and a tick ago: a frame draws it between the two
};

enum CineEpilog { EPILOG_NONE = 0, EPILOG_WON = 1, EPILOG_FAILED = 2 };

struct CinePlayer {
    CineEvent *head = nullptr, *tail = nullptr;   // by their starts, equal ones as they were made
    int count = 0;
    int tick = -1;   // -1: before the first
    int end_tick = 0;
    bool playing = false;
    bool editing = false;   // the editor is open: frames show the list at this tick, though it does not play
    int editor_tick = 0;    // where the editor stands

    CineCamera cameras[CINE_CAMERAS];
    int primary = 0, saved_primary = 0;            // the camera that is shown, and the one that the file begins with
    int pip = 0;                                   // the second one, in a cross-fade
    bool pip_active = false, pip_coming = false;   // coming: it will take the first one's place
    float pip_fraction = 0;                        // 0 to 0.5, how much of the second one shows
    Fixed fov = CINE_FOV, pip_fov = CINE_FOV;

    bool bars_fading = false, bars_shown = false;
    float bars_alpha = 0;

    bool frame_drawn = false;
    bool fast_forward = false;
    CineEpilog epilog = EPILOG_NONE;
    int epilog_step = 0, epilog_ticks = 0, epilog_wait = 0;
};
extern CinePlayer cine_Player;

void cine_AdvanceTick();        // Begin, Update and End of what is active at the next tick
void cine_PrepareAll();         // after a list was built
void cine_FreeEvents();         // every event, and the file's name
void cine_Reset();              // back before the first tick, with the file's first camera and without bars
void cine_ComputeRange();       // end_tick
void cine_ShowTick(int tick);   // for the editor: nothing plays, and the list stands as it is at that tick
void cine_RefreshCameraFov();
FixedPose cine_GetPlayersView();   // camera 0, whichever is shown
