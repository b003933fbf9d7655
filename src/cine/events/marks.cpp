#include "cine/events/marks.h"
#include "cine/events/cameras.h"

CineEventMoveObject::CineEventMoveObject(int startTick, int ticks, int objectSsn, const FixedPose& fromPose,
                                         const FixedPose& toPose, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), ssn(objectSsn), from(fromPose), to(toPose), current(fromPose) {}

void CineEventMoveObject::Update() {
    auto now = [this](Angle FixedPose::*angle) { return cine_Between(from.*angle, to.*angle, progress); };
    current = {cine_Between(from.position, to.position, progress), now(&FixedPose::yaw), now(&FixedPose::pitch),
               now(&FixedPose::roll)};
}
