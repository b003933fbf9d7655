/*
 * Fills render_Visible with what one view can see, and notes for the log why other things were
 * left out. Candidates are tested by flags, model, room, range, frustum and, in the main view, the
 * ground. Buildings go first, because occluders and room masks are worked out from them, and the
 * later passes read those masks. render_TOC then thins the gathered lists by nulling entries. The
 * lists, occluders, portals and leftOut are shared and hold one view at a time, so a view has to
 * be drawn and logged before the next one is built.
 */
#include "render/visible/sets.h"
#include "combat/rounds/tracers.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "game/role.h"
#include "game/ticks.h"
#include "render/frame/world.h"
#include "render/objects/debris.h"
#include "render/objects/draw.h"
#include "render/visible/occluders.h"
#include "render/visible/portals.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/near/proximity.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/marks/marks.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <utility>

VisibleSets render_Visible;

namespace {

constexpr int OCCLUDER_RANGE = 250;   // metres
// By CullReason.
constexpr const char* REASONS[CULL_REASONS] = {"too far",
                                               "not in the picture",
                                               "behind the ground",
                                               "in a room out of sight",
                                               "hidden by a building",
                                               "no opening of this room shows it",
                                               "too small",
                                               "not mirrored at this water quality",
                                               "switched off",
                                               "has no model"};

// Names what a view left out. Kept only while somebody reads the log.
TextLog setLog("_render.txt");
std::vector<std::pair<const DCB*, CullReason>> leftOut;
// The keys point at the caller's text without copying it, so a view's name must outlive the map,
// as a string literal does.
std::map<std::string_view, int> viewsDrawn;

// The result is false in every case, so that a test can reject an object and note the reason in
// one return statement.
bool Cull(const DCB* object, CullReason why) {
    if (setLog.On()) leftOut.push_back({object, why});
    return false;
}

bool CanShow(const DCB* object) {
    if (object->flags & DCB_HIDDEN) return Cull(object, CULLED_OFF);
    return sim_GetShownModel(object) || Cull(object, CULLED_NO_MODEL);
}

struct Gatherer {
    CameraFrustum* camera;
    uint32_t wantedFlags;   // all of them must be set
    bool terrain;
    FixedMatrix axes;   // rows: to the side, up, ahead

    Gatherer(CameraFrustum* view, uint32_t flags, bool testTerrain)
        : camera(view), wantedFlags(flags), terrain(testTerrain) {
        // The columns of toWorld are ahead, side, up, and the ground test wants them as rows in
        // the order side, up, ahead. Row 0 therefore takes column 1, row 1 column 2 and row 2
        // column 0.
        for (int i = 0; i < 3; ++i)
            for (int row = 0; row < 3; ++row) axes.r[row][i] = view->toWorld.r[i][(row + 1) % 3];
    }

    bool Sees(DCB* object, VisibleEntry* entry) const;
    // An object with an empty first room slot counts as standing outside and passes. Otherwise one
    // visible room is enough, so something in a doorway between two rooms shows from either. The
    // masks must already be those of this view.
    bool SeesRooms(const DCB* object) const {
        if (!object->rooms[0]) return true;
        for (RoomRef room : object->rooms)
            if (room && render_IsRoomVisible(dcb_RoomBuilding(room), dcb_RoomNumber(room))) return true;
        return Cull(object, CULLED_ROOM);
    }
};

// The entry counts only when the result is true. Its screen position and radius are what
// geo_FrustumTest has just left in the camera, so they must be copied before the next object is
// tested.
bool Gatherer::Sees(DCB* object, VisibleEntry* entry) const {
    if ((object->flags & wantedFlags) != wantedFlags) return Cull(object, CULLED_MIRROR);
    // Radius 0 stands for "not worked out yet". Any other value is kept, so a change of model or
    // scale needs render_UpdateObjectBounds again or a radius put back to 0.
    if (object->bounds_radius == 0) render_UpdateObjectBounds(object);
    Fixed r = object->bounds_radius;
    FixedVec centre = render_GetBoundsCentre(object), eye = camera->view.pose.position;
    // Summed in 64 bits, because the difference of two far-apart Fixed coordinates can exceed 32.
    // The radius is added so that a large object stays until its near edge is out of range; height
    // is not compared.
    int64_t range = int64_t{geo_ViewRange} + r;
    if (std::abs(int64_t{centre.x} - eye.x) > range || std::abs(int64_t{centre.y} - eye.y) > range)
        return Cull(object, CULLED_RANGE);
    FixedVec p = geo_ToView(*camera, centre);
    if (geo_FrustumTest(camera, &p, r) == FRUSTUM_OUTSIDE) return Cull(object, CULLED_VIEW);
    *entry = {object, camera->screenRadius, camera->screenX, camera->screenY, p.z, false};

    // The ground is asked again only now and then, at different moments for different objects.
    if (!terrain) return true;
    if (object->visibility_countdown > 0) {
        --object->visibility_countdown;
        return true;
    }
    if (!polytrn_IsVisibleFromCamera(eye, axes, centre, r)) return Cull(object, CULLED_GROUND);
    // Only a yes is remembered, for the next 16 to 23 tests. A hidden object keeps its countdown
    // at 0 and is asked about each time, so it appears as soon as it clears the ground, while one
    // that goes behind a hill may linger a little.
    object->visibility_countdown = static_cast<int32_t>(16 + (math_RandomC() & 7));
    return true;
}

// Buildings fill the first near.buildings places of the list; GatherStatics takes the rest. One
// that fails a test here is not offered as an occluder either.
void GatherBuildings(const Gatherer& g, bool occluders) {
    const StaticProximity& near = sim_Near.fixed;
    FixedVec eye = g.camera->view.pose.position;
    for (int i = 0; i < near.buildings; ++i) {
        DCB* building = near.objects[static_cast<size_t>(i)];
        VisibleEntry entry;
        if (!CanShow(building) || !g.Sees(building, &entry)) continue;
        entry.portals = (building->occluder_kinds & 6) != 0;
        render_Visible.buildings.push_back(entry);
        // A square rather than a circle: 250 m along each axis, so about 353 m at the corners.
        // Shifting to whole metres before subtracting keeps the difference within an int.
        bool close = std::abs((building->pose.position.x >> 16) - (eye.x >> 16)) <= OCCLUDER_RANGE &&
                     std::abs((building->pose.position.y >> 16) - (eye.y >> 16)) <= OCCLUDER_RANGE;
        if (occluders && close) occl_Gather(building, g.camera);
    }
}

void GatherStatics(const Gatherer& g) {
    const StaticProximity& near = sim_Near.fixed;
    for (size_t i = static_cast<size_t>(near.buildings); i < near.objects.size(); ++i) {
        DCB* object = near.objects[i];
        VisibleEntry entry;
        if (CanShow(object) && g.SeesRooms(object) && g.Sees(object, &entry)) render_Visible.objects.push_back(entry);
    }
}

void GatherPool(const Gatherer& g, auto pool) {
    for (auto& object : pool) {
        // Slots without an item are passed over silently, since there is no object to log.
        if (!object.item_index || !object.item || !CanShow(&object)) continue;
        if (object.item->kind == KIND_BUILDING || !g.SeesRooms(&object)) continue;
        VisibleEntry entry;
        if (!g.Sees(&object, &entry)) continue;
        // With a vehicle of radius 4 m and a person of 1 m, a person 0.5 pixels in radius is
        // entered with 2, which is above TOO_SMALL (0.75). A mount whose radius is still 0 gives
        // 0, and the maximum keeps the person's own value.
        if (const DCB* mount = object.mounted_on)   // a crew is seen as long as its vehicle
            entry.screenRadius = std::max(
                entry.screenRadius, math_Mul(entry.screenRadius, math_Div(mount->bounds_radius, object.bounds_radius)));
        // Only people are dropped for their size here. Other small things stay in the list, and
        // WhyNotDrawn reports them later.
        if (object.item->kind != KIND_PERSON)
            render_Visible.objects.push_back(entry);
        else if (entry.screenRadius > TOO_SMALL)
            render_Visible.people.push_back(entry);
        else
            Cull(&object, CULLED_SMALL);
    }
}

// Those that have a model: grenades, rockets, flares. They are small and quick, so their spheres are taken large.
void GatherRounds(const Gatherer& g) {
    // A round of radius 0.1 m is tested as one of 0.4 m, and the screen radius in its entry comes
    // from that larger sphere. Rounds skip the room and ground tests, and those left out are not
    // logged.
    constexpr int ENLARGED = 4;
    for (Round& round : rounds_GetPool()) {
        if (!rounds_IsDrawn(round)) continue;
        if (round.bounds_radius == 0) render_UpdateObjectBounds(&round);
        round.flags &= ~DCB_MATRIX_SET;   // so that it is drawn between its last two places
        FixedVec p = geo_ToView(*g.camera, round.pose.position);
        if (std::abs(p.x) >= geo_ViewRange ||
            geo_FrustumTest(g.camera, &p, ENLARGED * round.bounds_radius) == FRUSTUM_OUTSIDE)
            continue;
        render_Visible.objects.push_back(
            {&round, g.camera->screenRadius, g.camera->screenX, g.camera->screenY, p.z, false});
    }
}

}   // namespace

// The centre is the middle of the model's box and the radius half its diagonal. A box of -1 to 3,
// -2 to 2 and 0 to 2 m has its centre at 1, 0, 1 and half sides 2, 2, 1, so the radius is 3 m. At
// scale 2 that becomes 2, 0, 2 and 6 m.
void render_UpdateObjectBounds(DCB* object) {
    const GpmModel* model = sim_GetShownModel(object);
    // The old bounds stay. A radius of 0 remains 0, so the next test tries again.
    if (!model) return;
    const FixedBox& b = model->collision.bounds;
    // Limits of ±16384 m keep the result in a Fixed: three half sides of that length give a radius
    // of about 28378 m, below the 32768 m where the type ends.
    auto bound = [](Fixed v) { return std::clamp(v, -0x40000000, 0x40000000); };
    auto middle = [&](Fixed low, Fixed high) { return static_cast<Fixed>((int64_t{bound(low)} + bound(high)) / 2); };
    auto half = [&](Fixed low, Fixed high) { return (static_cast<double>(bound(high)) - bound(low)) / 2; };
    object->center_offset = {middle(b.min.x, b.max.x), middle(b.min.y, b.max.y), middle(b.min.z, b.max.z)};
    double x = half(b.min.x, b.max.x), y = half(b.min.y, b.max.y), z = half(b.min.z, b.max.z);
    object->bounds_radius = static_cast<Fixed>(std::min(std::sqrt(x * x + y * y + z * z), 2147418112.0));
    // Scale 0 means that none is set, and the model's own size holds.
    if (Fixed scale = dcb_GetScale(object)) {
        FixedVec& c = object->center_offset;
        c = {math_Mul(c.x, scale), math_Mul(c.y, scale), math_Mul(c.z, scale)};
        object->bounds_radius = math_Mul(object->bounds_radius, scale);
    }
}

FixedVec render_GetBoundsCentre(const DCB* object) {
    FixedMatrix turn = sim_GetObjectMatrix(const_cast<DCB*>(object));
    Fixed scale = dcb_GetScale(object);
    // A matrix built from the angles alone only turns. With scale 2, an offset of 1 m is stored as
    // 2 m, and a scaling matrix would make it 4 m.
    if (scale && scale != FIXED_ONE) math_AnglesToMatrix(&turn, object->pose);   // the offset is scaled already
    FixedVec turned;
    geo_RotatePoint(turn, object->center_offset, &turned);
    return object->pose.position + turned;
}

// The order matters: GatherBuildings collects the occluder candidates, occl_Choose picks from
// them, and the portal pass then sets the room masks that SeesRooms reads for statics, people and
// moving things.
void render_BuildVisibleSets(CameraFrustum* camera) {
    render_Visible = {};
    leftOut.clear();
    occl_Clear();
    // In a cellar the ground is not there, nor does it hide anything.
    Gatherer g{camera, 0, !polytrn.heights.empty() && !(render_Flags & RENDER_NO_TERRAIN)};
    GatherBuildings(g, /*occluders=*/true);
    occl_Choose(math_FixedToFloatVec(camera->view.pose.position));
    render_UpdatePortalVisibility(*camera);
    GatherStatics(g);
    GatherPool(g, dcb_People());
    GatherPool(g, dcb_Moving());
    scar_BuildDecalLists(camera);
    GatherRounds(g);
    debris_Gather(camera);
}

// This replaces the main view's lists, occluders and openings, so that view must be built again
// before it is drawn after this. The room masks are not worked out anew: things in rooms are
// judged by the masks as they stand. Rounds and decals are not gathered.
void render_BuildReflectionSets(CameraFrustum* camera, bool all) {
    render_Visible = {};
    leftOut.clear();
    render_SetDetailScale(*camera);
    // What hides things from the player's eyes does not hide them from the water.
    occl_Clear();
    render_Portals.openings.Clear();
    render_Portals.through.Clear();
    render_Portals.exitPortal = render_Portals.inRoom = false;
    Gatherer g{camera, all ? 0 : uint32_t{DCB_REFLECTED}, /*testTerrain=*/false};
    GatherBuildings(g, /*occluders=*/false);
    GatherStatics(g);
    GatherPool(g, dcb_People());
    GatherPool(g, dcb_Moving());
    debris_Gather(camera);
}

bool render_TOC(VisibleEntry* entry) {
    DCB* object = entry->object;
    Vec3 centre = math_FixedToFloatVec(render_GetBoundsCentre(object));
    float radius = math_ToFloat(object->bounds_radius);
    const PortalView& view = render_Portals;
    // If there are openings, the sphere must touch one of them. If there are none, being in a room
    // means that the outside is closed off entirely, and being outdoors means that nothing is.
    // Having just left through an opening overrides both.
    bool walledIn = !view.exitPortal && (view.openings.Count() ? !view.openings.Touches(centre, radius) : view.inRoom);
    if (!walledIn && !occl_Hides(object, centre, radius)) return false;
    Cull(object, walledIn ? CULLED_WALLS : CULLED_HIDDEN);
    // The entry stays in its list, so whoever walks the lists must check for null. It must not be
    // passed in here again, as its object is read at once.
    entry->object = nullptr;
    return true;
}

// --- The log

void render_OpenSetLog() {
    setLog.Enable(file_Exists("_render.txt"));
    viewsDrawn.clear();
}

// Why the drawing passes over something that was gathered; null: it does not.
static const char* WhyNotDrawn(const VisibleEntry& e) {
    if (e.screenRadius <= TOO_SMALL) return REASONS[CULLED_SMALL];
    if (!dcb_AsPerson(e.object)) return nullptr;
    // Someone cut by the water line is judged by the model alone: a skinned one is not mirrored,
    // any other is drawn. The test for the player's own eyes is not reached.
    if (render_IsCutByWater(e.object))
        return sim_GetShownModel(e.object)->skinned ? "too near the water to be mirrored" : nullptr;
    bool own = e.object == player_Local && cam_View.target == e.object && cam_View.mode == CAMERA_EYES;
    return own ? "the camera looks out of their eyes" : nullptr;
}

static void LogObject(const DCB* object, const std::string& fate) {
    FixedVec at = object->pose.position;
    setLog.Line("  %-20.20s %6d  at %5d %5d %4d  %s", object->item ? object->item->name : "?", object->ssn, at.x >> 16,
                at.y >> 16, at.z >> 16, fate.c_str());
}

void render_LogSets(const char* view) {
    // The count starts at 0 and the second call logs, then every TICKS_PER_SECOND-th after it. It
    // advances only while the log is on.
    if (!setLog.On() || viewsDrawn[view]++ % TICKS_PER_SECOND != 1) return;   // about once a second
    const VisibleSets& v = render_Visible;
    std::vector<const VisibleEntry*> drawn, passedOver;
    for (auto* list : {&v.buildings, &v.objects, &v.people})
        for (const VisibleEntry& e : *list)
            if (e.object) (WhyNotDrawn(e) ? passedOver : drawn).push_back(&e);
    // Entries that render_TOC nulled are already in leftOut, so the loop above skips them and they
    // are counted once.
    setLog.Line("%s: %zu drawn, %zu left out, %zu occluders", view, drawn.size(), passedOver.size() + leftOut.size(),
                render_Occluders.size());
    for (const VisibleEntry* e : drawn)
        LogObject(e->object, text_Format("drawn at pixel %d, %d, radius %.1f, %.1f m ahead", e->screenX, e->screenY,
                                         math_ToFloat(e->screenRadius), math_ToFloat(e->depth)));
    for (const VisibleEntry* e : passedOver) LogObject(e->object, std::string("left out: ") + WhyNotDrawn(*e));
    for (auto& [object, why] : leftOut) LogObject(object, std::string("left out: ") + REASONS[why]);
}
