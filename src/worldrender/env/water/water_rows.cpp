#include "worldrender/env/water/water_rows.h"
#include <algorithm>
#include <cmath>

static constexpr float FARTHEST = 2000;   // where the horizon of the plane is taken to be

namespace {

struct Point {
    float x, y;
};

struct Screen {
    const WaterView& v;
    Mat4 camera = math_InvertFloatMatrix(v.view);
    Vec3 eye = math_GetMatrixPosition(camera);

    Point Project(Vec3 world) const {
        Vec3 p = math_TransformFloat(v.view, world);
        float depth = std::max(p.z, 0.01f);
        return {v.left + v.width * (0.5f + 0.5f * v.projection.m[0][0] * p.x / depth),
                v.top + v.height * (0.5f - 0.5f * v.projection.m[1][1] * p.y / depth)};
    }
    Vec3 Ray(Point p) const {   // its third component in view space is 1
        float x = (2 * (p.x - v.left) / v.width - 1) / v.projection.m[0][0];
        float y = (1 - 2 * (p.y - v.top) / v.height) / v.projection.m[1][1];
        return math_RotateFloat(camera, {x, y, 1});
    }
};

// The part of the line through p between two opposite edges of the viewport; false when that lies outside the others.
bool Clip(const WaterView& v, Point p, Point along, Point* from, Point* to) {
    if (std::abs(along.x) >= std::abs(along.y)) {
        float slope = along.y / along.x, right = v.left + v.width;
        *from = {v.left, p.y + slope * (v.left - p.x)};
        *to = {right, p.y + slope * (right - p.x)};
        return std::max(from->y, to->y) >= v.top && std::min(from->y, to->y) <= v.top + v.height;
    }
    float slope = along.x / along.y, bottom = v.top + v.height;
    *from = {p.x + slope * (v.top - p.y), v.top};
    *to = {p.x + slope * (bottom - p.y), bottom};
    return std::max(from->x, to->x) >= v.left && std::min(from->x, to->x) <= v.left + v.width;
}

}   // namespace

std::vector<WaterRow> water_GetRows(const WaterView& v) {
    std::vector<WaterRow> rows;
    Screen screen{v};
    float above = screen.eye.y - v.level;
    if (above == 0) return rows;
    Vec3 right = math_Normalize(math_Cross({0, 1, 0}, math_GetMatrixForward(screen.camera)));
    if (right == Vec3{}) right = {1, 0, 0};   // straight down, every way is ahead
    Vec3 forward = math_Cross(right, {0, 1, 0});

    // The horizon, and the way across the screen from it to the water.
    Vec3 far{screen.eye.x + FARTHEST * forward.x, v.level, screen.eye.z + FARTHEST * forward.z};
    Point start = screen.Project(far), side = screen.Project(far + right * 1000);
    float length = std::max(std::hypot(side.x - start.x, side.y - start.y), 1e-6f);
    Point along{(side.x - start.x) / length, (side.y - start.y) / length}, away{-along.y, along.x};
    if (above < 0) away = {along.y, -along.x};

    // Out of sight: either all of the view is water, and rows begin at the corner that is farthest back, or none is.
    Point from{}, to{};
    if (!Clip(v, start, along, &from, &to)) {
        float nearest = 1e9f;
        for (int i = 0; i < 4; ++i) {
            Point corner{v.left + (i & 1 ? v.width : 0), v.top + (i & 2 ? v.height : 0)};
            nearest = std::min(nearest, (corner.x - start.x) * away.x + (corner.y - start.y) * away.y);
        }
        if (nearest < 0) return rows;
        start = {start.x + nearest * away.x, start.y + nearest * away.y};
    }

    bool last = false;   // a row beyond the viewport's edge closes the surface
    for (float step = 0; !last && static_cast<int>(rows.size()) < WATER_ROWS;) {
        start = {start.x + step * away.x, start.y + step * away.y};
        last = !Clip(v, start, along, &from, &to) && !rows.empty();

        WaterRow row{};
        for (int i = 0; i < 3; ++i) {
            float t = static_cast<float>(i) / 2;
            Point p{from.x + t * (to.x - from.x), from.y + t * (to.y - from.y)};
            Vec3 ray = screen.Ray(p);
            float depth = std::abs(ray.y) > 1e-7f ? -above / ray.y : FARTHEST;
            if (depth <= 0 || depth > FARTHEST) depth = FARTHEST;   // rounding, right at the horizon
            row.x[i] = p.x, row.y[i] = p.y;
            row.point[i] = screen.eye + ray * depth;
            if (i == 1) row.depth = depth, row.facing = std::abs(ray.y) / math_Length(ray);
        }
        rows.push_back(row);
        step = above > 0 ? std::clamp(std::floor(500 / row.depth), 2.0f, 9.0f) : 4.0f;
    }
    return rows;
}
