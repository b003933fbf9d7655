#include "cine/player.h"
#include "audio/game/sound.h"
#include "cine/events/cameras.h"
#include "cine/file.h"
#include "cine/fonts.h"
#include "cine/sequences.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "input/input.h"
#include "render/frame/screenshot.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <utility>

CinePlayer cine_Player;
static CinePlayer& p = cine_Player;

// --- Whose camera it is

// While a cinematic's camera is shown the view camera is in a mode of its own, so that nothing takes it for the
// player's eyes: they have a body, and neither goggles nor a scope.
static int playersMode = CAMERA_EYES;
static void PlaceCamera() {
    bool taken = cine_IsCameraActive();
    if (taken == cam_View.free) return;
    if (taken) playersMode = cam_View.mode;
    cam_View.mode = taken ? CAMERA_CINEMATIC : playersMode;
    cam_View.free = taken;
}

FixedPose cine_GetPlayersView() {
    if (!cam_View.free) return cam_View.pose;
    ViewCamera shown = cam_View;
    cam_View.free = false;
    cam_View.mode = playersMode;
    cam_UpdateView();
    return std::exchange(cam_View, shown).pose;
}

bool cine_IsCameraActive() { return p.playing && p.primary != 0; }

FixedPose cine_GetCameraPose() {
    if (p.primary != 0) return sim_GetDrawPose(p.cameras[p.primary].before, p.cameras[p.primary].pose);
    return player_Local ? player_Local->pose : FixedPose{};
}

// --- The end

// The end screens are built while they play, so until they are left there is no end.
static bool CheckEnd() {
    if (!p.playing) return false;
    cine_ComputeRange();
    if (p.epilog != EPILOG_NONE || p.tick < p.end_tick) return true;
    p.playing = false;
    if (loop_IsFilming()) loop_ToggleFilm();
    if (p.fast_forward) inp_ClearControls();   // the key that skipped it is no shot
    p.fast_forward = false;
    PlaceCamera();
    return false;
}

bool cine_IsPlaying() { return CheckEnd(); }
bool cine_IsFastForward() { return p.fast_forward; }

void cine_ComputeRange() {
    p.end_tick = 0;
    for (const CineEvent* e = p.head; e; e = e->next) p.end_tick = std::max(p.end_tick, e->start + e->duration);
}

// --- A tick

void cine_AdvanceTick() {
    ++p.tick;
    for (CineCamera& camera : p.cameras) camera.before = camera.pose;
    for (CineEvent* e = p.head; e; e = e->next) {
        if (!e->IsActive(p.tick)) continue;
        int passed = p.tick - e->start;
        e->progress = e->duration ? static_cast<float>(passed) / static_cast<float>(e->duration) : 1;
        if (passed == 0) e->Begin();
        e->Update();
        if (passed == e->duration) e->End();
    }
}

void cine_Tick() {
    if (!p.playing) return;
    cine_AdvanceTick();
    bool isDrawn = game_Session.undrawn_ticks < TICKS_PER_SECOND;
    if (!isDrawn) {   // nor does a frame notice the end
        p.frame_drawn = true;
        CheckEnd();
    }
    if (p.epilog == EPILOG_WON) cine_BuildEpilog();
    if (p.epilog == EPILOG_FAILED) cine_BuildFailedScreen();
    PlaceCamera();
}

// --- Start and stop

void cine_Start(std::string_view fileName) {
    p.playing = true;
    p.fast_forward = p.bars_fading = p.bars_shown = false;
    p.epilog = EPILOG_NONE;
    cine_SetFileName(fileName);
    cine_File.editor_flags = 0;   // those of the last file are nothing to this one
    if (cine_FileExists(fileName)) cine_Load(fileName);
}

void cine_ResetTick() { p.tick = -1; }
void cine_EmptyHook() {}

void cine_PrepareAll() {
    for (CineEvent* e = p.head; e; e = e->next) e->Prepare();
}

void cine_FreeEvents() {
    p.epilog = EPILOG_NONE;
    while (p.head) cine_DeleteEvent(p.head);
    cine_FreeFont(0);
    cine_SetFileName("");
}

void cine_Stop() {
    snd_UnmuteEffects();
    cine_FreeEvents();
    cine_FreeFonts();
    p.playing = p.fast_forward = false;
    PlaceCamera();
    p = {.editing = p.editing, .editor_tick = p.editor_tick};
}

void cine_Reset() {
    p.primary = p.saved_primary;
    p.tick = -1;
    p.pip = 0;
    p.pip_active = p.bars_fading = p.bars_shown = false;
    cine_RefreshCameraFov();
}

void cine_ShowTick(int tick) {
    p.playing = p.fast_forward = false;
    PlaceCamera();
    cine_Reset();
    do cine_AdvanceTick();
    while (p.tick < tick);
}

// --- What it keeps from the player

// The author walks and looks about; all else is for the editor's dialogs.
static bool IsForAuthor(int command) {
    bool moves = command >= ACTION_LEAN_RIGHT && command <= ACTION_LOOK_AROUND_RIGHT;
    return (moves && command != ACTION_FIRE && command != ACTION_THROW) || command == ACTION_CINE_EDITOR;
}

int cine_FilterCommand(int command, int kind) {
    if (p.editing) return !IsForAuthor(command);
    if (!cine_IsCameraActive()) return 0;
    switch (command) {
    case ACTION_FIRE:
    case ACTION_JUMP:
        if (kind != INPUT_RELEASED && p.epilog == EPILOG_NONE) p.fast_forward = true;
        [[fallthrough]];
    case ACTION_PAUSE:
        game_Flags &= ~GAME_PAUSED;
        return 1;
    case ACTION_BACK:
    case ACTION_FORWARD:
    case ACTION_STRAFE_LEFT:
    case ACTION_STRAFE_RIGHT:
    case ACTION_LOOK_PITCH:
    case ACTION_LOOK_HEADING:
    case 174:   // without a name, in old recordings
        return p.epilog == EPILOG_NONE;
    default:
        return 0;
    }
}
