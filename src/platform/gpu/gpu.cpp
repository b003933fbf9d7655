/*
 * Opens the graphics adapters through the function set here, or else through OpenGL.
 */
#include "platform/gpu/gl/window/glcontext.h"

static std::function<std::unique_ptr<Gpu>()> opener;

void gpu_SetOpener(std::function<std::unique_ptr<Gpu>()> o) { opener = std::move(o); }

std::unique_ptr<Gpu> gpu_Open() { return opener ? opener() : gl_Open(); }
