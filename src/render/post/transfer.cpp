// Draws one pass of an effect: a rectangle that reads its source several times, a little beside each place.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/gsys.h"
#include "render/post/passes.h"
#include <cmath>
#include <cstring>
#include <random>

namespace {

constexpr int TAPS = 4;
// The simple form has only the first two of the taps, and its vertices end there.
struct TapVertex {
    float x, y, z = 0.5f, rhw = 0.5f;
    uint32_t color;
    float tap[TAPS][2];
};
static_assert(sizeof(TapVertex) == 52);
constexpr uint32_t TAP_FORMAT = FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX4,
                   SIMPLE_FORMAT = FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX2;
constexpr size_t SIMPLE_SIZE = 36;

class PassBuilder {
public:
    PassBuilder(const FrameFxPass& pass, const GpuRect& rect, int angle)
        : pass_(pass), left_(static_cast<float>(rect.left)), top_(static_cast<float>(rect.top)),
          width_(static_cast<float>(rect.right - rect.left)), height_(static_cast<float>(rect.bottom - rect.top)),
          wide_(pass.aspect ? 0.75f : 1) {
        float turn = static_cast<float>(angle) * 0.01745328f;
        across_ = std::sin(turn) * pass.radius;
        down_ = std::cos(turn) * pass.radius;
    }

    std::vector<TapVertex> vertices;

    void Build() {
        uint32_t color = pass_.shape == SHAPE_NOISE
                             ? pass_.color
                             : static_cast<uint32_t>(std::clamp(pass_.alpha, 0, 255)) << 24 | (pass_.color & 0xFFFFFF);
        switch (pass_.shape) {
        case SHAPE_TAPS:
            for (int i = 0; i < 4; ++i) Around(At(i & 1, i >> 1, color));
            break;
        case SHAPE_LINE:
            for (int i = 0; i < 4; ++i)
                Along(At(i & 1, i >> 1, color), wide_ * across_, down_, frameFx.shaders ? 2 : 1);
            break;
        case SHAPE_RADIAL:
            Along({left_ + width_ / 2, top_ + height_ / 2, 0.5f, 0.5f, 0, {{0.5f, 0.5f}}}, 0, 0, 0);
            for (int corner : {0, 1, 3, 2, 0}) {
                float u = corner & 1 ? -1.0f : 1.0f, v = corner & 2 ? -1.0f : 1.0f;
                Along(At(corner & 1, corner >> 1, 0xFF000000), u * wide_ * pass_.radius, v * pass_.radius, 1);
            }
            break;
        case SHAPE_NOISE:
            Noise();
            break;
        case SHAPE_EDGES:
            for (int corner : {0, 2, 3, 1, 0}) {
                float x = corner & 1 ? 0.7f : 0.3f, y = corner & 2 ? 0.7f : 0.3f;
                Along(At(x, y, 0), 0, 0, 0);
                Around(At(corner & 1, corner >> 1, 0));
            }
            break;
        }
    }

private:
    const FrameFxPass& pass_;
    float left_, top_, width_, height_, wide_, across_, down_;

    // A point of the rectangle, 0 to 1 each way, with the texel that belongs there.
    TapVertex At(auto u, auto v, uint32_t color) const {
        auto x = static_cast<float>(u), y = static_cast<float>(v);
        return {left_ + x * width_, top_ + y * height_, 0.5f, 0.5f, color, {{pass_.texel + x, pass_.texel + y}}};
    }
    void Around(TapVertex v) {
        const float u = v.tap[0][0], w = v.tap[0][1];
        const float offsets[TAPS][2] = {
            {wide_ * across_, down_}, {-wide_ * across_, -down_}, {wide_ * down_, -across_}, {-wide_ * down_, across_}};
        for (int i = 0; i < TAPS; ++i) v.tap[i][0] = u + offsets[i][0], v.tap[i][1] = w + offsets[i][1];
        vertices.push_back(v);
    }
    void Along(TapVertex v, float du, float dv, int step) {
        const float u = v.tap[0][0], w = v.tap[0][1];
        for (int i = 0; i < TAPS; ++i) {
            float k = 0.5f + static_cast<float>(i * step);
            v.tap[i][0] = u + k * du, v.tap[i][1] = w + k * dv;
        }
        vertices.push_back(v);
    }
    void Noise() {
        static std::minstd_rand random;
        float u = pass_.texel + static_cast<float>(random() >> 8 & 255) / 256,
              v = pass_.texel + static_cast<float>(random() >> 8 & 62) / 64;
        for (int i = 0; i < 4; ++i) {
            TapVertex corner = At(i & 1, i >> 1, pass_.color);
            corner.tap[0][0] = u + (i & 1 ? width_ / 256 : 0), corner.tap[0][1] = v + (i & 2 ? height_ / 64 : 0);
            Along(corner, 0, 0, 0);
        }
    }
};

void DrawPass(const FrameFxPass& pass, const GpuRect& rect, int angle) {
    PassBuilder builder(pass, rect, angle);
    builder.Build();
    auto count = static_cast<uint32_t>(builder.vertices.size());
    size_t size = frameFx.shaders ? sizeof(TapVertex) : SIMPLE_SIZE;
    uint32_t first;
    void* data = nullptr;
    if (count == 0 || frameFx.vertices.Lock(count, &first, &data) != 0) return;
    for (const TapVertex& v : builder.vertices) {
        std::memcpy(data, &v, size);
        data = static_cast<uint8_t*>(data) + size;
    }
    frameFx.vertices.Unlock();
    Ghw::GetDevice()->DrawPrimitive(pass.shape == SHAPE_RADIAL ? PT_TRIANGLEFAN : PT_TRIANGLESTRIP,
                                    static_cast<int>(first), static_cast<int>(count) - 2);
}

}   // namespace

void framefx_Transfer(const FrameFxPass& pass) {
    GMaterial* material = frameFx.materials[pass.material];
    if (!material || !pass.source || (pass.shape == SHAPE_EDGES && !frameFx.shaders)) return;
    if (pass.destination && Ghw::SelectTarget(pass.destination, 0, FAR_DEPTH) != 0) return;
    GpuRect rect{0, 0, SMALL_TARGET, SMALL_TARGET};
    if (!pass.destination) Ghw::GetViewportRect(&rect);

    GpuDevice& gpu = *Ghw::GetDevice();
    Ghw::textureSlots[SOURCE_SLOT] = pass.source;
    Ghw::SelectMaterial(material, MODE_OVER_ALL);
    gpu.SetVertexShader(nullptr);
    gpu.SetFVF(frameFx.shaders ? TAP_FORMAT : SIMPLE_FORMAT);
    gpu.SetStreamSource(frameFx.vertices.buffer, 0, frameFx.shaders ? sizeof(TapVertex) : SIMPLE_SIZE);
    for (int i = 0; i < pass.count; ++i) DrawPass(pass, rect, pass.angle + i * pass.angleStep);
    if (pass.destination) Ghw::DeselectTarget(pass.destination);
}
