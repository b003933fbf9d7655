#include "cine/events/texts.h"
#include "audio/banks/sets.h"
#include "audio/game/named.h"
#include "cine/fonts.h"
#include "cine/player.h"
#include "cine/views.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "game/settings/settings.h"
#include "game/text/gametext.h"
#include "gfx/ghw/frame/scene.h"
#include "hud/toolkit/draw.h"
#include <algorithm>

static constexpr uint32_t WHITE = 0xFFFFFFFF;
static constexpr int LETTER_TICKS = 4, LINE_TICKS = 12, READING_TICKS = 62;

// --- Typed out

CineEventTeletype::CineEventTeletype(int startTick, int ticks, std::string_view textId, float xPlace, float yPlace,
                                     int fontSlot, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), font(fontSlot), x(xPlace), y(yPlace) {
    SetText(textId);
}

// Three lines, and as long as it takes to type and read them.
void CineEventTeletype::SetText(std::string_view textId) {
    constexpr int LINES = 3;
    text_id = textId.empty() ? "!EMPTY_TTID" : textId.substr(0, 63);
    text = text_GetMissionString(CINE_TEXT_SECTION, text_id);
    int needed = READING_TICKS, lines = 1;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\n' && ++lines > LINES) {
            text.resize(i);
            break;
        }
        if (text[i] != '\r') needed += text[i] == '\n' ? LINE_TICKS : LETTER_TICKS;
    }
    duration = std::max(duration, needed);
    shown_ = 0;
    delay_ = LETTER_TICKS;
}

void CineEventTeletype::Prepare() { cine_LoadFont(font, /*systemFontToo=*/true); }

void CineEventTeletype::Begin() {
    shown_ = 0;
    delay_ = LETTER_TICKS;
}

void CineEventTeletype::Update() {
    if (delay_ > 0) {
        --delay_;
        return;
    }
    auto at = static_cast<size_t>(shown_);
    if (at >= text.size()) return;
    ++shown_;
    delay_ = at + 1 < text.size() && text[at + 1] == '\n' ? LINE_TICKS : LETTER_TICKS;
}

void CineEventTeletype::Draw() {
    bool cursor = cine_Player.tick & 0x18;
    std::string typed = text.substr(0, static_cast<size_t>(shown_)) + (cursor ? "_" : "");
    GpuRect view;
    Ghw::GetViewportRect(&view);
    GhwPoint at = cine_ToScreen(view, x, y);
    font_DrawText(cine_GetFont(std::max(font, 0), view.right - view.left), at.x, at.y, typed.c_str(), WHITE);
}

// --- Faded in and out

// What files have in place of the id of an event without a text.
static constexpr std::string_view NO_TEXT = "!NO_TTID";

CineEventTextFade::CineEventTextFade(int startTick, int ticks, std::string_view section, std::string_view textId,
                                     const Box& place, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), box(place) {
    SetText(textId, section);
    box.colour &= 0xFFFFFF;
}

CineEventTextFade::CineEventTextFade(int startTick, int ticks, std::string_view ownText, const Box& place,
                                     uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), text_id(NO_TEXT), text(ownText), box(place) {
    box.colour &= 0xFFFFFF;
}

void CineEventTextFade::SetText(std::string_view textId, std::string_view section) {
    text_id = textId.empty() ? NO_TEXT : textId.substr(0, 127);
    text = text_GetMissionString(section, textId);
    if (text.empty() && textId != NO_TEXT) text = textId;
}

void CineEventTextFade::Prepare() {
    if (box.font >= 0) cine_LoadFont(box.font, /*systemFontToo=*/false);
}

void CineEventTextFade::Begin() {
    ticks_ = 0;
    alpha_ = 0;
}

void CineEventTextFade::Update() {
    auto part = [](int n, int of) { return std::clamp(static_cast<float>(n) / static_cast<float>(of), 0.0f, 1.0f); };
    ++ticks_;
    if (ticks_ < box.fade_in_ticks)
        alpha_ = part(ticks_, box.fade_in_ticks);
    else if (ticks_ > duration - box.fade_out_ticks)
        alpha_ = box.fade_out_ticks > 0 ? part(duration - (ticks_ - 1), box.fade_out_ticks) : 0;
    else
        alpha_ = 1;
}

void CineEventTextFade::Draw() {
    constexpr int CENTRED = 4;
    GpuRect view;
    Ghw::GetViewportRect(&view);
    // A box without a width, as new texts have, is as wide as the screen and has its middle there.
    float left = box.width > 0 ? box.x : box.x - HUD_WIDTH / 2.0f, width = box.width > 0 ? box.width : HUD_WIDTH;
    GhwPoint from = cine_ToScreen(view, left, box.y);
    GhwPoint to = cine_ToScreen(view, left + width, box.y + box.height);
    font_DrawWrapped(text.c_str(), cine_GetFont(box.font, view.right - view.left), from.x, from.y, to.x, to.y, CENTRED,
                     cine_Alpha(alpha_) | box.colour, /*firstLine=*/0);
}

// --- Counters

CineEventEpilogCounter::CineEventEpilogCounter(int startTick, int ticks, Line content, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), line(std::move(content)) {
    line.label.resize(std::min<size_t>(line.label.size(), 1023));
}

void CineEventEpilogCounter::Begin() {
    current_ = 0;
    delay_ = LETTER_TICKS;
}

bool CineEventEpilogCounter::HasColumn() const { return line.target != -1 || line.step != -1; }

// Not by the mission's effects volume, which is muted by now.
static void Sound(SndTrigSet* set) { sndtrig_PlaySet(set, {.volume = cfg_Settings.SFXLevel}); }

bool CineEventEpilogCounter::Count() {
    if (!HasColumn() || current_ == line.target || --delay_ > 0) return false;
    delay_ = LETTER_TICKS;
    if (line.target > 0) current_ = std::min(current_ + line.step, line.target);
    if (line.target < 0) current_ = std::max(current_ - line.step, line.target);
    if (current_ == line.target) Sound(snd_Named.text_end);
    return true;
}

void CineEventEpilogCounter::Update() { Count(); }

void CineEventEpilogCounter::DrawLine(int font, uint32_t colour) const {
    GpuRect view;
    Ghw::GetViewportRect(&view);
    FontHandle handle = cine_GetFont(font, view.right - view.left);
    auto place = [&](float x) { return cine_ToScreen(view, x, line.y); };
    auto right = [&](float x, const std::string& text) {
        font_DrawTextRight(handle, place(x).x, place(x).y, text.c_str(), colour);
    };
    const GhwPoint at = place(line.label_x);
    if (line.value < 0 && !HasColumn())
        font_DrawWrapped(line.label.c_str(), handle, at.x, at.y, place(line.value_x).x, /*bottom=*/at.y, ALIGN_LEFT,
                         colour, /*firstLine=*/0);
    else
        font_DrawText(handle, at.x, at.y, line.label.c_str(), colour);
    if (line.value >= 0 && line.total >= 0)
        right(line.value_x, text_Format("%d/%d", line.value, line.total));
    else if (line.value >= 0)
        right(line.value_x, std::to_string(line.value));
    if (HasColumn()) right(line.counter_x, std::to_string(current_));
}

void CineEventEpilogCounter::Draw() { DrawLine(CINE_FONT_CONSOLE, WHITE); }

CineEventEpilogCounterFont::CineEventEpilogCounterFont(int startTick, int ticks, Line content, int fontChoice,
                                                       uint32_t rgb, uint32_t eventFlags)
    : CineEventEpilogCounter(startTick, ticks, std::move(content), eventFlags), font(fontChoice),
      colour(0xFF000000 | rgb), base_colour(colour) {}

void CineEventEpilogCounterFont::Update() {
    if (Count()) Sound(snd_Named.pu_cscreen_butn);
    if (flags & CINE_PULSE)
        for (uint32_t n = math_RandomC() & 7; n > 0; --n) Pulse();
}

// Every channel one step towards white, then back to its own colour.
void CineEventEpilogCounterFont::Pulse() {
    uint32_t goal = to_white_ ? WHITE : base_colour, changed = 0xFF000000;
    for (int shift : {0, 8, 16}) {
        uint32_t now = colour >> shift & 255, wanted = goal >> shift & 255;
        changed |= (now < wanted ? now + 1 : now > wanted ? now - 1 : now) << shift;
    }
    colour = changed;
    if (colour == goal) to_white_ = !to_white_;
}

void CineEventEpilogCounterFont::Draw() { DrawLine(font, colour); }
