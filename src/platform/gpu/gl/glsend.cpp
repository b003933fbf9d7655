// Sends to OpenGL what changed since the last draw.
#include "platform/gpu/gl/gldevice.h"
#include "platform/gpu/gl/resources/glsamplers.h"
#include <cmath>

// Codes 0 to 8 pick an entry and anything larger falls back to entry 0, so an unset 0 and a stray
// 9 both compare as GL_ALWAYS, while 4 gives GL_LEQUAL.
static GLenum Compare(uint32_t f) {
    static constexpr GLenum table[] = {GL_ALWAYS,  GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                       GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    return table[f <= 8 ? f : 0];
}
static GLenum StencilOp(uint32_t op) {
    static constexpr GLenum table[] = {GL_KEEP, GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                                       GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return table[op <= 8 ? op : 0];
}
// Source 5 with destination 6 is the usual mix by alpha: GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA. A
// code above 11 counts as GL_ONE on either side.
static GLenum BlendFactor(uint32_t f) {
    // clang-format off
    static constexpr GLenum table[] = {
        GL_ONE, GL_ZERO, GL_ONE, GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA,
        GL_DST_ALPHA, GL_ONE_MINUS_DST_ALPHA, GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR, GL_SRC_ALPHA_SATURATE};
    // clang-format on
    return table[f <= 11 ? f : 0];
}
static GLenum BlendOp(uint32_t op) {
    static constexpr GLenum table[] = {GL_FUNC_ADD, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT,
                                       GL_MIN,      GL_MAX};
    return table[op <= 5 ? op : 0];
}

void GlDevice::ApplyDepth() {
    auto& r = s_.render;
    // Turning the depth test off in OpenGL also stops depth writes. So a test that always passes
    // may be turned off only if nothing is to be written; with writes on it must stay enabled as
    // GL_ALWAYS.
    if (!s_.depth || !r[RS_ZENABLE] || (r[RS_ZFUNC] == CMP_ALWAYS && !r[RS_ZWRITEENABLE])) {
        glDisable(GL_DEPTH_TEST);
        return;
    }
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(Compare(r[RS_ZFUNC]));
    glDepthMask(r[RS_ZWRITEENABLE] != 0);
}

void GlDevice::ApplyBlend() {
    auto& r = s_.render;
    uint32_t mask = r[RS_COLORWRITEENABLE];
    // Bits 0 to 3 are red, green, blue and alpha, so a mask of 7 leaves the target's alpha alone.
    // This comes before the early return because the mask counts with blending off too.
    glColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
    if (!r[RS_ALPHABLENDENABLE]) {
        glDisable(GL_BLEND);
        return;
    }
    glEnable(GL_BLEND);
    glBlendFunc(BlendFactor(r[RS_SRCBLEND]), BlendFactor(r[RS_DESTBLEND]));
    glBlendEquation(BlendOp(r[RS_BLENDOP]));
}

void GlDevice::ApplyStencil() {
    auto& r = s_.render;
    if (!s_.depth || !r[RS_STENCILENABLE]) {
        glDisable(GL_STENCIL_TEST);
        return;
    }
    glEnable(GL_STENCIL_TEST);
    glStencilFunc(Compare(r[RS_STENCILFUNC]), static_cast<GLint>(r[RS_STENCILREF]), r[RS_STENCILMASK]);
    glStencilOp(StencilOp(r[RS_STENCILFAIL]), StencilOp(r[RS_STENCILZFAIL]), StencilOp(r[RS_STENCILPASS]));
    glStencilMask(r[RS_STENCILWRITEMASK]);
}

// Sends only the stages that the linked program samples. The others keep their dirty bits until a
// program needs them: with stages 1 and both dirty masks at 3, stage 0 is sent and stage 1 stays
// dirty.
void GlDevice::ApplyTextures(uint32_t stages) {
    for (uint32_t i = 0; i < GPU_STAGES; ++i) {
        uint32_t bit = 1u << i;
        if (!(stages & bit) || !((texturesDirty_ | samplersDirty_) & bit)) continue;
        const GlTexture* t = gl_Texture(s_.textures[i]);
        if (texturesDirty_ & bit) {
            glActiveTexture(GL_TEXTURE0 + i);
            // A renderbuffer can't be bound for sampling, so such a stage is emptied just like one
            // without a texture.
            if (t && t->target != GL_RENDERBUFFER)
                glBindTexture(t->target, t->name);
            else
                glBindTexture(GL_TEXTURE_2D, 0);
        }
        // The sampler object overrides the texture's own filters and wrapping. Whether there are
        // smaller levels goes along, since the minifying filter depends on it.
        if (samplersDirty_ & bit) glBindSampler(i, gl_SamplerOf(s_.sampler[i], t && t->info.levels > 1));
        texturesDirty_ &= ~bit, samplersDirty_ &= ~bit;
    }
}

// Lines run a hair above the pixels' centres. Right on them, drivers differ in which end of an upward line they leave
// out; it must always be the last one.
static constexpr float LINE_RISE = 1 / 256.0f;

// Everything but the vertices. False: nothing can be drawn.
bool GlDevice::Prepare(uint32_t primitiveType) {
    bool lines = primitiveType == PT_LINELIST || primitiveType == PT_LINESTRIP;
    // Send adds LINE_RISE to both of these uniforms for lines, so a switch between lines and other
    // primitives makes their last values stale.
    if (lines != lines_) lines_ = lines, Change(U_CLIP), Change(U_FIX);
    if (dirty_ & D_KEY || !linked_) {
        GlLinked* next = gl_Link(MakeKey(), static_cast<GlOwnProgram*>(s_.program.get()));
        if (next != linked_) glUseProgram(next->name);
        linked_ = next;
        // The depth range and clamping below depend on this flag, so a change of it must raise
        // D_VIEWPORT before that bit is tested.
        if (linked_->preTransformed != preTransformed_) dirty_ |= D_VIEWPORT, preTransformed_ = linked_->preTransformed;
    }
    // Leaves before dirty_ is cleared, so whatever is still unsent goes out with the next draw
    // that succeeds.
    if (!linked_->name || !s_.target) return false;
    if (dirty_ & D_TARGET) glBindFramebuffer(GL_FRAMEBUFFER, gl_Framebuffer(s_.target, UsableDepth()));
    if (dirty_ & D_VIEWPORT) {
        const GpuViewport& v = s_.viewport;
        glViewport(v.x, v.y, v.width, v.height);
        if (preTransformed_) {   // their depth is final
            glDepthRange(0, 1);
            // With clamping on, nothing is clipped at the near and far planes: a vertex whose
            // depth lies outside 0 to 1 is still drawn, with its depth held to the range.
            glEnable(GL_DEPTH_CLAMP);
        } else {
            glDepthRange(v.minZ, v.maxZ);
            glDisable(GL_DEPTH_CLAMP);
        }
    }
    if (dirty_ & D_DEPTH) ApplyDepth();
    if (dirty_ & D_BLEND) ApplyBlend();
    if (dirty_ & D_STENCIL) ApplyStencil();
    if (dirty_ & D_CULL) {   // rows run downwards in our buffers, so what the screen shows clockwise runs the other way
        uint32_t mode = s_.render[RS_CULLMODE];
        if (mode == CULL_CW || mode == CULL_CCW) {
            glEnable(GL_CULL_FACE);
            // By OpenGL's default the front is the side that runs counter-clockwise, which is what
            // a clockwise triangle on the screen becomes here.
            glCullFace(mode == CULL_CW ? GL_FRONT : GL_BACK);
        } else {
            glDisable(GL_CULL_FACE);
        }
    }
    // All other bits have been dealt with above. D_LAYOUT survives because nothing here sets up
    // the vertices.
    dirty_ &= D_LAYOUT;
    ApplyTextures(linked_->samplers);
    // Each program remembers the change count it last sent for each uniform. If changed_ has
    // reached 5 and this program sent at 3, it sends once and notes 5; another program still at 3
    // catches up when its own turn comes.
    for (GlLinked::Uniform& u : linked_->uniforms)
        if (u.sent < changed_[u.what]) Send(u.what, u.location), u.sent = changed_[u.what];
    if (s_.program) gl_SendOwn(*linked_, static_cast<GlOwnProgram&>(*s_.program));
    return true;
}

void GlDevice::Send(GlUniform what, GLint location) {
    // Some render states hold the bits of a float in an integer, so they are reinterpreted, not
    // converted.
    auto number = [&](uint32_t state) { return std::bit_cast<float>(s_.render[state]); };
    // At least 1, because both are divided by below.
    float width = static_cast<float>(std::max(1, s_.viewport.width)),
          height = static_cast<float>(std::max(1, s_.viewport.height));
    float down = gl_ToCentre - (lines_ ? LINE_RISE : 0);
    // Clip space is 2 units wide, so a shift of p pixels is 2 * p / width: one pixel of 800 is
    // 0.0025.
    float v[4] = {2 * gl_ToCentre / width, 2 * down / height, 0, 0};
    switch (what) {
    case U_CLIP: {
        if (linked_->preTransformed) {
            // Two scales, then two offsets, from pixels to clip space. In a viewport 800 wide at x
            // 0, pixel 400 becomes 400 * 2 / 800 - 1 = 0, plus the shift to the centre. Here y
            // isn't turned over, so pixel row 0 lands at -1, the first row of the buffer.
            float rows[4] = {2 / width, 2 / height, (gl_ToCentre - static_cast<float>(s_.viewport.x)) * 2 / width - 1,
                             (down - static_cast<float>(s_.viewport.y)) * 2 / height - 1};
            glUniform4fv(location, 1, rows);
            break;
        }
        Mat4 m = math_MulFloatMatrix4(math_MulFloatMatrix4(s_.world, s_.view), s_.projection);
        // Vectors are rows, so column 3 yields w. Adding v times w to x and y becomes a constant
        // shift once the hardware divides by w. y is negated because rows run downwards, and 2 * z
        // - w stretches a depth of 0..w to OpenGL's -w..w.
        for (auto& row : m.m) {
            row[0] += v[0] * row[3];
            row[1] = v[1] * row[3] - row[1];
            row[2] = 2 * row[2] - row[3];
        }
        glUniform4fv(location, 4, m.Data());
        break;
    }
    case U_FIX:
        glUniform4fv(location, 1, v);
        break;
    case U_EYE:
        glUniform4fv(location, 4, math_MulFloatMatrix4(s_.world, s_.view).Data());
        break;
    case U_NORMAL: {   // the inverse transposed, so that normals stay upright under uneven scales
        Mat4 m = math_MulFloatMatrix4(s_.world, s_.view);
        Vec3 a{m.m[0][0], m.m[0][1], m.m[0][2]}, b{m.m[1][0], m.m[1][1], m.m[1][2]}, c{m.m[2][0], m.m[2][1], m.m[2][2]};
        // The volume is the determinant, and the cross products divided by it are the rows wanted.
        // With x scaled by 2, a is (2, 0, 0), the volume is 2 and the first row becomes (0.5, 0,
        // 0). A flattened matrix has volume 0 and gives zero rows instead of infinities.
        float volume = math_Dot(a, math_Cross(b, c)), scale = volume != 0 ? 1 / volume : 0;
        Vec3 rows[3] = {math_Cross(b, c) * scale, math_Cross(c, a) * scale, math_Cross(a, b) * scale};
        float out[3][4] = {};
        for (int i = 0; i < 3; ++i) out[i][0] = rows[i].x, out[i][1] = rows[i].y, out[i][2] = rows[i].z;
        glUniform4fv(location, 3, out[0]);
        break;
    }
    case U_MATERIAL: {
        const GpuMaterial& m = s_.material;
        float rows[5][4];
        const GpuColor* colors[4] = {&m.diffuse, &m.ambient, &m.specular, &m.emissive};
        for (int i = 0; i < 4; ++i)
            rows[i][0] = colors[i]->r, rows[i][1] = colors[i]->g, rows[i][2] = colors[i]->b, rows[i][3] = colors[i]->a;
        gl_Floats(rows[4], s_.render[RS_AMBIENT]);
        // Must follow gl_Floats, which puts the ambient colour's alpha in this place.
        rows[4][3] = m.power;
        glUniform4fv(location, 5, rows[0]);
        break;
    }
    case U_LIGHTS:
        SendLights(location);
        break;
    case U_FOG: {
        float start = number(RS_FOGSTART), end = number(RS_FOGEND), density = number(RS_FOGDENSITY);
        float range = end - start;
        // Linear fog becomes d * v[0] + v[1]. Start 100 and end 300 give -0.005 and 1.5, so a
        // distance of 200 yields 0.5. With an empty range the huge slope makes a step at the end
        // distance.
        v[0] = range != 0 ? -1 / range : -1e9f;   // (end - d) / range
        v[1] = range != 0 ? end / range : end * 1e9f;
        v[2] = density * 1.44269504f;
        v[3] = density * 1.20112241f;
        glUniform4fv(location, 1, v);
        break;
    }
    case U_FOGCOLOR:
        gl_Floats(v, s_.render[RS_FOGCOLOR]);
        glUniform4fv(location, 1, v);
        break;
    case U_FACTOR:
        gl_Floats(v, s_.render[RS_TEXTUREFACTOR]);
        glUniform4fv(location, 1, v);
        break;
    case U_ALPHAREF:
        // Sent on the scale of 0 to 255, not 0 to 1: a reference of 128 arrives as 128.0.
        glUniform1f(location, static_cast<float>(s_.render[RS_ALPHAREF] & 255));
        break;
    case U_VERTEXC:
        glUniform4fv(location, GPU_VERTEX_CONSTANTS, s_.vertexConstants[0].data());
        break;
    case U_PIXELC:
        glUniform4fv(location, GPU_PIXEL_CONSTANTS, s_.pixelConstants[0].data());
        break;
    case U_BUMP: {
        // Two rows for each stage: the four matrix values, then scale and offset with two zeros.
        // The copies rely on those states having consecutive numbers.
        uint32_t rows[GPU_STAGES][8] = {};   // float bits
        for (size_t i = 0; i < GPU_STAGES; ++i) {
            std::copy_n(&s_.stage[i][TSS_BUMPENVMAT], 4, rows[i]);
            std::copy_n(&s_.stage[i][TSS_BUMPENVLSCALE], 2, rows[i] + 4);
        }
        glUniform4fv(location, 2 * GPU_STAGES, std::bit_cast<std::array<float, GPU_STAGES * 8>>(rows).data());
        break;
    }
    // What remains is taken for a texture matrix and indexed from U_TEXTURE0, so a new GlUniform
    // needs its own case above.
    default:
        glUniform4fv(location, 4, s_.textureMatrix[static_cast<size_t>(what - U_TEXTURE0)].Data());
        break;
    }
}

// ambient, cosine of the inner cone | diffuse, of the outer cone | specular, 1 for a spot |
// position in camera space, 1; or the direction to a distant light, 0 | attenuation, range | spot's direction, falloff
void GlDevice::SendLights(GLint location) {
    // One row for the count, then six for each of at most eight lights. Both branches below put
    // two rows, which keeps every light at six.
    float rows[1 + 8 * 6][4] = {};
    size_t at = 1;
    auto put = [&](float x, float y, float z, float w) {
        float* to = rows[at++];
        to[0] = x, to[1] = y, to[2] = z, to[3] = w;
    };
    for (size_t i = 0; i < s_.lit.size() && i < 8; ++i) {
        const GpuLight& l = s_.lights.at(s_.lit[i]);
        // The direction is only rotated into camera space, while the position also takes the
        // camera's translation.
        Vec3 way = math_Normalize(math_RotateFloat(s_.view, l.direction)),
             place = math_TransformFloat(s_.view, l.position);
        // The angles span the whole cone, so half is used: a cone of 60 degrees gives the cosine
        // of 30, about 0.866.
        put(l.ambient.r, l.ambient.g, l.ambient.b, std::cos(l.theta / 2));
        put(l.diffuse.r, l.diffuse.g, l.diffuse.b, std::cos(l.phi / 2));
        put(l.specular.r, l.specular.g, l.specular.b, l.type == LIGHT_SPOT);
        // A distant light has no place, so it sends the reversed direction, which points towards
        // the light, with an attenuation that is constantly 1.
        if (l.type == LIGHT_DIRECTIONAL)
            put(-way.x, -way.y, -way.z, 0), put(1, 0, 0, 2);
        else
            put(place.x, place.y, place.z, 1), put(l.attenuation0, l.attenuation1, l.attenuation2, l.range);
        put(way.x, way.y, way.z, l.falloff);
    }
    // The number of rows in use with this one included: 1 without lights, 13 for two. Only those
    // are sent, so later rows in the program keep old values.
    rows[0][0] = static_cast<float>(at);
    glUniform4fv(location, static_cast<GLsizei>(at), rows[0]);
}
