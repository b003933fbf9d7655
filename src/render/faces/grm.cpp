#include "render/faces/grm.h"
#include "core/text/ascii.h"
#include "core/text/names.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/variants/variants.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

static constexpr int MOST_RECORDS = 4096;    // of each kind; far more than a face needs
static constexpr int MOST_PARAMETERS = 32;   // of a gesture
static constexpr size_t MOST_NAMES = 63;     // of parameters
static constexpr size_t NAME_LENGTH = 30;

// ---- The file ----

namespace {

class Reader {
public:
    explicit Reader(GrmMesh* mesh) : mesh_(*mesh) {}

    void Line(const AsciiLine& line) {
        static constexpr struct {
            const char* word;
            int arguments;   // a line with fewer is left out
            void (Reader::*read)();
        } KEYWORDS[] = {{"basetexture", 1, &Reader::BaseTexture}, {"eyetexture", 2, &Reader::EyeTexture},
                        {"vertices", 1, &Reader::Vertices},       {"vertex", 4, &Reader::Vertex},
                        {"triangles", 1, &Reader::Triangles},     {"tri", 4, &Reader::Triangle},
                        {"gestures", 1, &Reader::Gestures},       {"gesture", 2, &Reader::Gesture},
                        {"parameters", 1, &Reader::Parameters},   {"parm", 4, &Reader::Parameter},
                        {"eyesize", 2, &Reader::EyeSize},         {"eye1center", 2, &Reader::Eye1},
                        {"eye2center", 2, &Reader::Eye2},         {"eyelimits", 2, &Reader::EyeLimits}};
        line_ = &line;
        for (auto& keyword : KEYWORDS)
            if (name_Same(keyword.word, line.token[0]) && line.count > keyword.arguments) (this->*keyword.read)();
    }

private:
    GrmMesh& mesh_;
    const AsciiLine* line_ = nullptr;
    GrmGesture* gesture_ = nullptr;

    const char* Word(size_t i) const { return line_->token[i]; }
    int Integer(size_t i) const { return static_cast<int>(std::clamp(std::atol(Word(i)), -1L, 1L << 30)); }
    float Number(size_t i) const {
        float value = std::strtof(Word(i), nullptr);
        return std::isfinite(value) ? std::clamp(value, -100.0f, 100.0f) : 0;
    }
    GrmPoint Point(size_t i) const { return {Number(i), Number(i + 1)}; }
    std::string Name(size_t i) const { return std::string(Word(i)).substr(0, NAME_LENGTH); }

    template <class T> void Resize(std::vector<T>& records, int most) {
        if (int count = Integer(1); count >= 0 && count <= most) records.resize(static_cast<size_t>(count));
    }
    template <class T> T* At(std::vector<T>& records) {
        int index = Integer(1);
        return index >= 0 && index < static_cast<int>(records.size()) ? &records[static_cast<size_t>(index)] : nullptr;
    }

    void BaseTexture() { mesh_.baseName = Word(1); }
    void EyeTexture() { mesh_.firstEyeName = Word(1), mesh_.secondEyeName = Word(2); }
    void Vertices() { Resize(mesh_.vertices, MOST_RECORDS); }
    void Vertex() {
        if (GrmVertex* vertex = At(mesh_.vertices)) *vertex = {Number(2), Number(3), Name(4)};
    }
    void Triangles() { Resize(mesh_.triangles, MOST_RECORDS); }
    void Triangle() {
        if (GrmTriangle* triangle = At(mesh_.triangles)) *triangle = {{Integer(2), Integer(3), Integer(4)}};
    }
    void Gestures() {
        gesture_ = nullptr;
        Resize(mesh_.gestures, MOST_RECORDS);
    }
    void Gesture() {
        GrmGesture* gesture = At(mesh_.gestures);
        if (!gesture) return;
        gesture->name = Name(2);
        gesture_ = gesture;
    }
    void Parameters() {
        if (gesture_) Resize(gesture_->parameters, MOST_PARAMETERS);
    }
    void Parameter() {
        if (!gesture_) return;
        if (GrmParameter* parameter = At(gesture_->parameters)) *parameter = {Name(4), Number(2), Number(3)};
    }
    void EyeSize() { mesh_.eyeSize = Point(1); }
    void Eye1() { mesh_.eyes[0] = Point(1); }
    void Eye2() { mesh_.eyes[1] = Point(1); }
    void EyeLimits() { mesh_.eyeLimits = Point(1); }
};

}   // namespace

// Numbers for the names, so that drawing compares no texts.
static void NumberParameters(GrmMesh* mesh) {
    std::vector<std::string> names = {"xxx"};   // 0 is nothing
    auto find = [&](const std::string& name) {
        for (size_t i = 1; i < names.size(); ++i)
            if (name_Same(names[i], name)) return static_cast<uint8_t>(i);
        return uint8_t{0};
    };
    for (GrmGesture& gesture : mesh->gestures)
        for (GrmParameter& parameter : gesture.parameters) {
            if (!find(parameter.name) && names.size() <= MOST_NAMES) names.push_back(parameter.name);
            parameter.id = find(parameter.name);
        }
    for (GrmVertex& vertex : mesh->vertices) vertex.id = find(vertex.name);
}

int grm_Load(GrmMesh* mesh, std::string_view file) {
    *mesh = {};
    Reader reader(mesh);
    int result = ParseASCIIFile(
        file,
        [&](const AsciiLine* line, int) {
            if (line) reader.Line(*line);
            return 0;
        },
        0);
    if (result) return result;
    std::erase_if(mesh->triangles, [&](const GrmTriangle& t) {
        return std::any_of(std::begin(t.corners), std::end(t.corners),
                           [&](int i) { return i < 0 || i >= static_cast<int>(mesh->vertices.size()); });
    });
    NumberParameters(mesh);
    return 0;
}

static void FreeMaterials(GrmMesh* mesh) {
    for (GMaterial** material : {&mesh->baseMaterial, &mesh->detailMaterial, &mesh->eyeMaterial, &mesh->eyeMaterial2})
        Ghw::FreeMaterial(std::exchange(*material, nullptr));
}

// The textures stay: models that outlive a restart show the same ones.
void grm_Free(GrmMesh* mesh) {
    FreeMaterials(mesh);
    *mesh = {};
}

// ---- Pictures ----

void grm_LoadMedia(GrmMesh* mesh) {
    auto load = [](const std::string& name, const char* extension) -> GTexture* {
        return name.empty() ? nullptr : gsys_LoadTexture(name + extension, 0, TEX_TRUE_COLOR);
    };
    mesh->base = load(mesh->baseName, ".TGA");
    mesh->detail = load(mesh->baseName, ".MDT");
    mesh->firstEye = load(mesh->firstEyeName, ".TGA");
    mesh->secondEye = load(mesh->secondEyeName, ".TGA");
    constexpr int SKIN = MODE_COLOR_TEXTURE | MODE_ALPHA_TEXTURE;
    constexpr int FADING_EYE = MODE_COLOR_TEXTURE | MODE_ALPHA_VERTEX | MODE_BLENDED;
    if (mesh->base) mesh->baseMaterial = Ghw::CreateMaterialTC(mesh->base, SKIN);
    if (mesh->detail) mesh->detailMaterial = Ghw::CreateMaterialTC(mesh->detail, SKIN);
    if (!mesh->firstEye || !mesh->secondEye) return;
    mesh->eyeMaterial = Ghw::CreateMaterial2TC(mesh->firstEye, mesh->secondEye, SKIN | MODE_BLENDED, COMBINE_PRODUCT);
    mesh->eyeMaterial2 = Ghw::CreateMaterial2TC(mesh->firstEye, mesh->secondEye, FADING_EYE, COMBINE_PRODUCT);
}

void grm_FreeMedia(GrmMesh* mesh) {
    FreeMaterials(mesh);
    for (GTexture** texture : {&mesh->base, &mesh->detail, &mesh->firstEye, &mesh->secondEye})
        Ghw::FreeTexture(std::exchange(*texture, nullptr));
}

// ---- Drawing ----

void grm_SelectGestures(GrmMesh* mesh, std::string_view a, std::string_view b) {
    auto find = [&](std::string_view name) {
        for (size_t i = mesh->gestures.size(); i-- > 0;)
            if (name_Same(mesh->gestures[i].name, name)) return static_cast<int>(i);
        return -1;
    };
    mesh->gestureA = find(a);
    mesh->gestureB = find(b);
    if (mesh->gestureA < 0) mesh->gestureA = mesh->gestureB;
    if (mesh->gestureB < 0) mesh->gestureB = mesh->gestureA;
}

void grm_SetEyeOffset(GrmMesh* mesh, float x, float y) { mesh->eyeOffset = {x, y}; }

GrmPoint grm_BlendVertex(const GrmMesh& mesh, const GrmVertex& vertex, float t) {
    GrmPoint point{vertex.u, vertex.v};
    auto add = [&](int gesture, float share) {
        if (gesture < 0 || !vertex.id) return;
        const auto& parameters = mesh.gestures[static_cast<size_t>(gesture)].parameters;
        auto found = std::find_if(parameters.begin(), parameters.end(), [&](auto& p) { return p.id == vertex.id; });
        if (found == parameters.end()) return;
        point.u += share * found->du;
        point.v += share * found->dv;
    };
    add(mesh.gestureA, 1 - t);
    add(mesh.gestureB, t);
    return point;
}

static GrmPoint target;   // its right and lower edge

void grm_SetDrawTarget(int, int, int right, int bottom) {
    target = {static_cast<float>(right), static_cast<float>(bottom)};
}

static constexpr float PIXEL_EDGE = -0.5f;   // a whole number is a pixel's middle: between them the picture would blur

static GhwVertex2D Corner(GrmPoint at, GrmPoint first, GrmPoint second) {
    return {std::trunc(target.u * at.u) + PIXEL_EDGE,
            std::trunc(target.v * at.v) + PIXEL_EDGE,
            0.5f,
            1,
            0xFF808080,
            0,
            first.u,
            first.v,
            second.u,
            second.v};
}

static void DrawTriangles(const GrmMesh& mesh, float t) {
    std::vector<GhwVertex2D> moved;
    for (const GrmVertex& vertex : mesh.vertices)
        moved.push_back(Corner(grm_BlendVertex(mesh, vertex, t), {vertex.u, vertex.v}, {0, 0}));
    constexpr size_t BATCH = 300;
    std::vector<GhwVertex2D> corners;
    for (const GrmTriangle& triangle : mesh.triangles) {
        for (int i : triangle.corners) corners.push_back(moved[static_cast<size_t>(i)]);
        if (corners.size() < BATCH && &triangle != &mesh.triangles.back()) continue;
        Ghw::DrawPrimitive(PT_TRIANGLELIST, corners.data(), static_cast<int>(corners.size()));
        corners.clear();
    }
}

static void DrawEye(const GrmMesh& mesh, GrmPoint centre) {
    float left = mesh.eyeOffset.u + centre.u - mesh.eyeSize.u, right = mesh.eyeOffset.u + centre.u + mesh.eyeSize.u;
    float top = mesh.eyeOffset.v + centre.v - mesh.eyeSize.v, bottom = mesh.eyeOffset.v + centre.v + mesh.eyeSize.v;
    GhwVertex2D strip[4];
    for (int i = 0; i < 4; ++i) {
        GrmPoint at{i & 1 ? right : left, i & 2 ? bottom : top};
        strip[i] = Corner(at, {static_cast<float>(i & 1), static_cast<float>(i >> 1)}, at);
    }
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, strip, 4);
}

void grm_DrawFace(const GrmMesh& mesh, float t, bool detailPass) {
    constexpr uint32_t PLAIN = MODE_OVER_ALL | MODE_NO_CULL;
    GMaterial* material = detailPass ? mesh.detailMaterial : mesh.baseMaterial;
    if (!material) return;
    Ghw::SelectMaterial2(material, PLAIN);
    Ghw::SetColor(0xE0808080);
    Ghw::SetDrawDepth(0.5f);
    Ghw::DrawQuad({0, 0, 1, 1}, {PIXEL_EDGE, PIXEL_EDGE, target.u + PIXEL_EDGE, target.v + PIXEL_EDGE});
    Ghw::SetColor(0xFF808080);
    DrawTriangles(mesh, t);
    if (detailPass || !mesh.eyeMaterial) return;
    Ghw::SelectMaterial2(mesh.eyeMaterial, PLAIN);
    for (GrmPoint eye : mesh.eyes) DrawEye(mesh, eye);
}
