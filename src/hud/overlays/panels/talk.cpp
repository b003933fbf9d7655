// What is typed and said: the prompt, the panels of earlier lines, and the menus of radio messages and emotes.
#include "core/text/format.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/messages.h"
#include "game/ticks.h"
#include "hud/overlays/panels/panels.h"
#include "hud/overlays/radio.h"
#include "input/console/prompt.h"
#include "world/objects/dcb/persondcb.h"

// --- The prompt

static uint32_t PromptColour(PromptKind kind) {
    switch (kind) {
    case PROMPT_TEAM_CHAT:
        return COLOUR_GREEN;
    case PROMPT_CHAT:
        return game_Role.network_game && game_Role.client ? COLOUR_TEAM_1 : hud_GetTextColour();
    case PROMPT_CONSOLE:
    case PROMPT_QUESTION:
        return COLOUR_TEAM_1;
    case PROMPT_LOAD:
        return COLOUR_CYAN;
    case PROMPT_SAVE:
        return COLOUR_YELLOW;
    case PROMPT_NOTICE:
        return hud_GetTextColour();
    case PROMPT_GROUP_CHAT:
        break;
    }
    return game_TextColour();
}

static std::string TextWithCursor() { return text_Literal(prompt_Get().text) + (game_TickCount & 0x30 ? "_" : ""); }

void overlay_DrawPrompt(int x, int y) {
    uint32_t colour = PromptColour(prompt_Get().kind);
    text_DrawStdBox({x, y, HUD_WIDTH - x, y + 64}, prompt_Get().title, colour);
    hud_DrawText({x + 32, y + 24}, TextWithCursor(), text_Fonts.bold, colour, ALIGN_LEFT, FONT_TAGS_OFF);
}

void overlay_DrawConsolePrompt(int row) {
    hud_DrawText({230, row * 30 + 80}, TextWithCursor(), text_Fonts.title, COLOUR_WHITE, ALIGN_LEFT, FONT_TAGS_OFF);
}

// --- Earlier lines

// Its lines lie as far apart as the screen is wide, but never so far that it reaches the prompt.
static void DrawLogPanel(const char* title, const MessageLog& left, const MessageLog* right) {
    constexpr int LINES = 16, MARGIN = 32;
    int width = std::min(scr_Main.width, scr_Main.height * HUD_WIDTH / HUD_HEIGHT);
    int step = width * 12 / 640, top = scr_ViewBand.top + width * 120 / HUD_WIDTH;
    text_DrawStdBox({8, hud_ToVirtual({0, top}).y - MARGIN, 1016, hud_ToVirtual({0, top + LINES * step}).y + MARGIN},
                    hud_Text(title));
    for (int row = 0; row < LINES; ++row) {
        int y = top + width * 10 / HUD_WIDTH + row * step;
        auto draw = [=](const MessageLog& log, int x, TextAlignment align) {
            const MessageLine& line = log.lines[static_cast<size_t>(LINES - 1 - row)];
            if (!line.text.empty())
                scr_DrawTextPxEx(x, y, line.text.c_str(), text_Fonts.plain, line.colour, align, FONT_TAGS_OFF);
        };
        draw(left, scr_Main.width * 32 / HUD_WIDTH + 2, ALIGN_LEFT);
        if (right) draw(*right, scr_Main.width * 990 / HUD_WIDTH, ALIGN_RIGHT);
    }
}

void overlay_DrawHistoryPanel() { DrawLogPanel("STROVER43", hud_SystemLog, &hud_ChatLog); }
void overlay_DrawConsolePanel() { DrawLogPanel("STROVR_CONSOLEMESSAGES", hud_ThirdLog, /*right=*/nullptr); }

void overlay_DrawServerChat(int x, int y) {
    constexpr int LINES = 4;
    bool chat = game_Role.network_game && game_Role.client;
    for (int row = 0; row < LINES; ++row) {
        const MessageLine& line = (chat ? hud_ChatLog : hud_SystemLog).lines[static_cast<size_t>(LINES - 1 - row)];
        hud_DrawText({x, y + 8 + 24 * row}, line.text, text_Fonts.plain, line.colour, ALIGN_LEFT,
                     chat ? 0 : uint32_t{FONT_TAGS_OFF});
    }
}

// --- Radio and emotes

static void DrawMenu(const char* title, int flags, int fixedEntries) {
    text_DrawStdBox({128, 180, 896, 550}, title);
    for (int number = 1; number <= MESSAGE_NUMBERS; ++number) {
        std::string name = overlay_GetMessageSoundName(number, flags | NAME_FOR_MENU, player_Local);
        hud_DrawText({200, 195 + 30 * number},
                     text_Format("%i - %s", number % 10, overlay_GetMacroText(name, name.c_str())), text_Fonts.bold,
                     number <= fixedEntries ? game_TextColour() : COLOUR_YELLOW);
    }
}

void overlay_DrawRadioMenu() { DrawMenu(overlay_GetMacroText("RADIO_TITLE", "!Radio_Title"), NAME_RADIO, RADIO_FIXED); }

void overlay_DrawEmoteMenu() {
    DrawMenu(overlay_GetMacroText("EMOTES_TITLE", "!EMOTES_Title"), NAME_EMOTE_NUMBERS, EMOTES_FIXED);
}
