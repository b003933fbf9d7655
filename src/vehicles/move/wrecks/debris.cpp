// Debris: single parts of a broken model that fly, bounce and come to rest.
#include "world/objects/debris.h"
#include "audio/game/sound.h"
#include "core/math/random.h"
#include "game/game.h"
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/move/wrecks.h"
#include "vehicles/move/wrecks/pieces.h"
#include "world/env/environment.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr Fixed GRAVITY = 334, SINKING = -4096;   // a tick
constexpr Fixed CLEARANCE = 1024;                 // it never quite touches

struct Vec2 {
    double x = 0, y = 0;
    Vec2 Normalized() const {
        double length = std::hypot(x, y);
        return length > 0 ? Vec2{x / length, y / length} : Vec2{};
    }
};

// --- Launch

double DrawSide() { return (static_cast<int>(math_RandomB()) - 0x8000) / 65536.0; }

// Anywhere, but rather the way that the vehicle drove and the round flew.
Vec2 DrawDirection(const DCB* object, const DebrisType& type) {
    double x = object->velocity.x / 65536.0, y = object->velocity.y / 65536.0, speed = std::hypot(x, y);
    Vec2 motion = speed > 0.1 ? Vec2{x * 2, y * 2} : Vec2{};
    double side = DrawSide(), ahead = DrawSide();
    Vec2 way = Vec2{side + motion.x, ahead + motion.y}.Normalized();
    if (!object->ai) return way;
    Vec2 wind = Vec2{double(object->ai->wind.x), double(object->ai->wind.y)}.Normalized();
    return Vec2{way.x + type.scatter * wind.x, way.y + type.scatter * wind.y}.Normalized();
}

Debris* Launch(DCB* object, const GpmModel& model, int part, const DebrisType& type, FixedVec velocity, bool quiet) {
    Debris* piece = dcb_AllocDebris();
    piece->model = const_cast<GpmModel*>(&model);
    piece->type = &type;
    piece->radius = model.collision.objects[static_cast<size_t>(part)].radius;
    piece->part = static_cast<uint8_t>(part);
    piece->drawn = true;
    piece->scale = object->item->debris_scale != 0 ? object->item->debris_scale : 1.0f;
    piece->pose = object->pose;
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, object);
    math_TransformFixed(matrix, model.collision.objects[static_cast<size_t>(part)].pivot, &piece->pose.position);
    piece->velocity = velocity;
    piece->yaw_spin = dcb_RandomSpin(type.spin_low, type.spin_high);
    piece->pitch_spin = dcb_RandomSpin(type.spin_low, type.spin_high);
    piece->type_flags = type.flags;
    int most = std::max<int>(type.bounces, 1);
    piece->bounces_left = static_cast<uint8_t>(std::max(static_cast<int>(math_Random()) % most + 1, type.bounces >> 3));
    if (!quiet && type.trail_effect)
        piece->trail = ptl_SpawnStockEffect(/*owner=*/nullptr, /*direction=*/nullptr, piece->pose.position,
                                            ptl_FindStockEffect(type.trail_effect));
    return piece;
}

// --- Flight

void StartEffect(const char* name, FixedVec place) {
    if (name) ptl_SpawnStockEffect(/*owner=*/nullptr, /*direction=*/nullptr, place, ptl_FindStockEffect(name));
}
void PlaySound(const char* name, FixedVec place) {
    if (name) snd_Play3DDelayed(snd_FindSound(name), place, /*owner=*/nullptr);
}

void Free(Debris* piece) {
    ptl_StopEffect(piece->trail);
    *piece = {};
}

void Move(Debris* piece, bool underWater) {
    if (underWater)
        piece->velocity = {piece->velocity.x / 2, piece->velocity.y / 2, SINKING};
    else
        piece->velocity.z -= GRAVITY;
    piece->previous = piece->pose;
    piece->pose.position = piece->pose.position + piece->velocity;
    piece->pose.yaw += piece->yaw_spin;
    piece->pose.pitch += piece->pitch_spin;
}

void Bounce(Debris* piece, Fixed ground) {
    static constexpr Fixed HEARD = 20481;
    const DebrisType& type = *piece->type;
    piece->yaw_spin /= 2;
    piece->pitch_spin /= 2;
    --piece->bounces_left;
    auto scale = [](Fixed value, float factor) { return static_cast<Fixed>(static_cast<float>(value) * factor); };
    piece->velocity = {scale(piece->velocity.x, 0.95f), scale(piece->velocity.y, 0.95f),
                       -scale(piece->velocity.z, type.restitution)};
    piece->pose.position.z = ground + CLEARANCE;
    StartEffect(type.bounce_effect, piece->pose.position);
    if (math_Length(piece->velocity) >= HEARD) PlaySound(type.bounce_sound, piece->pose.position);
}

void Rest(Debris* piece, Fixed ground) {
    FixedVec& place = piece->pose.position;
    place.z = ground + CLEARANCE;
    ptl_StopEffect(piece->trail);
    piece->trail = {};
    if (!(piece->type_flags & DEBRIS_NO_SCORCH)) polytrn_AddScorchStub(place.x, place.y, SCORCH_WRECK);
    PlaySound(piece->type->rest_sound, place);
    StartEffect(piece->type->rest_effect, place);
    if (!(piece->type_flags & DEBRIS_STAYS)) return Free(piece);
    piece->previous = piece->pose;
    piece->velocity = {};
    piece->yaw_spin = piece->pitch_spin = 0;
    piece->tick = nullptr;
}

void Sink(Debris* piece, Fixed before, Fixed ground) {
    FixedVec surface{piece->pose.position.x, piece->pose.position.y, envState.waterLevel};
    if (before > envState.waterLevel) {
        ptl_StopEffect(piece->trail);
        piece->trail = {};
        StartEffect(piece->type->water_effect, surface);
        PlaySound(piece->type->water_sound, surface);
    }
    if (piece->pose.position.z <= ground + CLEARANCE) Free(piece);
}

void Tick(Debris* piece) {
    if (!piece->type) return;
    auto isUnderWater = [piece] { return envState.waterLevel && piece->pose.position.z <= envState.waterLevel; };
    Fixed before = piece->pose.position.z;
    Move(piece, isUnderWater());
    Fixed ground = polytrn_GetGroundHeight(piece->pose.position.x, piece->pose.position.y);
    if (isUnderWater())
        Sink(piece, before, ground);
    else if (piece->pose.position.z > ground + CLEARANCE)
        ptl_MoveEffect(piece->trail, &piece->pose.position);
    else if (piece->bounces_left)
        Bounce(piece, ground);
    else
        Rest(piece, ground);
}

const DebrisType* TypeOfPart(const ItemDef& item, int part) {
    int last = static_cast<int>(std::size(item.husk_sub_part_types)) - 1;   // of all that have no number of their own
    return dcb_GetDebrisType(item.husk_sub_part_types[std::min(part, last)]);
}

// By dice that all machines share, and who comes later: what stays stands in people's way, and must do so for
// everybody. Another match has others, and so has each burst where nobody else plays.
bool FliesOff(const DCB* object, int part, const DebrisType& type) {
    uint32_t cast = game_Role.network_game ? game_Session.wreck_dice : static_cast<uint32_t>(game_WorldTicks);
    uint32_t dice = cast + dcb_HandleOf(object) * 32u + static_cast<uint32_t>(part) + 1;
    dice = (dice ^ dice >> 15) * 2246822519u;
    dice = (dice ^ dice >> 13) * 2654435761u >> 16;
    return type.chance >= 1 || static_cast<float>(dice) <= type.chance * 65536;
}

}   // namespace

Fixed veh_DrawKick() { return static_cast<Fixed>(math_RandomB() >> 4) + 4096; }

bool veh_ThrowPiece(DCB* object, const GpmModel& model, int part, bool quiet) {
    const DebrisType* type = TypeOfPart(*object->item, part);
    if (!type || !FliesOff(object, part, *type)) return false;
    Vec2 way = DrawDirection(object, *type);
    double up = math_RandomB() / 65536.0, speed = type->speed;
    FixedVec velocity{math_ToFixed(speed * way.x), math_ToFixed(speed * way.y), math_ToFixed(1.25 * speed * up)};
    Launch(object, model, part, *type, velocity, quiet)->tick = Tick;
    return true;
}

void veh_ThrowPart(DCB* object, int part, FixedVec direction) {
    const GpmModel* model = object->model;
    if (!model || part <= 0 || part >= std::min(static_cast<int>(model->collision.objects.size()), 32)) return;
    const DebrisType* type = TypeOfPart(*object->item, part);
    if (!type) return;
    FixedVec velocity = math_Scale(math_Normalized(direction), math_ToFixed(type->speed / 2));
    velocity.z += math_ToFixed(type->speed / 2);
    Launch(object, *model, part, *type, velocity, /*quiet=*/true)->tick = Tick;
}
