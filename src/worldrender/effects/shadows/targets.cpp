// The casters as their light sees them: black on white, one picture for each of the best.
#include "game/role.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/objects/transforms.h"
#include "render/queue/queue.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/parts.h"
#include "worldrender/effects/shadows/parts.h"
#include <algorithm>

// The frame counter also runs through frames in which nothing is drawn. It only serves IsItsTurn,
// which looks at its low bits, so a wrap does no harm.
static struct {
    GTexRT* pictures[SHADOW_TARGETS] = {};
    uint32_t frame = 0;
} targets;

// Null for a caster that is ranked without a picture of its own, whose target is negative.
GTexture* shadow_GetPicture(const ShadowCaster& caster) {
    return caster.target >= 0 ? targets.pictures[caster.target] : nullptr;
}

// Two of each size: the nearest casters get the largest.
void shadow_CreateTargets() {
    shadow_DestroyTargets();
    int level = shadowTable.level;
    if (level < 1 || shadowTable.kind == SHADOW_BLOBS || !Ghw::GetDevice()) return;
    // The shift halves the size after each pair, and 32 is the floor. At level 1 the sizes run
    // 256, 256, 128, 128, 64, 64, 32, 32, and the ninth would be 256 >> 4 = 16 but stays at 32.
    int base = level == 1 ? 256 : level < 4 ? 512 : 1024;
    for (int i = 0; i < SHADOW_TARGETS; ++i) {
        int size = std::max(base >> (i / 2), 32);
        targets.pictures[i] = Ghw::CreateTarget(size, size);
        targets.pictures[i]->SetFlags(TEX_CLAMP);
    }
}

void shadow_DestroyTargets() {
    for (GTexRT*& picture : targets.pictures) {
        if (picture) Ghw::FreeTarget(picture);
        picture = nullptr;
    }
}

// At low levels a picture is drawn anew every eighth, fourth or second frame, never all in the same one.
static bool IsItsTurn(const ShadowCaster& c) {
    // One mask for each level: a caster's turn comes when the low bits of the frame equal those of
    // its slot. At level 2 the mask is 3, so slot 5 is drawn in frames 1, 5, 9 and so on. From
    // level 3 the player and what he is mounted on don't wait.
    static constexpr uint32_t MASKS[] = {7, 7, 3, 1, 0};
    int level = std::min(shadowTable.level, 4);
    bool own = c.player || (player_Local && c.object == player_Local->mounted_on);
    // The slot comes from the address, so `c` must refer to the entry in the table itself; a copy
    // would give a meaningless number.
    auto slot = static_cast<uint32_t>(&c - shadowTable.casters.data());
    return c.newTarget || (own && level >= 3) || ((targets.frame ^ slot) & MASKS[level]) == 0;
}

static void DrawModel(DCB* object, const GpmModel* shown, uint32_t flags) {
    auto* model = const_cast<GpmModel*>(shown);
    if (!model || model->levels.empty()) return;
    // The third level of detail serves, or the last one if the model has fewer. An item's own draw
    // function goes before that of the level.
    int index = std::min(static_cast<int>(model->levels.size()) - 1, 2);
    RModel& level = model->levels[static_cast<size_t>(index)];
    DrawFunction draw = object->item && object->item->draw ? object->item->draw : level.draw;
    if (draw) draw(&level, flags, object, index);
}

// People consist of a body and a head, and carry a weapon.
static void DrawObject(DCB* object) {
    if (object->flags & DCB_HIDDEN) return;
    const PersonDcb* person = dcb_AsPerson(object);
    if (!person) return DrawModel(object, sim_GetShownModel(object), 0);
    const ComboObj* combo = person->combo;
    // The head is drawn only if the combo has a body too. Without one the model shown stands for
    // the whole person.
    if (combo && combo->body) DrawModel(object, combo->head, 0);
    DrawModel(object, combo && combo->body ? combo->body : sim_GetShownModel(object), DRAW_WITH_WEAPON);
}

// With whoever sits in it and the guns it carries.
static void DrawGroup(const ShadowCaster& c) {
    DrawObject(c.object);
    if (c.person) return;
    for (PersonDcb& person : dcb_People())
        if (person.item_index && person.mounted_on == c.object && shadow_IsSeated(&person)) DrawObject(&person);
    // Group 0 means none. Of the others in the group only direct children of this object are
    // drawn.
    if (!c.vehicle || !c.object->group) return;
    for (DCB* member : mission_ObjectSets.lists[c.object->group])
        if (member != c.object && member->parent == c.object) DrawObject(member);
}

// Beyond the picture's edge its last pixels go on for ever: they must be light.
static void DrawRim(int size) {
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL | MODE_NO_LIGHTING);
    Ghw::SetColor(0x00ffffff);
    Ghw::SetDrawDepth(0);
    int last = size - 1;
    Ghw::MoveTo(0, 0);
    for (GhwPoint p : {GhwPoint{last, 0}, {last, last}, {0, last}, {0, 0}}) Ghw::LineTo(p);
}

static void RenderPicture(const ShadowCaster& c) {
    constexpr float CLEAR_AT = 0.99995f;
    GTexRT* picture = targets.pictures[c.target];
    // If the target can't be selected, nothing has been changed yet and the old picture stays.
    if (!picture || Ghw::SelectTarget(picture, c.lamp ? 0xffffffff : 0x00ffffff, CLEAR_AT) != 0) return;
    bool opened = Ghw::BeginScene() == 0;

    Vec3 at = math_FixedToFloatVec(c.centre);
    float half = c.HalfSize();
    gsys_SetProjection(c.light, half);
    // Both matrices are read from gsys_Camera, so gsys_SetProjection has to come first. The
    // translation puts the caster's centre at the origin, in the middle of the picture.
    gsys_SetViewProjection(math_MulFloatMatrix(math_FloatTranslation(-at.x, -at.y, -at.z), gsys_Camera.view),
                           gsys_Camera.projection);
    Vec3 way = math_Normalize(c.light);
    // A plane that turns a place into its depth along the light: 0.5 at the centre, 0 and 1 at
    // half a picture before and behind it. With half = 2, a point 1 further along the light gets
    // 0.5 + 1/4 = 0.75.
    const float depth[4] = {way.x / (2 * half), way.y / (2 * half), way.z / (2 * half),
                            0.5f - math_Dot(way, at) / (2 * half)};
    RenderQueue::SetDepthMaskPlane(depth);
    RenderQueue::SetCollectGlow(false);
    render_PushState().flags = c.lamp ? STATE_LIGHT_SHADOW : STATE_SUN_SHADOW;
    DrawGroup(c);
    // What the models have queued must be drawn while this target, the depth plane and the pushed
    // state still hold.
    RenderQueue::Flush(QUEUE_ALL);
    render_PopState();
    RenderQueue::SetCollectGlow(true);

    DrawRim(picture->width);
    if (opened) Ghw::EndScene();
    Ghw::DeselectTarget(picture);
}

void shadow_RenderCasters(const FixedPose& camera, bool enabled) {
    ++targets.frame;
    if (!enabled || shadowTable.level < 1 || !Ghw::GetDevice()) return;
    // The order counts: casters are updated under the new light, then ranked. All of the best get
    // a grid, also those without a picture and those whose picture waits for its turn.
    shadow_UpdateLight();
    for (ShadowCaster& c : shadowTable.casters) shadow_UpdateCaster(&c);
    std::span<ShadowCaster* const> best = shadow_RankCasters(camera);
    for (ShadowCaster* c : best) shadow_LayGrid(c);

    Ghw::SetFogMode(8 | 2);
    Ghw::SaveRenderTarget();
    for (const ShadowCaster* c : best)
        if (c->target >= 0 && IsItsTurn(*c)) RenderPicture(*c);
    Ghw::RestoreRenderTarget();
    Ghw::ResetStateCache();
}
