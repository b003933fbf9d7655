// Checks of how we use OpenGL. The software renderer that the tests run on forgives what the driver of a graphics card
// may not, and no driver speaks up unasked.
#pragma once
#include <epoxy/gl.h>
#include <string>

// For a new context. In the checked build a call that the driver refuses ends the program, with the driver's words.
void gl_WatchErrors();

void gl_CheckFramebuffer();   // the bound one must be complete

// Writes a shader that compiled into the folder that TARNWATCH_SHADERS names, if any. scripts/runtests.sh hands them to
// the language's reference compiler.
void gl_KeepShader(GLenum kind, const std::string& text);
