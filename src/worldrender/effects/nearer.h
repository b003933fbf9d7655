// For what lies flat on things that are drawn already (shadows, marks): while this lives, the device draws everything
// where it belongs but tests its depth as if it were nearer to the eye by this part of its distance. Perspective only.
#pragma once
#include "gfx/ghw/device/device.h"

class DrawNearer {
public:
    explicit DrawNearer(float part) : projection_(Ghw::GetDevice()->GetTransform(TS_PROJECTION)) {
        Mat4 nearer = projection_;
        nearer.m[3][2] *= 1 + part;
        Ghw::GetDevice()->SetTransform(TS_PROJECTION, nearer);
    }
    ~DrawNearer() { Ghw::GetDevice()->SetTransform(TS_PROJECTION, projection_); }
    DrawNearer(const DrawNearer&) = delete;

private:
    Mat4 projection_;
};
