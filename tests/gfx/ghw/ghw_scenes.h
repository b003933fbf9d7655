// Pages drawn with the graphics layer on the real device: the pictures of ./check shots, and what the tests compare
// before and after a reset. Everything is made once and must draw the same for as long as the page lives.
#pragma once
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/ghw/resource/cube.h"
#include "gfx/ghw/resource/target.h"
#include "gfx/text/font.h"
#include "platform/desktop/window.h"
#include "support/shots.h"
#include <cmath>
#include <cstring>

inline constexpr int PAGE_WIDTH = 640, PAGE_HEIGHT = 480;

// The layer on the real device, from start-up to shutdown. The window stays for the next one.
class RealGhw {
public:
    explicit RealGhw(int width = PAGE_WIDTH, int height = PAGE_HEIGHT) {
        ok = (gpu_Window() || win_Create("tests", width, height, {})) && Ghw::Startup() == 0 &&
             Ghw::Init(gpu_Window(), 0, width, height, 1, true, CLASS_C32_D32, 0, false) == 0;
        Ghw::SetClearDepth(1);
        Ghw::SetFilterQuality(2);
    }
    ~RealGhw() {
        Ghw::Shutdown();
        Ghw::Close();
    }
    bool ok = false;
};

inline Picture TakePicture() {
    GpuRect all;
    Ghw::GetViewportRect(&all);
    Picture picture(all.right, all.bottom);
    Ghw::ReadBackBuffer(&all, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
    return picture;
}

struct Page {
    virtual ~Page() = default;
    virtual void Draw() = 0;
    virtual void Refill() {}   // after a reset: what the layer cannot bring back

    Picture Show(uint32_t background = 0xff303840) {
        Ghw::SetClearColor(background);
        Ghw::BeginScene();
        Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        Draw();
        Ghw::EndScene();
        return TakePicture();
    }
};

// ---- Things to draw ----

// A disc of all hues that fades out at its rim.
inline std::vector<uint32_t> HueDisc(int edge) {
    std::vector<uint32_t> pixels;
    for (int y = 0; y < edge; ++y)
        for (int x = 0; x < edge; ++x) {
            float dx = (static_cast<float>(x) + 0.5f) * 2 / static_cast<float>(edge) - 1;
            float dy = (static_cast<float>(y) + 0.5f) * 2 / static_cast<float>(edge) - 1;
            float radius = std::sqrt(dx * dx + dy * dy), hue = std::atan2(dy, dx);
            auto channel = [&](float shift) {
                return static_cast<uint32_t>(255 * std::clamp(1 + radius * (std::cos(hue + shift) - 0.5f), 0.0f, 1.0f));
            };
            uint32_t alpha = static_cast<uint32_t>(255 * std::clamp(2.5f - 2.5f * radius, 0.0f, 1.0f));
            pixels.push_back(alpha << 24 | channel(0) << 16 | channel(-2.094f) << 8 | channel(2.094f));
        }
    return pixels;
}

inline std::vector<uint32_t> Checkers(int edge, uint32_t a, uint32_t b, int field) {
    std::vector<uint32_t> pixels;
    for (int y = 0; y < edge; ++y)
        for (int x = 0; x < edge; ++x) pixels.push_back((x / field + y / field) % 2 ? a : b);
    return pixels;
}

// A texture pixel for pixel, its top left corner at (x, y).
inline void DrawTexture(int x, int y, int width, int height) {
    float halfU = 0.5f / static_cast<float>(width), halfV = 0.5f / static_cast<float>(height);
    Ghw::DrawQuad(
        {halfU, halfV, 1 + halfU, 1 + halfV},
        {static_cast<float>(x), static_cast<float>(y), static_cast<float>(x + width), static_cast<float>(y + height)});
}

// Small white captions.
struct Captions {
    GFont font;
    Captions() { font.CreateFromSystemFont("Arial", 14, 0); }
    void Write(int x, int y, const char* text) {
        Ghw::DrawFontTextPlain(&font, static_cast<float>(x), static_cast<float>(y), 0xff707070, text, TEXT_TAGS_OFF);
    }
};

inline void FillRect(int left, int top, int right, int bottom, uint32_t color) {
    Ghw::SetColor(color);
    Ghw::DrawQuad({0, 0, 1, 1}, {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right),
                                 static_cast<float>(bottom)});
}

inline Mat4 LookAt(Vec3 eye, Vec3 at) {
    Vec3 z = math_Normalize(at - eye), x = math_Normalize(math_Cross({0, 1, 0}, z)), y = math_Cross(z, x);
    return {{{x.x, y.x, z.x, 0},
             {x.y, y.y, z.y, 0},
             {x.z, y.z, z.z, 0},
             {-math_Dot(x, eye), -math_Dot(y, eye), -math_Dot(z, eye), 1}}};
}

inline Mat4 Perspective(float width, float height, float near, float far) {   // at distance 1
    return {{{2 / width, 0, 0, 0},
             {0, 2 / height, 0, 0},
             {0, 0, far / (far - near), 1},
             {0, 0, -near * far / (far - near), 0}}};
}

struct Vertex3D {
    Vec3 position, normal;
    uint32_t color;
    float u, v;
};
inline constexpr uint32_t VERTEX3D_FORMAT = FVF_XYZ | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX1;

// A mesh in static buffers. After a reset its owner fills it again.
class Mesh {
public:
    void Make() {
        vertexBuffer_.Init(static_cast<uint32_t>(vertices.size() * sizeof(Vertex3D)), false);
        indexBuffer_.Init(static_cast<uint32_t>(indices.size() * 2), false);
        Fill();
    }
    void Fill() {
        void* data;
        size_t bytes = vertices.size() * sizeof(Vertex3D);
        if (vertexBuffer_.Lock(0, static_cast<uint32_t>(bytes), &data) == 0) std::memcpy(data, vertices.data(), bytes);
        vertexBuffer_.Unlock();
        if (indexBuffer_.Lock(0, static_cast<uint32_t>(indices.size() * 2), &data) == 0)
            std::memcpy(data, indices.data(), indices.size() * 2);
        indexBuffer_.Unlock();
    }
    ~Mesh() {
        vertexBuffer_.Release();
        indexBuffer_.Release();
    }
    void Draw(const Mat4& world) {
        GpuDevice& gpu = *Ghw::GetDevice();
        gpu.SetTransform(TS_WORLD, world);
        gpu.SetVertexShader(nullptr);
        gpu.SetFVF(VERTEX3D_FORMAT);
        gpu.SetStreamSource(vertexBuffer_.buffer, 0, sizeof(Vertex3D));
        gpu.SetIndices(indexBuffer_.buffer);
        gpu.DrawIndexedPrimitive(PT_TRIANGLELIST, 0, 0, static_cast<int>(vertices.size()), 0,
                                 static_cast<int>(indices.size() / 3));
    }
    // Four corners, clockwise as seen from the front.
    void AddQuad(Vec3 a, Vec3 b, Vec3 c, Vec3 d, uint32_t color) {
        auto first = static_cast<uint16_t>(vertices.size());
        Vec3 n = math_Normalize(math_Cross(b - a, c - a));
        vertices.insert(vertices.end(),
                        {{a, n, color, 0, 0}, {b, n, color, 1, 0}, {c, n, color, 1, 1}, {d, n, color, 0, 1}});
        for (int i : {0, 1, 2, 0, 2, 3}) indices.push_back(static_cast<uint16_t>(first + i));
    }
    void AddBox(Vec3 centre, float half, uint32_t color) {
        auto shade = [&](uint32_t percent) {
            uint32_t c = 0xff000000;
            for (int s = 0; s < 24; s += 8) c |= (color >> s & 255) * percent / 100 << s;
            return c;
        };
        auto corner = [&](int x, int y, int z) {
            return centre + Vec3{static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)} * half;
        };
        AddQuad(corner(-1, 1, -1), corner(1, 1, -1), corner(1, -1, -1), corner(-1, -1, -1), shade(85));
        AddQuad(corner(1, 1, 1), corner(-1, 1, 1), corner(-1, -1, 1), corner(1, -1, 1), shade(85));
        AddQuad(corner(1, 1, -1), corner(1, 1, 1), corner(1, -1, 1), corner(1, -1, -1), shade(65));
        AddQuad(corner(-1, 1, 1), corner(-1, 1, -1), corner(-1, -1, -1), corner(-1, -1, 1), shade(65));
        AddQuad(corner(-1, 1, 1), corner(1, 1, 1), corner(1, 1, -1), corner(-1, 1, -1), shade(100));
        AddQuad(corner(-1, -1, -1), corner(1, -1, -1), corner(1, -1, 1), corner(-1, -1, 1), shade(45));
    }
    void AddSphere(float radius, uint32_t color) {
        constexpr int RINGS = 24;
        for (int i = 0; i <= RINGS; ++i)
            for (int j = 0; j <= RINGS * 2; ++j) {
                float a = 3.14159265f * static_cast<float>(i) / RINGS, b = 3.14159265f * static_cast<float>(j) / RINGS;
                Vec3 n{std::sin(a) * std::cos(b), std::cos(a), std::sin(a) * std::sin(b)};
                vertices.push_back({n * radius, n, color, 0, 0});
            }
        for (int i = 0; i < RINGS; ++i)
            for (int j = 0; j < RINGS * 2; ++j) {
                int at = i * (RINGS * 2 + 1) + j, below = at + RINGS * 2 + 1;
                for (int v : {at, at + 1, below, at + 1, below + 1, below}) indices.push_back(static_cast<uint16_t>(v));
            }
    }
    std::vector<Vertex3D> vertices;
    std::vector<uint16_t> indices;

private:
    GStaticVB vertexBuffer_;
    GStaticIB indexBuffer_;
};

// ---- The pages ----

// Lines, rectangles and textures on exact pixels; fans and strips.
struct Page2D : Page {
    static constexpr int DISC = 128;
    GTex2D* checkers = Ghw::CreateTexture("checkers", Checkers(64, 0xffffffff, 0xff202020, 1).data(), 1, 64, 64,
                                          TEX_POINT | TEX_ONE_LEVEL);
    GTex2D* disc = Ghw::CreateTexture("disc", HueDisc(DISC).data(), 1, DISC, DISC, TEX_CLAMP);
    GMaterial* fine = Ghw::CreateMaterialTC(checkers, 0x700600 | 0x30);
    GMaterial* blended = Ghw::CreateMaterialTC(disc, 0x700651);

    void Draw() override {
        for (int i = 0; i < 12; ++i) {   // single pixels apart
            Ghw::SetColor(i % 3 == 0 ? 0xffff6040 : 0xffe0e0e0);
            Ghw::DrawLineXY(20 + 2 * i, 20, 20 + 2 * i, 100);
            Ghw::DrawLineXY(60, 20 + 2 * i, 140, 20 + 2 * i);
        }
        Ghw::SetColor(0xff80ff80);
        for (int i = 0; i <= 16; ++i) Ghw::DrawLineXY(60, 120, 60 + 5 * i, 50);
        Ghw::SetColor(0xffffff00);
        Ghw::MoveTo(160, 20);
        for (GhwPoint p : {GhwPoint{260, 20}, {260, 100}, {160, 100}, {160, 20}}) Ghw::LineTo(p);

        Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL | MODE_NO_CULL);
        const uint32_t colors[] = {0xffc03030, 0xffc0a030, 0xff30a040, 0xff3060c0};
        for (int i = 0; i < 4; ++i) FillRect(170 + 20 * i, 30, 180 + 20 * i, 90, colors[i]);

        Ghw::SetColor(0xff808080);   // half range: full intensity under a texture
        Ghw::SelectMaterial(fine, 0);
        DrawTexture(290, 20, 64, 64);
        Ghw::SelectMaterial(blended, 0);
        DrawTexture(380, 20, DISC, DISC);
        Ghw::DrawQuad({0, 0, 1, 1}, {520, 20, 620, 60});

        DrawFans();
    }

    static void DrawFans() {
        auto vertex = [](float x, float y, uint32_t color) {
            return GhwVertex2D{x, y, 0, 1, color, 0xff000000, 0, 0, 0, 0};
        };
        Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL | MODE_NO_CULL);
        std::vector<GhwVertex2D> fan{vertex(120, 300, 0xffffffff)}, strip;
        std::vector<uint16_t> indices;
        for (int i = 0; i <= 24; ++i) {
            float a = static_cast<float>(i) * 0.2617994f;
            uint32_t color = 0xff000000 | static_cast<uint32_t>(127 + 127 * std::cos(a)) << 16 |
                             static_cast<uint32_t>(127 + 127 * std::sin(a)) << 8 | 0x60;
            fan.push_back(vertex(120 + 90 * std::cos(a), 300 + 90 * std::sin(a), color));
            for (float radius : {50.0f, 90.0f}) {
                indices.push_back(static_cast<uint16_t>(strip.size()));
                strip.push_back(vertex(330 + radius * std::cos(a), 300 + radius * std::sin(a), color));
            }
        }
        Ghw::DrawPrimitive(PT_TRIANGLEFAN, fan.data(), static_cast<int>(fan.size()));
        Ghw::DrawIndexedPrimitive(PT_TRIANGLESTRIP, strip.data(), static_cast<int>(strip.size()), indices.data(),
                                  static_cast<int>(indices.size()));
        std::vector<GhwVertex2D> star;
        for (int i = 0; i < 11; ++i) {
            float a = static_cast<float>(i) * 0.6283185f, r = i % 2 ? 40.0f : 90.0f;
            star.push_back(vertex(540 + r * std::sin(a), 300 - r * std::cos(a), 0xffffe080));
        }
        Ghw::DrawPrimitive(PT_LINESTRIP, star.data(), 11);
    }
};

// The blend modes, one field each, over the same stripes.
struct PageBlends : Page {
    static constexpr const char* NAMES[14] = {
        "off",         "alpha, inv alpha", "one, one",       "zero, inv alpha",     "dest colour, one",
        "alpha, zero", "zero, colour",     "zero, one",      "dest colour, colour", "colour, zero",
        "colour, one", "one, alpha",       "one, inv alpha", "alpha, colour"};
    Captions captions;
    GTex2D* disc = Ghw::CreateTexture("disc", HueDisc(128).data(), 1, 128, 128, TEX_CLAMP | TEX_MIPPED);
    GMaterial* material[14];

    PageBlends() {
        for (int mode = 0; mode < 14; ++mode) material[mode] = Ghw::CreateMaterialTC(disc, 0x700650 | mode);
    }
    void Draw() override {
        for (int mode = 0; mode < 14; ++mode) {
            int x = 20 + mode % 5 * 122, y = 20 + mode / 5 * 150;
            Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL | MODE_NO_CULL);
            const uint32_t stripes[] = {0xff000000, 0xff404040, 0xff808080, 0xffc0c0c0, 0xffffffff, 0xff4060c0};
            for (int i = 0; i < 6; ++i) FillRect(x, y + 22 * i, x + 112, y + 22 * i + 22, stripes[i]);
            Ghw::SetColor(0xff808080);
            Ghw::SelectMaterial(material[mode], 0);
            Ghw::DrawQuad({0, 0, 1, 1}, {static_cast<float>(x), static_cast<float>(y), static_cast<float>(x + 112),
                                         static_cast<float>(y + 132)});
            captions.Write(x, y + 132, NAMES[mode]);
        }
    }
};

// The same disc stored in every format, over stripes that show its alpha.
struct PageFormats : Page {
    static constexpr const char* NAMES[15] = {
        "A8R8G8B8", "A8",     "L8",       "A8L8",     "G16R16", "R16F", "R32F", "A16B16G16R16F",
        "X8R8G8B8", "R5G6B5", "A1R5G5B5", "A4R4G4B4", "DXT1",   "DXT3", "DXT5"};
    Captions captions;
    std::vector<GMaterial*> materials;

    PageFormats() {
        std::vector<uint32_t> disc = HueDisc(96);
        GpuPixels picture = gpu_WrapPixels(FMT_A8R8G8B8, 96, 96, disc.data());
        for (int kind = 1; kind <= 8; ++kind) {
            GpuPixels pixels = gpu_ConvertPixels(picture, Ghw::FormatOfKind(kind));
            Add(Ghw::CreateTexture("kind" + std::to_string(kind), pixels.bytes.data(), kind, 96, 96, TEX_CLAMP));
        }
        for (GpuFormat format : {FMT_X8R8G8B8, FMT_R5G6B5, FMT_A1R5G5B5, FMT_A4R4G4B4, FMT_DXT1, FMT_DXT3, FMT_DXT5}) {
            GpuImageFile image{format, 96, 96, 1, {{gpu_ConvertPixels(picture, format)}}};
            Bytes file = gpu_WriteDds(image);
            Add(Ghw::LoadTextureFromMemory("file" + std::to_string(format), file.data(), file.size(),
                                           TEX_AS_FILE | TEX_CLAMP));
        }
    }
    void Add(GTexture* t) { materials.push_back(Ghw::CreateMaterialTC(t, 0x700651)); }
    void Draw() override {
        for (size_t i = 0; i < materials.size(); ++i) {
            int x = 25 + static_cast<int>(i % 5) * 122, y = 25 + static_cast<int>(i / 5) * 150;
            Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL | MODE_NO_CULL);
            for (int s = 0; s < 12; ++s) FillRect(x, y + 8 * s, x + 96, y + 8 * s + 8, s % 2 ? 0xff506070 : 0xff101820);
            Ghw::SetColor(0xff808080);
            Ghw::SelectMaterial(materials[i], 0);
            DrawTexture(x, y, 96, 96);
            captions.Write(x, y + 98, NAMES[i]);
        }
    }
};

// Boxes on a floor under a sky, for everything that needs a world.
struct World {
    Mesh mesh;
    GTex2D* tiles = Ghw::CreateTexture("tiles", Checkers(64, 0xffd0d0c8, 0xff9098a0, 8).data(), 1, 64, 64, TEX_MIPPED);
    GMaterial* material = Ghw::CreateMaterialTC(tiles, 0x20600);

    World() {
        auto half = [](uint32_t color) { return color >> 1 & 0x7f7f7f; };
        for (float x = -30; x < 30; x += 4)   // small fields: fog is reckoned at the corners
            for (float z = -30; z < 30; z += 4)
                mesh.AddQuad({x, 0, z + 4}, {x + 4, 0, z + 4}, {x + 4, 0, z}, {x, 0, z}, 0xff000000 | half(0xa0c080));
        mesh.AddBox({4, 1, 0}, 1, half(0xff5040));
        mesh.AddBox({-4, 1, 0}, 1, half(0x50e0e0));
        mesh.AddBox({0, 1, 5}, 1, half(0x5070ff));
        mesh.AddBox({0, 1, -5}, 1, half(0xffe040));
        mesh.AddBox({0, 6, 0}, 1, half(0xf080f0));
        mesh.Make();
    }
    void Draw(const Mat4& view, const Mat4& projection) {
        GpuDevice& gpu = *Ghw::GetDevice();
        gpu.SetTransform(TS_VIEW, view);
        gpu.SetTransform(TS_PROJECTION, projection);
        Ghw::SetFogColor(0xff8fb8e0);
        Ghw::SetFogRange(15, 45, true);
        Ghw::SetFogMode(0);
        Ghw::SelectMaterial(material, MODE_NO_LIGHTING);
        mesh.Draw(math_FloatIdentity());
    }
};

// A view of the world drawn into a target, then shown inside another view of it.
struct PageInPage : Page {
    World world;
    GTexRT* target = Ghw::CreateTarget(256, 192);
    GMaterial* screen = Ghw::CreateMaterialTC(target, 0x700600);

    ~PageInPage() override { Ghw::FreeTarget(target); }
    void Refill() override { world.mesh.Fill(); }
    void Draw() override {
        Ghw::SelectTarget(target, 0xff8fb8e0, 1);
        world.Draw(LookAt({10, 12, 10}, {0, 2, 0}), Perspective(1, 0.75f, 0.5f, 100));
        Ghw::DeselectTarget(target);
        Ghw::SetClearColor(0xff8fb8e0);
        Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        world.Draw(LookAt({-6, 3, -11}, {0, 2.5f, 0}), Perspective(1.2f, 0.9f, 0.5f, 100));
        Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL | MODE_NO_CULL);
        FillRect(358, 18, 622, 218, 0xff101010);
        Ghw::SetColor(0xff808080);
        Ghw::SelectMaterial(screen, 0);
        DrawTexture(362, 22, 256, 192);
    }
};

// The world around a point in six faces, unfolded, and a ball that mirrors them.
struct PageCube : Page {
    World world;
    GTexCube cube{128, PIXELS_A8R8G8B8, true};
    Mesh ball;
    GMaterial* mirror;

    PageCube() {
        cube.CreateSurfaces();
        ball.AddSphere(1, 0xff808080);
        ball.Make();
        mirror = Ghw::CreateMaterialTC(&cube, 0x400);
        mirror->SetTexCoordGen(0, Ghw::COORDS_REFLECTION3, 2);
    }
    void Refill() override {
        world.mesh.Fill();
        ball.Fill();
    }
    void Draw() override {
        Ghw::SetClearColor(0xff8fb8e0);
        for (int i = 0; i < 6; ++i)
            cube.RenderNextFace(0, 2.5f, 0, [&](const Mat4& view, int, int) {
                Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
                world.Draw(view, Ghw::GetDevice()->GetTransform(TS_PROJECTION));
            });
        GpuDevice& gpu = *Ghw::GetDevice();
        static constexpr int PLACES[6][2] = {{2, 1}, {0, 1}, {1, 0}, {1, 2}, {1, 1}, {3, 1}};
        for (int face = 0; face < 6; ++face) {
            int x = 20 + PLACES[face][0] * 130, y = 40 + PLACES[face][1] * 130;
            GpuRect to{x, y, x + 128, y + 128};
            gpu.StretchRect({cube.texture, face, 0}, nullptr, gpu.GetRenderTarget(), &to, TEXF_POINT);
        }
        DrawBall();
    }
    void DrawBall() {
        GpuDevice& gpu = *Ghw::GetDevice();
        GpuViewport whole;
        gpu.GetViewport(&whole);
        gpu.SetViewport({440, 300, 170, 170, 0, 1});
        Mat4 view = LookAt({0, 0, -3.2f}, {0, 0, 0}), toWorld = math_InvertFloatMatrix(view);
        toWorld.m[3][0] = toWorld.m[3][1] = toWorld.m[3][2] = 0;   // directions only
        Ghw::textureMatrices[2] = toWorld;
        gpu.SetTransform(TS_VIEW, view);
        gpu.SetTransform(TS_PROJECTION, Perspective(0.7f, 0.7f, 0.5f, 100));
        Ghw::SelectMaterial(mirror, MODE_NO_LIGHTING);
        ball.Draw(math_FloatIdentity());
        gpu.SetViewport(whole);
    }
};
