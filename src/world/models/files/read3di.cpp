// A model file is a chunk file of type "3DI3". Most payloads are lists: a count, the size of a record, the records.
//
//   GHDR  header          CDTA  collision: CMDL counts, CVRT, CNRM, CFAC, BPLN, BVOL, COBJ, CXLT
//   USRP  userpoints      RDTA  one RLOD a level: RMDL head, VERT, INDX, STRP, ROBJ, PANM
//   CTRL  registers       OCCL  occluders: OVRT, OPLN, OFAC, OOBJ
//   MTRL  materials       LGHT  lights        MTRX  matrices
//
// Records own runs of other records by count only: the runs follow one another in the order of their owners.
#include "world/models/files/read3di.h"
#include "core/chunkfile.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "world/models/files/vectors.h"
#include "world/objects/classes/ctrlreg.h"
#include <algorithm>

namespace {

// 32 for the tag, 4 for the layer count, 24 layers of 20, then 68 for the rest. ReadMaterial takes
// exactly these 584 bytes, so a field added or dropped there shifts every one after it.
constexpr size_t MATERIAL_SIZE = 584;
constexpr uint32_t VERTICES_SKINNED = 0x40;
// Two bits; either one is enough to make ReadVertices choose the longer stride.
constexpr uint32_t VERTICES_TANGENTS = 0x14;

constexpr const ChunkNode* TOP = nullptr;   // the parent of the file's outermost chunks
enum Presence { REQUIRED, OPTIONAL };

// One file being read. The first thing that is wrong is kept and stops the reading.
struct Reading {
    ChunkFile file;
    GpmModel model;
    std::string wrong;

    // Returns false so that a reader can report and leave in one statement. Later messages are
    // dropped, because the first one names the cause.
    bool Wrong(std::string what) {
        if (wrong.empty()) wrong = std::move(what);
        return false;
    }

    // The records of a list chunk. A chunk that is absent and may be gives an empty list.
    ByteReader List(const ChunkNode* parent, const char (&id)[5], size_t recordSize, uint32_t* count,
                    Presence presence) {
        // The id is packed with its first character in the lowest byte, so "VERT" becomes
        // 0x54524556.
        const ChunkNode* node =
            file.FindChild(parent, static_cast<uint32_t>(id[0] | id[1] << 8 | id[2] << 16 | id[3] << 24));
        *count = 0;
        if (!node) {
            if (presence == REQUIRED) Wrong(text_Format("no chunk \"%s\"", id));
            return {};
        }
        // The chunk begins with the count and the file's own record size. That size is read past:
        // the caller's recordSize is what the records are checked against and cut by.
        ByteReader r = node->Reader();
        uint32_t n = r.U32();
        r.U32();
        if (r.Failed() || !r.Fits(n, recordSize)) {
            // An empty chunk is an empty list.
            if (node->data.count != 0) Wrong(text_Format("\"%s\" is cut off", id));
            return {};
        }
        *count = n;
        return r;
    }
    // Reads a whole list by calling `read` once a record. It needs no check of its own on the
    // count, since List sets it to 0 whenever it gives up and otherwise has made sure that the
    // records fit.
    template <typename Record, typename Read>
    bool ReadList(const ChunkNode* parent, const char (&id)[5], size_t recordSize, Presence presence,
                  std::vector<Record>* out, Read read) {
        uint32_t count;
        ByteReader r = List(parent, id, recordSize, &count, presence);
        out->reserve(count);
        for (uint32_t i = 0; i < count; ++i) {
            // Each record gets a reader of its own, so `read` may leave the tail of a record
            // unread without shifting the next. ReadFace, for example, takes 41 of 44 bytes.
            ByteReader record = r.Part(recordSize);
            out->push_back(read(record));
        }
        // This also tells of anything that went wrong before this list. An OPTIONAL chunk that is
        // absent therefore gives true and an empty list, a REQUIRED one false.
        return wrong.empty();
    }
    const ChunkNode* Parent(const char (&id)[5]) {
        const ChunkNode* node =
            file.FindChild(TOP, static_cast<uint32_t>(id[0] | id[1] << 8 | id[2] << 16 | id[3] << 24));
        if (!node) Wrong(text_Format("no chunk \"%s\"", id));
        return node;
    }
};

FixedVec ReadFixedVec(ByteReader& r) {
    FixedVec v;
    v.x = r.I32();
    v.y = r.I32();
    v.z = r.I32();
    return v;
}

FixedBox ReadBox(ByteReader& r) {
    FixedBox box;
    box.min = ReadFixedVec(r);
    box.max = ReadFixedVec(r);
    return box;
}

Mat4 ReadMatrix(ByteReader& r) {
    Mat4 m;
    for (auto& row : m.m)
        for (float& e : row) e = r.F32();
    return m;
}

// Takes 8 bytes. For a kind of VALUE_REGISTER or above, `source` is still a position in the file's
// own register list until ResolveRegisters has run.
ValueSource ReadValue(ByteReader& r) {
    ValueSource s;
    s.kind = r.U8();
    s.source = r.U8();
    s.rate = r.U16();
    s.from = r.I16();
    s.to = r.I16();
    return s;
}

// Like ReadValue, but the two ends are 32-bit colors, which makes 12 bytes.
ColorSource ReadColor(ByteReader& r) {
    ColorSource s;
    s.kind = r.U8();
    s.source = r.U8();
    s.rate = r.U16();
    s.from = r.U32();
    s.to = r.U32();
    return s;
}

// --- Materials, userpoints, lights -------------------------------------------------------------------------

uint8_t SlotOf(uint8_t file) {
    static constexpr uint8_t SLOTS[] = {SLOT_NONE,    SLOT_DIFFUSE1, SLOT_DIFFUSE2,  SLOT_NORMAL1,
                                        SLOT_NORMAL2, SLOT_HORIZON,  SLOT_OCCLUSION, SLOT_SPECULAR};
    return file < std::size(SLOTS) ? SLOTS[file] : uint8_t{SLOT_NONE};
}

// The listed modes keep their number and all others become 0, so 5 stays 5 and 3 becomes 0.
uint8_t LoadModeOf(uint8_t file) {
    static constexpr uint8_t MODES[] = {1, 2, 4, 5, 6, 7, 8, 16, 17, 18};
    return std::find(std::begin(MODES), std::end(MODES), file) != std::end(MODES) ? file : uint8_t{0};
}

ColorSlot ColorSlotOf(uint8_t file) { return file <= COLOR_SELF_LUM ? static_cast<ColorSlot>(file) : COLOR_NONE; }

GpmMaterial ReadMaterial(ByteReader& r) {
    GpmMaterial m{};
    m.effectTag = r.Text(32);
    // A count above MATERIAL_LAYERS is cut to it, not refused.
    uint32_t layers = std::min<uint32_t>(r.U32(), MATERIAL_LAYERS);
    // The file stores all 24 layers whatever the count says. Each must be read to reach the fields
    // behind them, at byte 516, but only the first `layers` are kept.
    for (uint32_t i = 0; i < MATERIAL_LAYERS; ++i) {
        MaterialLayer layer{};
        layer.textureName = r.Text(16);
        layer.slot = SlotOf(r.U8());
        layer.loadMode = LoadModeOf(r.U8());
        layer.flags = r.U8() & (LAYER_FRAME | LAYER_REPLACEABLE);
        layer.frame = r.U8();
        if (i < layers) m.layers.push_back(std::move(layer));
    }
    m.alpha = ReadValue(r);
    m.animatedColor[0] = ReadColor(r);
    m.animatedColor[1] = ReadColor(r);
    m.u = ReadValue(r);
    m.v = ReadValue(r);
    m.constantColor[0] = r.U32();
    m.constantColor[1] = r.U32();
    m.animatedSlot[0] = ColorSlotOf(r.U8());
    m.animatedSlot[1] = ColorSlotOf(r.U8());
    m.constantSlot[0] = ColorSlotOf(r.U8());
    m.constantSlot[1] = ColorSlotOf(r.U8());
    // Keeps the three bits that MaterialFlags names.
    m.flags = r.U8() & 7;
    m.alphaReference = r.U8();
    r.Skip(2);
    m.frameCount = r.U8();
    m.framesByRegister = r.U8() == 1;
    m.framePeriod = r.U16();
    // A period in time is at least 1. When a register chooses the frame, the field is a position
    // in the file's register list, where 0 is the first entry and must stay.
    if (!m.framesByRegister) m.framePeriod = std::max<uint16_t>(m.framePeriod, 1);
    return m;
}

GpmUserpoint ReadUserpoint(ByteReader& r) {
    GpmUserpoint p;
    p.position = ReadFixedVec(r);
    p.orientation = ReadFixedVec(r);
    // Not checked here, as the levels are not read yet; ReadAll does it once level 0 is there.
    p.subObject = r.I32();
    r.Skip(4);
    p.name = r.Text(16);
    return p;
}

// Lights do not go through ReadList because their record size comes from the file, and two layouts
// are known.
bool ReadLights(Reading& in) {
    constexpr uint32_t LONG = 116, SHORT = 36;
    const ChunkNode* node = in.Parent("LGHT");
    // An absent chunk has already been reported by Parent and gives false here; one without data
    // means no lights and gives true.
    if (!node || node->data.count == 0) return in.wrong.empty();
    ByteReader r = node->Reader();
    uint32_t count = r.U32(), size = r.U32();
    if (count == 0) return true;
    // Records of no bytes would put no bound on the count, so a size of 0 is refused.
    if (r.Failed() || size == 0 || !r.Fits(count, size)) return in.Wrong("\"LGHT\" is cut off");
    for (uint32_t i = 0; i < count; ++i) {
        ByteReader record = r.Part(size);
        ModelLight light{};
        // Both layouts begin with the same 34 bytes. A record of another size still adds a light,
        // with all fields zero, so the lights keep their numbers.
        if (size == LONG || size == SHORT) {
            light.position = file_ReadVec3(record);
            record.Skip(4);
            light.radius = record.F32();
            light.color = ReadColor(record);
            light.attachment = record.U8();
            // Bit 3 counts only in the long layout; in the short one it is masked off.
            light.flags = record.U8() & (size == LONG ? 15 : 7);
        }
        in.model.lights.push_back(light);
    }
    return true;
}

// --- Collision ---------------------------------------------------------------------------------------------

CVertex ReadCVertex(ByteReader& r) {
    CVertex v;
    v.x = r.I16();
    v.y = r.I16();
    v.z = r.I16();
    v.w = r.I16();
    return v;
}

// The vertex and normal numbers count from the start of the owning object's runs, not of the whole
// lists. LinkCollision checks them when those runs are known.
CFace ReadFace(ByteReader& r) {
    CFace f;
    for (uint16_t& v : f.vertex) v = r.U16();
    f.normal = r.U16();
    f.flags = r.U32();
    f.bounds = ReadBox(r);
    r.Skip(4);
    f.surface = r.U8();
    return f;
}

CPlane ReadPlane(ByteReader& r) {
    CPlane p;
    r.Skip(2);
    for (int16_t& n : p.normal) n = r.I16();
    p.distance = r.I32();
    return p;
}

CVolume ReadVolume(ByteReader& r) {
    CVolume v;
    v.kind = r.U32();
    if (v.kind == 2 || v.kind == 3 || v.kind == 15 || v.kind > 19) v.kind = 0;
    v.extra = r.U32();
    v.bounds = ReadBox(r);
    // The file gives only the number of planes; LinkCollision works out where they begin.
    v.firstPlane = 0;
    v.planeCount = r.I32();
    return v;
}

CObject ReadObject(ByteReader& r) {
    // The first numbers of the runs stay 0, and roomVolume with them, until LinkCollision fills
    // them in.
    CObject o{};
    o.extra1 = r.U32();
    o.vertexCount = r.I32();
    o.faceCount = r.I32();
    o.normalCount = r.I32();
    o.volumeCount = r.I32();
    o.parent = r.I32();
    o.center = ReadFixedVec(r);
    o.pivot = ReadFixedVec(r);
    o.radius = r.I32();
    return o;
}

// Gives a record its run of `count` others; false when fewer are left.
bool TakeRun(size_t available, int* next, int* first, int count) {
    // `*next` never passes `available`, so the subtraction cannot wrap. With 10 records and *next
    // at 6, a count of 4 gives *first 6 and *next 10, while a count of 5 is refused and changes
    // neither.
    if (count < 0 || static_cast<size_t>(count) > available - static_cast<size_t>(*next)) return false;
    *first = *next;
    *next += count;
    return true;
}

// Turns the counts into first numbers by walking the owners in file order, with one running
// position for each list. The order of volumes and objects must therefore not change before this.
// False when a run goes past its list or a face names something outside its object's runs.
bool LinkCollision(CModel& c) {
    int planes = 0, vertices = 0, faces = 0, normals = 0, volumes = 0;
    for (CVolume& v : c.volumes)
        if (!TakeRun(c.planes.size(), &planes, &v.firstPlane, v.planeCount)) return false;
    for (CObject& o : c.objects) {
        if (!TakeRun(c.vertices.size(), &vertices, &o.firstVertex, o.vertexCount) ||
            !TakeRun(c.faces.size(), &faces, &o.firstFace, o.faceCount) ||
            !TakeRun(c.normals.size(), &normals, &o.firstNormal, o.normalCount) ||
            !TakeRun(c.volumes.size(), &volumes, &o.firstVolume, o.volumeCount))
            return false;
        // Makes the parent a valid index instead of refusing the file: among 3 objects, -1 becomes
        // 0 and 7 becomes 2.
        o.parent = std::clamp(o.parent, 0, static_cast<int>(c.objects.size()) - 1);
        o.roomVolume = -1;
        // Goes from the last volume to the first, so that the first room volume is the one that
        // remains.
        for (int v = o.firstVolume + o.volumeCount; v-- > o.firstVolume;)
            if (c.volumes[static_cast<size_t>(v)].kind == VOLUME_ROOM) o.roomVolume = v;
        for (int f = o.firstFace; f < o.firstFace + o.faceCount; ++f) {
            const CFace& face = c.faces[static_cast<size_t>(f)];
            // Valid numbers are 0 to count - 1, so an object with faces needs at least one normal.
            // Checking the largest of the three vertices covers the others.
            if (face.normal >= o.normalCount || *std::max_element(face.vertex, face.vertex + 3) >= o.vertexCount)
                return false;
        }
    }
    return true;
}

// What the model covers of the ground: the footprint volumes that begin below `height`.
FixedBox Footprint(const CModel& c, Fixed height) {
    // Starts inside out, so that the first volume found replaces all four sides. If none is found,
    // the box stays inside out.
    FixedBox box{{0x40000000, 0x40000000, 0}, {-0x40000000, -0x40000000, 0}};
    for (const CVolume& v : c.volumes) {
        // `height` is a level in model space, not a distance from the model's bottom. A volume
        // that begins exactly at it is left out, and one that begins below counts whole, however
        // far it rises.
        if (v.kind != VOLUME_FOOTPRINT || v.bounds.min.z >= height) continue;
        box.min.x = std::min(box.min.x, v.bounds.min.x);
        box.min.y = std::min(box.min.y, v.bounds.min.y);
        box.max.x = std::max(box.max.x, v.bounds.max.x);
        box.max.y = std::max(box.max.y, v.bounds.max.y);
    }
    return box;
}

// Reads the collision lists, checks them against the counts in the head, links the runs and then
// derives the two footprints. Linking comes before anything may use a first number.
bool ReadCollision(Reading& in) {
    CModel& c = in.model.collision;
    const ChunkNode* parent = in.Parent("CDTA");
    const ChunkNode* head = parent ? in.file.FindChild(parent, ChunkId("CMDL")) : nullptr;
    if (!head) return in.Wrong("no chunk \"CMDL\"");
    ByteReader r = head->Reader();
    c.bounds = ReadBox(r);
    r.Skip(12);
    uint32_t counts[7];
    for (uint32_t& n : counts) n = r.U32();
    if (r.Failed()) return in.Wrong("\"CMDL\" is cut off");

    uint32_t translations;
    // Only the count of these records is used. A failure here is kept in `wrong` and makes the
    // ReadList that follows return false.
    in.List(parent, "CXLT", 12, &translations, REQUIRED);
    if (!in.ReadList(parent, "CVRT", 8, REQUIRED, &c.vertices, ReadCVertex) ||
        !in.ReadList(parent, "CNRM", 8, REQUIRED, &c.normals, ReadCVertex) ||
        !in.ReadList(parent, "CFAC", 44, REQUIRED, &c.faces, ReadFace) ||
        !in.ReadList(parent, "COBJ", 88, REQUIRED, &c.objects, ReadObject) ||
        !in.ReadList(parent, "BPLN", 12, REQUIRED, &c.planes, ReadPlane) ||
        !in.ReadList(parent, "BVOL", 36, REQUIRED, &c.volumes, ReadVolume))
        return false;
    // The order must be that of the counts in "CMDL": vertices, normals, faces, objects,
    // translations, planes, volumes.
    size_t found[] = {c.vertices.size(), c.normals.size(), c.faces.size(),  c.objects.size(),
                      translations,      c.planes.size(),  c.volumes.size()};
    if (!std::equal(std::begin(found), std::end(found), std::begin(counts)))
        return in.Wrong("the collision model's counts disagree");
    if (c.objects.size() > MODEL_SUB_OBJECTS) return in.Wrong("more than 64 collision objects");
    if (!LinkCollision(c)) return in.Wrong("the collision model's runs disagree");

    Fixed height = c.bounds.max.z - c.bounds.min.z;
    // The levels are measured from the model's bottom. With z from -256 to 1792 the height is
    // 2048, so the lower footprint takes volumes that begin below 768, the base footprint those
    // below 0.
    c.lowerFootprint = Footprint(c, c.bounds.min.z + (height >> 1));
    FixedBox base = Footprint(c, c.bounds.min.z + (height >> 3));
    // A quarter of the lower footprint's extent in y, plus 0x2000. An extent of 0x4000 gives
    // 0x1000 + 0x2000 = 0x3000.
    Fixed pad = ((c.lowerFootprint.max.y - c.lowerFootprint.min.y) >> 2) + 0x2000;
    // The pad is a least reach from the model's origin, not a margin added to the box: a side that
    // already lies further out stays where it is. The pad comes from y but holds for x too.
    c.baseFootprint = {{std::min(base.min.x, -pad), std::min(base.min.y, -pad), 0},
                       {std::max(base.max.x, pad), std::max(base.max.y, pad), 0}};
    return true;
}

// --- Render levels -----------------------------------------------------------------------------------------

bool ReadVertices(Reading& in, const ChunkNode* parent, RModel* level) {
    const ChunkNode* node = in.file.FindChild(parent, ChunkId("VERT"));
    if (!node) return in.Wrong("no chunk \"VERT\"");
    ByteReader r = node->Reader();
    uint32_t count = r.U32();
    r.U32();
    uint32_t flags = r.U32();
    if (((flags & VERTICES_SKINNED) != 0) != level->skinned) return in.Wrong("vertices of the other geometry type");
    level->tangents = (flags & VERTICES_TANGENTS) != 0;
    // Skinning adds 16 bytes to the plain 40 and tangents add 24, so a vertex with both has 80.
    level->stride = level->skinned ? (level->tangents ? 80 : 56) : (level->tangents ? 64 : 40);
    if (r.Failed() || count > 65536 || !r.Fits(count, static_cast<size_t>(level->stride)))
        return in.Wrong("\"VERT\" is cut off");
    level->vertexCount = static_cast<int>(count);
    // The vertices stay raw bytes. The count has been checked against the chunk, so the whole
    // block is there to take.
    auto bytes = r.Take(count * static_cast<size_t>(level->stride));
    level->vertices.assign(bytes.begin(), bytes.end());
    return true;
}

// Needs the materials, vertices and indices to be read already, since each strip is checked
// against them.
bool ReadStrips(Reading& in, const ChunkNode* parent, RModel* level) {
    bool skinned = level->skinned;
    auto read = [skinned](ByteReader& r) {
        RModelStrip s{};
        s.material = r.I32();
        s.firstIndex = r.U32();
        s.firstVertex = r.U16();
        s.vertexCount = r.U16();
        s.isStrip = r.U32() != 0;
        r.Skip(4);
        s.indexCount = r.U32();
        if (skinned) {
            r.Skip(24);
            for (uint8_t& bone : s.palette) bone = r.U8();
        } else {
            // Only the middle of the strip's box is kept. Skinned strips have a bone palette in
            // this place and leave `center` at zero.
            Vec3 min = file_ReadVec3(r), max = file_ReadVec3(r);
            s.center = (min + max) * 0.5f;
        }
        return s;
    };
    if (!in.ReadList(parent, "STRP", skinned ? 68 : 48, REQUIRED, &level->strips, read)) return false;
    for (const RModelStrip& s : level->strips) {
        if (s.material < 0 || static_cast<size_t>(s.material) >= in.model.materials.size())
            return in.Wrong("a strip names no material");
        // The index range is compared by subtraction because a sum of two 32-bit numbers could
        // wrap. With 100 indices and an indexCount of 30, firstIndex may be at most 70.
        if (s.indexCount > level->indices.size() || s.firstIndex > level->indices.size() - s.indexCount ||
            s.firstVertex + s.vertexCount > level->vertexCount)
            return in.Wrong("a strip lies outside its vertices or indices");
        auto first = level->indices.begin() + s.firstIndex;
        // Indices count from the strip's firstVertex, so a strip of 10 vertices may use 0 to 9
        // wherever it begins.
        if (std::any_of(first, first + s.indexCount, [&](uint16_t i) { return i >= s.vertexCount; }))
            return in.Wrong("an index beyond its strip's vertices");
    }
    return true;
}

// `count` is the number from "RMDL", which the list must match. The strips must be read before
// this, as the runs are taken from them.
bool ReadSubObjects(Reading& in, const ChunkNode* parent, uint32_t count, RModel* level) {
    auto read = [](ByteReader& r) {
        RModelSubObj o{};
        o.stripCount = r.I32();
        o.stripCount2 = r.I32();
        o.bone = r.I32();
        r.Skip(12);
        o.pivot = file_ReadVec3(r);
        return o;
    };
    if (!in.ReadList(parent, "ROBJ", 52, REQUIRED, &level->subObjects, read)) return false;
    if (level->subObjects.size() != count) return in.Wrong("the sub-object counts disagree");
    if (count > MODEL_SUB_OBJECTS) return in.Wrong("more than 64 sub-objects");
    // A root may name no parent: it is its own.
    for (RModelSubObj& o : level->subObjects) o.bone = std::clamp(o.bone, 0, static_cast<int>(count) - 1);
    // Both groups draw on one position, so the order of the two calls is the order in the file. If
    // sub-object 0 has 3 and 1 strips, its groups begin at 0 and 3, and sub-object 1 begins at 4.
    int next = 0;
    for (RModelSubObj& o : level->subObjects)
        if (!TakeRun(level->strips.size(), &next, &o.firstStrip, o.stripCount) ||
            !TakeRun(level->strips.size(), &next, &o.firstStrip2, o.stripCount2))
            return in.Wrong("a sub-object has more strips than there are");
    return true;
}

bool ReadSubObjAnimation(Reading& in, const ChunkNode* parent, RModel* level) {
    // Set by the first record that uses a mode, and shared by all records, since `read` captures
    // it by reference. `variant` alone does not count.
    bool any = false;
    auto read = [&any](ByteReader& r) {
        RModelSubObjAnim a{};
        uint8_t scale = r.U8(), rotate = r.U8(), variant = r.U8(), slide = r.U8();
        any = any || scale || rotate || slide;
        a.parent = r.U8();
        a.source = r.U8();
        a.axisMatrix = r.I8();
        r.Skip(5);
        for (ValueSource& s : a.rotate) s = ReadValue(r);
        for (ValueSource& s : a.scale) s = ReadValue(r);
        a.slide = ReadValue(r);
        if (scale == 1) a.flags |= SUBANIM_SCALE;
        if (scale == 2) a.flags |= SUBANIM_SCALE_AXES;
        if (rotate == 2) a.flags |= SUBANIM_ROTATE | (variant ? uint32_t{SUBANIM_ROTATE_REVERSED} : 0);
        if (rotate == 3) a.flags |= SUBANIM_FACE_CAMERA;
        if (rotate == 4) a.flags |= SUBANIM_FACE_CAMERA_UPRIGHT;
        // Moves the X bit up to the axis: slide 2 gives 0x400 << 1, which is SUBANIM_SLIDE_Y.
        if (slide >= 1 && slide <= 3) a.flags |= SUBANIM_SLIDE_X << (slide - 1);
        // Comes last, because it sums up whether any of the lines above set a flag.
        if (a.flags) a.flags |= SUBANIM_ANIMATED;
        return a;
    };
    if (!in.ReadList(parent, "PANM", 68, OPTIONAL, &level->animation, read)) return false;
    // Records that move nothing are dropped before the checks below, so their count and numbers
    // cannot make the file fail.
    if (!any) level->animation.clear();
    if (level->animation.empty()) return true;
    if (level->animation.size() != level->subObjects.size())
        return in.Wrong("\"PANM\" has another count than \"ROBJ\"");
    // Matrices are numbered from 1, hence the comparison with > and not >=: with 2 matrices, 2 is
    // the last valid number. Zero and below pass as no matrix.
    for (const RModelSubObjAnim& a : level->animation)
        if (a.parent >= level->subObjects.size() || a.source >= level->subObjects.size() ||
            a.axisMatrix > static_cast<int>(in.model.matrices.size()))
            return in.Wrong("a sub-object's animation names no sub-object or matrix");
    return true;
}

// Fills a level of its own and adds it to the model only when every part has been read. `owner`
// stays null until modelgpm_Read3DI knows the model's final address.
bool ReadLevel(Reading& in, const ChunkNode* node) {
    RModel level{};
    level.skinned = in.model.skinned;
    const ChunkNode* head = in.file.FindChild(node, ChunkId("RMDL"));
    if (!head) return in.Wrong("no chunk \"RMDL\"");
    ByteReader r = head->Reader();
    level.transformTag = r.U32();
    // The file has a whole number, which goes into the upper 16 bits: 50 becomes 0x320000.
    level.switchDistance = static_cast<Fixed>(r.U32() << 16);
    uint32_t subObjects = r.U32();
    if (r.Failed()) return in.Wrong("\"RMDL\" is cut off");
    // The order of the calls matters from here on: strips are checked against vertices and
    // indices, sub-objects take runs of strips, and the animation must match the sub-objects.
    if (!ReadVertices(in, node, &level) ||
        !in.ReadList(node, "INDX", 2, REQUIRED, &level.indices, [](ByteReader& i) { return i.U16(); }))
        return false;
    if (!ReadStrips(in, node, &level) || !ReadSubObjects(in, node, subObjects, &level) ||
        !ReadSubObjAnimation(in, node, &level))
        return false;
    in.model.levels.push_back(std::move(level));
    return true;
}

// The header's count decides. Fewer "RLOD" chunks are an error, while any beyond the count are not
// looked at.
bool ReadLevels(Reading& in, uint32_t count) {
    const ChunkNode* parent = in.Parent("RDTA");
    if (!parent) return false;
    const ChunkNode* level = in.file.FindChild(parent, ChunkId("RLOD"));
    for (uint32_t i = 0; i < count; ++i, level = in.file.FindSibling(level, ChunkId("RLOD")))
        if (!level)
            return in.Wrong("fewer levels of detail than the header says");
        else if (!ReadLevel(in, level))
            return false;
    return true;
}

// --- Occluders ---------------------------------------------------------------------------------------------

bool ReadOccluders(Reading& in) {
    const ChunkNode* parent = in.Parent("OCCL");
    if (!parent) return false;
    std::vector<Vec3> vertices;
    std::vector<OccluderPlane> planes;
    std::vector<OccluderFace> faces;
    // An occluder together with the lengths of its runs, which are needed only until the runs have
    // been copied into it.
    struct Counts {
        Occluder occluder;
        int vertices, planes, faces;
    };
    std::vector<Counts> objects;
    auto readPlane = [](ByteReader& r) {
        OccluderPlane p;
        p.a = r.F32();
        p.b = r.F32();
        p.c = r.F32();
        p.d = r.F32();
        return p;
    };
    auto readFace = [](ByteReader& r) {
        OccluderFace f;
        f.vertex = r.U8();
        r.Skip(2);
        f.plane = r.U8();
        for (uint16_t& e : f.edges) e = r.U16();
        return f;
    };
    auto readObject = [](ByteReader& r) {
        Counts o{};
        o.occluder.kind = r.U8();
        for (uint8_t& room : o.occluder.rooms) room = r.U8();
        r.U8();
        o.occluder.center = file_ReadVec3(r);
        o.occluder.radius = r.F32();
        o.occluder.weight = r.F32();
        o.vertices = r.I32();
        o.planes = r.I32();
        o.faces = r.I32();
        return o;
    };
    if (!in.ReadList(parent, "OVRT", 12, REQUIRED, &vertices, file_ReadVec3) ||
        !in.ReadList(parent, "OPLN", 16, REQUIRED, &planes, readPlane) ||
        !in.ReadList(parent, "OFAC", 12, REQUIRED, &faces, readFace) ||
        !in.ReadList(parent, "OOBJ", 36, REQUIRED, &objects, readObject))
        return false;

    // Unlike the collision model, each occluder gets copies of its runs, and the shared lists are
    // gone when the function returns.
    int nextVertex = 0, nextPlane = 0, nextFace = 0;
    for (Counts& o : objects) {
        int v, p, f;
        if (!TakeRun(vertices.size(), &nextVertex, &v, o.vertices) ||
            !TakeRun(planes.size(), &nextPlane, &p, o.planes) || !TakeRun(faces.size(), &nextFace, &f, o.faces))
            return in.Wrong("an occluder's runs disagree");
        // TakeRun has already moved the next position on, so the run goes from `v` up to
        // `nextVertex`. The same holds for planes and faces.
        o.occluder.vertices.assign(vertices.begin() + v, vertices.begin() + nextVertex);
        o.occluder.planes.assign(planes.begin() + p, planes.begin() + nextPlane);
        o.occluder.faces.assign(faces.begin() + f, faces.begin() + nextFace);
        for (const OccluderFace& face : o.occluder.faces) {
            bool sound = face.vertex < o.vertices && face.plane < o.planes;
            // Bit 15 is the direction and is masked off. An edge of 0x8305 names vertices 5 and 3,
            // so the occluder needs at least 6 vertices.
            for (uint16_t e : face.edges) sound = sound && (e & 0xFF) < o.vertices && (e >> 8 & 0x7F) < o.vertices;
            if (!sound) return in.Wrong("an occluder's face names no vertex or plane");
        }
        in.model.occluders.push_back(std::move(o.occluder));
    }
    return true;
}

// --- Control registers -------------------------------------------------------------------------------------

// A file counts its own list of registers; from here on the numbers are the program's.
struct RegisterMap {
    const std::vector<GpmCtrlReg>& list;
    // A position beyond the file's list gives 0, the same number as an unknown name.
    int Number(uint32_t inFile) const { return inFile < list.size() ? list[inFile].number : 0; }
    // True only if the value depends on a register. For the kinds below VALUE_REGISTER, `source`
    // is left alone. Must run only once on a value, as a second run would take the program's
    // number for a position in the file's list.
    template <typename Source> bool Resolve(Source& s) const {
        if (s.kind < VALUE_REGISTER) return false;
        s.source = static_cast<uint8_t>(Number(s.source));
        return true;
    }
};

void ResolveRegisters(GpmModel& model) {
    if (model.registers.empty()) return;
    RegisterMap map{model.registers};
    for (GpmMaterial& m : model.materials) {
        auto depend = [&m](int number) {
            // Holds four entries; further ones are dropped, and a register used twice takes two.
            // The order of the resolve calls below therefore decides which ones are kept.
            if (m.registerCount < 4) m.registers[m.registerCount++] = static_cast<uint8_t>(number);
        };
        auto resolve = [&](auto& source) {
            if (map.Resolve(source)) depend(source.source);
        };
        resolve(m.u);
        resolve(m.v);
        resolve(m.animatedColor[0]);
        resolve(m.animatedColor[1]);
        resolve(m.alpha);
        // Here framePeriod is not a time but a register, and it changes from the file's number to
        // the program's like the sources above.
        if (m.framesByRegister) depend(m.framePeriod = static_cast<uint16_t>(map.Number(m.framePeriod)));
    }
    for (RModel& level : model.levels)
        for (RModelSubObjAnim& a : level.animation) {
            for (ValueSource& s : a.rotate) map.Resolve(s);
            for (ValueSource& s : a.scale) map.Resolve(s);
            map.Resolve(a.slide);
        }
    for (ModelLight& light : model.lights) map.Resolve(light.color);
}

// Load tells three failures apart: -1, -2 and anything else that is not 0. Each step after it
// relies on the earlier ones, and the first that fails ends the reading with its reason in
// `in.wrong`.
bool ReadAll(Reading& in, std::string_view fileName) {
    int result = in.file.Load(fileName, ChunkId("3DI3"));
    if (result == -1) return in.Wrong("no such file");
    if (result != 0) return in.Wrong(result == -2 ? "not a model file" : "a chunk is damaged");
    // The upper 16 bits are ignored, so 0x10103 passes as 0x103.
    if ((in.file.version & 0xFFFF) < MODEL_VERSION) return in.Wrong("made for an older version");

    const ChunkNode* head = in.Parent("GHDR");
    if (!head) return false;
    ByteReader r = head->Reader();
    in.model.name = r.Text(16);
    uint32_t geometry = r.U32(), levels = r.U32();
    r.Skip(4);
    if (r.Failed()) return in.Wrong("\"GHDR\" is cut off");
    if (geometry != 1 && geometry != 2) return in.Wrong("an unknown geometry type");
    // At least one level is required, because the userpoints are checked against level 0 further
    // down.
    if (levels < 1 || levels > MODEL_LEVELS) return in.Wrong("not 1 to 4 levels of detail");
    in.model.skinned = geometry == 2;

    auto readRegister = [](ByteReader& record) {
        GpmCtrlReg c;
        c.name = record.Text(24);
        // The name is looked up at once, so the program's own table of registers must be ready
        // before a model is read.
        c.number = ctrlreg_FindByName(c.name);
        return c;
    };
    // Materials and matrices must come before the levels, whose strips and animations are checked
    // against them. The || chain stops at the first failure.
    if (!in.ReadList(TOP, "MTRL", MATERIAL_SIZE, OPTIONAL, &in.model.materials, ReadMaterial) ||
        !in.ReadList(TOP, "USRP", 48, OPTIONAL, &in.model.userpoints, ReadUserpoint) ||
        !in.ReadList(TOP, "CTRL", 24, OPTIONAL, &in.model.registers, readRegister) ||
        !in.ReadList(TOP, "MTRX", 64, OPTIONAL, &in.model.matrices, ReadMatrix) || !ReadCollision(in) ||
        !ReadLevels(in, levels) || !ReadOccluders(in) || !ReadLights(in))
        return false;
    // A userpoint without a sound sub-object hangs on the first.
    for (GpmUserpoint& p : in.model.userpoints)
        if (p.subObject < 0 || static_cast<size_t>(p.subObject) >= in.model.levels[0].subObjects.size())
            p.subObject = 0;
    // Comes after all lists, because it rewrites values in the materials, the levels and the
    // lights.
    ResolveRegisters(in.model);
    return true;
}

}   // namespace

// Everything is read into a Reading of its own and moved over only at the end, which is why a
// failure leaves `model` untouched.
bool modelgpm_Read3DI(std::string_view fileName, GpmModel* model) {
    Reading in;
    if (!ReadAll(in, fileName)) {
        log_Problem("%s: %s", std::string(fileName).c_str(), in.wrong.c_str());
        return false;
    }
    in.model.fileName = fileName;
    // The move below replaces the whole record, so the caller's load settings are carried over
    // first. Other fields that the file does not fill, such as `pose` and the checksum, go back to
    // their defaults.
    in.model.loadFlags = model->loadFlags;
    in.model.loadClearMask = model->loadClearMask;
    *model = std::move(in.model);
    // Can only be done after the move, when the levels lie in `*model`. Whoever moves or copies
    // the model later must set the owners again, or they point to the old place.
    for (RModel& level : model->levels) level.owner = model;
    return true;
}
