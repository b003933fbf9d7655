// What helps to aim: crosshair, target box, the pips of vehicles, and what scopes and binoculars read out.
#include "combat/player/aim/aim.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/states/states.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/subject.h"
#include "hud/toolkit/project.h"
#include "net/client/client.h"
#include "render/frame/frame.h"
#include "render/optics/optics.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/sides.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>

// A reference, not a copy: the functions below see whatever subject is set when they are called,
// and they only read it. Its pointers can be null, as when no weapon is in hand.
static const HudSubjectState& s = hud_Subject;

// --- The crosshair

static void DrawTargetBox() {
    // The friend's box is also skipped when target_box has no picture, because that one is its
    // fallback.
    if (!s.target || !s.target_shown || !hud_Textures.target_box.material) return;
    bool ownSide = AreComrades(s.target, s.person);
    FixedVec point;
    dcb_GetAimPoint(&point, s.target);
    HudProjection at = hud_ProjectToScreen(hud_AsDrawn(s.target, point));
    // Being a comrade or lying past a screen edge outranks the lock, so a locked target off the
    // screen still gets COLOUR_TEAM_2.
    uint32_t colour = ownSide || at.edges ? COLOUR_TEAM_2 : s.target_locked ? hud_GetTextColour() : COLOUR_GREY;
    const HudImage& box =
        ownSide && hud_Textures.friend_box.material ? hud_Textures.friend_box : hud_Textures.target_box;
    hud_DrawSprite(hud_ToVirtual(at.pixel), box, colour, KEEP_ON_SCREEN);
}

// Which of the weapon's six spreads counts.
static size_t SpreadIndex() {
    // Entries 0 to 2 of the weapon's spreads are for the bare eye and 3 to 5 for optics: crouched
    // behind a scope gives 1 + 3 = 4.
    enum { PRONE, CROUCHED, STANDING, STANCES };
    const PersonDcb& p = *s.person;
    size_t index = p.control & CONTROL_PRONE ? PRONE : p.control & CONTROL_CROUCH ? CROUCHED : STANDING;
    bool underWater = p.pose.position.z + p.eye_offset.z < envState.waterLevel;
    // The order of these overrides matters. Unsteady or under water, even a prone person counts as
    // standing, but a vehicle comes last and makes it crouched in any case.
    if ((p.flags & DCB_UNSTEADY) || underWater) index = STANDING;
    if (s.vehicle) index = CROUCHED;
    return render_IsViewingThroughOptics() ? index + STANCES : index;
}

float hud_GetCrosshairGap() {
    if (!cfg_Settings.xhair_spread || !s.weapon) return 0;
    Fixed degrees =
        charattr_GetCrosshairSpread(s.person, s.weapon->error[SpreadIndex()], render_IsViewingThroughOptics());
    // The spread's share of the field of view, applied to the screen's width: 2 degrees of 80 on
    // 1600 pixels give a gap of 40.
    return static_cast<float>(scr_Main.width) * math_ToFloat(degrees) / math_ToFloat(render_Camera.view.fov);
}

static bool HasJustHit() { return client_State.hit_notice > 0; }

static void DrawArms(HudPoint middle) {
    // Optics normally hide the arms. They stay for weapons with WF2_INSET, and for as long as a
    // hit notice lasts while a sighted zoom is set.
    bool staysInOptics = (s.weapon->flags2 & WF2_INSET) || (HasJustHit() && player_GetSightedZoom());
    if (!game_Options.crosshair || (render_IsViewingThroughOptics() && !staysInOptics)) return;
    const HudImage* picture = &hud_Textures.crosshair;
    uint32_t colour = HasJustHit() ? COLOUR_TEAM_2 : hud_Opaque(static_cast<uint32_t>(cfg_Settings.xhair_color));
    float gap = hud_GetCrosshairGap();
    // This comes after the picture, colour and gap are set, since it replaces all three: a driver
    // in the chase view sees neither the spread nor the hit colour.
    if (cam_View.mode == CAMERA_CHASE && s.Drives()) {
        picture = &hud_Textures.direction_guide;
        colour = hud_HalfBright(COLOUR_GREEN);
        gap = 0;
    }
    // The gap is in screen pixels but the pieces are placed in HUD units, so each axis is scaled
    // by itself. On a screen twice HUD_WIDTH, 40 pixels become 20 units across.
    float across = gap * HUD_WIDTH / static_cast<float>(scr_Main.width);
    float down = gap * HUD_HEIGHT / static_cast<float>(scr_Main.height);
    auto x = static_cast<float>(middle.x), y = static_cast<float>(middle.y);
    hud_DrawCrosshairPiece(PIECE_TOP, x, y - down, *picture, colour);
    hud_DrawCrosshairPiece(PIECE_BOTTOM, x, y + down, *picture, colour);
    hud_DrawCrosshairPiece(PIECE_LEFT, x - across, y, *picture, colour);
    hud_DrawCrosshairPiece(PIECE_RIGHT, x + across, y, *picture, colour);
    hud_DrawCrosshairPiece(PIECE_CENTRE, x, y, *picture, colour);
}

// From a copy of its state, so that drawing changes nothing.
static FixedPose MuzzleOf(DCB* gun, WeaponSlot state) {
    FixedPose muzzle = gun->pose;
    state.view_flags |= SLOT_FIXED_MUZZLE;
    wpn_GetMountMuzzlePosition(&muzzle, /*direction=*/nullptr, gun, &state);
    return muzzle;
}

// A mounted gun's own sight lies where its shot would hit. Which one it is depends on what the gun can reach.
static void DrawMountedSight() {
    // A picture set on the slot goes before the weapon's own.
    const HudImage& sight = s.slot->crosshair ? *s.slot->crosshair : s.weapon->crosshair;
    if (!s.vehicle || !sight.material) return;
    HudProjection at = hud_ProjectToScreen(hud_TraceAim(s.person, MuzzleOf(s.vehicle, *s.slot)).point);
    // A point behind the viewer has no useful place on the screen. Past any other edge the sight
    // is still drawn, in the other colour.
    if (at.edges & EDGE_BEHIND) return;
    hud_DrawSprite(hud_ToVirtual(at.pixel), sight, at.edges ? COLOUR_TEAM_2 : COLOUR_TEAM_1, KEEP_ON_SCREEN);
}

// Four diagonal strokes, each from 13 units out to 3 units out on both axes, which leaves the
// middle free.
static void DrawFriendTicks(HudPoint at) {
    constexpr int INNER = 3, OUTER = 13;
    for (int x : {-1, 1})
        for (int y : {-1, 1})
            scr_DrawLineVirtual(scr_Main, at.x + x * OUTER, at.y + y * OUTER, at.x + x * INNER, at.y + y * INNER,
                                COLOUR_TEAM_2);
}

void hud_DrawCrosshair() {
    // The weapon is checked here for DrawArms and DrawMountedSight, which use it without a check
    // of their own.
    if (hud_IsSpectating() || !s.weapon || !hud_IsGroupShown(HUDDECLUT_XHAIRS) || player_State.binoculars) return;
    DrawTargetBox();
    HudPoint aim = HUD_MIDDLE;
    // Only through the person's eyes is the aim the middle of the screen. Other cameras look from
    // elsewhere, so the point at AIM_REACH is projected. The arms and the friend ticks share the
    // result, while the mounted sight finds its own place.
    if (cam_View.mode != CAMERA_EYES)
        aim = hud_ToVirtual(hud_ProjectToScreen(sim_SetFiringOrigin(s.person, AIM_REACH)).pixel);
    if (s.weapon->flags2 & WF2_SHOW_HUD_PIP)
        DrawMountedSight();
    else
        DrawArms(aim);
    if (hud_AimsAtFriend()) DrawFriendTicks(aim);
}

// --- Pips

void hud_DrawTurretPip() {
    constexpr Angle IN_LINE = 0x800000;   // 0.7 degrees
    if (!s.slot) return;
    FixedPose gun;
    wpn_GetFireOrigin(&gun, s.person, s.slot);
    // The slot's elevation and parallax are corrected for first, so the comparison and the
    // projected point use the same angles.
    gun.pitch -= s.slot->zero_elevation;
    gun.yaw += s.slot->parallax;
    auto differ = [](Angle a, Angle b) { return a - b > IN_LINE || a - b < -IN_LINE; };
    // While yaw and pitch both agree with the vehicle's within IN_LINE, the pip rests exactly in
    // the middle, and small differences do not move it.
    HudPoint at = HUD_MIDDLE;
    if (differ(gun.yaw, s.vehicle->pose.yaw) || differ(gun.pitch, s.vehicle->pose.pitch))
        at = hud_ToVirtual(hud_ProjectToScreen(math_PointAhead(gun, AIM_REACH)).pixel);
    hud_DrawSprite(at, hud_Textures.turret_pip.material ? hud_Textures.turret_pip : hud_Textures.rocket_pip,
                   hud_GetTextColour());
}

void hud_DrawRocketPip() {
    if (player_State.binoculars || cam_View.mode != CAMERA_EYES) return;
    FixedPose nose = sim_GetDrawPose(s.vehicle);
    // Only objects that are a VehicleDcb have a gun pitch to add; for others the nose alone
    // counts.
    if (const VehicleDcb* vehicle = dcb_AsVehicle(s.vehicle)) nose.pitch += vehicle->gun_pitch;
    HudProjection at = hud_ProjectToScreen(math_PointAhead(nose, AIM_REACH));
    if (!at.edges) hud_DrawSprite(hud_ToVirtual(at.pixel), hud_Textures.rocket_pip, hud_GetTextColour());
}

// --- Where a lobbed round comes down

void hud_DrawImpactPoint() {
    // Both ends of the sight line are lifted, so that the ground right at them does not block it.
    constexpr FixedVec RAISED = {0, 0, 2 * FIXED_ONE};
    if (!s.weapon) return;
    if (wpn_HasFlag(s.slot, WF_LOLLYPOP)) {
        FixedVec way = s.impact_point - s.pose.position;
        // At least one metre, which keeps the division below from meeting zero. The marker's scale
        // is 2 up to 100 metres, 0.5 at 400, and 0.25 from 800 on.
        float metres = std::max(math_ToFloat(math_Length2D(way.x, way.y)), 1.0f);
        bool seen = polytrn_LineOfSight(s.pose.position + RAISED, s.impact_point + RAISED);
        // A point out of sight is still marked, only fainter.
        hud_DrawWorldMarker({.position = s.impact_point,
                             .scale = std::clamp(200 / metres, 0.25f, 2.0f),
                             .colour = hud_WithAlpha(0xFF0000, seen ? 255 : 0x60)});
    }
    if (wpn_HasFlag(s.slot, WF_SHOW_IMPACT_DIST))
        hud_DrawText(hud_Layout.impact_distance, txt_Fill(hud_Text("STROVER_DIST"), {s.impact_distance}), hud_Font,
                     hud_GetTextColour(), ALIGN_CENTRED);
}

// --- Binoculars and scopes

void hud_DrawRangeReadout() {
    static int shown = 0;   // it rolls towards the range, a step in each frame
    int range = std::clamp(s.range / FIXED_ONE, 1, AIM_REACH / FIXED_ONE), away = std::abs(range - shown);
    // Each step is smaller than the least distance it is used for, or equal to it at 1, so the
    // number never overshoots. From 0 to 150 it shows 111, 144, 147, 148, 149 and 150. It also
    // never falls below zero, so no minus sign reaches the digit strip.
    int step = away < 4 ? 1 : away < 12 ? 3 : away < 34 ? 11 : away < 112 ? 33 : 111;
    if (away) shown += range > shown ? step : -step;

    constexpr int LEFT = 486, TOP = 683, SIZE = 16, ADVANCE = 10;
    int x = LEFT;
    for (char digit : text_Format("%04d", shown)) {
        hud_DrawStripFrame(hud_Textures.digits, {x, TOP, x + SIZE, TOP + SIZE}, digit - '0');
        x += ADVANCE;
    }
}

// Where the last manned gun of the subject's vehicle points.
static bool FindSpottedPoint(FixedVec* point) {
    bool found = false;
    // Group 0 counts as no group.
    if (!s.vehicle || !s.vehicle->group) return false;
    for (DCB* member : mission_ObjectSets.lists[s.vehicle->group]) {
        VehicleDcb* gun = dcb_AsVehicle(member);
        // A gun counts only if its item is marked ITEM_EWEAP, it has a driver to trace for, and it
        // carries a weapon.
        if (!gun || !gun->item || !(gun->item->attrib & ITEM_EWEAP) || !gun->driver || !gun->gun.weapon) continue;
        *point = hud_TraceAim(gun->driver, MuzzleOf(gun, gun->gun)).point;
        // The search goes on, so a later gun overwrites the point. If none is found, the caller's
        // point is left untouched.
        found = true;
    }
    return found;
}

static void DrawSpottedPoint() {
    constexpr float RIM = 334;
    FixedVec point;
    if (!FindSpottedPoint(&point)) return;
    HudPoint at = hud_ToVirtual(hud_ProjectToScreen(point).pixel);
    auto dx = static_cast<float>(at.x - HUD_MIDDLE.x), dy = static_cast<float>(at.y - HUD_MIDDLE.y);
    float away = std::hypot(dx, dy);
    // Points outside a circle of RIM units are pulled back onto it along their own direction: an
    // offset of (400, 300) is 500 away and becomes (267, 200). The colour below goes by the
    // distance before this.
    if (away > RIM) at = HUD_MIDDLE + HudPoint{static_cast<int>(dx * RIM / away), static_cast<int>(dy * RIM / away)};
    uint32_t colour = away > RIM ? COLOUR_OFF_SCREEN : hud_GetTextColour();
    hud_DrawSprite(at, s.weapon->commanders, colour);
    scr_DrawLineVirtual(scr_Main, at.x, at.y, HUD_MIDDLE.x, HUD_MIDDLE.y, colour);
}

static std::string ZeroText() {
    constexpr int ZERO_AUTO = -1;
    int step = s.slot->zero_index;
    // Of the negative steps, -1 means automatic and the others mean no zero. From 0 up the step is
    // multiplied: step 3 with a zero_step of 100 shows 300.
    if (step < 0) return text_GetGameString("HUD", step == ZERO_AUTO ? "hud_scope_zero_auto" : "hud_scope_zero_none");
    return txt_Fill(text_GetGameString("HUD", "hud_scope_zero"), {step * s.weapon->zero_step});
}

void hud_DrawScopeReadouts() {
    if (!s.weapon || !render_IsViewingThroughOptics() || !player_IsViewThroughOptics()) return;
    uint32_t colour = hud_GetTextColour();
    if (s.weapon->flags1 & WF_SHOW_RANGE) {
        // Beyond AIM_REACH a fixed text replaces the number, and anything under one metre reads as
        // 1.
        std::string text = s.range > AIM_REACH ? hud_Text("STROVER_DIST1KM")
                                               : txt_Fill(hud_Text("STROVER_DIST"), {std::max(s.range / FIXED_ONE, 1)});
        // A weapon range of 0 means no limit here, so the colour then never changes.
        bool tooFar = s.weapon->range && s.weapon->range < s.range;
        hud_DrawText(hud_Layout.scope_range, text, hud_Font, tooFar ? COLOUR_TEAM_2 : colour);
    }
    if (s.weapon->flags1 & WF_SHOW_COMMANDER) DrawSpottedPoint();
    if (s.weapon->flags1 & WF_SHOW_ELEVATION) hud_DrawText(hud_Layout.scope_zero, ZeroText(), hud_Font, colour);
    if (player_GetScopedZoom())
        hud_DrawText(hud_Layout.scope_magnification,
                     txt_Fill(text_GetGameString("HUD", "hud_scope_mag"), {player_GetScopeMag()}), hud_Font, colour);
}
