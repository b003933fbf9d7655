#include "cine/events/marks.h"

CineEventMoveObject::CineEventMoveObject(int startTick, int ticks, int objectSsn, const FixedPose& fromPose,
                                         const FixedPose& toPose, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), ssn(objectSsn), from(fromPose), to(toPose) {}
