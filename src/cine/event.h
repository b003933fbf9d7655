// CineEvent: one thing that happens on the timeline of a cinematic. It joins the player's list when it is made and
// leaves it when it is deleted; `new` without keeping the pointer is the way to add one.
// Active from `start` to `start + duration`, both included. The player (player.h) calls its operations.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>
#include <string>
#include <string_view>

enum CineEventType {
    CINE_IMAGE_FADE = 1,
    CINE_LETTERBOX,
    CINE_MOVE_CAMERA,
    CINE_EDIT_FADE,
    CINE_TELETYPE,
    CINE_CHAPTER_MARKER,
    CINE_TEXT_FADE,
    CINE_SUB_IMAGE_FADE,
    CINE_SOUND_MARKER,
    CINE_CACHE_CAMERA,
    CINE_EPILOG_COUNTER,
    CINE_MOVE_OBJECT,
};

enum CineEventFlag : uint32_t {
    CINE_RENDER_LAST = 0x1,   // drawn after all others
    CINE_PULSE = 0x2,         // a counter's colour pulses
    CINE_KEEP_SHAPE = 0x4,    // a picture for 16:9 is cut to fit other screens, not stretched
};

class CineEvent {
public:
    CineEvent(int startTick, int ticks, uint32_t eventFlags);
    virtual ~CineEvent();
    CineEvent(const CineEvent&) = delete;
    CineEvent& operator=(const CineEvent&) = delete;

    virtual void Prepare() {}                        // loads pictures and fonts, once the list is built
    virtual void Begin() {}                          // first active tick
    virtual void Update() {}                         // every active tick
    virtual void Draw() {}                           // over each frame while active
    virtual void End() {}                            // last active tick
    virtual void Release() {}                        // frees what Prepare has loaded
    virtual void WriteBlock(std::string*) const {}   // its lines in a file
    virtual void DrawPreview() {}                    // the editor's marks in the world
    virtual CineEventType GetTypeId() const = 0;

    void Restart();   // shows it anew after it was changed: Release, Prepare, Begin
    void WriteFlags(std::string* out) const;
    bool IsActive(int tick) const { return start <= tick && tick <= start + duration; }

    int start, duration;        // ticks. A later change of the start does not move it in the list
    float progress = 0;         // 0 to 1, set before Begin, Update and End
    bool system_made = false;   // not authored: made by the program or read as a camera
    uint32_t flags;             // CineEventFlag
    CineEvent *previous = nullptr, *next = nullptr;
};

void cine_DeleteEvent(CineEvent* event);   // with what it has loaded
