// Cinematic events that draw text: typed out, faded in and out, and the epilog's counting lines.
// Places are on the virtual screen of 1024 x 768.
#pragma once
#include "cine/event.h"

// Fonts: a slot from 0 to 15, or one of the game's own.
enum CineFont { CINE_FONT_HUD = -1, CINE_FONT_CONSOLE = -2, CINE_FONT_CONSOLE_LARGE = -3 };
inline constexpr const char* CINE_TEXT_SECTION = "CineText";   // of the mission's texts

class CineEventTeletype : public CineEvent {
public:
    CineEventTeletype(int startTick, int ticks, std::string_view textId, float xPlace, float yPlace, int fontSlot,
                      uint32_t eventFlags);
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_TELETYPE; }
    void SetText(std::string_view textId);   // looks it up; an unknown id gives an empty text

    std::string text_id;   // 63 characters
    std::string text;      // three lines at most
    int font;              // slot
    float x, y;

private:
    int shown_ = 0, delay_ = 0;
};

class CineEventTextFade : public CineEvent {
public:
    struct Box {
        float x, y;
        int font;
        int fade_in_ticks, fade_out_ticks;
        float width, height;
        uint32_t colour = 0xFFFFFF;   // RGB
    };
    // An id that the section does not have is itself the text.
    CineEventTextFade(int startTick, int ticks, std::string_view section, std::string_view textId, const Box& place,
                      uint32_t eventFlags);
    CineEventTextFade(int startTick, int ticks, std::string_view ownText, const Box& place, uint32_t eventFlags);
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    void WriteBlock(std::string* out) const override;
    CineEventType GetTypeId() const override { return CINE_TEXT_FADE; }
    void SetText(std::string_view textId, std::string_view section = CINE_TEXT_SECTION);   // as above

    std::string text_id;   // 127 characters
    std::string text;
    Box box;

private:
    int ticks_ = 0;
    float alpha_ = 0;
};

// A line of the epilog: a label, "value" or "value/total", and a number that counts up to its target. A label alone
// wraps before the place of the value.
class CineEventEpilogCounter : public CineEvent {
public:
    struct Line {
        float label_x, value_x, counter_x, y;
        std::string label;            // 1023 characters
        int target = -1, step = -1;   // both -1: no counting column
        int value = -1, total = -1;   // -1: not shown
    };
    CineEventEpilogCounter(int startTick, int ticks, Line line, uint32_t eventFlags);
    void Begin() override;
    void Update() override;
    void Draw() override;
    CineEventType GetTypeId() const override { return CINE_EPILOG_COUNTER; }

    Line line;

protected:
    bool Count();   // true: it has just taken a step
    void DrawLine(int font, uint32_t colour) const;

private:
    bool HasColumn() const;   // it counts
    int current_ = 0, delay_ = 0;
};

// The same in a font and a colour of its own, which CINE_PULSE has glow; every step is heard.
class CineEventEpilogCounterFont : public CineEventEpilogCounter {
public:
    CineEventEpilogCounterFont(int startTick, int ticks, Line line, int fontChoice, uint32_t rgb, uint32_t eventFlags);
    void Update() override;
    void Draw() override;

    int font;   // CineFont
    uint32_t colour, base_colour;

private:
    void Pulse();
    bool to_white_ = true;
};
