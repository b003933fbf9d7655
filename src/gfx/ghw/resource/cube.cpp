/*
 * Makes cube maps, fills them by direction, renders into them face by face and rebuilds them
 * around a device reset. The constructor only records and counts; until CreateSurfaces has made
 * the texture, fills and face renders return without effect. Fills share one walk that turns each
 * texel into a direction, while RenderNextFace lends the device to a callback with a camera from
 * the same face table. Loading sets fromFile, which shuts the cube off from fills, rendering and
 * the reset callbacks.
 */
#include "gfx/ghw/resource/cube.h"
#include "core/files/files.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/resource/target.h"
#include <bit>
#include <cmath>
#include <utility>

static GList<GTexCube> cubes;

// Where a face looks and what is up in its picture.
static constexpr struct {
    // The index is the face number given to the device, so the order must stay. Filling and
    // rendering both read this table, which keeps their faces the same way up.
    Vec3 normal, up;
} FACES[6] = {{{1, 0, 0}, {0, 1, 0}},  {{-1, 0, 0}, {0, 1, 0}}, {{0, 1, 0}, {0, 0, -1}},
              {{0, -1, 0}, {0, 0, 1}}, {{0, 0, 1}, {0, 1, 0}},  {{0, 0, -1}, {0, 1, 0}}};

GTexCube::GTexCube(int edge, int kindOfPixels, bool hasDepth)
    : GTexture(KIND_CUBE), pixelKind(kindOfPixels), withDepth(hasDepth) {
    width = height = edge;
    format = pixelKind == 0 ? Ghw::device.presentation.format : Ghw::FormatOfKind(pixelKind);
    // Six faces plus one depth surface that they share. An edge of 128 at 4 bytes a pixel gives
    // 16384 * 4 * 6 + 16384 * 4 = 458752. It counts from construction on, with or without
    // surfaces, and the destructor takes off the same number.
    bytes = bytes32 = edge * edge * Ghw::BytesOfKind(pixelKind) * 6 + (withDepth ? edge * edge * 4 : 0);
    Ghw::AddStat(KIND_CUBE, bytes);
    Ghw::AddTextureMemory(bytes);
    cubes.Add(this);
}

GTexCube::~GTexCube() {
    Ghw::SubStat(KIND_CUBE, bytes);
    Ghw::AddTextureMemory(-bytes);
    cubes.Remove(this);
}

// If only the depth surface fails, the result is TARGET_NO_DEPTH and the texture stays, so fills
// still work.
int GTexCube::CreateSurfaces() {
    if (fromFile) return 0;
    ReleaseSurfaces();
    if (!Ghw::device.device) return GHW_FAILED;
    GpuTextureInfo info{GpuTextureKind::Cube, width, width, 1, 1, static_cast<GpuFormat>(format), USAGE_RENDERTARGET};
    if (Ghw::device.device->CreateTexture(info, &texture) != GPU_OK) return GHW_FAILED;
    if (!withDepth) return 0;
    bool narrow = format == FMT_R5G6B5 || format == FMT_X1R5G5B5 || format == FMT_A1R5G5B5 || format == FMT_A4R4G4B4 ||
                  format == FMT_X4R4G4B4;
    depthSurface = narrow ? Ghw::CreateDepthSurface(width, width, {FMT_D16, FMT_D15S1})
                          : Ghw::CreateDepthSurface(width, width, {FMT_D24S8, FMT_D24X8, FMT_D32, FMT_D16});
    return depthSurface ? 0 : int{TARGET_NO_DEPTH};
}

void GTexCube::ReleaseSurfaces() {
    texture = nullptr;
    depthSurface = {};
}

int GTexCube::LoadFromMemory(const void* data, size_t size) {
    ReleaseSurfaces();
    // Set before anything can fail: after a failed load the cube is empty, and CreateSurfaces will
    // not refill it.
    fromFile = true;
    if (!data || !Ghw::device.device) return GHW_FAILED;
    GpuTextureRef loaded;
    int result = gpu_LoadTexture(*Ghw::device.device, {static_cast<const uint8_t*>(data), size}, {}, &loaded);
    if (result != GPU_OK || !loaded || loaded->info.kind != GpuTextureKind::Cube) return GHW_FAILED;
    texture = std::move(loaded);
    return 0;
}

int GTexCube::LoadFromFile(std::string_view path) {
    Bytes file;
    return file_ReadDiskAll(path, &file) ? LoadFromMemory(file.data(), file.size()) : int{GHW_FAILED};
}

int GTexCube::SaveToFile(std::string_view path) {
    GpuImageFile image;
    if (!texture || gpu_ReadTexture(*Ghw::device.device, texture, &image) != GPU_OK) return GHW_FAILED;
    // What was drawn has an alpha that means nothing: the file is opaque.
    for (auto& face : image.faces)
        for (GpuPixels& level : face) {
            // Bytes of a pixel whose alpha sits in its last byte; 0 leaves the picture as it is.
            // With 2, the loop below touches bytes 1, 3, 5 and sets their top bit, the one alpha
            // bit.
            size_t step = image.format == FMT_A8R8G8B8 || image.format == FMT_X8R8G8B8   ? 4
                          : image.format == FMT_A1R5G5B5 || image.format == FMT_X1R5G5B5 ? 2
                                                                                         : 0;
            for (size_t i = step; step && i <= level.bytes.size(); i += step)
                level.bytes[i - 1] |= step == 4 ? 0xff : 0x80;
        }
    return file_Replace(path, gpu_WriteDds(image)) ? 0 : int{GHW_FAILED};
}

void GTexCube::GetViewport(GpuViewport* out) {
    // Read first for the fields not set here; the lines below then widen the area to the whole
    // face.
    if (Ghw::device.device) Ghw::device.device->GetViewport(out);
    out->x = out->y = 0;
    out->width = out->height = width;
}

// ---- Filling ----

// Every texel of every face from its direction. `offset` 0.5 aims at texel centres, 0 at their corners.
template <class Texel> void GTexCube::Fill(GpuFormat source, float offset, Texel texel) {
    if (fromFile || !texture) return;
    GpuPixels picture = gpu_NewPixels(source, width, width);
    size_t size = static_cast<size_t>(gpu_BytesPerPixel(source));
    // At least 1, since an edge of 1 would halve to 0 and be divided by.
    float half = static_cast<float>(std::max(1, width / 2));
    for (int face = 0; face < 6; ++face) {
        Vec3 n = FACES[face].normal, up = FACES[face].up, right = math_Cross(n, up);
        for (int row = 0; row < width; ++row) {
            uint8_t* out = picture.bytes.data() + static_cast<size_t>(row) * static_cast<size_t>(picture.pitch);
            // Runs from top to bottom. With an edge of 4 and offset 0.5, rows 0 to 3 give 0.75,
            // 0.25, -0.25, -0.75; with offset 0 they give 1, 0.5, 0, -0.5.
            float v = (half - (static_cast<float>(row) + offset)) / half;
            for (int column = 0; column < width; ++column, out += size) {
                // Positive at column 0, so the vector `right` points to the left edge of the
                // picture: on the +x face that is +z.
                float u = (half - (static_cast<float>(column) + offset)) / half;
                texel(math_Normalize(n + up * v + right * u), face, column, row, out);
            }
        }
        Ghw::device.device->WriteSurface({texture, face, 0}, picture);
    }
}

static uint8_t Byte(float v) { return static_cast<uint8_t>(std::clamp(v, 0.0f, 255.0f)); }   // truncates
static void PutColor(uint8_t* out, float r, float g, float b) {
    out[0] = Byte(b), out[1] = Byte(g), out[2] = Byte(r), out[3] = 255;
}

void GTexCube::FillNormalizer() {
    Fill(FMT_A8R8G8B8, 0, [](Vec3 d, int, int, int, uint8_t* out) {
        // Maps -1 to 1 onto a byte: 0 gives 128, 1 gives 255.5 and is clamped to 255, -1 gives 0.5
        // and is cut to 0.
        PutColor(out, d.x * 127.5f + 128, d.y * 127.5f + 128, d.z * 127.5f + 128);
    });
}

void GTexCube::FillLights(const GhwLightLobe* lobes, int count) {
    Fill(FMT_A8R8G8B8, 0.5f, [&](Vec3 d, int, int, int, uint8_t* out) {
        float r = 0, g = 0, b = 0;
        for (int i = 0; i < count; ++i) {
            const GhwLightLobe& lobe = lobes[i];
            // Negated because a lobe holds the way its light travels: one going straight down is
            // brightest in the texel that looks up.
            float facing = -math_Dot(d, {lobe.x, lobe.y, lobe.z});
            // Without this, an even exponent would light the far side too, as -0.5 squared is
            // 0.25.
            if (facing <= 0) continue;
            float p = std::pow(facing, static_cast<float>(lobe.exponent)) * lobe.intensity;
            r += p * lobe.red, g += p * lobe.green, b += p * lobe.blue;
        }
        PutColor(out, r, g, b);
    });
}

void GTexCube::FillFromFunction(const TexelFunction& function) {
    auto put16 = [](uint8_t* out, float v) {
        // Low byte first: 0.5 becomes 32767, stored as ff 7f.
        auto n = static_cast<uint16_t>(std::clamp(v * 65535, 0.0f, 65535.0f));
        out[0] = static_cast<uint8_t>(n), out[1] = static_cast<uint8_t>(n >> 8);
    };
    // Half floats are written as floats: the device converts them.
    GpuFormat source = format == FMT_R16F ? FMT_R32F : static_cast<GpuFormat>(format);
    if (gpu_BytesPerPixel(source) == 0) return;
    Fill(source, 0, [&](Vec3 d, int face, int column, int row, uint8_t* out) {
        GhwTexel t = function(d, face, column, row);
        auto color = [&](float v) { return Byte(t.isSigned ? v * 127.5f + 128 : v * 255); };
        switch (source) {
        case FMT_A8R8G8B8:
        case FMT_X8R8G8B8:
            out[0] = color(t.b), out[1] = color(t.g), out[2] = color(t.r), out[3] = Byte(t.a * 255);
            break;
        case FMT_A8:
            out[0] = Byte(t.a * 255);
            break;
        case FMT_G16R16:
            put16(out, t.r), put16(out + 2, t.g);
            break;
        case FMT_L8:
            out[0] = Byte(t.b * 255);
            break;
        case FMT_A8L8:
            out[0] = Byte(t.b * 255), out[1] = Byte(t.a * 255);
            break;
        case FMT_R32F: {
            uint32_t bits = std::bit_cast<uint32_t>(t.r);
            for (int i = 0; i < 4; ++i) out[i] = static_cast<uint8_t>(bits >> (8 * i));
            break;
        }
        default:
            break;
        }
    });
}

// ---- Rendering ----

// A camera that looks along a face's normal with a quarter turn of view. Left-handed: x right, y up, z forward.
void GTexCube::GetFaceMatrices(int face, Vec3 eye, float far, Mat4* view, Mat4* projection) {
    // The 1000 that RenderNextFace passes gives a near plane of 0.5.
    float near = far * 0.0005f;
    Vec3 z = FACES[face].normal, x = math_Normalize(math_Cross(FACES[face].up, z)), y = math_Cross(z, x);
    *view = {{{x.x, y.x, z.x, 0},
              {x.y, y.y, z.y, 0},
              {x.z, y.z, z.z, 0},
              {-math_Dot(x, eye), -math_Dot(y, eye), -math_Dot(z, eye), 1}}};
    // Maps near to depth 0 and far to 1 after the division by w, which is the view z. The unit
    // scales in x and y are the quarter turn.
    float stretch = far / (far - near);
    *projection = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, stretch, 1}, {0, 0, -near * stretch, 0}}};
}

void GTexCube::RenderNextFace(float x, float y, float z, const DrawFunction& draw) {
    if (fromFile || !texture) return;
    GpuDevice& gpu = *Ghw::device.device;
    int face = nextFace % 6;
    // The turn moves on before drawing, so six calls refresh the whole cube.
    nextFace = (face + 1) % 6;

    const uint32_t transforms[3] = {TS_WORLD, TS_VIEW, TS_PROJECTION};
    Mat4 before[3];
    // Kept because the callback draws with the face's camera in the device; all three go back at
    // the end.
    for (int i = 0; i < 3; ++i) before[i] = gpu.GetTransform(transforms[i]);

    Mat4 camera[3] = {math_FloatIdentity(), {}, {}};
    GetFaceMatrices(face, {x, y, z}, 1000, &camera[1], &camera[2]);
    // Nothing is cleared here: the face keeps its old pixels until `draw` clears or covers them.
    Ghw::SetRenderTarget(this, /*clearFlags=*/0, /*color=*/0, /*depth=*/0, face);
    for (int i = 0; i < 3; ++i) gpu.SetTransform(transforms[i], camera[i]);

    // Clears of depth leave the stencil alone while a face is drawn.
    int stencilBits = std::exchange(Ghw::device.stencilBits, 0);
    draw(camera[1], face, width);
    Ghw::device.stencilBits = stencilBits;

    Ghw::SetRenderTarget(/*target=*/nullptr, /*clearFlags=*/0, /*color=*/0, /*depth=*/0);
    for (int i = 0; i < 3; ++i) gpu.SetTransform(transforms[i], before[i]);
}

void GTexCube::PreResetCB() {
    cubes.ForEach([](GTexCube* c) {
        // Loaded cubes keep their texture through the reset.
        if (!c->fromFile) c->ReleaseSurfaces();
    });
}

int GTexCube::PostResetCB() {
    int result = 0;
    cubes.ForEach([&](GTexCube* c) {
        // A failure does not stop the walk; the last one is reported.
        if (int r = c->CreateSurfaces()) result = r;
    });
    return result;
}
