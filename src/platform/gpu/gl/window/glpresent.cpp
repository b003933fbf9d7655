/*
 * Brings a surface to the window in one of two ways: a blit while the gamma ramp is plain, else a
 * triangle whose shader looks up each channel in the ramp's texture. Configure has to come first:
 * rectangles are clipped to and scaled by the size it keeps, so before it Present finds nothing to
 * show. Present then clips, resolves, finds the window's area, draws, paces and swaps, in that
 * order. The ramp's texture and the program are made at first need and kept.
 */
#include "platform/gpu/gl/window/glpresent.h"
#include "platform/gpu/gl/resources/glsamplers.h"
#include "platform/gpu/gl/window/glcontext.h"
#include "platform/gpu/gl/window/gldebug.h"
#include <SDL.h>
#include <algorithm>
#include <cstring>
#include <thread>

Presenter::~Presenter() {
    // Names still 0, because no ramp was ever needed, are ignored by the deletes.
    if (!gl_IsCurrent()) return;
    glDeleteTextures(1, &ramp_);
    glDeleteProgram(program_);
    glDeleteVertexArrays(1, &arrays_);
}

void Presenter::Configure(const GpuPresentation& p) {
    width_ = p.width, height_ = p.height;
    if (!p.window) SDL_SetWindowSize(gl_CurrentWindow(), p.width, p.height);   // the hidden one
    SDL_DisplayMode mode;
    // Pace divides by this rate, so it must stay above 0: 60 stands in when neither the caller nor
    // the desktop names one.
    refreshRate_ = p.refreshRate > 0 ? p.refreshRate : 60;
    if (p.refreshRate == 0 && SDL_GetDesktopDisplayMode(0, &mode) == 0 && mode.refresh_rate > 0)
        refreshRate_ = mode.refresh_rate;
    // A driver may accept the interval and still keep another, so it is read back. If the two
    // differ, Pace does the waiting.
    bool waits = SDL_GL_SetSwapInterval(p.verticalBlanks) == 0 && SDL_GL_GetSwapInterval() == p.verticalBlanks;
    blanks_ = waits ? 0 : p.verticalBlanks;
    // The clock's zero point lies in the past, so the first Pace does not sleep.
    next_ = {};
}

void Presenter::SetGammaRamp(const uint16_t ramp[3][256]) {
    uint16_t texels[256][3];
    plain_ = true;
    for (int i = 0; i < 256; ++i)
        for (int c = 0; c < 3; ++c) {
            texels[i][c] = ramp[c][i];
            // Only the high byte counts, as the window is taken to show 8 bits: for entry 128 both
            // 0x8000 and 0x80FF change nothing.
            plain_ &= ramp[c][i] >> 8 == i;
        }
    if (plain_) return;
    if (!ramp_) glGenTextures(1, &ramp_);
    glActiveTexture(GL_TEXTURE0 + GL_WORK_UNIT + 1);
    glBindTexture(GL_TEXTURE_2D, ramp_);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB16, 256, 1, 0, GL_RGB, GL_UNSIGNED_SHORT, texels);
    // The default filter wants a whole chain of levels; with this single one the texture would be
    // incomplete without the limit.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
}

// One triangle over the window; the part that is shown is cut out by the scissor.
static constexpr const char* WINDOW_VERTEX = R"(#version 330 core
out vec2 at;   // in the picture, whose first row is the top one

void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
    at = vec2(corner.x, 1.0 - corner.y);
}
)";

// The ramp's row holds what each of a channel's 256 values becomes.
static constexpr const char* GAMMA_PIXEL = R"(#version 330 core
in vec2 at;
uniform sampler2D picture, ramp;
out vec4 result;

void main() {
    ivec3 c = ivec3(texture(picture, at).rgb * 255.0 + 0.5);
    result = vec4(texelFetch(ramp, ivec2(c.r, 0), 0).r,
                  texelFetch(ramp, ivec2(c.g, 0), 0).g,
                  texelFetch(ramp, ivec2(c.b, 0), 0).b, 1.0);
}
)";

static GLuint GammaProgram() {
    GLuint program = glCreateProgram();
    for (auto [kind, text] : {std::pair{GL_VERTEX_SHADER, WINDOW_VERTEX}, std::pair{GL_FRAGMENT_SHADER, GAMMA_PIXEL}}) {
        GLuint shader = glCreateShader(static_cast<GLenum>(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        gl_KeepShader(static_cast<GLenum>(kind), text);
        glAttachShader(program, shader);
        // Only marks it: an attached shader lives on until the program goes.
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    // glUniform1i writes to the program in use, so this must come before it.
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "picture"), GL_WORK_UNIT);
    glUniform1i(glGetUniformLocation(program, "ramp"), GL_WORK_UNIT + 1);
    return program;
}

// Smooth, and clamped: the opposite edges of a scaled picture would bleed into each other.
static GLuint EdgeSampler() {
    std::array<uint32_t, SAMP_COUNT> states{};
    states[SAMP_ADDRESSU] = states[SAMP_ADDRESSV] = ADDRESS_CLAMP;
    states[SAMP_MINFILTER] = states[SAMP_MAGFILTER] = TEXF_LINEAR;
    return gl_SamplerOf(states, /*levels=*/false);
}

void Presenter::DrawWithGamma(const GpuSurface& surface, const GpuRect& from, const WindowArea& to) {
    if (!program_) {
        program_ = GammaProgram();
        glGenVertexArrays(1, &arrays_);
    }
    // The core profile draws only with a vertex array bound. This one stays empty, as the shader
    // needs just gl_VertexID, and the caller's is put back at the end.
    GLint arrays = 0;
    glGetIntegerv(GL_VERTEX_ARRAY_BINDING, &arrays);
    glBindVertexArray(arrays_);
    glUseProgram(program_);
    glActiveTexture(GL_TEXTURE0 + GL_WORK_UNIT);
    glBindTexture(GL_TEXTURE_2D, gl_Texture(surface.texture)->name);
    glBindSampler(GL_WORK_UNIT, EdgeSampler());
    glActiveTexture(GL_TEXTURE0 + GL_WORK_UNIT + 1);
    glBindTexture(GL_TEXTURE_2D, ramp_);
    for (GLenum off : {GL_BLEND, GL_DEPTH_TEST, GL_STENCIL_TEST, GL_CULL_FACE}) glDisable(off);
    glColorMask(1, 1, 1, 1);
    // The viewport takes the whole picture, even for a part of it, so that the scale stays the
    // same.
    glViewport(to.x, to.y, to.width, to.height);
    glEnable(GL_SCISSOR_TEST);
    // Rows are counted from below here. With 800x600 shown at 1600x1200, the rectangle 100, 50,
    // 300, 150 gives x 200, y (600 - 150) * 2 = 900, width 400 and height 200, from the area's
    // corner.
    glScissor(to.x + from.left * to.width / width_, to.y + (height_ - from.bottom) * to.height / height_,
              (from.right - from.left) * to.width / width_, (from.bottom - from.top) * to.height / height_);
    // Vertices 0, 1 and 2 land on (-1, -1), (3, -1) and (-1, 3), which covers the viewport without
    // a seam.
    glDrawArrays(GL_TRIANGLES, 0, 3);
    // A sampler left on the unit would override the filters of textures bound there later.
    glBindSampler(GL_WORK_UNIT, 0);
    glDisable(GL_SCISSOR_TEST);
    glBindVertexArray(static_cast<GLuint>(arrays));
}

void Presenter::Pace() {
    if (blanks_ == 0) return;
    auto now = std::chrono::steady_clock::now();
    if (next_ > now) std::this_thread::sleep_until(next_);
    // Quick frames make up for a late one, or every late one would lower the rate; a long halt is not made up for.
    auto period = std::chrono::microseconds(1000000ll * blanks_ / refreshRate_);
    // At 60 Hz and one blank the period is 16666 microseconds. A frame 10 ms late sets the next
    // time about 6.7 ms ahead; after a halt of a second it lies one period back, so little is left
    // to catch up.
    next_ = std::max(now - 2 * period, next_) + period;
}

// Where the picture goes, counted from the window's lower left corner. What it leaves free becomes black.
static WindowArea PictureArea() {
    WindowArea area;
    SDL_GL_GetDrawableSize(gl_CurrentWindow(), &area.width, &area.height);
    if (gl_CurrentWindow() != win_Sdl()) return area;
    int width = area.width, height = area.height;
    area = win_PictureArea();
    // From the upper edge to the lower: in a window 1000 high, a picture 600 high that starts at
    // 100 gets y 300.
    area.y = height - area.y - area.height;
    if (area.width < width || area.height < height) {
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        // Scissor and colour mask limit glClear too.
        glDisable(GL_SCISSOR_TEST);
        glColorMask(1, 1, 1, 1);
        glClearColor(0, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    }
    return area;
}

int Presenter::Present(const GpuSurface& surface, const GpuRect* rect, Window* window) {
    if (window && window != gpu_Window()) return GPU_FAILED;   // there is only one window to draw into
    GpuRect r = rect ? *rect : GpuRect{0, 0, width_, height_};
    r = {std::max(0, r.left), std::max(0, r.top), std::min(width_, r.right), std::min(height_, r.bottom)};
    // An empty part counts as shown, without a wait or a swap.
    if (r.left >= r.right || r.top >= r.bottom) return GPU_OK;
    // Both ways below need single samples: a blit that scales or flips cannot take several, nor
    // can the shader's sampler2D.
    GpuSurface plain = gl_Resolve(surface);
    if (!plain) return GPU_FAILED;

    WindowArea to = PictureArea();
    if (plain_) {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, gl_Framebuffer(plain, {}));
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
        // The target's y runs downwards from here, which turns the picture over: at equal size,
        // 600 high, row 0 goes to 600 and row 600 to 0.
        int top = to.y + to.height;
        glBlitFramebuffer(r.left, r.top, r.right, r.bottom, to.x + r.left * to.width / width_,
                          top - r.top * to.height / height_, to.x + r.right * to.width / width_,
                          top - r.bottom * to.height / height_, GL_COLOR_BUFFER_BIT,
                          to.width == width_ && to.height == height_ ? GL_NEAREST : GL_LINEAR);
    } else {
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        DrawWithGamma(plain, r, to);
    }
    // Before the swap, so that the picture appears at its time.
    Pace();
    SDL_GL_SwapWindow(gl_CurrentWindow());
    return GPU_OK;
}

GpuPixels gl_ReadWindow() {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(gl_CurrentWindow(), &width, &height);
    GpuPixels up = gpu_NewPixels(FMT_A8R8G8B8, width, height), out = up;
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    // On 32-bit words this order puts alpha in the top byte and blue in the lowest, as A8R8G8B8
    // has it.
    glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, up.bytes.data());
    size_t row = static_cast<size_t>(up.pitch), rows = static_cast<size_t>(height);
    // OpenGL delivers the lowest row first: of 600 rows, row 0 is taken from 599.
    for (size_t y = 0; y < rows; ++y)
        std::memcpy(out.bytes.data() + y * row, up.bytes.data() + (rows - 1 - y) * row, row);
    return out;
}
