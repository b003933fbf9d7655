#include "platform/gpu/gl/window/glcontext.h"
#include "core/log/log.h"
#include "platform/desktop/window.h"
#include "platform/gpu/gl/window/gldebug.h"
#include <SDL.h>
#include <epoxy/gl.h>
#include <malloc.h>

static struct {
    SDL_GLContext context = nullptr;
    SDL_Window* hidden = nullptr;
    SDL_Window* window = nullptr;
    GlFacts facts;
} gl;

static SDL_Window* HiddenWindow() {
    if (gl.hidden) return gl.hidden;
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return nullptr;
    gl.hidden = SDL_CreateWindow("", 0, 0, 64, 64, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    return gl.hidden;
}

static void ReadFacts() {
    auto text = [](GLenum name) {
        const GLubyte* t = glGetString(name);
        return std::string(t ? reinterpret_cast<const char*>(t) : "");
    };
    gl.facts.renderer = text(GL_RENDERER), gl.facts.vendor = text(GL_VENDOR), gl.facts.version = text(GL_VERSION);
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &gl.facts.maxTextureSize);
    glGetIntegerv(GL_MAX_SAMPLES, &gl.facts.maxSamples);
    gl.facts.software = gl.facts.renderer.find("llvmpipe") != std::string::npos;
    gl.facts.dxt = epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc");
    // The software renderer's filter has no bound on its work: one picture of ground seen edge-on took it minutes.
    if (!gl.facts.software && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"))
        glGetIntegerv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &gl.facts.maxAnisotropy);
}

// A software renderer takes and returns megabytes of memory in every frame. Kept in the process instead of handed back
// to the system each time, they cost half as much where states change often.
static void KeepMemory() {
    if (!gl.facts.software) return;
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

bool gl_MakeCurrent(bool programsWindow) {
    SDL_Window* window = programsWindow ? win_Sdl() : HiddenWindow();
    if (window && gl.context && gl.window == window && gl_IsCurrent()) return true;
    if (window && gl.context && SDL_GL_MakeCurrent(window, gl.context) == 0) {
        gl.window = window;
        return true;
    }
    if (window && !gl.context) {
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
#ifdef CHECKED_BUILD
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_FLAGS, SDL_GL_CONTEXT_DEBUG_FLAG);   // else a driver may keep its errors
#endif
        gl.context = SDL_GL_CreateContext(window);
        if (gl.context) {
            gl.window = window;
            ReadFacts();
            gl_WatchErrors();
            KeepMemory();
            return true;
        }
    }
    log_Problem("No OpenGL 3.3 on this display: %s", SDL_GetError());
    return false;
}

bool gl_IsCurrent() { return gl.context && SDL_GL_GetCurrentContext() == gl.context; }
SDL_Window* gl_CurrentWindow() { return gl.window; }
const GlFacts& gl_Facts() { return gl.facts; }

Window* gpu_Window() { return reinterpret_cast<Window*>(win_Sdl()); }
