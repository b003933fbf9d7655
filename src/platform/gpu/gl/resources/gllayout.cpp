/*
 * Turns the two ways of describing a vertex, a format code or a declaration, into one list of
 * attributes with a mask of those in use. For a code the offsets follow from a fixed order of
 * fields, each advancing a running offset; a declaration names its own offsets.
 */
#include "platform/gpu/gl/resources/gllayout.h"
#include <algorithm>

GlLayout gl_LayoutOf(uint32_t fvf) {
    GlLayout l;
    int offset = 0;
    l.preTransformed = (fvf & 0xe) == FVF_XYZRHW;
    l.Add(A_POSITION, l.preTransformed ? 4 : 3, &offset);
    l.hasNormal = (fvf & FVF_NORMAL) != 0, l.hasDiffuse = (fvf & FVF_DIFFUSE) != 0,
    l.hasSpecular = (fvf & FVF_SPECULAR) != 0;
    if (l.hasNormal) l.Add(A_NORMAL, 3, &offset);
    if (l.hasDiffuse) l.AddColor(A_DIFFUSE, &offset);
    if (l.hasSpecular) l.AddColor(A_SPECULAR, &offset);
    static constexpr uint8_t numbers[4] = {2, 3, 4, 1};
    // Each set has two bits from bit 16 up, where 0 to 3 mean 2, 3, 4 or 1 numbers. The count
    // stops at 8, the size of setNumbers.
    for (uint32_t i = 0; i < std::min(8u, (fvf & FVF_TEXCOUNT_MASK) >> 8); ++i) {
        l.setNumbers[i] = numbers[fvf >> (16 + 2 * i) & 3];
        l.Add(A_COORD0 + i, l.setNumbers[i], &offset);
    }
    return l;
}

GlLayout gl_LayoutOf(const GpuVertexDeclaration& declaration) {
    GlLayout l;
    for (const GpuElement& e : declaration.elements) {
        int index = -1;
        switch (e.usage) {
        case USE_POSITIONT:
            l.preTransformed = 1;
            [[fallthrough]];
        case USE_POSITION:
            index = A_POSITION;
            break;
        case USE_BLENDWEIGHT:
            index = A_BLENDWEIGHT;
            break;
        case USE_BLENDINDICES:
            index = A_BLENDINDICES;
            break;
        case USE_NORMAL:
            index = A_NORMAL, l.hasNormal = 1;
            break;
        case USE_TANGENT:
            index = A_TANGENT;
            break;
        case USE_BINORMAL:
            index = A_BINORMAL;
            break;
        case USE_TEXCOORD:
            if (e.index < 0 || e.index > 7) continue;
            index = A_COORD0 + e.index;
            l.setNumbers[e.index] = static_cast<uint8_t>(e.type <= DECL_FLOAT4 ? e.type + 1 : 4);
            break;
        case USE_COLOR:
            index = e.index == 0 ? A_DIFFUSE : A_SPECULAR;
            (e.index == 0 ? l.hasDiffuse : l.hasSpecular) = 1;
            break;
        }
        // A copy, because Add and AddColor advance it; the next element brings its own.
        int offset = e.offset;
        // Usages without an attribute here are left out.
        if (index < 0) continue;
        if (e.type == DECL_COLOR)
            l.AddColor(static_cast<GLuint>(index), &offset);
        else if (e.type <= DECL_FLOAT4)
            l.Add(static_cast<GLuint>(index), e.type + 1, &offset);
        else {
            // Every other type is read as four bytes that keep their values of 0 to 255.
            l.attributes.push_back({static_cast<GLuint>(index), 4, GL_UNSIGNED_BYTE, GL_FALSE, offset});
            l.enabled |= 1u << index;
        }
    }
    return l;
}
