// Cinematic events that move the cameras and cut between them.
#pragma once
#include "cine/event.h"

enum CinePositionType { CINE_POSITION_SET, CINE_POSITION_RELATIVE, CINE_POSITION_ATTACHED };
enum CineAngleType { CINE_ANGLE_SET, CINE_ANGLE_LINKED, CINE_ANGLE_TARGET, CINE_ANGLE_SHAKY };
enum CineCurve { CINE_LINEAR, CINE_EASE_IN, CINE_EASE_OUT, CINE_S_CURVE };

struct CineAngles {
    Angle yaw = 0, pitch = 0, roll = 0;
    bool operator==(const CineAngles&) const = default;
};

// Ties one end of a camera's way to objects, which it follows every tick.
struct CineAttachment {
    int position_type = CINE_POSITION_SET;
    int position_ssn = 0;   // 0: none
    FixedVec offset;        // in the world, or in the object's own frame when attached to it
    int angle_type = CINE_ANGLE_SET;
    int angle_ssn = 0;
    CineAngles angle_offset;   // of a shaky camera how far it shakes
    CineAngles base;           // what it shakes about
};

struct CineCameraMove {
    int camera = 1;   // 0 to 3
    FixedPose from, to;
    Fixed fov = 80 * FIXED_ONE;   // degrees
    int curve = CINE_LINEAR;
    float curve_parameter = 0;   // carried in files; no curve uses it
    CineAttachment from_attachment, to_attachment;
};

// What both kinds of camera event share.
class CineEventCamera : public CineEvent {
public:
    CineEventCamera(int startTick, int ticks, const CineCameraMove& way, uint32_t eventFlags);
    void Begin() override;
    void Update() override;

    CineCameraMove move;
    FixedPose current;   // where the camera is now

protected:
    FixedPose from_, to_;   // with what they are attached to; that stays where it was seen last
};

// Made by the editor.
class CineEventMoveCamera : public CineEventCamera {
public:
    using CineEventCamera::CineEventCamera;
    void Begin() override;
    void WriteBlock(std::string* out) const override;
    void DrawPreview() override;
    CineEventType GetTypeId() const override { return CINE_MOVE_CAMERA; }
};

// Read from a file, where its time is CINE_CAMERA_LEAD later, or made by the program.
inline constexpr int CINE_CAMERA_LEAD = 48;   // ticks
class CineEventCacheCamera : public CineEventCamera {
public:
    CineEventCacheCamera(int startTick, int ticks, const CineCameraMove& way, uint32_t eventFlags);
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_CACHE_CAMERA; }

    // Its time as a file has it.
    int FileStart() const { return start + CINE_CAMERA_LEAD - Lost(); }
    int FileDuration() const { return duration + Lost(); }

    bool from_file = false;

private:
    int Lost() const { return start == 0 ? lost_ : 0; }
    int lost_;   // ticks that would have been before the first one
};

// From one camera to another: the second one fades in up to half, then they change places.
class CineEventEditFade : public CineEvent {
public:
    CineEventEditFade(int startTick, int ticks, int firstCamera, int secondCamera, uint32_t eventFlags);
    void Begin() override;
    void Update() override;
    void End() override;
    void Draw() override;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_EDIT_FADE; }

    int first, second;

private:
    float seen_progress_ = 0;
};

// What is that part of the way from one to the other.
int32_t cine_Between(int32_t from, int32_t to, double part);
FixedVec cine_Between(FixedVec from, FixedVec to, double part);

// Brings one end of a camera's way to what it is attached to. A target is looked at from where the camera is.
void cine_ResolveAttachment(FixedPose* pose, const CineAttachment& attachment, FixedVec camera);
// The other way round: the offset with which the attachment has the camera there. False: its object is not in the
// mission.
bool cine_AttachPositionAt(CineAttachment* attachment, const FixedPose& camera);
bool cine_AttachAnglesAt(CineAttachment* attachment, const FixedPose& camera);

// Files and dialogs give angles in degrees, 0 to 360.
double cine_ToDegrees(Angle angle);
Angle cine_FromDegrees(double degrees);
