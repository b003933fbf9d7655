// A particle's quad. The three system classes differ only in how they turn it.
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/particles/defs/definitions.h"
#include "worldrender/particles/draw/order.h"
#include "worldrender/particles/draw/quads.h"
#include "worldrender/particles/manager.h"
#include "worldrender/particles/systems/super.h"
#include <cmath>

static constexpr uint32_t ALPHA = 0xFF000000;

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

// What a quad would end at: the ground, or the water for an eye above it.
static float SurfaceUnder(Vec3 at, Vec3 eye) {
    float ground = math_ToFloat(polytrn_GetGroundHeight(math_ToFixed(at.z), math_ToFixed(-at.x)));
    float water = math_ToFloat(envState.waterLevel);
    return eye.y > water ? std::max(ground, water) : ground;
}

// A quad that stands in the ground would end in a straight line there. It looks the same from the eye when it is nearer
// and smaller, so it comes forward until what can be seen of its lower edge is above the ground. Returns how far, as a
// part of the way to the eye.
static float WayOutOfGround(Vec3 centre, float size, Vec3 eye) {
    constexpr float SEEN = 0.48f;             // of the size, from the middle: beyond it pictures are clear
    constexpr float FARTHEST = 70;            // metres from the eye; the line can't be told there
    constexpr float MOST = 0.6f, SIZES = 2;   // it must not come before everybody that stands there
    float low = centre.y - SEEN * size, distance = math_Length(eye - centre);
    if (polytrn.heights.empty() || distance > FARTHEST || eye.y <= low) return 0;
    float ground = SurfaceUnder(centre, eye);
    float most = std::min(MOST, SIZES * size / distance);
    return centre.y < ground - SEEN * size ? 0 : std::clamp((ground - low) / (eye.y - low), 0.0f, most);
}

// One particle's picture: its middle, and from there the way to its right and to its upper edge.
struct ParticleQuad {
    Vec3 centre, right, up;
    const ParticleTexture& texture;
    uint32_t diffuse, specular;

    // The part of it between two heights, -1 to 1.
    void Add(QuadPass& pass, float low, float high, uint32_t lowColour) const {
        const ParticleTexture& t = texture;
        ParticleVertex* vertex = pass.AddQuad(t.page);
        auto corner = [&](float side, float height, uint32_t colour) {
            Vec3 at = centre + right * side + up * height;
            float u = side < 0 ? t.u0 + t.inset : t.u1 - t.inset;
            float v = std::lerp(t.v0 + t.inset, t.v1 - t.inset, (height + 1) / 2);
            *vertex++ = {at.x, at.y, at.z, colour, specular, u, v};
        };
        corner(-1, low, lowColour), corner(1, low, lowColour);
        corner(1, high, diffuse), corner(-1, high, diffuse);
    }
};

// Where it enters the ground: -1 at its lower edge or below, 1 at the upper one.
static float LineInGround(const ParticleQuad& quad, Vec3 eye) {
    if (polytrn.heights.empty() || quad.up.y <= 0) return -1;
    float highest = -1;
    for (float side : {-0.5f, 0.0f, 0.5f}) {
        Vec3 at = quad.centre + quad.right * side;
        highest = std::max(highest, (SurfaceUnder(at, eye) - at.y) / quad.up.y);
    }
    return std::min(highest, 1.0f);
}

// The flash of an explosion can't come forward so far, and unlike smoke it is bright to its rim: it fades towards the
// line where it enters the ground.
static void AddGlow(QuadPass& pass, const ParticleQuad& quad) {
    constexpr float FADE = 0.2f;
    float line = LineInGround(quad, pass.eye);
    if (line <= -1) return quad.Add(pass, -1, 1, quad.diffuse);
    float whole = std::clamp(line + FADE, 0.0f, 1.0f);   // its middle keeps its light if it can
    if (line < whole) quad.Add(pass, line, whole, /*lowColour=*/ALPHA);
    if (whole < 1) quad.Add(pass, whole, 1, quad.diffuse);
}

// Particles are where the last tick has left them, but what carries them is drawn on its way there: a flash would hang
// beside the muzzle of a gun that flies along.
static Vec3 WayToOwner(const ParticleEffect& effect) {
    const DCB* owner = effect.owner;
    return owner ? math_FixedToFloatVec(sim_GetDrawPose(owner).position - owner->pose.position) : Vec3{};
}

template <typename Orient>
void _ParticleSystem::WriteQuads(QuadPass& pass, std::span<const ParticleKey> run, Orient orient) {
    constexpr float GREAT = 4;   // metres
    Vec3 way = Has(PTL_POSITIONRELATIVE) && effect_ ? WayToOwner(*effect_) : Vec3{};
    for (ParticleKey key : run) {
        if (Has(PTL_ONEFRAME)) Kill(key.index);
        Particle& p = particles_[key.index];
        if (pass.divisor > 1 && p.serial % pass.divisor != 0) continue;
        p.drawn = true;

        const ParticleGraphic& graphic = params_.graphics[p.graphic];
        // By the serial, which unlike the index stays when a neighbour dies; thinned serials still spread.
        unsigned firstFrame = Has(PTL_GFXFLIPRAND) ? p.serial + p.serial / 4u : 0;
        ParticleAppearance now = ptl_GetAppearance(p, graphic, light_);
        ParticleFrame axes = orient(key.index);
        bool bump = graphic.blend == PTL_BUMP || graphic.blend == PTL_BUMPADD;
        uint32_t diffuse = bump ? (now.color & ALPHA) | LightAsColor(axes, params_.bump_scale) : now.color;

        Vec3 centre = p.position + way - pass.camera.z * params_.z_offset;
        bool lies = Has(PTL_YAWANDPITCH);   // as rings on the water do, which stay there
        float nearer = lies ? 0 : WayOutOfGround(centre, now.size, pass.eye), half = now.size / 2 * (1 - nearer);
        centre = centre + (pass.eye - centre) * nearer;
        ParticleQuad quad{centre,  axes.x * half,    axes.y * half, TextureOf(p, graphic, firstFrame),
                          diffuse, now.color | ALPHA};
        if (graphic.blend == PTL_ADDITIVE && now.size > GREAT && !lies)
            AddGlow(pass, quad);
        else
            quad.Add(pass, -1, 1, diffuse);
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
