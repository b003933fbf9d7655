#include "platform/gpu/gl/window/gldebug.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include <cstdlib>
#include <fstream>

[[maybe_unused]] static void GLAPIENTRY OnError(GLenum, GLenum, GLuint, GLenum, GLsizei, const GLchar* message,
                                                const void*) {
    log_AssertionFailed(message, __FILE__, __LINE__);
}

// Only errors of calls: a shader that does not compile may come from outside, and is reported to who asked for it.
void gl_WatchErrors() {
#ifdef CHECKED_BUILD
    if (!epoxy_has_gl_extension("GL_KHR_debug")) return;
    glDebugMessageControl(GL_DONT_CARE, GL_DONT_CARE, GL_DONT_CARE, 0, nullptr, GL_FALSE);
    for (GLenum type : {GL_DEBUG_TYPE_ERROR, GL_DEBUG_TYPE_UNDEFINED_BEHAVIOR})
        glDebugMessageControl(GL_DEBUG_SOURCE_API, type, GL_DONT_CARE, 0, nullptr, GL_TRUE);
    glDebugMessageCallback(OnError, nullptr);
    glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);   // so that the stack shows the call
    glEnable(GL_DEBUG_OUTPUT);
#endif
}

void gl_CheckFramebuffer() {
    GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER);
    if (status != GL_FRAMEBUFFER_COMPLETE) log_Problem("The driver cannot draw into a target: status %#x", status);
    ASSERT(status == GL_FRAMEBUFFER_COMPLETE);
}

void gl_KeepShader(GLenum kind, const std::string& text) {
    static const char* folder = std::getenv("TARNWATCH_SHADERS");
    if (!folder) return;
    std::string name = std::to_string(std::hash<std::string>()(text)) + (kind == GL_VERTEX_SHADER ? ".vert" : ".frag");
    std::ofstream(folder + ("/" + name)) << text;
}
