// A particle's quad. The three system classes differ only in how they turn it.
#include "world/terrain/ground.h"
#include "worldrender/particles/defs/definitions.h"
#include "worldrender/particles/draw/order.h"
#include "worldrender/particles/draw/quads.h"
#include "worldrender/particles/systems/super.h"
#include <cmath>

static const ParticleTexture& TextureOf(const Particle& p, const ParticleGraphic& graphic, unsigned firstFrame) {
    if (graphic.flip_frames == 1) return *graphic.textures[0];
    constexpr float FRAMES_PER_RATE = 4;   // a second
    float seconds = p.life_position / p.life_rate;
    auto frame = static_cast<unsigned>(ptl_ToInt(seconds * FRAMES_PER_RATE * static_cast<float>(graphic.flip_rate)));
    return *graphic.textures[(firstFrame + frame) % static_cast<unsigned>(graphic.flip_frames)];
}

// The bump modes take the way to the light, in the quad's own axes, in place of a colour.
static uint32_t LightAsColor(const ParticleFrame& axes, float bumpScale) {
    constexpr float DIAGONAL = 0.577f;
    Vec3 light = axes.ToLocal(Vec3{DIAGONAL, DIAGONAL, DIAGONAL} * bumpScale);
    auto byte = [](float component) { return static_cast<uint32_t>(ptl_ToInt((component + 1) * 127.5f)) & 255; };
    return byte(light.x) << 16 | byte(light.y) << 8 | byte(light.z);
}

// A quad that stands in the ground would end in a straight line there. It looks the same from the eye when it is nearer
// and smaller, so it comes forward until what can be seen of its lower edge is above the ground. Returns how far, as a
// part of the way to the eye.
static float WayOutOfGround(Vec3 centre, float size, Vec3 eye) {
    constexpr float SEEN = 0.4f;              // of the size, from the middle: beyond it pictures are nearly clear
    constexpr float FARTHEST = 70;            // metres from the eye; the line can't be told there
    constexpr float MOST = 0.6f, SIZES = 2;   // it must not come before everybody that stands there
    float low = centre.y - SEEN * size, distance = math_Length(eye - centre);
    if (polytrn.heights.empty() || distance > FARTHEST || eye.y <= low) return 0;
    float ground = math_ToFloat(polytrn_GetGroundHeight(math_ToFixed(centre.z), math_ToFixed(-centre.x)));
    float most = std::min(MOST, SIZES * size / distance);
    return centre.y < ground - SEEN * size ? 0 : std::clamp((ground - low) / (eye.y - low), 0.0f, most);
}

template <typename Orient>
void _ParticleSystem::WriteQuads(QuadPass& pass, std::span<const ParticleKey> run, Orient orient) {
    constexpr uint32_t ALPHA = 0xFF000000;
    for (ParticleKey key : run) {
        if (Has(PTL_ONEFRAME)) Kill(key.index);
        Particle& p = particles_[key.index];
        if (pass.divisor > 1 && p.serial % pass.divisor != 0) continue;
        p.drawn = true;

        const ParticleGraphic& graphic = params_.graphics[p.graphic];
        // By the serial, which unlike the index stays when a neighbour dies; thinned serials still spread.
        const ParticleTexture& t = TextureOf(p, graphic, Has(PTL_GFXFLIPRAND) ? p.serial + p.serial / 4u : 0);
        ParticleAppearance now = ptl_GetAppearance(p, graphic, light_);
        ParticleFrame axes = orient(key.index);
        bool bump = graphic.blend == PTL_BUMP || graphic.blend == PTL_BUMPADD;
        uint32_t diffuse = bump ? (now.color & ALPHA) | LightAsColor(axes, params_.bump_scale) : now.color;

        Vec3 centre = p.position - pass.camera.z * params_.z_offset;
        bool lies = Has(PTL_YAWANDPITCH);   // as rings on the water do, which stay there
        float nearer = lies ? 0 : WayOutOfGround(centre, now.size, pass.eye), half = now.size / 2 * (1 - nearer);
        centre = centre + (pass.eye - centre) * nearer;
        Vec3 right = axes.x * half, up = axes.y * half;
        ParticleVertex* vertex = pass.AddQuad(t.page);
        auto corner = [&](Vec3 at, float u, float v) {
            *vertex++ = {at.x, at.y, at.z, diffuse, now.color | ALPHA, u, v};
        };
        corner(centre - right - up, t.u0 + t.inset, t.v0 + t.inset);
        corner(centre + right - up, t.u1 - t.inset, t.v0 + t.inset);
        corner(centre + right + up, t.u1 - t.inset, t.v1 - t.inset);
        corner(centre - right + up, t.u0 + t.inset, t.v1 - t.inset);
    }
}

// About its z.
static ParticleFrame Rolled(const ParticleFrame& frame, float degrees) {
    float sine = std::sin(degrees * PTL_RADIANS_PER_DEGREE), cosine = std::cos(degrees * PTL_RADIANS_PER_DEGREE);
    return {frame.x * cosine + frame.y * sine, frame.y * cosine - frame.x * sine, frame.z};
}

// By the pitch about x, then by the yaw about the vertical.
static ParticleFrame TurnedInWorld(const ParticleExtras& extras) {
    float yaw = extras.yaw * PTL_RADIANS_PER_DEGREE, pitch = extras.pitch * PTL_RADIANS_PER_DEGREE;
    float sy = std::sin(yaw), cy = std::cos(yaw), sp = std::sin(pitch), cp = std::cos(pitch);
    return {{cy, 0, -sy}, {sp * sy, cp, sp * cy}, {cp * sy, -sp, cp * cy}};
}

void _ParticleSystem::BuildGeometry(QuadPass& pass, std::span<const ParticleKey> run) {
    WriteQuads(pass, run, [&](size_t i) { return Rolled(pass.camera, particles_[i].angle); });
}

void _ParticleSuperSystem::BuildGeometry(QuadPass& pass, std::span<const ParticleKey> run) {
    if (!Has(PTL_YAWANDPITCH)) return _ParticleSystem::BuildGeometry(pass, run);
    WriteQuads(pass, run, [&](size_t i) { return Rolled(TurnedInWorld(extras_[i]), particles_[i].angle); });
}

// The roll that takes `up` to the motion.
static float HeadAngle(Vec3 motion, Vec3 up) {
    float cosine = std::clamp(math_Dot(math_Normalize(motion), up), -1.0f, 1.0f);
    float degrees = std::acos(cosine) / PTL_RADIANS_PER_DEGREE;
    return motion.x > 0 ? -degrees : degrees;
}

void _ParticleRotHeadSystem::BuildGeometry(QuadPass& pass, std::span<const ParticleKey> run) {
    WriteQuads(pass, run, [&](size_t i) {
        Particle& p = particles_[i];
        if (Has(PTL_YAWANDPITCH)) {
            ParticleFrame frame = TurnedInWorld(extras_[i]);
            p.angle = HeadAngle(p.velocity, frame.y);
            return Rolled(frame, p.angle);
        }
        Vec3 seen = pass.camera.ToLocal(p.velocity);
        p.angle = HeadAngle({seen.x, seen.y, 0}, {0, 1, 0});
        return Rolled(pass.camera, p.angle);
    });
}
