/*
 * Creates textures and render targets and moves pixels in, out and between them. gl_CreateTexture
 * checks a request against the format table and the driver's limits, then makes a renderbuffer for
 * depth or multisampled surfaces and a texture for the rest. Reading, copying and resolving go
 * through framebuffers that are cached by what is attached, and a dying texture takes its entries
 * along. Multisampled surfaces are first resolved into a plain copy. Uploads and reads bind on a
 * texture unit of their own, so the stages for drawing keep their textures.
 */
#include "platform/gpu/gl/resources/gltextures.h"
#include "platform/gpu/gl/window/glcontext.h"
#include "platform/gpu/gl/window/gldebug.h"
#include <algorithm>
#include <map>

// ---- Formats ----

#define RGBA                                                                                                           \
    { GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA }
#define RGB1                                                                                                           \
    { GL_RED, GL_GREEN, GL_BLUE, GL_ONE }
// A layout of 0 marks a compressed format, which takes other upload and read calls. The swizzle
// fills in what a format lacks: FMT_L8 spreads its one channel over red, green and blue and reads
// alpha as 1. The last flag tells whether the format may be a colour target.
static const GlFormat formats[] = {
    {FMT_A8R8G8B8, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, RGBA, true},
    {FMT_X8R8G8B8, GL_RGB8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, RGB1, true},
    {FMT_R5G6B5, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, RGB1, true},
    {FMT_X1R5G5B5, GL_RGB5, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, RGB1, false},
    {FMT_A1R5G5B5, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, RGBA, false},
    {FMT_A4R4G4B4, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, RGBA, false},
    {FMT_X4R4G4B4, GL_RGB4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, RGB1, false},
    {FMT_A8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, {GL_ZERO, GL_ZERO, GL_ZERO, GL_RED}, false},
    {FMT_L8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, {GL_RED, GL_RED, GL_RED, GL_ONE}, false},
    {FMT_A8L8, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, {GL_RED, GL_RED, GL_RED, GL_GREEN}, false},
    {FMT_G16R16, GL_RG16, GL_RG, GL_UNSIGNED_SHORT, {GL_RED, GL_GREEN, GL_ONE, GL_ONE}, true},
    {FMT_R16F, GL_R16F, GL_RED, GL_HALF_FLOAT, {GL_RED, GL_ONE, GL_ONE, GL_ONE}, true},
    {FMT_R32F, GL_R32F, GL_RED, GL_FLOAT, {GL_RED, GL_ONE, GL_ONE, GL_ONE}, true},
    {FMT_A16B16G16R16F, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, RGBA, true},
    {FMT_DXT1, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, 0, 0, RGBA, false},
    {FMT_DXT2, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, 0, 0, RGBA, false},
    {FMT_DXT3, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, 0, 0, RGBA, false},
    {FMT_DXT4, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0, 0, RGBA, false},
    {FMT_DXT5, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0, 0, RGBA, false},
    {FMT_D24S8, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, RGBA, false},
    {FMT_D24X8, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, RGBA, false},
    {FMT_D32, GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, RGBA, false},
    {FMT_D16, GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, RGBA, false},
};

const GlFormat* gl_FormatOf(uint32_t format) {
    // Without driver support these count as unknown, so gl_CreateTexture answers
    // GPU_NOT_AVAILABLE.
    if (gpu_IsDxt(format) && !gl_Facts().dxt) return nullptr;
    for (const GlFormat& f : formats)
        if (f.format == format) return &f;
    return nullptr;
}

// ---- Framebuffers ----

struct FramebufferKey {
    // Bare pointers: an entry doesn't keep its textures alive. They serve only as identity, for
    // the lookup and for ForgetFramebuffers.
    const GpuTexture* color;
    int face, level;
    const GpuTexture* depth;
    auto operator<=>(const FramebufferKey&) const = default;
};
static auto& framebuffers = *new std::map<FramebufferKey, GLuint>;   // never destroyed: textures may go after it

static GLenum FaceTarget(const GlTexture& t, int face) {
    // The six face targets have consecutive values, so face 2 is the positive Y side. Other kinds
    // ignore the face.
    return t.target == GL_TEXTURE_CUBE_MAP ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + static_cast<GLenum>(face) : t.target;
}

GLuint gl_Framebuffer(const GpuSurface& color, const GpuSurface& depth) {
    // A missing entry is inserted as 0 and filled in below. A new framebuffer is left bound for
    // both reading and drawing, but a cached one isn't bound at all, so callers must bind the
    // result themselves.
    GLuint& name = framebuffers[{color.texture.get(), color.face, color.level, depth.texture.get()}];
    if (name) return name;
    glGenFramebuffers(1, &name);
    glBindFramebuffer(GL_FRAMEBUFFER, name);
    if (const GlTexture* t = gl_Texture(color.texture)) {
        if (t->target == GL_RENDERBUFFER)
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, t->name);
        else
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, FaceTarget(*t, color.face), t->name,
                                   color.level);
    } else {
        // With no colour attached, OpenGL has to be told not to draw to or read from a colour
        // buffer.
        glDrawBuffer(GL_NONE);
        glReadBuffer(GL_NONE);
    }
    if (const GlTexture* t = gl_Texture(depth.texture)) {
        // Only FMT_D24S8 carries stencil bits, so only it is attached for both uses. Depth
        // surfaces are renderbuffers, as gl_CreateTexture makes them.
        GLenum at = t->info.format == FMT_D24S8 ? GL_DEPTH_STENCIL_ATTACHMENT : GL_DEPTH_ATTACHMENT;
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, at, GL_RENDERBUFFER, t->name);
    }
    if (color.texture || depth.texture) gl_CheckFramebuffer();
    return name;
}

static void ForgetFramebuffers(const GpuTexture* texture) {
    // One texture can be in several entries, one for each face, level or partner, so the whole map
    // is searched. erase returns the next entry, hence no step forward after it.
    for (auto at = framebuffers.begin(); at != framebuffers.end();) {
        if (at->first.color != texture && at->first.depth != texture) {
            ++at;
            continue;
        }
        glDeleteFramebuffers(1, &at->second);
        at = framebuffers.erase(at);
    }
}

// ---- Textures ----

GlTexture::~GlTexture() {
    // Without a current context the names can't be deleted, and OpenGL must not be called.
    if (!gl_IsCurrent()) return;
    if (info.usage) ForgetFramebuffers(this);
    if (target == GL_RENDERBUFFER)
        glDeleteRenderbuffers(1, &name);
    else
        glDeleteTextures(1, &name);
}

// The texture unit that is used for everything but drawing, so that no stage is disturbed.
static void BindForWork(const GlTexture& t) {
    // This unit stays active afterwards, so code that binds for a stage must choose its unit
    // first, as ApplyTextures does.
    glActiveTexture(GL_TEXTURE0 + GL_WORK_UNIT);
    glBindTexture(t.target, t.name);
}

static void DefineLevel(const GlTexture& t, const GlFormat& f, int face, int level) {
    const GpuTextureInfo& i = t.info;
    // Each level halves the sizes but none falls below 1: a texture of 256 by 64 is 2 by 1 at
    // level 7.
    int w = std::max(1, i.width >> level), h = std::max(1, i.height >> level), d = std::max(1, i.depth >> level);
    // OpenGL wants a valid layout and type even when no data is passed, so compressed formats
    // borrow a common pair.
    GLenum target = FaceTarget(t, face), layout = f.layout ? f.layout : GLenum{GL_RGBA},
           type = f.layout ? f.type : GLenum{GL_UNSIGNED_BYTE};
    GLint internal = static_cast<GLint>(f.internal);
    if (t.target == GL_TEXTURE_3D)
        glTexImage3D(target, level, internal, w, h, d, 0, layout, type, nullptr);
    else
        glTexImage2D(target, level, internal, w, h, 0, layout, type, nullptr);
}

int gl_CreateTexture(const GpuTextureInfo& wanted, GpuTextureRef* out) {
    *out = nullptr;
    GpuTextureInfo info = wanted;
    int most = gl_Facts().maxTextureSize, full = gpu_FullLevelCount(info.width, info.height, info.depth);
    if (info.width <= 0 || info.height <= 0 || info.depth <= 0 || info.levels < 0 || info.width > most ||
        info.height > most || (info.kind == GpuTextureKind::Cube && info.width != info.height))
        return GPU_BAD_CALL;
    // 0 asks for all levels down to the smallest, and a larger number than that is cut to it.
    info.levels = info.levels == 0 ? full : std::min(info.levels, full);
    const GlFormat* f = gl_FormatOf(info.format);
    bool depth = gpu_IsDepth(info.format);
    // Depth formats and the depth usage must come together: either one alone is refused. A colour
    // target needs a format with the target flag, and compressed volumes aren't offered.
    if (!f || depth != ((info.usage & USAGE_DEPTHSTENCIL) != 0) || (info.usage & USAGE_RENDERTARGET && !f->target) ||
        (info.kind == GpuTextureKind::Volume && gpu_IsDxt(info.format)) || info.samples > gl_Facts().maxSamples)
        return GPU_NOT_AVAILABLE;

    auto texture = std::make_shared<GlTexture>(info);
    // Empties the queue of older errors, so that the check at the end sees only what this creation
    // caused.
    while (glGetError() != GL_NO_ERROR) {
    }
    // Such surfaces are only attached to framebuffers, never sampled. For depth without
    // multisampling, the sample count of 0 below asks for ordinary storage.
    if (depth || info.samples > 1) {
        texture->target = GL_RENDERBUFFER;
        glGenRenderbuffers(1, &texture->name);
        glBindRenderbuffer(GL_RENDERBUFFER, texture->name);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, info.samples > 1 ? info.samples : 0, f->internal, info.width,
                                         info.height);
    } else {
        texture->target = info.kind == GpuTextureKind::Cube     ? GL_TEXTURE_CUBE_MAP
                          : info.kind == GpuTextureKind::Volume ? GL_TEXTURE_3D
                                                                : GL_TEXTURE_2D;
        glGenTextures(1, &texture->name);
        BindForWork(*texture);
        // First: a driver makes and clears room for every smaller level of a texture that doesn't say it has none.
        glTexParameteri(texture->target, GL_TEXTURE_MAX_LEVEL, info.levels - 1);
        for (int face = 0; face < (info.kind == GpuTextureKind::Cube ? 6 : 1); ++face)
            for (int level = 0; level < info.levels; ++level) DefineLevel(*texture, *f, face, level);
        glTexParameteriv(texture->target, GL_TEXTURE_SWIZZLE_RGBA, f->swizzle);
    }
    // The local pointer is the only owner yet, so leaving here destroys the texture and deletes
    // its name, and the caller keeps a null result.
    if (glGetError() != GL_NO_ERROR) return GPU_FAILED;   // out of memory
    *out = texture;
    return GPU_OK;
}

static bool Exists(const GpuSurface& s) {
    // The test for an empty surface comes first because the others read its texture.
    if (!s || s.level < 0 || s.level >= s.texture->info.levels) return false;
    return s.face >= 0 && s.face < (s.texture->info.kind == GpuTextureKind::Cube ? 6 : 1);
}

int gl_WriteSurface(const GpuSurface& s, const GpuPixels& pixels) {
    if (!Exists(s) || pixels.width != s.Width() || pixels.height != s.Height()) return GPU_BAD_CALL;
    GlTexture& t = *gl_Texture(s.texture);
    int depth = std::max(1, t.info.depth >> s.level);
    if (t.target == GL_RENDERBUFFER || pixels.depth != depth) return GPU_BAD_CALL;
    const GlFormat& f = *gl_FormatOf(t.info.format);
    GpuPixels converted;
    const GpuPixels* p = &pixels;
    // The upload isn't told the pitch, so rows with padding must be repacked even if the format
    // already fits.
    if (pixels.format != t.info.format || pixels.pitch != gpu_RowBytes(pixels.format, pixels.width)) {
        converted = gpu_ConvertPixels(pixels, t.info.format);
        if (converted.bytes.empty()) return GPU_BAD_CALL;
        p = &converted;
    }
    BindForWork(t);
    GLenum target = FaceTarget(t, s.face);
    const uint8_t* bytes = p->bytes.data();
    if (f.layout == 0)
        glCompressedTexSubImage2D(target, s.level, 0, 0, p->width, p->height, f.internal,
                                  static_cast<GLsizei>(p->bytes.size()), bytes);
    else if (t.target == GL_TEXTURE_3D)
        glTexSubImage3D(target, s.level, 0, 0, 0, p->width, p->height, depth, f.layout, f.type, bytes);
    else
        glTexSubImage2D(target, s.level, 0, 0, p->width, p->height, f.layout, f.type, bytes);
    return GPU_OK;
}

// Gives a surface that can be read as a texture. A multisampled one is copied into a plain texture
// that is made once, kept in resolved, and refilled on each call, so the result shows the moment
// of the call. If that texture can't be made, the result is empty and callers must test it.
GpuSurface gl_Resolve(const GpuSurface& s) {
    GlTexture& t = *gl_Texture(s.texture);
    if (t.info.samples <= 1) return s;
    if (!t.resolved) {
        GpuTextureInfo info = t.info;
        // Makes gl_CreateTexture choose a texture instead of another renderbuffer.
        info.samples = 0;
        if (gl_CreateTexture(info, &t.resolved) != GPU_OK) return {};
    }
    GpuSurface to{t.resolved};
    // Both names are fetched before either is bound, since making a framebuffer changes both
    // bindings.
    GLuint from = gl_Framebuffer(s, {}), into = gl_Framebuffer(to, {});
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, into);
    glBlitFramebuffer(0, 0, t.info.width, t.info.height, 0, 0, t.info.width, t.info.height, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    return to;
}

int gl_ReadSurface(const GpuSurface& surface, GpuPixels* out) {
    if (!Exists(surface) || gpu_IsDepth(surface.Format())) return GPU_BAD_CALL;
    GpuSurface s = gl_Resolve(surface);
    if (!s) return GPU_FAILED;
    GlTexture& t = *gl_Texture(s.texture);
    const GlFormat& f = *gl_FormatOf(t.info.format);
    *out = gpu_NewPixels(t.info.format, s.Width(), s.Height(), std::max(1, t.info.depth >> s.level));
    glFinish();   // on a busy machine the software renderer else hands out squares that it has not finished
    // After gl_Resolve a colour surface is a texture here, never a renderbuffer. For a volume the
    // read returns all slices of the level, which is why the pixels were allocated with its depth.
    BindForWork(t);
    if (f.layout == 0)
        glGetCompressedTexImage(FaceTarget(t, s.face), s.level, out->bytes.data());
    else
        glGetTexImage(FaceTarget(t, s.face), s.level, f.layout, f.type, out->bytes.data());
    return GPU_OK;
}

// Fills the levels below 0 from level 0, which must already be in the texture. The pixels in first
// are only a copy of it that saves reading it back; they aren't uploaded.
int gl_FilterLevels(const GpuTextureRef& texture, const GpuPixels* first) {
    if (!texture) return GPU_BAD_CALL;
    GlTexture& t = *gl_Texture(texture);
    if (t.info.levels == 1) return GPU_OK;
    // True only if both sides are powers of two, so that every halving comes out whole until a
    // side reaches 1.
    bool even = std::has_single_bit(static_cast<unsigned>(t.info.width)) &&
                std::has_single_bit(static_cast<unsigned>(t.info.height));
    // The driver does exactly a box filter then. A software one draws each level, which takes longer than it takes us.
    if (even && t.info.format == FMT_A8R8G8B8 && !gl_Facts().software) {
        BindForWork(t);
        glGenerateMipmap(t.target);
        return GPU_OK;
    }
    for (int face = 0; face < (t.info.kind == GpuTextureKind::Cube ? 6 : 1); ++face) {
        GpuPixels level;
        // The given pixels stand for face 0 alone. Other faces, or a call without them, read level
        // 0 back into level.
        const GpuPixels* above = first && face == 0 ? first : &level;
        int result = above == first ? GPU_OK : gl_ReadSurface({texture, face, 0}, &level);
        for (int l = 1; l < t.info.levels && result == GPU_OK; ++l) {
            // From the second round on, above points at level itself. That works because the
            // halved pixels are complete before they are assigned.
            level = gpu_HalvePixels(*above);
            above = &level;
            result = gl_WriteSurface({texture, face, l}, level);
        }
        if (result != GPU_OK) return result;
    }
    return GPU_OK;
}

int gl_CopySurface(const GpuSurface& from, const GpuRect* fromRect, const GpuSurface& to, const GpuRect* toRect,
                   uint32_t filter) {
    // The source is attached to a framebuffer for reading, so its format must be one that can be a
    // target, even if the texture wasn't made as one.
    if (!Exists(from) || !Exists(to) || !gl_FormatOf(from.Format())->target ||
        !(to.texture->info.usage & USAGE_RENDERTARGET))
        return GPU_BAD_CALL;
    GpuRect a = fromRect ? *fromRect : GpuRect{0, 0, from.Width(), from.Height()};
    GpuRect b = toRect ? *toRect : GpuRect{0, 0, to.Width(), to.Height()};
    auto inside = [](const GpuRect& r, const GpuSurface& s) {
        // The right and bottom edges are exclusive, so 0, 0, 256, 256 just fits a surface of 256
        // by 256. Empty and reversed rectangles are refused.
        return r.left >= 0 && r.top >= 0 && r.left < r.right && r.top < r.bottom && r.right <= s.Width() &&
               r.bottom <= s.Height();
    };
    if (!inside(a, from) || !inside(b, to)) return GPU_BAD_CALL;
    // OpenGL doesn't scale while it resolves multisampled pixels, so that step comes first and the
    // blit below may stretch.
    GpuSurface source = gl_Resolve(from);
    if (!source) return GPU_FAILED;
    GLuint read = gl_Framebuffer(source, {}), draw = gl_Framebuffer(to, {});
    glBindFramebuffer(GL_READ_FRAMEBUFFER, read);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, draw);
    // Both framebuffer bindings stay changed afterwards, while Prepare binds the draw target again
    // only under D_TARGET.
    glBlitFramebuffer(a.left, a.top, a.right, a.bottom, b.left, b.top, b.right, b.bottom, GL_COLOR_BUFFER_BIT,
                      filter >= TEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    return GPU_OK;
}

// The software renderer keeps a record for each target that is under way at once, and a record goes on naming its
// target until it is needed again. After a burst, such as painting the ground's tiles, the spare records would stay for
// good, and every later use of such a texture would wait for all drawing: 25 times in a frame. So one at a time.
void gl_FinishTarget() {
    if (gl_Facts().software) glFinish();
}
