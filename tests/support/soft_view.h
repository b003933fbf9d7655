// A small camera that draws models without a graphics device, for looking at them and for tests of what is seen.
// Textures come from the starter content.
#pragma once
#include "render/models/gpm.h"
#include "support/shots.h"
#include <map>

class SoftView {
public:
    SoftView(int width, int height, uint32_t background = 0xFF7E8C96);

    // Looks at a point from so far away, turned round it by degrees: yaw 0 shows the front of what looks along x, 90
    // its left side.
    void LookAt(Vec3 target, float distance, float yaw, float pitch, float fieldOfView = 30);
    void LookFrom(Vec3 eye, Vec3 forward, float fieldOfView);
    // `parts`: a matrix for each sub-object, or none. `frame`: of materials whose frames a register chooses.
    void Draw(const GpmModel& model, size_t level = 0, const Mat4* parts = nullptr, const Mat4& place = math_FloatIdentity(),
              int frame = 0);
    void Ground(float height, float halfSize, float passed = 0);   // a chequered floor that moves back; half a metre a square
    Picture Finish() const;

private:
    struct Corner {
        Vec3 at;   // in view axes
        Vec3 light;
        float u, v;
    };
    struct Texture {
        std::vector<Picture> levels;   // each half as large
    };
    struct Surface {
        const Texture* texture = nullptr;
        bool cutout = false, twoSided = false, blended = false, added = false;
        int reference = 0;
    };
    int width_, height_;
    Mat4 view_{};
    Vec3 sun_;
    float zoom_ = 1;
    std::vector<uint32_t> pixels_;
    std::vector<float> depths_;
    std::map<std::string, Texture> textures_;

    const Texture* Load(const std::string& name);
    Vec3 Light(Vec3 normal) const;
    void Triangle(Corner a, Corner b, Corner c, const Surface& surface);
    void Fill(const Corner& a, const Corner& b, const Corner& c, const Surface& surface);
};
