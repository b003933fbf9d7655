#include "hud/frame.h"
#include "audio/game/loops.h"
#include "audio/game/sound.h"
#include "combat/player/player.h"
#include "combat/rules/spectator.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "hud/elements/elements.h"
#include "hud/map/map.h"
#include "hud/map/rings.h"
#include "hud/markers.h"
#include "hud/subject.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

SndTrigSet* hud_LockWarningSound;

static const HudSubjectState& s = hud_Subject;

static void SoundLockWarning() {
    constexpr int KEY = 255, HOLD_TICKS = 20, FULL_VOLUME = -1;
    if (game_IsPaused() || !snd_LockWarningTicks) return;
    snd_LoopObjectSound(player_Local, hud_LockWarningSound, player_Local->pose.position, KEY, HOLD_TICKS,
                        /*pitch=*/FIXED_ONE, FULL_VOLUME, /*velocity=*/nullptr, /*divisor=*/0);
}

static void DrawPips() {
    const ItemDef* item = s.vehicle ? s.vehicle->item : nullptr;
    if (!item) return;
    if ((item->attrib & ITEM_EWEAP) && s.seat_kind == MOUNT_DRIVER) hud_DrawRocketPip();
    if (item->attrib2 & ITEM2_IS_TURRET) hud_DrawTurretPip();
}

// Which of weapon, stance and vehicle show depends on the seat.
static void DrawWeaponAndStance() {
    constexpr int LAST_HAND_CATEGORY = 9;
    bool group = hud_IsGroupShown(HUDDECLUT_WPNGRP);
    bool weapon = s.Drives() ? s.weapon && s.weapon->category > LAST_HAND_CATEGORY : group;
    if (s.Drives()) hud_DrawGear(/*aboveWeapon=*/weapon);
    if (group || s.Drives() || s.seat_kind == MOUNT_PASSENGER) {
        hud_DrawStance();
        if (s.vehicle) hud_DrawCrewDiagram();
    }
    if (!weapon) return;
    hud_DrawAmmoAndWeaponName();
    hud_DrawClipIcons();
    hud_DrawWeaponIcon();
}

static void DrawSpectatedPlayer() {
    PersonDcb* followed = dcb_AsPerson(spectator_State.target);
    if (spectator_State.mode == SPECTATE_FREE || !followed || !followed->item) return;
    HudSubjectState own = hud_Subject;
    sim_FillHudSubjectState(&hud_Subject, followed);
    if (hud_IsGroupShown(HUDDECLUT_DMGBAR)) hud_DrawHealthBar();
    if (hud_IsGroupShown(HUDDECLUT_TEAMID)) hud_DrawTeamStatus();
    hud_Subject = own;
}

static void hud_DrawElements() {
    if (hud_IsSpectating()) return DrawSpectatedPlayer();
    hud_DrawSpriteAt(hud_Layout.static_frame.at, hud_Layout.static_frame.picture, PICTURE_WHITE);
    if (hud_IsGroupShown(HUDDECLUT_DMGBAR)) hud_DrawHealthBar();
    DrawWeaponAndStance();
    hud_DrawHeatBar();
    hud_DrawStatusIcons();
    hud_DrawCargoIcon();
    if (hud_IsGroupShown(HUDDECLUT_CLOCK)) {
        hud_DrawClock();
        hud_DrawPlayerCount();
    }
    if (hud_IsGroupShown(HUDDECLUT_ALTGRP) && s.flies) hud_DrawAglScale();
    hud_DrawUsePrompts();
    if (hud_GetWaypointsShown() && hud_IsGroupShown(HUDDECLUT_WAYPOINT) && game_Start.game_type != GAMETYPE_AAS)
        hud_DrawWaypointInfo();
    if (hud_IsGroupShown(HUDDECLUT_PWRBAR)) hud_DrawPowerBar();
    if (hud_IsGroupShown(HUDDECLUT_TEAMID)) hud_DrawTeamStatus();
    if (hud_IsGroupShown(HUDDECLUT_HUDLS)) hud_DrawWeaponSlots();
}

static void DrawAll() {
    bool playing = !hud_IsSpectating();
    hud_DrawModels();
    hud_DrawGameInfo();
    DrawPips();
    hud_DrawCrosshair();
    hud_DrawElements();
    hud_DrawFlagCarrier();
    hud_DrawSpectatorLabel();
    if (playing && player_State.binoculars) hud_DrawRangeReadout();
    if (playing && !player_State.binoculars) hud_DrawScopeReadouts();
    hud_DrawTakeoverMarkers();
    hud_DrawTakeoverPanels();
    hud_DrawBlipMarkers();
    hud_DrawVehicleScreen();
    if ((game_Options.show_gun & 2) && hud_IsGroupShown(HUDDECLUT_SPINMAP)) hud_DrawCornerMap();
    if (game_Options.friendly_tags != TAGS_OFF) hud_DrawNameTags();
    hud_DrawMessageLog();
    hud_DrawOrders();
    if (playing) hud_DrawTakeoverDialog();
    hud_DrawImpactPoint();
}

bool hud_DrawFrame() {
    if (game_Session.game_over || !player_Local || player_State.flash) return false;
    sim_FillHudSubjectState(&hud_Subject, player_Local);
    if (game_Options.hud_detail == DECLUTTER_ALL) {
        hud_DrawSpectatorLabel();
        return false;
    }
    hud_TickMessageTimers(game_TickCount);
    hud_UpdateAglColour();
    if (!hud_IsSpectating()) {
        hud_AgeDirMarkers(game_TickCount, s.pose);
        SoundLockWarning();
    }
    if (!(hud_GetDisplayFlags() & HUD_SHOW_ELEMENTS) || hud_MapCoversView()) return false;
    DrawAll();
    return true;
}
