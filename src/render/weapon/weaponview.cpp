/*
 * Draws the player's own weapon in front of the finished view, and the sight pictures over it. The
 * model is drawn in two layers, solid parts and fire, each a pass of its own with its own near
 * plane and field of view, flushed before the view's settings are put back. Sight pictures are
 * loaded when first needed, moved by the zeroing of the scope, and kept until player_FreeAmmoHud
 * releases them.
 */
#include "render/weapon/weaponview.h"
#include "combat/player/aim/aim.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/weapons/states/states.h"
#include "game/game.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "gfx/variants/variants.h"
#include "render/frame/frame.h"
#include "render/frame/world.h"
#include "render/lights/lights.h"
#include "render/objects/light.h"
#include "render/optics/optics.h"
#include "render/queue/queue.h"
#include "render/screen/screen.h"
#include "world/models/animmap.h"
#include "world/models/files/bones.h"
#include "world/models/pose/subobjects.h"
#include "world/objects/avatars.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <set>

static constexpr float NEAR_PLANE = 0.05f;   // metres

// Somebody at the wheel or at a gun has their hands there, unless the vehicle leaves them their own weapon.
static bool HasHandsForIt() {
    // Reads player_Local unchecked; DrawLayer tests it before it gets here. Passengers in other
    // seats keep their hands free.
    int seat = player_Local->mount_kind;
    if (seat != MOUNT_DRIVER && seat != MOUNT_GUNNER && seat != MOUNT_DRIVER_ONLY) return true;
    const DCB* mount = player_Local->mounted_on;
    return mount && mount->item && mount->item->attrib & ITEM_EWEAP && !(mount->item->attrib & ITEM_PLAYER_CONTROL);
}

// An emplaced weapon is shown even if the player has switched the gun off in the options; other
// weapons need the lowest bit of show_gun.
static bool IsInView(const WeaponDef* w) {
    if (!w || !w->gfx1 || w->gfx1->levels.empty() || !HasHandsForIt()) return false;
    if (player_IsInsetWeapon() && render_IsViewingThroughOptics()) return false;
    return w->flags1 & WF_EMPLACED || game_Options.show_gun & 1;
}

enum class Layer { SOLID, FIRE };   // parts that are blended altogether are its fire

static bool IsIn(Layer layer, const RModelSubObj& part) {
    // A part with both kinds of strips, or with none, counts as solid, so each part belongs to
    // exactly one layer.
    bool isFire = part.stripCount == 0 && part.stripCount2 > 0;
    return isFire == (layer == Layer::FIRE);
}

// The weapon's animation moves its parts; without one they keep together.
static const Mat4* PoseParts(const WeaponDef* w, const RModel& level, Layer layer) {
    // Shared by all calls: the result holds only until the next one, so the queue must be flushed
    // before another layer is posed. A level may have at most MODEL_SUB_OBJECTS parts.
    static Mat4 parts[MODEL_SUB_OBJECTS];
    PosedPart plan[MODEL_SUB_OBJECTS];
    int count = 0;
    for (const RModelSubObj& part : level.subObjects) {
        parts[count] = math_FloatIdentity();
        plan[count++] = {part.pivot, part.bone};
    }
    if (w->anim) bone_PoseSubObjects(w->anim->player, plan, count, parts);
    // The corner element serves as a switch, 1 for parts of this layer and 0 for the others. It is
    // set after the posing, which writes to the same matrices.
    for (int i = 0; i < count; ++i) parts[i].m[3][3] = IsIn(layer, level.subObjects[static_cast<size_t>(i)]) ? 1 : 0;
    return parts;
}

static void DrawLayer(float scaleY, Layer layer) {
    const WeaponDef* w = player_Weapon();
    if (!player_Local || !IsInView(w)) return;
    RModel& level = w->gfx1->levels[0];
    if (std::ranges::none_of(level.subObjects, [layer](const RModelSubObj& part) { return IsIn(layer, part); })) return;
    const ViewRecord& view = render_Camera.view;
    // Right and bottom are inclusive: 0 to 639 is 640 pixels wide.
    int width = view.right - view.left + 1, height = view.bottom - view.top + 1;
    // Filled in before the transform is updated; the matrix and muzzle are read from player_Muzzle
    // only after that. A view of 640 by 480 with scaleY 1 gives 0.75.
    player_Muzzle.aspect = scaleY * static_cast<float>(height) / static_cast<float>(width);
    player_UpdateMuzzleTransform();

    gsys_SetViewportNear(view.left, view.top, width, height);
    // The weapon is so close to the eye that an ordinary near plane could cut into it. The old
    // value is put back at the end for whatever is drawn next.
    float nearBefore = gsys_SetNearPlane(NEAR_PLANE);
    gsys_SetCamera(render_Camera.viewMatrix, w->renderfov, 1, scaleY);
    render_SetupLighting(false);

    FixedMatrix place = player_Muzzle.matrix;
    math_SetFixedTranslation(&place, player_Muzzle.muzzle);
    Mat4 world = math_FixedMatrixToFloat(place);
    uint32_t flags = render_PushObjectState(player_Local) | SUBMIT_NO_GLOW;
    ComboObj::SetRegistersOf(*player_Local);   // the sleeves are their own, not those of whom was drawn last
    ctrlreg_Set(REG_HEAT_GLOW, std::min(wpn_GetHeatLevel(player_Slot()), HEAT_FULL));
    render_QueueModel(&level, PoseParts(w, level, layer), &world, flags);
    // Must come before the state is popped and the near plane restored, since the queued model is
    // drawn only here and with what is set now.
    RenderQueue::Flush(QUEUE_ALL);
    render_PopState();
    light_SetOwnerFilter(/*object=*/nullptr, 0);

    gsys_SetNearPlane(nearBefore);
    gsys_SetViewport(view.left, view.top, width, height);
}

// Unlike the two below, this takes its vertical scale from the caller and draws for a dead player
// too.
void player_DrawWeaponModel(float scaleY) { DrawLayer(scaleY, Layer::SOLID); }

static bool HoldsWeapon() { return player_Local && !(player_Local->flags & DCB_DEAD); }

void player_DrawWeaponView() {
    if (HoldsWeapon()) DrawLayer(gsys_GetAspectScale(), Layer::SOLID);
}

void player_DrawWeaponFire() {
    if (HoldsWeapon()) DrawLayer(gsys_GetAspectScale(), Layer::FIRE);
}

// --- Over the picture --------------------------------------------------------------------------------------------

// Down for each step that the scope is zeroed to.
static int Slide(const WeaponDef* w, const WeaponSlot* slot, const SightElement& s) {
    if (!s.slides) return 0;
    int step = w->zero_step ? w->zero_step : 25;
    int n = slot->zero_index;
    // Index 0 means that the player has not chosen, so the weapon's default applies, rounded down
    // to 25 and turned into steps: 110 becomes 100, which is 4 steps of 25 or 2 of 50.
    if (n == 0 && w->zero_default) n = game_Options.no_zeroing ? 0 : w->zero_default / 25 * 25 / step;
    // A negative index follows the aim: at 320 m with steps of 100 it gives 3, but no more than
    // zero_count.
    if (n < 0) n = std::max(std::min((player_Aim.range >> 16) / step, w->zero_count), 0);   // by what they look at
    return s.slide * n;
}

// Loaded when it is first seen.
static bool Load(SightElement* s) {
    if (s->image.material || s->image.file.empty()) return s->image.material;
    uint32_t flags = game_Video.object_texdetail <= 1 ? TEX_COMPRESS_FINE | TEX_CLAMP : TEX_CLAMP;
    s->image.texture = gsys_LoadTexture(s->image.file, 0, flags);
    if (s->image.texture)
        s->image.material = Ghw::CreateMaterialTC(s->image.texture, static_cast<int>(s->material_mode));
    // An empty name makes later calls return null at once, instead of trying the disk for every
    // picture drawn.
    if (!s->image.material) s->image.file.clear();   // asked once
    return s->image.material;
}

static void DrawSight(const SightElement& s, int slide) {
    float left = static_cast<float>(s.x), top = static_cast<float>(s.y + slide);
    float width = static_cast<float>(s.w), height = static_cast<float>(s.h);
    if (s.scales) {
        // Shrinks the picture about its centre. Setting 0 gives half size and 2 full size: at
        // half, a width of 100 becomes 50 and the left edge moves in by 25.
        float part = static_cast<float>(player_State.sights_dot + 2) / 4;
        left += width * (1 - part) / 2;
        top += height * (1 - part) / 2;
        width *= part;
        height *= part;
    }
    ScreenRectF r = {left, top, left + width, top + height};
    scr_VirtualRectToScreenF(scr_Main, &r);
    scr_FitToView(scr_Main, &r.top, &r.bottom);
    Ghw::SelectMaterial(s.image.material, MODE_OVER_ALL);
    Ghw::SetColor(0xff808080);
    Ghw::SetAlphaTest(25);   // a tenth
    Ghw::DrawQuad({0, 0, 1, 1}, {r.left, r.top, r.right, r.bottom});
}

// True if at least one sight picture was drawn; sights whose picture cannot be loaded are passed
// over.
bool player_DrawAmmoHud() {
    WeaponDef* w = player_Weapon();
    if (!w) return false;
    bool any = false;
    for (int i = 0; i < w->sights_count; ++i) {
        SightElement& sight = w->sights[static_cast<size_t>(i)];
        if (!Load(&sight)) continue;
        DrawSight(sight, Slide(w, player_Slot(), sight));
        any = true;
    }
    return any;
}

// The file names are kept, so Load fetches the pictures again when they are next needed. Materials
// go first, because they were made from the textures, and the set frees a shared texture only
// once.
void player_FreeAmmoHud() {
    std::set<GTexture*> textures;   // weapons may share a picture
    for (int id = 0; id < WEAPONS_MOST; ++id)
        for (SightElement& sight : wpn_GetRow(id)->sights) {
            if (sight.image.material) Ghw::FreeMaterial(sight.image.material);
            if (sight.image.texture) textures.insert(sight.image.texture);
            sight.image.material = nullptr;
            sight.image.texture = nullptr;
        }
    for (GTexture* texture : textures) Ghw::FreeTexture(texture);
}
