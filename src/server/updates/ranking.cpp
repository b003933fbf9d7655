// A score says how much a player would miss an object: near, before their eyes, moving otherwise than they were told,
// an enemy, a player. What waits longer for its turn counts more. Floats serve here: nothing of the world depends on
// it.
#include "server/updates/ranking.h"
#include "combat/rounds/traces/traces.h"
#include "core/log/assert.h"
#include "game/role.h"
#include "server/slots/slots.h"
#include "world/env/daytime.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <bitset>
#include <cmath>
#include <numbers>

static constexpr float NEAR = 1125, WATCH_RANGE = 2049;   // metres
static constexpr int FORGOTTEN = 49;                      // updates after which distance does not matter
static constexpr int SIGHT_TURNS = 16;                    // so many updates between two looks at one object

namespace {

struct Candidate {
    DCB* object = nullptr;
    uint16_t index = 0;   // in SlotReplication
    float x = 0, y = 0, z = 0, size = 0;
    uint8_t heading = 0, motion = 0;
    bool person = false, hidden = false;
    int16_t bonus = 0;   // what counts for every viewer
};

struct Viewer {
    const DCB* object;
    const DCB *below, *carrier;   // what they sit in or stand on, and what that belongs to
    FixedVec eyes;
    float x, y, z, view_range;
    float yaw, pitch;   // in 256ths of a turn

    explicit Viewer(const DCB* viewer)
        : object(viewer), below(viewer->mounted_on ? viewer->mounted_on : viewer->parent),
          carrier(below ? below->parent : nullptr), eyes(viewer->pose.position) {
        if (const PersonDcb* person = dcb_AsPerson(viewer)) eyes = eyes + person->eye_offset;
        x = math_ToFloat(eyes.x);
        y = math_ToFloat(eyes.y);
        z = math_ToFloat(eyes.z);
        view_range = math_ToFloat(env_GetFogDistance(/*underwater=*/false));
        yaw = static_cast<float>(viewer->pose.yaw) * 0x1p-24f;
        pitch = static_cast<float>(viewer->pose.pitch) * 0x1p-24f;
    }
};

struct View {
    float distance;   // metres, with heights halved, to its hull
    int facing;       // 256 straight ahead, 0 far behind
};

// In 256ths of a turn, to a quarter of one.
float Bearing(float y, float x) {
    float ax = std::abs(x), ay = std::abs(y), most = std::max(ax, ay);
    if (most == 0) return 0;
    float a = std::min(ax, ay) / most;
    float turn = a * (128 / std::numbers::pi_v<float>)*(0.9953f - a * a * (0.2887f - a * a * 0.0793f));
    if (ay > ax) turn = 64 - turn;
    if (x < 0) turn = 128 - turn;
    return y < 0 ? -turn : turn;
}

View Look(const Viewer& from, const Candidate& at) {
    float dx = at.x - from.x, dy = at.y - from.y, dz = at.z - from.z;
    float level = dx * dx + dy * dy;
    float distance = std::max(std::sqrt(level + dz * dz / 4) - at.size, 0.0f);
    float across = std::abs(Bearing(dy, dx) - from.yaw);
    if (across > 128) across = 256 - across;
    if (across > 64) across += 64;
    float up = std::abs(Bearing(dz, std::sqrt(level)) - from.pitch) / 2;
    return {distance, 256 - static_cast<int>(up) - static_cast<int>(across)};
}

int Difference(uint8_t a, uint8_t b) { return std::abs(static_cast<int8_t>(a - b)); }

// Without what depends on what the viewer was told before.
int Score(const Viewer& from, const Candidate& at, View view, bool visible) {
    int metres = static_cast<int>(view.distance);
    bool enemy = AreEnemies(at.object, from.object);
    bool own = at.object == from.below || at.object == from.carrier;
    int score = at.bonus + 2 * view.facing + 50 * enemy + 1000 * own + 100 * visible;
    if (metres < NEAR)
        score += (at.person ? 1124 : 1324) - metres;
    else if (!at.person)
        score += 200;
    return view.distance < from.view_range ? score + 200 : score;
}

bool MaySee(const Viewer& from, View view) { return view.facing > 128 && view.distance < from.view_range; }

bool Sees(const Viewer& from, const DCB* object) {
    FixedVec point;
    dcb_GetAimPoint(&point, object);
    return trace_LineOfSight(from.object, object, from.eyes, point, /*lift=*/0, ONLY_BUILDINGS);
}

}   // namespace

// --- The world as it is in this frame

static std::vector<Candidate> candidates;

static int BonusOf(const DCB& object, const PersonDcb* person) {
    if (!person) {
        const VehicleDcb* vehicle = dcb_AsVehicle(&object);
        return vehicle && vehicle->driver ? 0 : -200;
    }
    const DCB* mount = person->mounted_on;
    bool inTheOpen = !mount || !mount->item || (mount->item->attrib & ITEM_EWEAP);
    return 50 * !!(object.flags & DCB_PLAYER) + 100 * inTheOpen;
}

static void List(DCB& object, size_t index, bool isPerson) {
    if (!object.item_index || !object.item || !object.item->object_class || !object.item->object_class->net_sync)
        return;
    FixedVec at = object.pose.position, way = at - object.previous.position;
    way.z /= 2;
    candidates.push_back({.object = &object,
                          .index = static_cast<uint16_t>(index),
                          .x = math_ToFloat(at.x),
                          .y = math_ToFloat(at.y),
                          .z = math_ToFloat(at.z),
                          .size = math_ToFloat(object.size),
                          .heading = static_cast<uint8_t>(static_cast<uint32_t>(object.pose.yaw + 0x800000) >> 24),
                          .motion = static_cast<uint8_t>(std::min(math_Length(way) >> 6, 255)),
                          .person = isPerson,
                          .hidden = (object.flags & DCB_HIDDEN) != 0,
                          .bonus = static_cast<int16_t>(BonusOf(object, isPerson ? dcb_AsPerson(&object) : nullptr))});
}

void server_BeginUpdates() {
    candidates.clear();
    for (size_t i = 0; i < dcb_People().size(); ++i) List(dcb_People()[i], i, /*isPerson=*/true);
    for (size_t i = 0; i < dcb_Moving().size(); ++i) List(dcb_Moving()[i], PEOPLE_MOST + i, /*isPerson=*/false);
}

// --- For a client's own player

void server_RankObjectsFor(const DCB* viewer, std::span<RankedHandle> out) {
    std::ranges::fill(out, RankedHandle{});
    if (!game_Role.host) server_BeginUpdates();
    Viewer from(viewer);
    auto byPriority = [](RankedHandle a, RankedHandle b) { return a.priority > b.priority; };
    for (const Candidate& at : candidates) {
        if (at.hidden || at.object == viewer) continue;
        View view = Look(from, at);
        if (view.distance >= WATCH_RANGE) continue;
        auto rate = [&](bool visible) {
            return static_cast<uint16_t>(std::clamp(Score(from, at, view, visible), 0, UINT16_MAX));
        };
        if (out.empty() || rate(true) <= out.back().priority) continue;   // also seen it would not be among them
        out.back() = {dcb_HandleOf(at.object), rate(MaySee(from, view) && Sees(from, at.object))};
        std::ranges::inplace_merge(out, out.end() - 1, byPriority);
    }
}

// --- For a world update

static int32_t ForcedPriority(const ServerPlayerSlot& slot, const DCB* object) {
    for (const WatchedObject& watched : slot.watched)
        if (watched.handle != DCB_NONE && dcb_FromHandle(watched.handle) == object) return watched.priority;
    return -1;
}

static int32_t Rate(ServerPlayerSlot* slot, const Viewer& from, const Candidate& at, int32_t forced) {
    SlotReplication& told = slot->replication;
    size_t index = at.index;
    int age = told.age[index];
    View view = Look(from, at);
    if (view.distance >= NEAR && forced < 0 && age <= FORGOTTEN) return -1;
    if (!MaySee(from, view))
        told.visible[index] = false;
    else if ((index + slot->updateCounter) % SIGHT_TURNS == 0)
        told.visible[index] = Sees(from, at.object);
    int score = Score(from, at, view, told.visible[index]) + 3 * std::abs(told.sentMotion[index] - at.motion) +
                2 * Difference(at.heading, told.sentHeading[index]);
    if (at.hidden) score /= 16;
    score = std::max({score, forced, 0});
    if (at.object == slot->player) score += 1000;
    return score + age * score / 256 + age;
}

std::span<DCB* const> server_RankForUpdate(ServerPlayerSlot* slot, size_t most) {
    struct Ranked {
        int32_t priority;
        DCB* object;
    };
    static std::vector<Ranked> ranked;
    static std::vector<DCB*> best;
    ranked.clear();
    best.clear();
    for (uint8_t& age : slot->replication.age) age += age < UINT8_MAX;
    std::bitset<REPLICATED_OBJECTS> watched;
    Viewer from(slot->player);
    for (const WatchedObject& object : slot->watched)
        if (int pool = object.handle >> 12, place = object.handle & 0xFFF; pool <= POOL_MOVING)
            watched.set(static_cast<size_t>(std::min(place + pool * PEOPLE_MOST, REPLICATED_OBJECTS - 1)));
    for (const Candidate& at : candidates) {
        if (!at.object->item) continue;   // removed since the frame began
        int32_t forced = watched[at.index] ? ForcedPriority(*slot, at.object) : -1;
        int32_t priority = Rate(slot, from, at, forced);
        if (priority >= 0) ranked.push_back({priority, at.object});
    }
    auto isBetter = [](const Ranked& a, const Ranked& b) {
        return a.priority != b.priority ? a.priority > b.priority : a.object < b.object;
    };
    auto end = ranked.begin() + static_cast<ptrdiff_t>(std::min(most, ranked.size()));
    if (end != ranked.end()) std::nth_element(ranked.begin(), end, ranked.end(), isBetter);
    std::sort(ranked.begin(), end, isBetter);
    for (auto it = ranked.begin(); it != end; ++it) best.push_back(it->object);
    return best;
}

void server_NoteSent(ServerPlayerSlot* slot, const DCB* object) {
    ASSERT(dcb_PoolOf(object) == POOL_PEOPLE || dcb_PoolOf(object) == POOL_MOVING);
    int person = dcb_GetIndex(POOL_PEOPLE, object), thing = dcb_GetIndex(POOL_MOVING, object);
    if (person < 0 && thing < 0) return;
    auto index = static_cast<size_t>(person >= 0 ? person : PEOPLE_MOST + thing);
    FixedVec way = object->pose.position - object->previous.position;
    way.z /= 2;
    SlotReplication& told = slot->replication;
    told.age[index] = 0;
    told.sentHeading[index] = static_cast<uint8_t>(static_cast<uint32_t>(object->pose.yaw + 0x800000) >> 24);
    told.sentMotion[index] = static_cast<uint8_t>(std::min(math_Length(way) >> 6, 255));
}
