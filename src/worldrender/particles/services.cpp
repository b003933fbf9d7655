#include "worldrender/particles/services.h"
#include "audio/game/sound.h"
#include "gfx/ghw/device/device.h"
#include "render/frame/frame.h"
#include "render/visible/portals.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/frustum.h"
#include "worldrender/particles/manager.h"

static CameraFrustum* otherView;

FixedVec ptl_ToWorld(Vec3 v) {
    return {ptl_ToInt(v.z * FIXED_ONE), ptl_ToInt(-v.x * FIXED_ONE), ptl_ToInt(v.y * FIXED_ONE)};
}

bool ptl_EffectCellsVisible(const ParticleEffect& effect) {
    if (!effect.owner || !effect.rooms[0] || !Ghw::GetDevice()) return true;
    return std::ranges::any_of(effect.rooms, [](RoomRef room) {
        const DCB* building = room ? dcb_RoomBuilding(room) : nullptr;
        return building && render_IsRoomVisible(building, dcb_RoomNumber(room));
    });
}

void ptl_SetViewFrustum(CameraFrustum* frustum) { otherView = frustum; }

bool ptl_SphereInView(Vec3 centre, float radius) {
    constexpr float LARGEST_RADIUS = 8192;   // metres: the test adds it to others in 16.16
    if (!Ghw::GetDevice() || !(radius < LARGEST_RADIUS)) return true;
    CameraFrustum* frustum = otherView ? otherView : &render_Camera;
    FixedVec point = geo_ToView(*frustum, ptl_ToWorld(centre));
    return geo_FrustumTest(frustum, &point, math_ToFixed(radius)) != FRUSTUM_OUTSIDE;
}

int ptl_FindSound(std::string_view name) { return snd_GetSetNumber(snd_FindSound(name)); }

int ptl_PlaySoundAt(std::string_view name, int id, Vec3 position) {
    if (!id) id = ptl_FindSound(name);
    snd_Play3DAtVolume(snd_GetSetByNumber(id), ptl_ToWorld(position), /*volume=*/255);
    return id;
}
