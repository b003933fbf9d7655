/*
 * Makes the back buffer, clears surfaces and turns draw calls into OpenGL draws. SetRenderState
 * stores a value and then marks a group in dirty_ or stamps a uniform. A draw counts its vertices,
 * checks its sources, runs Prepare, attaches the vertex layout and draws inside a Scissor. Clear
 * goes its own way: it binds the framebuffer itself and marks the masks it had to open.
 * gl_CreateDevice first tries a tiny device to learn how the driver fills edges, which settles
 * gl_ToCentre for the device it hands out.
 */
#include "platform/gpu/gl/gldevice.h"
#include "platform/gpu/gl/resources/glsamplers.h"

// Pixel centres lie on whole numbers, half a pixel from where OpenGL has them. Where an edge runs exactly through
// centres, the pixels to its right and below are the ones that belong to a shape. Drivers are free in this: for
// those that choose others the step is a little shorter, which makes pictures very slightly less sharp.
float gl_ToCentre = 0.5f;

// Lets go of the old buffers before making new ones, so that both need not fit in memory at once.
// A failure returns early, with no target set and nothing cleared.
int GlDevice::MakeBackBuffer(const GpuPresentation& p) {
    back_ = backDepth_ = nullptr;
    s_.target = s_.depth = {};
    GpuTextureInfo info{
        .width = p.width, .height = p.height, .format = p.format, .usage = USAGE_RENDERTARGET, .samples = p.samples};
    int result = CreateTexture(info, &back_);
    info.format = p.depthFormat, info.usage = USAGE_DEPTHSTENCIL;
    if (result == GPU_OK && p.depthFormat != FMT_UNKNOWN) result = CreateTexture(info, &backDepth_);
    if (result != GPU_OK) return result;
    dirty_ = D_ALL;
    // This also sets the viewport to the whole surface. Clear keeps to the viewport, so it has to
    // come after.
    SetRenderTarget({back_});
    SetDepthStencilSurface({backDepth_});
    return Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER | CLEAR_STENCIL, 0xff000000, 1.0f, 0);
}

// OpenGL draws nothing at all into a colour and a depth buffer that differ in their anti-aliasing.
GpuSurface GlDevice::UsableDepth() const {
    // Reads the target without a check, so one must be set; Clear tests for that first. On a
    // mismatch the clear goes on without depth and stencil.
    return s_.depth && s_.depth.texture->info.samples == s_.target.texture->info.samples ? s_.depth : GpuSurface{};
}

void GlDevice::SetRenderState(uint32_t state, uint32_t value) {
    if (state >= RS_COUNT || s_.render[state] == value) return;
    s_.render[state] = value;
    switch (state) {
    case RS_ZENABLE:
    case RS_ZWRITEENABLE:
    case RS_ZFUNC:
        dirty_ |= D_DEPTH;
        break;
    case RS_ALPHABLENDENABLE:
    case RS_SRCBLEND:
    case RS_DESTBLEND:
    case RS_BLENDOP:
    case RS_COLORWRITEENABLE:
        dirty_ |= D_BLEND;
        break;
    case RS_CULLMODE:
        dirty_ |= D_CULL;
        break;
    case RS_STENCILENABLE:
    case RS_STENCILFAIL:
    case RS_STENCILZFAIL:
    case RS_STENCILPASS:
    case RS_STENCILFUNC:
    case RS_STENCILREF:
    case RS_STENCILMASK:
    case RS_STENCILWRITEMASK:
        dirty_ |= D_STENCIL;
        break;
    case RS_TEXTUREFACTOR:
        Change(U_FACTOR);
        break;
    case RS_ALPHAREF:
        Change(U_ALPHAREF);
        break;
    case RS_FOGCOLOR:
        Change(U_FOGCOLOR);
        break;
    case RS_FOGSTART:
    case RS_FOGEND:
    case RS_FOGDENSITY:
        Change(U_FOG);
        break;
    case RS_AMBIENT:
        Change(U_MATERIAL);
        break;
    // What is left counts as a choice of shader. Lighting, fog modes and the alpha test land here
    // because MakeKey reads them.
    default:
        dirty_ |= D_KEY;
        break;
    }
}

// ---- Drawing ----

static GLenum Primitive(uint32_t type) {
    // The entries must keep the order of the PT_ values, as the type less PT_LINELIST is the
    // index.
    static constexpr GLenum table[] = {GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    return table[type - PT_LINELIST];
}

void GlDevice::Attach(GLuint vertices, int offset, int stride) {
    glBindBuffer(GL_ARRAY_BUFFER, vertices);
    for (const GlLayout::Attribute& a : layout_->attributes) {
        const void* at = reinterpret_cast<const void*>(static_cast<intptr_t>(offset + a.offset));
        glVertexAttribPointer(a.index, a.numbers, a.type, a.scaled, stride, at);
    }
    // The exclusive or leaves just the arrays to switch. With enabled_ at 0b0111 and a layout of
    // 0b0101, differ is 0b0010, and only array 1 is turned off.
    for (uint32_t differ = enabled_ ^ layout_->enabled, i = 0; differ; differ >>= 1, ++i) {
        if (!(differ & 1)) continue;
        if (layout_->enabled >> i & 1)
            glEnableVertexAttribArray(i);
        else
            glDisableVertexAttribArray(i);
    }
    enabled_ = layout_->enabled;
}

namespace {
struct Scissor {   // for one draw
    // An empty rectangle means no limit. The test is switched off again when the draw's scope
    // ends, so a later clear of the whole target is not cut.
    explicit Scissor(const GpuRect& r) : on(r.right > r.left && r.bottom > r.top) {
        if (!on) return;
        glEnable(GL_SCISSOR_TEST);
        glScissor(r.left, r.top, r.right - r.left, r.bottom - r.top);
    }
    ~Scissor() {
        if (on) glDisable(GL_SCISSOR_TEST);
    }
    const bool on;
};
}   // namespace

int GlDevice::DrawPrimitive(uint32_t type, int start, int count) {
    int vertices = gpu_VertexCount(type, count);
    if (vertices == 0) return GPU_OK;
    // The end of the last vertex must lie within the buffer. Nine vertices from start 10, with
    // stride 20 and offset 100, need 100 + 19 * 20 = 480 bytes.
    if (!s_.stream || start < 0 || s_.streamOffset + int64_t{start + vertices} * s_.stride > s_.stream->Size())
        return GPU_BAD_CALL;
    if (!Prepare(type)) return GPU_FAILED;
    if (dirty_ & D_LAYOUT) Attach(gl_Buffer(s_.stream)->Name(), s_.streamOffset, s_.stride), dirty_ &= ~D_LAYOUT;
    Scissor scissor(s_.scissor);
    glDrawArrays(Primitive(type), start, vertices);
    return GPU_OK;
}

int GlDevice::DrawIndexedPrimitive(uint32_t type, int base, int minIndex, int vertices, int start, int count) {
    int indices = gpu_VertexCount(type, count);
    if (indices == 0) return GPU_OK;
    if (!s_.stream || !s_.indices || start < 0 || (int64_t{start} + indices) * 2 > s_.indices->Size())
        return GPU_BAD_CALL;
    if (!Prepare(type)) return GPU_FAILED;
    if (dirty_ & D_LAYOUT) Attach(gl_Buffer(s_.stream)->Name(), s_.streamOffset, s_.stride), dirty_ &= ~D_LAYOUT;
    if (indicesDirty_) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, gl_Buffer(s_.indices)->Name()), indicesDirty_ = false;
    if (vertices <= 0) minIndex = 0, vertices = 0x10000;   // not told
    Scissor scissor(s_.scissor);
    // The range is that of the indices as stored, before base is added to them. An index takes two
    // bytes, so a start of 30 becomes byte offset 60.
    glDrawRangeElementsBaseVertex(Primitive(type), static_cast<GLuint>(minIndex),
                                  static_cast<GLuint>(minIndex + vertices - 1), indices, GL_UNSIGNED_SHORT,
                                  reinterpret_cast<const void*>(static_cast<intptr_t>(start) * 2), base);
    return GPU_OK;
}

int GlDevice::DrawPrimitiveUP(uint32_t type, int count, const void* data, int stride) {
    int vertices = gpu_VertexCount(type, count);
    if (vertices == 0) return GPU_OK;
    if (!data || stride <= 0) return GPU_BAD_CALL;
    if (!Prepare(type)) return GPU_FAILED;
    int offset = vertexStream_.Append(data, vertices * stride, 4);
    Attach(vertexStream_.name, offset, stride);
    // The attribute pointers now lead into vertexStream_. Without a stream DrawPrimitive returns
    // GPU_BAD_CALL, and setting the old buffer again counts as a change.
    s_.stream = nullptr;
    dirty_ |= D_LAYOUT;
    Scissor scissor(s_.scissor);
    glDrawArrays(Primitive(type), 0, vertices);
    return GPU_OK;
}

int GlDevice::DrawIndexedPrimitiveUP(uint32_t type, int minIndex, int vertexCount, int count, const uint16_t* indices,
                                     const void* data, int stride) {
    int n = gpu_VertexCount(type, count);
    if (n == 0 || vertexCount <= 0) return GPU_OK;
    if (!data || !indices || stride <= 0 || minIndex < 0) return GPU_BAD_CALL;
    if (!Prepare(type)) return GPU_FAILED;
    // The indices count from the start of data, so the vertices below minIndex are copied as well
    // and no index needs rewriting. With minIndex 4, 8 vertices and stride 16 that is 12 * 16 =
    // 192 bytes.
    int offset = vertexStream_.Append(data, (minIndex + vertexCount) * stride, 4),
        first = indexStream_.Append(indices, n * 2, 2);
    Attach(vertexStream_.name, offset, stride);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexStream_.name);
    s_.stream = s_.indices = nullptr;
    dirty_ |= D_LAYOUT;
    indicesDirty_ = true;
    Scissor scissor(s_.scissor);
    glDrawRangeElements(Primitive(type), static_cast<GLuint>(minIndex), static_cast<GLuint>(minIndex + vertexCount - 1),
                        n, GL_UNSIGNED_SHORT, reinterpret_cast<const void*>(static_cast<intptr_t>(first)));
    return GPU_OK;
}

// Write masks do not protect from a clear; the rectangle and the viewport do.
int GlDevice::Clear(const GpuRect* rect, uint32_t flags, uint32_t color, float z, uint32_t stencil) {
    GpuRect area{s_.viewport.x, s_.viewport.y, s_.viewport.x + s_.viewport.width, s_.viewport.y + s_.viewport.height};
    if (rect)
        area = {std::max(area.left, rect->left), std::max(area.top, rect->top), std::min(area.right, rect->right),
                std::min(area.bottom, rect->bottom)};
    if (!s_.target) return GPU_FAILED;
    if (area.left >= area.right || area.top >= area.bottom) return GPU_OK;
    GpuSurface depth = UsableDepth();
    glBindFramebuffer(GL_FRAMEBUFFER, gl_Framebuffer(s_.target, depth));
    dirty_ &= ~uint32_t{D_TARGET};

    GLbitfield what = 0;
    if (flags & CLEAR_TARGET) {
        float c[4];
        gl_Floats(c, color);
        glClearColor(c[0], c[1], c[2], c[3]);
        // glClear obeys the colour mask, so it is opened, and D_BLEND has the next draw put back
        // the one asked for. Depth and stencil below do the same.
        glColorMask(1, 1, 1, 1);
        what |= GL_COLOR_BUFFER_BIT;
        dirty_ |= D_BLEND;
    }
    if (flags & CLEAR_ZBUFFER && depth) {
        glClearDepth(z);
        glDepthMask(1);
        what |= GL_DEPTH_BUFFER_BIT;
        dirty_ |= D_DEPTH;
    }
    if (flags & CLEAR_STENCIL && depth.Format() == FMT_D24S8) {
        glClearStencil(static_cast<GLint>(stencil));
        glStencilMask(0xff);
        what |= GL_STENCIL_BUFFER_BIT;
        dirty_ |= D_STENCIL;
    }
    // glClear keeps to the scissor but not to the viewport, so a smaller area needs the scissor
    // test. s_.scissor plays no part here.
    bool whole =
        area.left <= 0 && area.top <= 0 && area.right >= s_.target.Width() && area.bottom >= s_.target.Height();
    if (!whole) {
        glEnable(GL_SCISSOR_TEST);
        glScissor(area.left, area.top, area.right - area.left, area.bottom - area.top);
    }
    glClear(what);
    if (!whole) glDisable(GL_SCISSOR_TEST);
    return GPU_OK;
}

// Draws the pixel (1, 1) by its centre and those to its right and below it.
static bool EdgesFallRight(Window* window) {
    GlDevice device({.width = 4, .height = 4, .window = window});
    struct {
        float x, y, z = 0, w = 1;
    } corners[4] = {{1, 1}, {2, 1}, {1, 2}, {2, 2}};
    device.SetFVF(FVF_XYZRHW);
    device.SetRenderState(RS_CULLMODE, CULL_NONE);
    device.DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, corners, sizeof corners[0]);
    GpuPixels seen;
    if (device.ReadSurface(device.GetBackBuffer(), &seen) != GPU_OK) return true;
    // Four bytes make a pixel, and in a picture four wide index 5 is x 1, y 1. The buffer was
    // cleared to black, so a first byte other than 0 means the pixel was drawn.
    for (size_t i = 0; i < 16; ++i)
        if ((seen.bytes[i * 4] != 0) != (i == 5)) return false;
    return true;
}

int gl_CreateDevice(const GpuPresentation& presentation, std::shared_ptr<GpuDevice>* out) {
    // Runs once, on the first call, and the small device is gone before the real one is made. It
    // draws with gl_ToCentre still at 0.5.
    static const bool right = EdgesFallRight(presentation.window);
    if (!right) gl_ToCentre = 0.498f;   // with the eight bits of fraction that drivers keep: 127 / 256
    auto device = std::make_shared<GlDevice>(presentation);
    int result = device->Made();
    if (result == GPU_OK) *out = device;
    return result;
}
