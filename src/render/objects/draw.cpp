#include "render/objects/draw.h"
#include "game/game.h"
#include "game/role.h"
#include "render/faces/faces.h"
#include "render/frame/world.h"
#include "render/lights/lights.h"
#include "render/models/debugview.h"
#include "render/objects/light.h"
#include "render/objects/transforms.h"
#include "render/queue/queue.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "world/env/environment.h"
#include "world/objects/avatars.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/husks.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/camera.h"
#include "world/terrain/data/description.h"
#include "worldrender/terrain/foliage/foliage.h"
#include <algorithm>

// ---- One object ----

int render_SelectLod(const GpmModel& model, Fixed radius) {
    auto scaled = static_cast<int64_t>(static_cast<double>(radius) * render_View.detailScale);
    int last = static_cast<int>(model.levels.size()) - 1, i = 0;
    auto switchAt = [&](int level) { return model.levels[static_cast<size_t>(level)].switchDistance; };
    while (i < last && scaled <= switchAt(i)) ++i;
    // The coarsest is only for what is small on any screen.
    if (i > 0 && (i == last || switchAt(i) == 0) && radius > switchAt(i - 1)) --i;
    return i;
}

float render_UpdateHuskFade(DCB* object) {
    auto set = [](int number, float v) {
        ctrlreg_Set(REG_HUSK_FADE + number, static_cast<int32_t>(std::clamp(v, 0.0f, 1.0f) * 65536));
    };
    HuskFade fade = dcb_GetHuskFade(object);
    set(0, fade.whole);
    for (int i = 0; i < HuskFade::STAGES; ++i) set(i + 1, fade.stages[i]);
    return fade.whole;
}

// What one rides in is looked at for long, and from near: it has all its parts, however low the detail is, and so have
// its guns and who is on it. Who gets out sees none of them vanish while it is large in the picture.
static bool IsOwnVehicle(const DCB* object, Fixed radius) {
    constexpr Fixed LARGE = 64 * FIXED_ONE;   // pixels
    static const DCB* own;                    // or the last one; only compared
    const DCB* mount = cam_View.target ? cam_View.target->mounted_on : nullptr;
    if (mount) own = obj_IsVehicle(mount->parent) ? mount->parent : mount;   // one may sit at a gun of it
    bool belongs = own && (object == own || object->parent == own);
    return belongs && (mount || radius > LARGE) && !render_View.reflection;
}

static void DrawLevel(DCB* object, GpmModel* model, Fixed radius, uint32_t flags) {
    if (radius <= TOO_SMALL) return;
    int i = IsOwnVehicle(object, radius) ? 0 : render_SelectLod(*model, radius);
    while (i > 0 && !model->levels[static_cast<size_t>(i)].draw) --i;
    RModel& level = model->levels[static_cast<size_t>(i)];
    DrawFunction draw = object->item && object->item->draw ? object->item->draw : level.draw;
    if (draw) draw(&level, flags, object, i);
}

static void DrawCollisionView(DCB* object) {
    if (const GpmModel* model = sim_GetShownModel(object))
        modelgpm_DrawCollisionDebug(*model, math_FixedMatrixToFloat(sim_GetObjectMatrix(object)));
}

void render_DrawObject(DCB* object, Fixed radius, uint32_t flags, GpmModel* given) {
    bool below = envState.waterLevel && object->pose.position.z < envState.waterLevel;
    if (below) flags |= SUBMIT_UNDERWATER;
    auto [husk, also] = dcb_GetHusks(object);
    if (object->flags & DCB_WRECK && object->pending_husk && object->item) render_UpdateHuskFade(object);
    GpmModel* model = given ? given : husk && !(object->flags & DCB_PLAYER) ? husk : object->model;
    if (!model) return;
    if (game_DebugFlags & DEBUG_SHOW_COLLISION) return DrawCollisionView(object);
    if (also) DrawLevel(object, also, radius, below ? uint32_t{SUBMIT_UNDERWATER} : 0);
    ctrlreg_Set(REG_TEAM, object->team);
    DrawLevel(object, model, radius, flags);
}

// ---- The lists ----

bool render_IsCutByWater(const DCB* object) {
    return render_View.reflection && object->pose.position.z - object->bounds_radius < envState.waterLevel;
}
static void ClipToWater(DrawState& state, const DCB* object) {
    if (render_IsCutByWater(object)) state.flags |= STATE_CLIPPED;
}

// The mirror shows houses from outside only.
static uint32_t RoomsOf(const DCB* building) {
    uint32_t rooms = render_View.reflection ? 1 : render_GetRoomMask(building) & ROOMS_ALL;
    if (!rooms) return 0;
    for (int first : {building->item->first_door - 1, building->item->first_subobject - 1})
        if (first > 0) rooms |= ~0u << std::min(first, 31);   // doors and fittings are no rooms
    return rooms;
}

void render_DrawBuildingList() {
    for (const VisibleEntry& entry : render_Visible.buildings) {
        DCB* building = entry.object;
        uint32_t rooms = building && building->item ? RoomsOf(building) : 0;
        if (!rooms) continue;
        DrawState& state = render_PushState();
        state.lightTransfer = building->item->light_transfer;
        ClipToWater(state, building);
        light_SetOwnerFilter(building, 0);
        render_ChooseLights(building);
        render_HiddenRooms = ~rooms;
        render_DrawObject(building, entry.screenRadius, 0, /*model=*/nullptr);
        render_PopState();
    }
    render_HiddenRooms = 0;
    light_SetOwnerFilter(/*object=*/nullptr, 0);
}

void render_DrawObjectList() {
    for (VisibleEntry& entry : render_Visible.objects) {
        DCB* object = entry.object;
        if (!object || (!object->rooms[0] && render_TOC(&entry))) continue;
        uint32_t flags = render_PushObjectState(object);
        ClipToWater(render_CurrentState(), object);
        render_DrawObject(object, entry.screenRadius, flags, /*model=*/nullptr);
        render_PopState();
    }
    light_SetOwnerFilter(/*object=*/nullptr, 0);
}

// Far away no plants are drawn, so those that would hide somebody who lies among them are laid over them.
// They only fill the depth buffer: behind them their tinted copy stays, everywhere else they are drawn over it.
static void HideAmongPlants(const PersonDcb& person, Fixed distance) {
    if (person.parent) return;
    int reference = std::clamp(4096 / (std::max(distance >> 16, 0) + 1), 8, 128);
    for (int layer = 0; layer < FOLIAGE_LAYERS; ++layer)
        foliage_DrawPatches(layer, person.pose.position, 4 * FIXED_ONE, reference);
}

void render_DrawPersonList(bool farSide, bool crawlers) {
    for (VisibleEntry& entry : render_Visible.people) {
        PersonDcb* person = dcb_AsPerson(entry.object);
        if (!person) continue;
        bool under = envState.waterLevel && person->pose.position.z - FIXED_ONE < envState.waterLevel;
        bool low = person->control & CONTROL_STANCE && !person->rooms[0];
        if (under != farSide || (crawlers && !low)) continue;
        if (!person->rooms[0] && render_TOC(&entry)) continue;
        if (low && !crawlers) HideAmongPlants(*person, entry.depth);
        uint32_t flags = render_PushObjectState(person);
        ClipToWater(render_CurrentState(), person);
        if (crawlers) flags |= SUBMIT_ON_GROUND;
        light_SetSecondaryOwnerFilter(person, 0);
        face_BindTextures(person->face);
        if (const ComboObj* combo = person->combo; combo && combo->body) {
            combo->SetCamoRegistersAlt();
            if (combo->head) render_DrawObject(person, entry.screenRadius, flags, combo->head);
            combo->SetCamoRegisters();
            render_DrawObject(person, entry.screenRadius, flags | DRAW_WITH_WEAPON, combo->body);
        } else {
            ComboObj::SetRegistersOf(*person);
            render_DrawObject(person, entry.screenRadius, flags | DRAW_WITH_WEAPON, /*model=*/nullptr);
        }
        face_UnbindTextures();
        render_PopState();
    }
    light_SetOwnerFilter(/*object=*/nullptr, 0);
    light_SetSecondaryOwnerFilter(/*object=*/nullptr, 0);
}
