// Textures and surfaces as OpenGL keeps them. Row 0 of every picture is its top one.
#pragma once
#include "platform/gpu/gpu.h"
#include <epoxy/gl.h>

inline constexpr GLenum GL_WORK_UNIT = 8;   // a texture unit behind those of the stages

struct GlFormat {
    GpuFormat format;
    GLenum internal, layout, type;   // layout 0: compressed
    GLint swizzle[4];                // what a shader reads
    bool target;                     // can be drawn into
};
const GlFormat* gl_FormatOf(uint32_t format);   // null: the driver lacks it

struct GlTexture : GpuTexture {
    explicit GlTexture(const GpuTextureInfo& i) : GpuTexture(i) {}
    ~GlTexture() override;
    GLuint name = 0;
    GLenum target = 0;        // GL_RENDERBUFFER for depth buffers and anti-aliased targets
    GpuTextureRef resolved;   // of an anti-aliased target, made when it is first read
};
int gl_CreateTexture(const GpuTextureInfo& info, GpuTextureRef* out);
inline GlTexture* gl_Texture(const GpuTextureRef& t) { return static_cast<GlTexture*>(t.get()); }

// The framebuffer of a colour surface and a depth buffer (either may be none). Kept until one of them goes.
GLuint gl_Framebuffer(const GpuSurface& color, const GpuSurface& depth);
void gl_FinishTarget();   // before another one is drawn into

// An anti-aliased target, resolved into a plain texture of its own; any other surface as it is.
GpuSurface gl_Resolve(const GpuSurface& surface);

int gl_WriteSurface(const GpuSurface& surface, const GpuPixels& pixels);
int gl_ReadSurface(const GpuSurface& surface, GpuPixels* out);
int gl_FilterLevels(const GpuTextureRef& texture, const GpuPixels* first);
int gl_CopySurface(const GpuSurface& from, const GpuRect* fromRect, const GpuSurface& to, const GpuRect* toRect,
                   uint32_t filter);
