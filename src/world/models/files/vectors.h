// Vector readers: how model and animation files store vectors.
#pragma once
#include "core/bytes/bytes.h"
#include "core/math/floatmath.h"

inline Vec3 file_ReadVec3(ByteReader& r) {
    Vec3 v;
    v.x = r.F32();
    v.y = r.F32();
    v.z = r.F32();
    return v;
}
