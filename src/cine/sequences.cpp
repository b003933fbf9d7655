#include "cine/sequences.h"
#include "audio/mission.h"
#include "audio/music/blocks.h"
#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/images.h"
#include "cine/events/texts.h"
#include "cine/file.h"
#include "cine/player.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/feed.h"
#include "hud/overlays/overlays.h"
#include "hud/toolkit/draw.h"
#include "input/input.h"
#include "missions/events/dialogue.h"
#include "missions/rating.h"
#include "missions/save/save.h"
#include "server/rules/missionscore.h"
#include "world/env/environment.h"
#include "world/objects/dcb/persondcb.h"
#include <cstdlib>

static CinePlayer& p = cine_Player;

static constexpr int STAYS = 223200;           // ticks: as long as somebody looks
static constexpr int LEAVES_AFTER = 18600;     // ... unless nobody does
static constexpr int FLASH = 48, BARS = 100;   // ticks
static constexpr uint32_t WHITE = 0xFFFFFFFF;

static void Prepared(CineEvent* event) { event->Prepare(); }

static void AddImage(int start, int ticks, const std::string& file, CineFade fade, uint32_t colour = 0) {
    Prepared(new CineEventImageFade(start, ticks, file, fade, /*pause=*/0,
                                    file.empty() ? CINE_SOURCE_RGB : CINE_SOURCE_IMAGE, colour, CINE_KEEP_SHAPE));
}

// There is one of the dusk and one of the day. An expansion that brings a single one means it for every hour.
static std::string Background(std::string_view ofDusk, std::string_view ofDay) {
    const std::string_view names[] = {envState.night ? ofDusk : ofDay, envState.night ? ofDay : ofDusk};
    const PffPlace found = pff_FindFirst(names);
    return found.entry ? found.entry->name : "";
}

// A white flash, and the picture behind it.
static void AddFlash(int start, const std::string& background) {
    AddImage(start, FLASH, "", CINE_FADE_IN, WHITE);
    // The picture comes first in the list, so that the flash fades over it.
    AddImage(start + FLASH, STAYS, background, CINE_FADE_STAY);
    AddImage(start + FLASH, FLASH, "", CINE_FADE_OUT, WHITE);
    new CineEventLetterbox(start + 2 * FLASH, BARS, CINE_FADE_OUT, /*eventFlags=*/0);
}

// Of the virtual screen.
static constexpr int TEXT_MARGIN = 96, TEXT_WIDTH = HUD_WIDTH - 2 * TEXT_MARGIN, TEXT_HEIGHT = 100;

static void AddText(int start, float y, std::string_view text, int fadeIn = 140) {
    constexpr int FADE_OUT = 140;
    CineEventTextFade::Box box{TEXT_MARGIN, y, CINE_FONT_CONSOLE, fadeIn, FADE_OUT, TEXT_WIDTH, TEXT_HEIGHT};
    Prepared(new CineEventTextFade(start, STAYS, CINE_TEXT_SECTION, text, box, CINE_RENDER_LAST));
}

static const char* Text(const char* key) { return text_GetGameString("Epilog", key); }

// What both endings begin with.
static void BeginEnding() {
    cineed_EndMission();   // which keeps the author's list
    cine_FreeEvents();
    cine_Reset();
    p.frame_drawn = p.fast_forward = false;
}

static void PlayEnding(CineEpilog epilog) {
    p.playing = true;
    cine_PrepareAll();
    p.epilog = epilog;
    p.epilog_step = p.epilog_ticks = 0;
    inp_ClearControls();
}

static void CountDown() {
    if (++p.epilog_ticks > LEAVES_AFTER) game_ExitReason = EXIT_LEFT;
}

// --- Won

enum EpilogStep { EPILOG_PLAYS = 0, EPILOG_BUILDS = 4, EPILOG_SHOWS = 5 };

static void WatchFromPlayer() {
    constexpr int TICKS = 300;
    for (CineEvent *e = p.head, *next; e; e = next) {
        next = e->next;
        if (e->GetTypeId() == CINE_LETTERBOX) cine_DeleteEvent(e);
    }
    FixedPose pose;
    if (player_Local) pose = {player_Local->pose.position, player_Local->pose.yaw, player_Local->pose.pitch, 0};
    new CineEventCacheCamera(0, TICKS, {.camera = 1, .from = pose, .to = pose}, /*eventFlags=*/0);
    p.epilog_wait = 95;
    p.primary = p.saved_primary = 0;
}

void cine_PlayEndSequence() {
    BeginEnding();
    std::string file = file_SetExtension(game_Start.mission_file, "end");
    if (cine_FileExists(file)) cine_Start(file);
    cine_ComputeRange();
    p.epilog_wait = p.end_tick - 1;
    if (p.epilog_wait < 1) WatchFromPlayer();
    new CineEventLetterbox(0, 62, CINE_FADE_IN, /*eventFlags=*/0);
    PlayEnding(EPILOG_WON);
}

// What the mission was worth counts up, in three seconds or less. Pauses and the end cinematic are no part of the time
// played.
static void AddPoints(int start, float y, int ending) {
    // It pulses to white and back, a step a channel: as only blue is far from white, no other hue comes between.
    constexpr uint32_t GOLD = 0xFFF070;
    int points = stats_MissionPoints();
    points += mission_ComputeRating(points, game_WorldTicks - ending);
    new CineEventEpilogCounterFont(start, STAYS,
                                   {.label_x = 192,
                                    .value_x = 692,
                                    .counter_x = 692,
                                    .y = y,
                                    .label = Text("STREPILOG_POINTS"),
                                    .target = points,
                                    .step = std::abs(points) / 40 + 1},
                                   CINE_FONT_CONSOLE, GOLD, CINE_RENDER_LAST | CINE_PULSE);
}

static void BuildEpilog(int t) {
    AddFlash(t + 1, Background("fq_Epil.tga", "fq_EpilD.tga"));
    auto line = [t](int after, float y, std::string label, int value = -1, int total = -1) {
        new CineEventEpilogCounter(t + after, STAYS,
                                   {.label_x = 192,
                                    .value_x = 692,
                                    .counter_x = 832,
                                    .y = y,
                                    .label = std::move(label),
                                    .value = value,
                                    .total = total},
                                   CINE_RENDER_LAST);
    };
    const MissionScore& score = mission_Score;
    line(221, 160, Text("STREPILOG_OBJECTIVEBONUS"), score.objectives.count, score.objectives_total);
    line(281, 208, Text("STREPILOG_ENEMYUNITS"), stats_EnemiesKilled(), score.enemy_total);
    line(341, 256, Text("STREPILOG_TEAMUNITS"), stats_TeamLosses(1));
    line(401, 304, Text("STREPILOG_FRIENDLYUNITS"), stats_TeamLosses(0));
    AddPoints(t + 461, 352, /*ending=*/t);
    if (std::string result = overlay_GetWinText(); !result.empty()) line(521, 424, result);
    AddText(t + 521, 700, Text("STREPILOG_KEYINFO"));
}

void cine_BuildEpilog() {
    switch (p.epilog_step) {
    case EPILOG_PLAYS:
        if (p.tick >= p.epilog_wait) p.epilog_step = EPILOG_BUILDS;
        break;
    case EPILOG_BUILDS:
        if (!p.frame_drawn) break;
        game_Flags |= GAME_PAUSE_STEP;
        BuildEpilog(p.tick);
        p.epilog_step = EPILOG_SHOWS;
        break;
    default:
        CountDown();
    }
}

// --- Lost

enum FailedStep { FAILED_BEGINS, FAILED_BUILDS, FAILED_SHOWS };

void cine_ShowMissionFailed() {
    game_Session.game_over = true;
    dlgmgr_ClearQueue();
    snd_StopWorld();
    mix_StopMusic();   // that of the defeat begins at once
    BeginEnding();
    new CineEventLetterbox(0, BARS, CINE_FADE_IN, /*eventFlags=*/0);
    new CineEventEditFade(0, 1, 0, 0, /*eventFlags=*/0);
    PlayEnding(EPILOG_FAILED);
}

// What a text takes beyond its first line. Lines break at blanks: a tenth of each may stay free.
static int MoreHeight(const std::string& text) {
    constexpr int FILLED = TEXT_WIDTH * 9 / 10;
    return hud_MeasureText(text, text_Fonts.title).x / FILLED * hud_LineHeight(text_Fonts.title);
}

static constexpr int FAILED_FLASH = 249, FLASH_IS_WHITE = FAILED_FLASH + FLASH;   // ticks

static void BuildFailedScreen(int t) {
    constexpr int LINE = 32;   // of the virtual screen, and the ticks between two
    AddFlash(t + FAILED_FLASH, Background("fq_Epil2.tga", "fq_Epil2D.tga"));
    int start = t + 345;
    AddText(start, 120, text_GetGameString("Overlays", "STROVER_MISSION_FAILED"), /*fadeIn=*/100);
    float y = 230;
    if (const std::string why = inp_NameKeys(overlay_GetFailureText()); !why.empty()) {
        AddText(start, y, why);
        y += static_cast<float>(LINE + MoreHeight(why));
    }
    bool hasSaves = overlay_CountSaves() > 0;
    for (int slot = 1; hasSaves && slot <= std::ssize(hud_Feed.saves); ++slot, y += LINE) {
        start += LINE;
        AddText(start, y, overlay_FormatCurrentSlotInfo(slot));
    }
    AddText(start + 124, 600, Text("STREPILOG_KEYINFO"));
    if (hasSaves) AddText(start + 186, 632, Text("STREPILOG_KEYINFO2"));
}

void cine_BuildFailedScreen() {
    switch (p.epilog_step) {
    case FAILED_BEGINS:
        p.epilog_step = FAILED_BUILDS;
        break;
    case FAILED_BUILDS:
        if (!p.frame_drawn) break;
        p.epilog_wait = p.tick + FLASH_IS_WHITE;
        BuildFailedScreen(p.tick);
        dlgmgr_ClearQueue();
        snd_StopWorld();
        p.epilog_step = FAILED_SHOWS;
        break;
    default:
        // Until the flash hides it the world goes on: who has died falls.
        if (p.tick >= p.epilog_wait) game_Flags |= GAME_PAUSE_STEP;
        CountDown();
    }
}

bool cine_OnKey(uint32_t event) {
    if (!p.playing || p.epilog == EPILOG_NONE) return false;
    int slot = key_Digit(event);
    if (key_Code(event) == KEY_ESCAPE) {
        game_ExitReason = EXIT_LEFT;
    } else if (p.epilog == EPILOG_FAILED && slot >= 1 && slot <= std::ssize(hud_Feed.saves) &&
               hud_Feed.saves[static_cast<size_t>(slot - 1)]) {
        save_RequestLoadSlot(slot);
    } else {
        return false;
    }
    return true;
}

// --- Openings

static void System(CineEvent* event) { event->system_made = true; }

void cine_LoadingScreen() {
    constexpr int BARS_TICKS = 62;
    System(new CineEventImageFade(0, 93, "loadscrn.pcx", CINE_FADE_OUT, /*pause=*/23, CINE_SOURCE_IMAGE, /*rgb=*/0,
                                  /*eventFlags=*/0));
    System(new CineEventLetterbox(0, BARS_TICKS, CINE_FADE_IN, /*eventFlags=*/0));
    cine_ComputeRange();
    System(new CineEventLetterbox(p.end_tick, BARS_TICKS, CINE_FADE_OUT, /*eventFlags=*/0));
}

// Over the views, or it would pale while one fades into the next.
void cine_LocaleTeletype() {
    System(new CineEventTeletype(93, 372, "LOCALE", 40, 600, /*fontSlot=*/0, CINE_RENDER_LAST));
}
