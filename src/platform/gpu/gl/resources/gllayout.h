// Vertex layouts: how OpenGL reads the vertices of a format code or a declaration.
#pragma once
#include "platform/gpu/gl/shaders/gltext.h"
#include <epoxy/gl.h>

struct GlLayout {
    struct Attribute {
        GLuint index;
        GLint numbers;   // GL_BGRA: a colour
        GLenum type;
        GLboolean scaled;   // bytes to 0..1
        int offset;
    };
    std::vector<Attribute> attributes;
    uint32_t enabled = 0;   // bit GlAttribute
    uint8_t preTransformed = 0, hasNormal = 0, hasDiffuse = 0, hasSpecular = 0;
    uint8_t setNumbers[8] = {};

    void Add(GLuint index, int numbers, int* offset) {
        attributes.push_back({index, numbers, GL_FLOAT, GL_FALSE, *offset});
        *offset += numbers * 4;
        enabled |= 1u << index;
    }
    void AddColor(GLuint index, int* offset) {
        attributes.push_back({index, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, *offset});
        *offset += 4;
        enabled |= 1u << index;
    }
};

GlLayout gl_LayoutOf(uint32_t fvf);
GlLayout gl_LayoutOf(const GpuVertexDeclaration& declaration);
