#include "cine/events/marks.h"

CineEventMoveObject::CineEventMoveObject(int startTick, int ticks, int objectSsn, const FixedPose& fromPose,
                                         const FixedPose& toPose, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), ssn(objectSsn), from(fromPose), to(toPose), current(fromPose) {}

void CineEventMoveObject::Update() {
    auto mix = [this](int32_t a, int32_t b) {
        return static_cast<int32_t>(a + static_cast<int64_t>((double(b) - a) * progress));
    };
    current = {
        {mix(from.position.x, to.position.x), mix(from.position.y, to.position.y), mix(from.position.z, to.position.z)},
        mix(from.yaw, to.yaw),
        mix(from.pitch, to.pitch),
        mix(from.roll, to.roll)};
}
