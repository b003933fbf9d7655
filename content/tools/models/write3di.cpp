// Writes model files. The layout of every chunk stands in src/world/models/files/read3di.cpp, which reads them.
#include "core/chunkfile.h"
#include "shade.h"
#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace {

Vec3 Renderer(Vec3 p) { return {-p.y, p.z, p.x}; }   // a place or a direction in renderer axes

struct Bounds {
    Vec3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
    void Take(Vec3 p) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    bool Empty() const { return low.x > high.x; }
};

void Put(ByteWriter& w, Vec3 v) {
    for (float e : {v.x, v.y, v.z}) w.F32(e);
}
Fixed ToFixed(float v) { return static_cast<Fixed>(std::lround(v * 65536)); }
void PutFixed(ByteWriter& w, Vec3 v) {
    for (float e : {v.x, v.y, v.z}) w.I32(ToFixed(e));
}
void Put(ByteWriter& w, const Bounds& b) {
    PutFixed(w, b.Empty() ? Vec3{} : b.low);
    PutFixed(w, b.Empty() ? Vec3{} : b.high);
}
void Put(ByteWriter& w, const ValueSource& s) {
    w.U8(s.kind), w.U8(s.source), w.U16(s.rate);
    w.U16(static_cast<uint16_t>(s.from)), w.U16(static_cast<uint16_t>(s.to));
}
void Put(ByteWriter& w, const ColorSource& s) {
    w.U8(s.kind), w.U8(s.source), w.U16(s.rate);
    w.U32(s.from), w.U32(s.to);
}

// A payload that is a list of records of one size.
struct List {
    size_t recordSize;
    ByteWriter records;
    uint32_t Count() const { return static_cast<uint32_t>(records.Position() / recordSize); }
};

struct Writer {
    ChunkFile file;
    void Add(ChunkNode* parent, uint32_t id, const ByteWriter& data) {
        file.AddChild(parent, id)->data.Set(data.Data().data(), static_cast<int>(data.Position()));
    }
    void Add(ChunkNode* parent, uint32_t id, const List& list) {
        ByteWriter w;
        w.U32(list.Count());
        w.U32(static_cast<uint32_t>(list.recordSize));
        w.Put(list.records.Data());
        Add(parent, id, w);
    }
};

// Files count the slots without the gap behind the second.
uint32_t SlotCode(uint32_t slot) { return slot < SLOT_NORMAL1 ? slot : slot - SLOT_NORMAL1 + SLOT_DIFFUSE2 + 1; }

void WriteMaterials(Writer& out, const ModelPlan& plan) {
    List list{584, {}};
    ByteWriter& w = list.records;
    for (const GpmMaterial& m : plan.materials) {
        w.Text(m.effectTag, 32);
        w.U32(static_cast<uint32_t>(m.layers.size()));
        for (size_t i = 0; i < MATERIAL_LAYERS; ++i) {
            MaterialLayer layer = i < m.layers.size() ? m.layers[i] : MaterialLayer{};
            w.Text(layer.textureName, 16);
            w.U8(SlotCode(layer.slot)), w.U8(layer.loadMode), w.U8(layer.flags), w.U8(layer.frame);
        }
        Put(w, m.alpha);
        Put(w, m.animatedColor[0]), Put(w, m.animatedColor[1]);
        Put(w, m.u), Put(w, m.v);
        w.U32(m.constantColor[0]), w.U32(m.constantColor[1]);
        w.U8(m.animatedSlot[0]), w.U8(m.animatedSlot[1]), w.U8(m.constantSlot[0]), w.U8(m.constantSlot[1]);
        w.U8(m.flags), w.U8(m.alphaReference);
        w.Zeros(2);
        w.U8(m.frameCount), w.U8(m.framesByRegister), w.U16(m.framePeriod);
    }
    out.Add(nullptr, ChunkId("MTRL"), list);
}

void WritePoints(Writer& out, const ModelPlan& plan) {
    List points{48, {}}, registers{24, {}};
    for (const PlanPoint& p : plan.points) {
        PutFixed(points.records, p.at), PutFixed(points.records, p.direction);
        points.records.I32(p.part);
        points.records.Zeros(4);
        points.records.Text(p.name, 16);
    }
    for (const std::string& name : plan.registers) registers.records.Text(name, 24);
    out.Add(nullptr, ChunkId("USRP"), points);
    if (!plan.registers.empty()) out.Add(nullptr, ChunkId("CTRL"), registers);
}

// --- Collision ---------------------------------------------------------------------------------------------

int16_t Small(float v, float unit) {
    return static_cast<int16_t>(std::clamp<long>(std::lround(v * unit), -32768, 32767));
}

// A part's place in the collision model. Bodies that bones pose have pivots and vertices of a kind of their own: the
// poses turn an object about the pivot of the one that carries it, and hang it up by the difference of its own pivot
// to that of its carrier's carrier.
struct CollisionPlace {
    Vec3 shift, pivot;
};
std::vector<CollisionPlace> CollisionPlaces(const ModelPlan& plan) {
    std::vector<CollisionPlace> places;
    bool posed = plan.transformTag == obj_Tag("bone") || plan.transformTag == obj_Tag("bfst");
    for (size_t i = 0; i < plan.parts.size(); ++i) {
        const PlanPart& part = plan.parts[i];
        if (!posed || i == 0) {
            places.push_back({{}, part.pivot});
            continue;
        }
        auto carrier = static_cast<size_t>(part.parent), above = static_cast<size_t>(plan.parts[carrier].parent);
        Vec3 pivot = places[above].pivot + part.pivot - plan.parts[carrier].pivot;
        places.push_back({places[carrier].pivot - part.pivot, pivot});
    }
    return places;
}

void WriteCollision(Writer& out, const ModelPlan& plan) {
    List vertices{8, {}}, normals{8, {}}, faces{44, {}}, objects{88, {}}, planes{12, {}}, volumes{36, {}}, none{12, {}};
    Bounds all;
    std::vector<CollisionPlace> places = CollisionPlaces(plan);
    for (size_t i = 0; i < plan.parts.size(); ++i) {
        const PlanPart& part = plan.parts[i];
        uint32_t firstVertex = vertices.Count(), firstNormal = normals.Count(), firstFace = faces.Count();
        std::map<std::array<int16_t, 3>, uint16_t> known;
        Bounds shown;
        for (const MeshFace& face : part.levels[0])
            for (const MeshCorner& c : face.corners)
                shown.Take(c.at + part.pivot + places[i].shift), all.Take(c.at + part.pivot);

        for (const SolidPiece& solid : part.solids) {
            Bounds bounds;
            std::vector<std::array<int32_t, 4>> sides;
            for (const MeshFace& face : solid.faces) {
                Vec3 n = math_Normalize(mesh_Normal(face)), at = face.corners[0].at + part.pivot + places[i].shift;
                std::array<int32_t, 4> side = {Small(n.x, 16384), Small(n.y, 16384), Small(n.z, 16384),
                                               ToFixed(-math_Dot(n, at))};
                bool isNew = std::none_of(sides.begin(), sides.end(), [&](const auto& s) {
                    return std::abs(s[0] - side[0]) + std::abs(s[1] - side[1]) + std::abs(s[2] - side[2]) < 64;
                });
                if (isNew) sides.push_back(side);
                for (const MeshCorner& c : face.corners) {
                    bounds.Take(c.at + part.pivot + places[i].shift);
                    all.Take(c.at + part.pivot);
                    if (shown.Empty() || !part.levels[0].size()) shown.Take(c.at + part.pivot + places[i].shift);
                }
                if (solid.kind == VOLUME_ROOM) continue;

                uint16_t normal = static_cast<uint16_t>(normals.Count() - firstNormal);
                for (int k = 0; k < 3; ++k) normals.records.U16(static_cast<uint16_t>(side[static_cast<size_t>(k)]));
                normals.records.U16(static_cast<uint16_t>(Small(-math_Dot(n, at), 256)));
                std::vector<int> triangles = mesh_Triangulate(face.corners);
                for (size_t t = 0; t < triangles.size(); t += 3) {
                    Bounds b;
                    for (size_t k = 0; k < 3; ++k) {
                        Vec3 p = face.corners[static_cast<size_t>(triangles[t + k])].at + part.pivot + places[i].shift;
                        b.Take(p);
                        std::array<int16_t, 3> key = {Small(p.x, 256), Small(p.y, 256), Small(p.z, 256)};
                        auto [found, fresh] =
                            known.try_emplace(key, static_cast<uint16_t>(vertices.Count() - firstVertex));
                        if (fresh) {
                            for (int16_t e : key) vertices.records.U16(static_cast<uint16_t>(e));
                            vertices.records.U16(0);
                        }
                        faces.records.U16(found->second);
                    }
                    faces.records.U16(normal);
                    faces.records.U32(0);
                    Put(faces.records, b);
                    faces.records.U32(0);
                    faces.records.U8(static_cast<uint32_t>(solid.surface)), faces.records.U8(0);
                    faces.records.Zeros(2);
                }
            }
            volumes.records.U32(solid.kind), volumes.records.U32(0);
            Put(volumes.records, bounds);
            volumes.records.U32(static_cast<uint32_t>(sides.size()));
            for (const auto& side : sides) {
                planes.records.U8(0), planes.records.U8(0);
                for (size_t k = 0; k < 3; ++k) planes.records.U16(static_cast<uint16_t>(side[k]));
                planes.records.I32(side[3]);
            }
        }
        if (shown.Empty()) shown.Take(part.pivot + places[i].shift);
        ByteWriter& w = objects.records;
        w.U32(0), w.U32(vertices.Count() - firstVertex), w.U32(faces.Count() - firstFace),
            w.U32(normals.Count() - firstNormal);
        w.U32(static_cast<uint32_t>(part.solids.size()));
        w.I32(part.parent);
        PutFixed(w, (shown.low + shown.high) * 0.5f);
        PutFixed(w, places[i].pivot);
        w.I32(ToFixed(math_Length(shown.high - shown.low) / 2));
        w.Zeros(36);
    }
    ByteWriter head;
    Put(head, all);
    head.Zeros(12);
    for (const List* list : {&vertices, &normals, &faces, &objects, &none, &planes, &volumes}) head.U32(list->Count());

    ChunkNode* parent = out.file.AddChild(nullptr, ChunkId("CDTA"));
    out.Add(parent, ChunkId("CMDL"), head);
    out.Add(parent, ChunkId("CVRT"), vertices);
    out.Add(parent, ChunkId("CNRM"), normals);
    out.Add(parent, ChunkId("CFAC"), faces);
    out.Add(parent, ChunkId("BPLN"), planes);
    out.Add(parent, ChunkId("BVOL"), volumes);
    out.Add(parent, ChunkId("COBJ"), objects);
    out.Add(parent, ChunkId("CXLT"), none);
}

// --- Render levels -----------------------------------------------------------------------------------------

// Blended surfaces are drawn after the others and stand in a part's second group.
bool IsBlended(const GpmMaterial& m) {
    return m.effectTag.find("_AB") != std::string::npos || m.effectTag.find("_AD") != std::string::npos;
}

// By the effects of content/effects/ that take the shade from the second texture coordinates.
bool IsShaded(const GpmMaterial& m) {
    static const std::set<std::string> SHADED = {"ambient", "bump", "face", "gloss"};
    return SHADED.contains(m.effectTag);
}

bool NeedsTangents(const ModelPlan& plan) {
    return std::ranges::any_of(plan.materials, [](const GpmMaterial& m) {
        return std::ranges::any_of(m.layers, [](const MaterialLayer& layer) { return layer.slot == SLOT_NORMAL1; });
    });
}

void WriteLevel(Writer& out, ChunkNode* parent, const ModelPlan& plan, size_t level) {
    List indices{2, {}}, strips{48, {}}, objects{52, {}}, animation{68, {}};
    ByteWriter vertices;
    uint32_t vertexCount = 0;
    bool tangents = NeedsTangents(plan);
    ModelShade shade(plan, level);
    for (const PlanPart& part : plan.parts) {
        std::vector<MeshStrip> made = mesh_Build(part.levels[level]);
        auto blended = std::stable_partition(made.begin(), made.end(), [&](const MeshStrip& s) {
            return !IsBlended(plan.materials[static_cast<size_t>(s.material)]);
        });
        for (const MeshStrip& strip : made) {
            Bounds bounds;
            std::vector<MeshTangents> frames = mesh_Tangents(strip);
            std::vector<float> shades = IsShaded(plan.materials[static_cast<size_t>(strip.material)])
                                            ? shade.Of(strip, part.pivot)
                                            : std::vector<float>();
            for (size_t i = 0; i < strip.vertices.size(); ++i) {
                const MeshVertex& v = strip.vertices[i];
                Vec3 at = Renderer(v.at + part.pivot);
                bounds.Take(at);
                Put(vertices, at), Put(vertices, Renderer(v.normal));
                vertices.F32(v.u), vertices.F32(v.v);
                vertices.F32(shades.empty() ? v.u : shades[i]);
                vertices.F32(v.v);
                if (tangents) Put(vertices, Renderer(frames[i].alongU)), Put(vertices, Renderer(frames[i].alongV));
            }
            ByteWriter& w = strips.records;
            w.U32(static_cast<uint32_t>(strip.material));
            w.U32(indices.Count());
            w.U16(vertexCount), w.U16(static_cast<uint32_t>(strip.vertices.size()));
            w.U32(0), w.U32(0);
            w.U32(static_cast<uint32_t>(strip.indices.size()));
            Put(w, bounds.low), Put(w, bounds.high);
            // Front sides are clockwise for the device.
            for (size_t i = 0; i < strip.indices.size(); i += 3)
                for (size_t k : {i, i + 2, i + 1}) indices.records.U16(strip.indices[k]);
            vertexCount += static_cast<uint32_t>(strip.vertices.size());
        }
        ByteWriter& w = objects.records;
        w.U32(static_cast<uint32_t>(blended - made.begin()));
        w.U32(static_cast<uint32_t>(made.end() - blended));
        w.I32(part.parent);
        Put(w, Vec3{}), Put(w, Renderer(part.pivot)), Put(w, Vec3{});
        w.F32(0);

        const RModelSubObjAnim& a = part.animation;
        uint32_t own = static_cast<uint32_t>(&part - plan.parts.data());
        ByteWriter& p = animation.records;
        p.U8(a.flags & SUBANIM_SCALE_AXES ? 2 : 0);
        p.U8(a.flags & SUBANIM_ROTATE                ? 2
             : a.flags & SUBANIM_FACE_CAMERA         ? 3
             : a.flags & SUBANIM_FACE_CAMERA_UPRIGHT ? 4
                                                     : 0);
        p.U8(a.flags & SUBANIM_ROTATE_REVERSED ? 1 : 0);
        p.U8(a.flags & SUBANIM_SLIDE_X ? 1 : a.flags & SUBANIM_SLIDE_Y ? 2 : a.flags & SUBANIM_SLIDE_Z ? 3 : 0);
        p.U8(static_cast<uint32_t>(part.parent)), p.U8(own), p.U8(0);
        p.Zeros(5);
        for (const ValueSource& s : a.rotate) Put(p, s);
        for (const ValueSource& s : a.scale) Put(p, s);
        Put(p, a.slide);
    }
    ByteWriter head, vertexChunk;
    head.U32(plan.transformTag);
    head.U32(static_cast<uint32_t>(plan.levelSizes[level]));
    head.U32(static_cast<uint32_t>(plan.parts.size()));
    vertexChunk.U32(vertexCount), vertexChunk.U32(tangents ? 64 : 40), vertexChunk.U32(tangents ? 0x14 : 0);
    vertexChunk.Put(vertices.Data());

    ChunkNode* node = out.file.AddChild(parent, ChunkId("RLOD"));
    out.Add(node, ChunkId("RMDL"), head);
    out.Add(node, ChunkId("VERT"), vertexChunk);
    out.Add(node, ChunkId("INDX"), indices);
    out.Add(node, ChunkId("STRP"), strips);
    out.Add(node, ChunkId("ROBJ"), objects);
    bool moves = std::any_of(plan.parts.begin(), plan.parts.end(), [](const PlanPart& p) { return p.animation.flags; });
    if (moves) out.Add(node, ChunkId("PANM"), animation);
}

// --- Occluders, lights -------------------------------------------------------------------------------------

void WriteOccluders(Writer& out, const ModelPlan& plan) {
    List vertices{12, {}}, planes{16, {}}, faces{12, {}}, objects{36, {}};
    for (const PlanOccluder& o : plan.occluders) {
        uint32_t firstFace = faces.Count();
        std::vector<Vec3> places;
        Bounds bounds;
        uint32_t plane = 0;
        for (const MeshFace& face : o.faces) {
            std::vector<uint32_t> numbers;
            for (const MeshCorner& c : face.corners) {
                Vec3 at = Renderer(c.at);
                auto same =
                    std::find_if(places.begin(), places.end(), [&](Vec3 p) { return math_Length(p - at) < 1e-4f; });
                numbers.push_back(static_cast<uint32_t>(same - places.begin()));
                if (same == places.end()) places.push_back(at), bounds.Take(at);
            }
            Vec3 n = Renderer(math_Normalize(mesh_Normal(face)));
            Put(planes.records, n);
            planes.records.F32(-math_Dot(n, places[numbers[0]]));
            std::vector<int> triangles = mesh_Triangulate(face.corners);
            for (size_t t = 0; t < triangles.size(); t += 3) {
                auto corner = [&](size_t k) { return numbers[static_cast<size_t>(triangles[t + k % 3])]; };
                faces.records.U8(corner(0)), faces.records.U8(0), faces.records.U8(0), faces.records.U8(plane);
                // Two faces that share an edge name it alike; the direction tells which of them runs along it clockwise
                // from its lower to its higher corner.
                for (size_t k = 0; k < 3; ++k) {
                    uint32_t from = corner(k + 1), to = corner(k);
                    faces.records.U16(std::min(from, to) | std::max(from, to) << 8 | (from < to ? 0x8000u : 0u));
                }
                faces.records.Zeros(2);
            }
            ++plane;
        }
        for (Vec3 p : places) Put(vertices.records, p);
        ByteWriter& w = objects.records;
        w.U8(static_cast<uint32_t>(o.kind)), w.U8(static_cast<uint32_t>(o.rooms[0])),
            w.U8(static_cast<uint32_t>(o.rooms[1])), w.U8(0);
        Put(w, (bounds.low + bounds.high) * 0.5f);
        w.F32(math_Length(bounds.high - bounds.low) / 2);
        w.F32(o.weight);
        w.U32(static_cast<uint32_t>(places.size())), w.U32(plane), w.U32(faces.Count() - firstFace);
    }
    ChunkNode* parent = out.file.AddChild(nullptr, ChunkId("OCCL"));
    out.Add(parent, ChunkId("OVRT"), vertices);
    out.Add(parent, ChunkId("OPLN"), planes);
    out.Add(parent, ChunkId("OFAC"), faces);
    out.Add(parent, ChunkId("OOBJ"), objects);
}

void WriteLights(Writer& out, const ModelPlan& plan) {
    List list{116, {}};
    for (const ModelLight& light : plan.lights) {
        ByteWriter& w = list.records;
        Put(w, Renderer(light.position));
        w.F32(0), w.F32(light.radius);
        Put(w, light.color);
        w.U8(light.attachment), w.U8(light.flags), w.U8(0), w.U8(0);
        w.Zeros(16);
        for (const auto& row : math_FloatIdentity().m)
            for (float e : row) w.F32(e);
    }
    out.Add(nullptr, ChunkId("LGHT"), list);
}

}   // namespace

Bytes model_Write(const ModelPlan& plan) {
    Writer out;
    out.file.SetType(ChunkId("3DI3"), 0x103);
    ByteWriter head;
    head.Text(plan.name, 16);
    head.U32(1), head.U32(static_cast<uint32_t>(plan.levelSizes.size())), head.U32(0);
    out.Add(nullptr, ChunkId("GHDR"), head);
    WritePoints(out, plan);
    WriteMaterials(out, plan);
    WriteCollision(out, plan);
    ChunkNode* levels = out.file.AddChild(nullptr, ChunkId("RDTA"));
    for (size_t i = 0; i < plan.levelSizes.size(); ++i) WriteLevel(out, levels, plan, i);
    WriteOccluders(out, plan);
    WriteLights(out, plan);
    return out.file.Write();
}
