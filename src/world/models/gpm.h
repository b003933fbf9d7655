// The records of a loaded 3DI model: what exists, where it can be hit, how it looks at each level of detail.
// Model space: the collision model is in world axes (x forward, y left, z up) and whole numbers of 1/256 unit;
// the render levels are in renderer axes (x right, y up, z forward) and floats.
// read3di.h makes these records from a file; models.h keeps the list of them.
#pragma once
#include "core/bytes/bytes.h"
#include "core/math/floatmath.h"
#include "world/models/values.h"
#include "world/objects/classes/classes.h"
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct DCB;
struct EffectRecord;
struct GTexture;

inline constexpr int MODEL_LEVELS = 4;
inline constexpr int MODEL_SUB_OBJECTS = 64;
inline constexpr int MATERIAL_LAYERS = 24;

// Texture parameters of the effects, by the layer's slot.
enum TextureSlot : uint8_t {
    SLOT_NONE = 0,
    SLOT_DIFFUSE1 = 1,
    SLOT_DIFFUSE2 = 2,
    SLOT_NORMAL1 = 8,
    SLOT_NORMAL2 = 9,
    SLOT_HORIZON = 10,
    SLOT_OCCLUSION = 11,
    SLOT_SPECULAR = 12,
};
enum LayerFlags : uint8_t {
    LAYER_FRAME = 1,         // bound only while its frame is the material's current one
    LAYER_REPLACEABLE = 2,   // an object may bind a texture of its own instead
};
enum MaterialFlags : uint8_t {
    MATERIAL_ALPHA_TEST = 1,      // pixels below alphaReference are not drawn
    MATERIAL_ALPHA_NEGATED = 2,   // ... above it
    MATERIAL_TWO_SIDED = 4,
};
enum ColorSlot : uint8_t { COLOR_NONE = 0, COLOR_REFLECT = 1, COLOR_SELF_LUM = 2 };

struct MaterialLayer {
    std::string textureName;
    uint8_t slot, loadMode, flags, frame;
    GTexture* texture = nullptr;
};

struct GpmMaterial {
    std::string effectTag;
    std::vector<MaterialLayer> layers;
    uint8_t flags;   // MaterialFlags
    uint8_t alphaReference;
    uint8_t frameCount;   // of the frame-animated layers; 0: none
    bool framesByRegister;
    uint16_t framePeriod;   // milliseconds a frame, or the control register that chooses it
    ValueSource u, v;       // texture motion
    ValueSource alpha;
    ColorSource animatedColor[2];
    uint32_t constantColor[2];   // 0xAARRGGBB
    ColorSlot animatedSlot[2], constantSlot[2];
    uint8_t registers[4] = {};   // the control registers that it depends on
    int registerCount = 0;
    const EffectRecord* effect = nullptr;   // bound by tag; none without a graphics device
};

struct GpmUserpoint {
    FixedVec position;
    FixedVec orientation;
    int subObject;   // of level 0, the one that carries it
    std::string name;
};

struct ModelLight {
    ColorSource color;
    Vec3 position;
    float radius;
    uint8_t attachment, flags;
};

// --- Collision -------------------------------------------------------------------------------------------

struct FixedBox {
    FixedVec min, max;
};
struct CVertex {
    int16_t x, y, z, w;   // 1/256 unit; of a normal 1/16384, and w the plane's distance in 1/256 unit
};
enum CFaceFlags : uint32_t {
    CFACE_TWO_SIDED = 0x1,
    CFACE_NOT_HIT = 0x100,
    CFACE_NO_SCARS = 0x400,
    CFACE_FRONT_ONLY = 0x800,   // even for tests that hit both sides
};
struct CFace {
    uint16_t vertex[3];   // of its object's vertices, anticlockwise as seen from outside
    uint16_t normal;      // of its object's normals
    uint32_t flags;       // CFaceFlags
    FixedBox bounds;
    uint8_t surface;   // SurfaceType: what impacts and steps look and sound like
};
struct CPlane {
    int16_t normal[3];   // 1/16384, outwards
    int32_t distance;    // 16.16; added to normal x point it is negative within
};
enum VolumeKind : uint32_t {   // a kind that is not named here is solid
    VOLUME_SOLID = 0,
    VOLUME_FOOTPRINT = 1,        // ... and part of what the model covers of the ground
    VOLUME_STOPS_VEHICLES = 3,   // solid for vehicles only
    VOLUME_STOPS_VK = 4,         // ... only for those whose item has "UseVK"
    VOLUME_ROOM = 7,             // the air inside the room whose number is its collision object's
    VOLUME_CONTACT = 11,         // solid, and a vehicle remembers that it touches it
};
struct CVolume {
    uint32_t kind;   // VolumeKind
    uint32_t extra;
    FixedBox bounds;
    int firstPlane, planeCount;
};
struct CObject {
    uint32_t extra1;
    int firstVertex, vertexCount;
    int firstFace, faceCount;
    int firstNormal, normalCount;
    int firstVolume, volumeCount;
    int roomVolume;   // its first volume of kind VOLUME_ROOM, or -1
    int parent;
    FixedVec center;   // of the sphere round what it shows
    FixedVec pivot;
    Fixed radius;
};
struct CModel {
    FixedBox bounds;
    FixedBox lowerFootprint;   // x and y of the footprint volumes in the lower half
    FixedBox baseFootprint;    // ... in the lowest eighth, padded
    std::vector<CVertex> vertices, normals;
    std::vector<CFace> faces;
    std::vector<CObject> objects;
    std::vector<CPlane> planes;
    std::vector<CVolume> volumes;
};

// --- Render levels ---------------------------------------------------------------------------------------

struct RModelStrip {
    int material;
    int firstVertex, vertexCount;   // its indices count from the first
    bool isStrip;                   // a triangle strip, else a list
    uint32_t firstIndex, indexCount;
    Vec3 center;                            // segmented models
    std::array<uint8_t, 16> palette = {};   // skinned models: the bones that its vertices name
};
struct RModelSubObj {
    int firstStrip, stripCount;     // first group: opaque
    int firstStrip2, stripCount2;   // second group, directly after it
    int bone;
    Vec3 pivot;
};
enum SubObjAnimFlags : uint32_t {
    SUBANIM_ANIMATED = 0x1,
    SUBANIM_ROTATE = 0x4,
    SUBANIM_ROTATE_REVERSED = 0x8,
    SUBANIM_SCALE = 0x10,
    SUBANIM_SCALE_AXES = 0x20,
    SUBANIM_FACE_CAMERA = 0x100,
    SUBANIM_FACE_CAMERA_UPRIGHT = 0x200,
    SUBANIM_SLIDE_X = 0x400,
    SUBANIM_SLIDE_Y = 0x800,
    SUBANIM_SLIDE_Z = 0x1000,
};
struct RModelSubObjAnim {
    uint32_t flags;
    uint8_t parent;   // whose final matrix carries this one's pivot
    uint8_t source;   // whose base matrix and pivot it turns by
    int axisMatrix;   // 1 or more: an entry of the model's matrices
    ValueSource rotate[3], scale[3], slide;
};

struct GpmModel;
struct LevelGraphics;

struct RModel {
    GpmModel* owner;
    uint32_t transformTag;   // four characters, the first in the highest byte
    Fixed switchDistance;
    bool skinned, tangents;
    int stride;   // 40, 56, 64 or 80 bytes
    int vertexCount;
    Bytes vertices;   // as the device takes them
    std::vector<uint16_t> indices;
    std::vector<RModelStrip> strips;
    std::vector<RModelSubObj> subObjects;
    std::vector<RModelSubObjAnim> animation;   // one a sub-object, or empty
    DrawFunction draw = nullptr;               // how the level is posed and queued, by its transform tag
    std::shared_ptr<LevelGraphics>
        graphics;   // where it lies in the device's buffers (render/models/graphics.h); none before it is drawn
};

// --- Occluders -------------------------------------------------------------------------------------------

struct OccluderPlane {
    float a, b, c, d;
};
struct OccluderFace {
    uint8_t vertex, plane;
    uint16_t edges[3];   // first vertex in bits 0-7, second in 8-14, direction in 15
};
enum OccluderKind : uint8_t {
    OCCLUDER_PLAIN = 0,
    OCCLUDER_BUILDING = 1,   // can be looked through where its portals line up
    PORTAL_OUTSIDE = 2,      // between a room and the outside
    PORTAL_ROOMS = 3,
    PORTAL_JOINED = 5,   // to another building's portal
};
struct Occluder {
    uint8_t kind;       // OccluderKind
    uint8_t rooms[2];   // a portal's; its normal points from the first to the second
    Vec3 center;
    float radius, weight;
    std::vector<Vec3> vertices;
    std::vector<OccluderPlane> planes;
    std::vector<OccluderFace> faces;
};

struct GpmCtrlReg {
    std::string name;
    int number;   // of the program's table; 0 for an unknown name
};

struct GpmModel {
    std::string fileName;   // with ".3DI"
    std::string name;
    bool skinned;
    std::vector<RModel> levels;
    std::vector<GpmMaterial> materials;
    std::vector<GpmUserpoint> userpoints;
    std::vector<GpmCtrlReg> registers;
    std::vector<Mat4> matrices;
    std::vector<ModelLight> lights;
    std::vector<Occluder> occluders;
    CModel collision;
    PoseFunction pose = nullptr;   // of level 0's transform tag
    uint32_t loadFlags = 0, loadClearMask = ~0u;
    int32_t checksum[2] = {};   // what client and server compare; see models.h
    bool noChecksum = false;
};
