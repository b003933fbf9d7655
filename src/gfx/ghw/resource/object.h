// The resource base: what every resource of the graphics layer begins with, and the counts of what lives and what it
// costs.
// The leak report in "ghw.txt" and the memory figures of the debug pages come from here.
// The game itself does not read `serial`.
#pragma once
#include <cstdint>

enum GKind : int32_t {
    KIND_TEXTURE = 1,
    KIND_MATERIAL = 2,
    KIND_IMAGE = 3,
    KIND_CUBE = 4,
    KIND_TARGET = 5,
    KIND_FONT = 6,
    KIND_VOLUME = 12,
};
inline constexpr int OBJECT_KINDS = 16;

struct GObject {
    explicit GObject(GKind objectKind);
    ~GObject();
    GObject(const GObject&) = delete;
    GObject& operator=(const GObject&) = delete;

    const GKind kind;
    const int32_t serial;   // never used twice in a run
};

// The live objects of one class, newest first. T links itself through its field `next`.
template <class T> struct GList {
    T* head = nullptr;

    void Add(T* object) {
        object->next = head;
        head = object;
    }
    void Remove(T* object) {
        for (T** link = &head; *link; link = &(*link)->next)
            if (*link == object) {
                *link = object->next;
                object->next = nullptr;
                return;
            }
    }
    bool Has(const T* object) const {
        for (const T* o = head; o; o = o->next)
            if (o == object) return true;
        return false;
    }
    template <class F> void ForEach(F&& f) {
        for (T* o = head; o;) {
            T* next = o->next;   // f may destroy o
            f(o);
            o = next;
        }
    }
};

namespace Ghw {

const char* KindName(int kind);
int CountObjects(int kind);   // alive now
void ReportObjects();         // the leak report

// Memory statistics 1 to 9: 1 textures, 4 cubes, 5 targets, 8 vertex and 9 index buffers. Others are ignored.
int AddStat(int index, int64_t bytes);
int SubStat(int index, int64_t bytes);

enum GhwStat {
    STAT_TEXTURES = 1,   // 2D, cube and volume textures
    STAT_TARGETS = 4,
    STAT_VERTEX_BUFFERS = 5,
    STAT_INDEX_BUFFERS = 6,
    STAT_CUBES = 7,
    STAT_FRAME_BYTES32 = 8,   // of the textures used since the last Present, at 32 bits a pixel
    STAT_FRAME_BYTES = 9,     // and as stored
};
int GetStat(int which);

// Frees any texture-like object: 2D and volume textures, cubes, targets. Leaves other kinds alone;
// refuses what is freed already.
int FreeTexture(GObject* object);

// Leaving a mission: images, materials and 2D textures go, the default materials are made again.
int DestroyAllObjects();

// The modules above own images and fonts; this layer tells them when it frees things whole. Each module fills its
// own entries when it makes its first object.
struct Owners {
    void (*dumpImages)() = nullptr;   // lists every live image in the log
    void (*freeAllImages)() = nullptr;
    void (*forgetFontPages)() = nullptr;   // every texture and material is about to be freed: drop the pointers
};
extern Owners owners;

}   // namespace Ghw
