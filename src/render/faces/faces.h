// Living faces. A person's face has a mesh (grm.h), an expression that changes now and then, and eyes that wander.
// The three faces nearest to the camera are drawn into pictures of 256, 128 and 64 pixels, which take the place of the
// face in their persons' models. From close by, so is the fine structure of their skin (content/effects/face.fx).
//
//     face_ResetInstances     at mission start, before the people are set up
//     face_AttachToObject     for each person; the handle is DCB::face
//     face_TickAll            once a world tick
//     face_RenderAll          once a frame, before its scene
//     face_BindTextures       around the drawing of a person, with face_UnbindTextures after it
// Without a picture there are no faces.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

struct DCB;
struct GrmMesh;
struct GTexRT;

enum FaceExpression {
    FACE_NORMAL,
    FACE_HAPPY,
    FACE_SAD,
    FACE_SMIRK,
    FACE_ANGRY,
    FACE_SURPRISE,
    FACE_DISGUST,
    FACE_FEAR,
    FACE_AGGRESSIVE,
    FACE_EXPRESSIONS
};

struct FaceInstance {
    bool active = false;        // it has a picture in this frame
    int targetSlot = -1;        // 0 to 2
    bool slotChanged = false;   // the picture is not its own yet
    bool fine = false;          // so near that the skin's structure has a picture, too
    DCB* owner = nullptr;
    Fixed x = 0, y = 0;   // where the owner is
    Fixed distance = 0;   // from the camera
    GrmMesh* mesh = nullptr;
    int previous = FACE_NORMAL, current = FACE_NORMAL;
    float blend = 0;                    // 0 to 1, from the previous expression to the current one
    int forced = -1, forcedCount = 0;   // an expression for so many changes
    int defaultExpression = -1;         // -1: any
    int health = 0;                     // the owner's in the last tick
    float eyeX = 0, eyeY = 0;           // -1 to 1
    float eyeTargetX = 0, eyeTargetY = 0;
    float eyeOverrideX = 0, eyeOverrideY = 0;
    int eyeOverrideTicks = 0;   // looks there for so long
};
inline constexpr int MAX_FACES = 256, MAX_FACE_MESHES = 64, FACE_TARGETS = 3;

uint16_t face_AttachToObject(DCB* object, std::string_view meshFile);   // 0: it gets no face
void face_DetachObject(DCB* object);
FaceInstance* face_Get(uint16_t handle);                         // null for none; its fields may be set
bool face_Force(uint16_t handle, int expression, int changes);   // false: no such face, or no such expression
void face_SetPosition(uint16_t handle, const DCB* object);
int face_FindMesh(std::string_view file);   // loads it if need be; -1: there is none

void face_TickAll();
void face_RenderAll();

// What the drawing of a person takes: a picture of the face and one of its finer structure, or none.
struct FaceTextures {
    GTexRT *base = nullptr, *detail = nullptr;
};
extern FaceTextures face_Textures;
void face_BindTextures(uint16_t handle);   // also into the draw state of the render queue
void face_UnbindTextures();

int face_FindExpression(std::string_view name);       // -1: no such
const char* face_GetExpressionName(int expression);   // null: no such

// Mission start and end.
void face_ResetInstances();
void face_ResetInstanceCount();
void face_DestroyMeshes();
// Hooks of the graphics modules.
void face_CreateTargets();
void face_ReleaseTargets();
void face_LoadMedia();
void face_FreeMedia();
void face_OnDeviceReset();   // the pictures are empty
