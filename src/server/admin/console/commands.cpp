/*
 * Carries out the lines typed at the administration console. admin_Split cuts a line into words,
 * and admin_Execute looks the first one up in COMMANDS, checks the caller's rights and passes the
 * remaining words to the handler, whose replies go back to the caller. The handlers here cover the
 * short commands; the longer ones are only entered in the table. admin_HidePasswords turns the
 * same line and words into a text without secret values.
 */
#include "server/admin/console/commands.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/state.h"
#include "input/console/console.h"
#include "server/admin/console/chatlog.h"
#include "server/admin/console/settings.h"
#include <charconv>
#include <cstring>

static bool IsState(const char* name) {
    const ProgramState* state = state_GetCurrent();
    // Without a current state both questions below are answered with no.
    return state && std::strcmp(state->name, name) == 0;
}
bool admin_InGame() { return IsState("Game Loop"); }
bool admin_InMenus() { return IsState("MainMenu"); }

bool admin_ReadNumber(std::string_view word, int* out) {
    // from_chars does not accept a leading plus, so "+5" would fail without this.
    if (word.starts_with('+')) word.remove_prefix(1);
    auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), *out);
    return error == std::errc() && end == word.data() + word.size();
}

std::string admin_Join(AdminWords words, size_t most) {
    std::string line;
    // Each word brings a blank, the last one too: "say" and "hi" give "say hi ". The blanks count
    // towards `most`.
    for (const std::string& word : words) line += word + " ";
    return line.substr(0, most);
}

static bool Is(AdminWords words, const char* first) { return !words.empty() && name_Same(words[0], first); }

// --- Short commands

static AdminReplies Cmd(AdminWords words) {
    static constexpr size_t LINE = 99;
    if (words.empty()) return {"USAGE -  CMD 'IN GAME COMMAND STRING'"};
    std::string problem;
    bool taken = console_ExecuteLine(admin_Join(words, LINE), &problem);
    // A reported problem outweighs `taken`, since a command can be recognised and still have done
    // nothing.
    if (!problem.empty()) return {"ERROR - " + problem};
    return {taken ? "OK - Command executed." : "ERROR - Command not executed."};
}

static AdminReplies GoTo(AdminWords words) {
    if (Is(words, "GAMESTATE"))
        return {admin_InGame() ? "ERROR - In 'Game' State." : "ERROR - This feature not yet implemented."};
    if (!Is(words, "MENUSTATE")) return {"USAGE -  GOTO [GAMESTATE | MENUSTATE]"};
    if (admin_InMenus()) return {"ERROR - Already in 'Menu' State"};
    game_ExitReason = EXIT_LEFT;   // not by an input action: an open menu would hold it back
    return {};
}

static AdminReplies Chat(AdminWords words) {
    static constexpr size_t LINE = 121, PAGE = 4879;
    if (Is(words, "GET")) return {server_ListChat().substr(0, PAGE)};
    if (!Is(words, "SEND")) return {"USAGE -  CHAT [GET | SEND]"};
    // The word SEND is left out, and the text is put together again from the split words, so
    // several blanks in a row arrive as one.
    inp_SendChatLine(admin_Join(words.subspan(1), LINE));
    return {"OK - Chat sent."};
}

static AdminReplies NotYet(AdminWords words, const char* usage) {
    bool known = Is(words, "LIST") || Is(words, "DELETE") || Is(words, "CREATE");
    return {known ? "ERROR - This feature not yet implemented." : usage};
}
static AdminReplies AdminUser(AdminWords words) { return NotYet(words, "USAGE -  ADMINUSER [LIST | DELETE | CREATE]"); }
static AdminReplies BanList(AdminWords words) { return NotYet(words, "USAGE -  BAN [LIST | DELETE | CREATE]"); }

// --- The line

static constexpr struct {
    const char* name;
    uint32_t right;
    AdminReplies (*run)(AdminWords words);
} COMMANDS[] = {
    {"GET", RIGHT_GET, admin_Get},
    {"SET", RIGHT_SET, admin_Set},
    {"MISSION", RIGHT_MISSION, admin_Mission},
    {"PLAYER", RIGHT_PLAYER, admin_Player},
    {"WEAPON", RIGHT_WEAPON, admin_Weapon},
    {"CMD", RIGHT_CMD, Cmd},
    {"GOTO", RIGHT_SERVER, GoTo},
    {"CHAT", RIGHT_SERVER, Chat},
    {"ADMINUSER", RIGHT_SERVER, AdminUser},
    {"BANLIST", RIGHT_SERVER, BanList},
    {"PETERRABBIT", RIGHT_PRANKS, admin_Prank},
};

// CHAT, ADMIN and BANLIST have bits of their own here, which allow nothing.
static std::string Usage(uint32_t rights) {
    static constexpr struct {
        uint32_t right;
        const char* name;
    } LISTED[] = {{RIGHT_GET, "GET"},       {RIGHT_SET, "SET"}, {RIGHT_MISSION, "MISSION"},   {RIGHT_PLAYER, "PLAYER"},
                  {RIGHT_WEAPON, "WEAPON"}, {RIGHT_CMD, "CMD"}, {RIGHT_SERVER, "GOTO"},       {0x80, "CHAT"},
                  {0x100, "ADMIN"},         {0x200, "BANLIST"}, {RIGHT_PRANKS, "PETERRABBIT"}};
    // Rights of 0x21 give "USAGE - [QUIT | GET | CMD]"; without any right only QUIT is left.
    std::string text = "USAGE - [QUIT";
    for (const auto& row : LISTED)
        if (rights & row.right) text += std::string(" | ") + row.name;
    return text + "]";
}

std::vector<std::string> admin_Split(std::string_view line) {
    static constexpr size_t WORDS_MOST = 25;
    static constexpr std::string_view WHITE = " \t\r\n\v\f";
    std::vector<std::string> words;
    // Words beyond the 25th are dropped without notice. Quotes mean nothing here, so a quoted text
    // with blanks becomes several words.
    while (words.size() < WORDS_MOST) {
        size_t start = line.find_first_not_of(WHITE);
        if (start == line.npos) break;
        // The last word may have no white space behind it; npos is then brought down to the end of
        // the line, which keeps remove_prefix within bounds.
        size_t end = std::min(line.find_first_of(WHITE, start), line.size());
        words.emplace_back(line.substr(start, end - start));
        line.remove_prefix(end);
    }
    return words;
}

AdminReplies admin_Execute(AdminWords words, uint32_t rights) {
    for (const auto& command : COMMANDS)
        if (Is(words, command.name) && (rights & command.right)) return command.run(words.subspan(1));
    return {Usage(rights)};
}

// A setting with a slip in its name may have been meant as a password, too.
std::string admin_HidePasswords(std::string_view line, AdminWords words) {
    // `words` must come from the same `line`: the decision rests on the one, the text on the
    // other. "SET abc 12" becomes "SET abc ****" unless abc is a public setting; without a value
    // there is nothing to hide.
    bool secret = Is(words, "SET") && words.size() > 2 && !admin_IsPublicSetting(words[1]);
    return text_Printable(secret ? "SET " + words[1] + " ****" : std::string(line));
}
