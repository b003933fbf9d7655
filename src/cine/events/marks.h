// Cinematic events that only mark the timeline: chapters, sounds, and where an object would be.
#pragma once
#include "cine/event.h"

class CineEventChapterMarker : public CineEvent {
public:
    using CineEvent::CineEvent;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_CHAPTER_MARKER; }
};

class CineEventSoundMarker : public CineEvent {
public:
    using CineEvent::CineEvent;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_SOUND_MARKER; }
};

// Carries an object's way, and where on it the object would be now; no object is moved.
class CineEventMoveObject : public CineEvent {
public:
    CineEventMoveObject(int startTick, int ticks, int objectSsn, const FixedPose& fromPose, const FixedPose& toPose,
                        uint32_t eventFlags);
    void Update() override;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_MOVE_OBJECT; }

    int ssn;
    FixedPose from, to, current;
};
