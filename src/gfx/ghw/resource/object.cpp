/*
 * Keeps the books on live graphics objects and the memory they use, and frees them by kind.
 * Construction and destruction keep the address set and the counts in step, and FreeTexture
 * consults that set before it touches an object. Resource classes report their bytes through
 * AddStat and SubStat, and GetStat reads them back under a separate numbering.
 */
#include "gfx/ghw/resource/object.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/cube.h"
#include "gfx/ghw/resource/target.h"
#include <iterator>
#include <unordered_set>

Ghw::Owners Ghw::owners;

// Zeroed before any constructor runs, so static objects in other files can count themselves at
// once.
static struct {
    int alive[OBJECT_KINDS];
    int32_t nextSerial;
    int total;
    int64_t bytes[10];   // memory statistics 1 to 9
} counts;

// By address, so that nobody has to read an object to learn that it is gone. Never destroyed: static objects may end
// after it would.
static std::unordered_set<const GObject*>& LiveObjects() {
    static auto* objects = new std::unordered_set<const GObject*>;
    return *objects;
}

GObject::GObject(GKind objectKind) : kind(objectKind), serial(counts.nextSerial++) {
    LiveObjects().insert(this);
    ++counts.total;
    // The kind is the index, so each GKind value must stay below OBJECT_KINDS.
    ++counts.alive[kind];
}
GObject::~GObject() {
    LiveObjects().erase(this);
    --counts.total;
    --counts.alive[kind];
}

const char* Ghw::KindName(int kind) {
    static constexpr const char* NAMES[] = {"<Unknown>", "GTexture", "GMaterial", "GImage",
                                            "GEnvCube",  "GTarget",  "GFont",     "GMesh"};
    // Kinds beyond the table, such as KIND_VOLUME at 12, read "<Unknown>".
    return kind >= 0 && kind < static_cast<int>(std::size(NAMES)) ? NAMES[kind] : NAMES[0];
}

int Ghw::CountObjects(int kind) { return kind >= 0 && kind < OBJECT_KINDS ? counts.alive[kind] : 0; }

void Ghw::ReportObjects() {
    for (int kind = 0; kind < OBJECT_KINDS; ++kind)
        if (counts.alive[kind]) LogF("%d %s objects remaining\n", counts.alive[kind], KindName(kind));
    if (counts.total == 0) Log("All objects have been deallocated\n");
}

int Ghw::AddStat(int index, int64_t bytes) {
    if (index >= 1 && index <= 9) counts.bytes[index] += bytes;
    return index;
}
int Ghw::SubStat(int index, int64_t bytes) { return AddStat(index, -bytes); }

int Ghw::GetStat(int which) {
    auto clamped = [](int64_t v) { return static_cast<int>(std::min<int64_t>(v, INT32_MAX)); };
    // These numbers are not the indices of AddStat: STAT_TARGETS is 4 but reads entry 5, and
    // STAT_CUBES is 7 but reads entry 4.
    switch (which) {
    case STAT_TARGETS:
        return clamped(counts.bytes[5]);
    case STAT_VERTEX_BUFFERS:
        return clamped(counts.bytes[8]);
    case STAT_INDEX_BUFFERS:
        return clamped(counts.bytes[9]);
    case STAT_CUBES:
        return clamped(counts.bytes[4]);
    }
    return clamped(TextureStat(which));
}

int Ghw::FreeTexture(GObject* object) {
    if (!LiveObjects().contains(object)) return GHW_BAD_OBJECT;   // another who shared it came first
    // GObject has no virtual destructor, so each kind must be deleted through its own class.
    switch (object->kind) {
    case KIND_TEXTURE:
        delete static_cast<GTex2D*>(object);
        break;
    case KIND_CUBE:
        delete static_cast<GTexCube*>(object);
        break;
    case KIND_TARGET:
        delete static_cast<GTexRT*>(object);
        break;
    case KIND_VOLUME:
        delete static_cast<GTex3D*>(object);
        break;
    default:
        break;
    }
    return 0;
}

int Ghw::DestroyAllObjects() {
    Log("Call to: Ghw.DestroyAllObjects\n");
    ReportObjects();
    // The listing comes before the freeing, while there are images to list. Either entry may be
    // null if no module has filled it.
    if (owners.dumpImages) owners.dumpImages();
    if (owners.freeAllImages) owners.freeAllImages();
    FreeAllMaterials();
    FreeAllTextures();
    CreateDefaultMaterials();
    return 0;
}
