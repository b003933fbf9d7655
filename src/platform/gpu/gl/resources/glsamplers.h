// Sampler objects, one for each set of sampler states, kept for the whole run.
#pragma once
#include "platform/gpu/gpu_states.h"
#include <epoxy/gl.h>

GLuint gl_SamplerOf(const std::array<uint32_t, SAMP_COUNT>& states, bool levels);   // has the texture more than one?
void gl_Floats(float out[4], uint32_t argb);                                        // red, green, blue, alpha of 0 to 1
