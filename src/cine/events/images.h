// Cinematic events that draw pictures: full-screen fades, a picture in a rectangle, and the cinema's black bars.
#pragma once
#include "cine/event.h"

struct GImage;

enum CineFade { CINE_FADE_IN = 1, CINE_FADE_OUT = 2, CINE_FADE_STAY = 3 };   // of the picture, not of the scene
enum CineFadeSource { CINE_SOURCE_IMAGE = 0, CINE_SOURCE_RGB = 1 };
inline constexpr uint32_t CINE_MISSING_IMAGE = 0xFF303060;   // the colour of one that cannot be loaded

class CineEventImageFade : public CineEvent {
public:
    CineEventImageFade(int startTick, int ticks, std::string_view file, int fadeType, int pause, int fadeSource,
                       uint32_t rgb, uint32_t eventFlags);
    ~CineEventImageFade() override;
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    void Release() override;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_IMAGE_FADE; }

    std::string file_name;   // 255 characters
    int fade_type;           // CineFade
    int pause_ticks;         // before the fade
    int source;              // CineFadeSource
    uint32_t colour;         // ARGB

private:
    GImage* image_ = nullptr;
    float step_ = 0, alpha_ = 0;
    int countdown_ = 0;
};

class CineEventSubImageFade : public CineEvent {
public:
    CineEventSubImageFade(int startTick, int ticks, std::string_view file, int x1, int y1, int x2, int y2, int fadeIn,
                          int fadeOut, int pause, uint32_t eventFlags);
    ~CineEventSubImageFade() override;
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    void Release() override;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_SUB_IMAGE_FADE; }

    std::string file_name;          // 255 characters
    int left, top, right, bottom;   // screen pixels
    int fade_in_ticks, fade_out_ticks, pause_ticks;

private:
    GImage* image_ = nullptr;
    float in_step_ = 0, out_step_ = 0, alpha_ = 0;
    int phase_ = 0, countdown_ = 0, pause_ = 0;
};

class CineEventLetterbox : public CineEvent {
public:
    CineEventLetterbox(int startTick, int ticks, int fadeType, uint32_t eventFlags);
    void Begin() override;
    void Update() override;
    void End() override;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_LETTERBOX; }

    int fade_type;   // CineFade: in, the bars come

private:
    float step_ = 0, alpha_ = 0;
};
