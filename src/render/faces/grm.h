// Face meshes: a face is a flat picture with a net of triangles over it. A gesture (happy, angry ...) moves named
// vertices of the net, and the picture is drawn warped, with two eyes that look about on top of it.
//
// The file, NAME.GRM, is text of one statement a line:
//     basetexture NAME             NAME.TGA, and NAME.MDT for a second, finer pass
//     eyetexture FIRST SECOND      an eyeball, and a picture of the whole face that says where the eyes show
//     vertices n                   then n lines: vertex i u v NAME
//     triangles n                  then n lines: tri i a b c
//     gestures n                   then for each: gesture i NAME, parameters n, n lines: parm i du dv NAME
//     eyesize w h                  half the width and height; eye1center u v, eye2center u v, eyelimits a b
// Lengths are parts of the picture. A line that makes no sense changes nothing.
//
// Faces of people are faces.h; it calls all of this.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct GTexture;
struct GMaterial;

struct GrmVertex {
    float u = 0, v = 0;
    std::string name;
    uint8_t id = 0;   // what moves it; 0: nothing
};
struct GrmTriangle {
    int corners[3] = {};
};
struct GrmParameter {
    std::string name;
    float du = 0, dv = 0;
    uint8_t id = 0;
};
struct GrmGesture {
    std::string name;
    std::vector<GrmParameter> parameters;
};
struct GrmPoint {
    float u, v;
};

struct GrmMesh {
    std::string baseName, firstEyeName, secondEyeName;   // without extensions
    std::vector<GrmVertex> vertices;
    std::vector<GrmTriangle> triangles;
    std::vector<GrmGesture> gestures;
    GrmPoint eyes[2] = {{0.35f, 0.5f}, {0.65f, 0.5f}};
    GrmPoint eyeSize{0.04f, 0.06f};
    GrmPoint eyeLimits{0.03f, 0.01f};   // only kept: faces.cpp has limits that suit all eyes

    GTexture *base = nullptr, *detail = nullptr, *firstEye = nullptr, *secondEye = nullptr;
    GMaterial *baseMaterial = nullptr, *detailMaterial = nullptr, *eyeMaterial = nullptr, *eyeMaterial2 = nullptr;

    int gestureA = -1, gestureB = -1;   // what the next face shows
    GrmPoint eyeOffset{0, 0};
};

int grm_Load(GrmMesh* mesh, std::string_view file);   // 0; 1 not found, 2 no memory
void grm_Free(GrmMesh* mesh);
void grm_LoadMedia(GrmMesh* mesh);   // needs the graphics device
void grm_FreeMedia(GrmMesh* mesh);

// An unknown gesture gives way to the other one.
void grm_SelectGestures(GrmMesh* mesh, std::string_view a, std::string_view b);
void grm_SetEyeOffset(GrmMesh* mesh, float x, float y);

// `t` is how far the face has moved from gesture A (0) to B (1).
GrmPoint grm_BlendVertex(const GrmMesh& mesh, const GrmVertex& vertex, float t);
void grm_SetDrawTarget(int left, int top, int right, int bottom);
void grm_DrawFace(const GrmMesh& mesh, float t, bool detailPass);
