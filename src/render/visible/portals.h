// Rooms and openings. A building's sub-objects are its rooms: 0 is the shell, seen from outside. Its portals say which
// room is seen through which opening. At mission start the portals of buildings that touch are joined, so that one
// looks from one house into the next.
//     render_SetupPortals             once a mission
//     render_UpdatePortalVisibility   for every view, after its buildings and occluders are gathered
#pragma once
#include "core/math/floatmath.h"
#include "world/models/gpm.h"
#include <span>
#include <vector>

struct CameraFrustum;
struct DCB;

using ViewPlane4 = OccluderPlane;   // a·x + b·y + c·z + d: positive is inside the view

// Many small sets of planes in one list. A set that does not fit is left out.
class PlaneSets {
public:
    PlaneSets(int mostSets, int mostPlanes) : mostSets_(mostSets), mostPlanes_(mostPlanes) {}
    bool Add(std::span<const ViewPlane4> planes);
    void Clear();
    int Count() const { return static_cast<int>(ends_.size()); }
    std::span<const ViewPlane4> operator[](int i) const;
    bool Touches(Vec3 centre, float radius, int first = 0, int last = -1) const;   // any set reaches the sphere

private:
    int mostSets_, mostPlanes_;
    std::vector<ViewPlane4> planes_;
    std::vector<int> ends_;
};

struct PortalView {
    bool outsideSeen = false;   // from here some opening shows the outside
    bool exitPortal = false;    // the camera has just gone out through an opening: nothing outside is walled off
    bool inRoom = false;
    bool waterSeen = false;          // water may show through an opening
    PlaneSets openings{512, 2048};   // the outside as seen from a room
    PlaneSets through{512, 2048};    // sight lines through buildings that would otherwise hide what is behind them
};
extern PortalView render_Portals;

void render_SetupPortals(bool buildTables);
void render_UpdatePortalVisibility(const CameraFrustum& camera);

// Bit k: room k of the building is visible; bit 30: it is among the occluders; bit 31: seen from outside.
inline constexpr uint32_t ROOMS_OCCLUDER = 0x40000000, ROOMS_FROM_OUTSIDE = 0x80000000, ROOMS_ALL = 0xFFFFFFF;
uint32_t render_GetRoomMask(const DCB* building);
void render_SetRoomMask(const DCB* building, uint32_t mask);
bool render_IsRoomVisible(const DCB* building, int room);

// The distance of a point from a plane.
constexpr float plane_Distance(const ViewPlane4& p, Vec3 v) { return p.a * v.x + p.b * v.y + p.c * v.z + p.d; }
