#include "combat/wounds/palms.h"
#include "audio/game/sound.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/flight/flight.h"
#include "core/math/random.h"
#include "game/role.h"
#include "server/senders.h"
#include "world/models/models.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/terrain/ground.h"

static constexpr int SECTION_STRENGTH = 100;   // damage that a section bears
static constexpr int REMOVED = -1;             // as the value of an object event
static constexpr int THINK_SOON = 32, THINK_LATE = 1024;

// The parts of the model. The last three are the splinters at the breaks.
enum PalmPart { STUMP, TRUNK, CROWN, STUMP_TOP, TRUNK_FOOT, TRUNK_TOP, PALM_PARTS };

static bool IsLowerSection(int part) {
    return part == STUMP || part == TRUNK || part == STUMP_TOP || part == TRUNK_FOOT;
}
static bool IsUpperSection(int part) { return part == CROWN || part == TRUNK_TOP; }

static uint32_t ShownParts(int state) {
    switch (state) {
    case PALM_WHOLE:
        return 1 << STUMP | 1 << TRUNK | 1 << CROWN;
    case PALM_STUMP:
        return 1 << STUMP | 1 << STUMP_TOP;
    case PALM_TOPLESS:
        return 1 << STUMP | 1 << TRUNK | 1 << TRUNK_TOP;
    case PALM_PIECE_WHOLE:
        return 1 << TRUNK | 1 << CROWN | 1 << TRUNK_FOOT;
    case PALM_PIECE_CROWN:
        return 1 << CROWN;
    case PALM_PIECE_TRUNK:
        return 1 << TRUNK | 1 << TRUNK_FOOT | 1 << TRUNK_TOP;
    default:
        return ~0u;
    }
}

static void ShowState(DCB* object) {
    object->hidden_parts = ~ShownParts(object->break_state) & ((1u << PALM_PARTS) - 1);
}

// Which of the model's first two points a piece turns about; -1: it is no piece.
static int BreakOf(int variant) {
    if (variant == PALM_PIECE_CROWN) return 1;
    return variant == PALM_PIECE_WHOLE || variant == PALM_PIECE_TRUNK ? 0 : -1;
}

static FixedVec Hardpoint(const DCB* object, int index) {
    const GpmUserpoint* point = modelgpm_GetUserpoint(object->model, index + 1);
    return point ? point->position : FixedVec{};
}

// --- Pieces

FixedMatrix psec_Pose(DCB* object, const FixedPose& pose) {
    ShowState(object);
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, pose);
    FixedVec origin;
    math_TransformFixed(matrix, -Hardpoint(object, BreakOf(object->break_state)), &origin);
    matrix.t = origin;
    return matrix;
}

// Drawing and hits both go by the stored matrix.
static void StorePose(DCB* piece) {
    piece->matrix = psec_Pose(piece, piece->pose);
    piece->flags |= DCB_MATRIX_SET;
}

void psec_Move(DCB* piece) {
    constexpr Angle TURN_512TH = 1 << 23;
    constexpr Fixed THICKNESS = FIXED_ONE / 4, SLOWEST_BOUNCE = 668;
    piece->previous = piece->pose;
    FixedPose& pose = piece->pose;
    FixedVec& v = piece->velocity;
    Fixed ground = polytrn_GetGroundHeight(pose.position.x, pose.position.y) + THICKNESS;
    if (ground < pose.position.z + v.z) {
        pose.position = pose.position + v;
        bool crown = piece->break_state == PALM_PIECE_CROWN;
        pose.yaw += crown ? 4 * TURN_512TH : TURN_512TH;
        if (!crown && pose.pitch < ANGLE_QUARTER) pose.pitch += 2 * TURN_512TH;
        v.z -= ROUND_GRAVITY;
    } else {
        v = {v.x >> 2, v.y >> 2, -v.z < SLOWEST_BOUNCE ? 0 : -v.z / 4};
        pose.position.z = ground;
    }
    StorePose(piece);
}

// From dice that every machine throws alike. The stream goes on afterwards where it was.
static FixedVec ThrowOf(const DCB* tree, int variant) {
    FixedVec at = tree->pose.position;
    int index = dcb_GetIndex(dcb_PoolOf(tree), tree);
    uint32_t before = math_GetRandomStateB();
    math_SeedRandomB(static_cast<uint32_t>(index + variant * 8 + 64 * (at.x >> 16) + 64 * (at.y >> 16)));
    auto draw = [] { return static_cast<Fixed>(math_RandomB() & 0x1FFF); };
    FixedVec velocity{draw() - 4096, draw() - 4096, draw() + 2048};
    math_SeedRandomB(before);
    return velocity;
}

DCB* palm_SpawnSection(DCB* tree, int variant) {
    constexpr int16_t PIECE_HEALTH = 20;
    int index = itm_FindById(PALM_SECTION_ITEM), hardpoint = BreakOf(variant);
    if (!index) return nullptr;
    DCB from;
    itm_BindObject(&from, index);
    from.pose = hardpoint < 0 ? tree->pose : FixedPose{palm_HardpointPosition(tree, hardpoint), tree->pose.yaw};
    from.scale = FIXED_ONE;
    from.break_state = variant;
    from.health = PIECE_HEALTH;
    from.flags = DCB_DEAD | DCB_AIRBORNE;
    from.velocity = ThrowOf(tree, variant);
    DCB* piece = dcb_SpawnFromTemplate(from);
    if (!piece) return nullptr;
    mission_SetupObject(piece);
    piece->center_offset = piece->center_offset - Hardpoint(piece, hardpoint);
    sim_UpdateSupport(piece, /*headroom=*/0);
    StorePose(piece);
    return piece;
}

// --- Trees

void palm_EnableSections() { dcb_EnableItemType(itm_FindById(PALM_SECTION_ITEM)); }

void palm_Initialise(DCB* tree) { ShowState(tree); }

FixedVec palm_HardpointPosition(DCB* tree, int index) {
    FixedVec at;
    math_TransformFixed(sim_GetObjectMatrix(tree), Hardpoint(tree, index), &at);
    return at;
}

// What a break there takes off the tree; 0: nothing is left there.
static int PieceAt(const DCB* tree, int part) {
    int state = tree->break_state;
    if (IsUpperSection(part)) return state == PALM_WHOLE ? PALM_PIECE_CROWN : 0;
    if (!IsLowerSection(part) || state == PALM_STUMP) return 0;
    return state == PALM_WHOLE ? PALM_PIECE_WHOLE : PALM_PIECE_TRUNK;
}

void palm_Break(DCB* tree, int part) {
    int variant = PieceAt(tree, part);
    if (!variant) return;
    tree->break_state = variant == PALM_PIECE_CROWN ? PALM_TOPLESS : PALM_STUMP;
    ShowState(tree);
    palm_SpawnSection(tree, variant);
    snd_Play3DDelayed(tree->item->break_sound, tree->pose.position, /*owner=*/nullptr);
}

// What the host decides and every machine does.
static void ApplyBreak(DCB* tree, int part) {
    dcb_ForgetRenderEffects(tree);
    palm_Break(tree, part);
    if (part == REMOVED) {
        tree->flags |= DCB_DEAD | DCB_WRECK;
        if (!tree->husk_model) tree->flags |= DCB_HIDDEN;
    }
    if (game_Role.host) server_SendObjectEvent(tree, part);
}

static void TakeHit(DCB* tree, const DamageInfo& hit) {
    if (!IsLowerSection(hit.part) && !IsUpperSection(hit.part)) return;
    int32_t& taken = IsLowerSection(hit.part) ? tree->damage_a : tree->damage_b;
    taken += hit.damage;
    if (taken > SECTION_STRENGTH && PieceAt(tree, hit.part)) ApplyBreak(tree, hit.part);
}

void palm_OnEvent(DCB* tree, int code, int) {
    tree->think = THINK_LATE;
    if (!game_Role.host) {
        if (code != EVENT_KILLED) return;
        ApplyBreak(tree, static_cast<int16_t>(rounds_GetDamageInfo()->part));   // peers carry 16 bits
        tree->think = THINK_SOON;
        return;
    }
    if (tree->flags & DCB_DEAD) return;
    if (code == EVENT_ROUND) TakeHit(tree, *rounds_GetDamageInfo());
    bool rests = code != EVENT_ROUND && tree->health > 0;
    tree->think = rests ? (5 + static_cast<int>(math_RandomB() >> 14)) * 64 : THINK_SOON;
    if (tree->health <= 0) ApplyBreak(tree, REMOVED);
}
