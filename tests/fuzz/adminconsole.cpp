// The rows of the administration console: what a stranger sends to its port, and the lines of an operator who has every
// right, in a running mission.
#include "fuzz/readers.h"
#include "fuzz/seeds.h"
#include "game/state.h"
#include "server/admin/console/commands.h"
#include "server/admin/console/console.h"
#include "support/game.h"
#include "support/peers/remoteclient.h"

static constexpr int LINES_MOST = 100;

static PlayedGame* game;
static std::string_view lines;

static int GiveCommands() {
    for (int i = 0; i < LINES_MOST && !lines.empty(); ++i) {
        size_t end = std::min(lines.find('\n'), lines.size());
        std::vector<std::string> words = admin_Split(lines.substr(0, end));
        admin_HidePasswords(lines.substr(0, end), words);
        admin_Execute(words, ~0u);
        lines.remove_prefix(std::min(end + 1, lines.size()));
        game->Play(1);
        state_TakeNext();   // whatever ended the mission
    }
    return 1;
}

bool fuzz_AdminCommands(const FuzzInput& input) {
    return fuzz_InGame("island.bms", [&](PlayedGame& played) {
        game = &played;
        lines = input.Text();
        ProgramState inGame{"Game Loop", nullptr, GiveCommands};   // the commands ask for the state's name
        state_Run(&inGame);
        return true;
    });
}

Bytes fuzz_AdminCommandsSeed() {
    return seed_Text("GET GAMESTATE\nGET GAMESETTINGS\nSET GameTime 5\nSET FriendlyFire 0\nSET ServerName A name\n"
                     "MISSION AVAILABLE\nMISSION ADD island.bms 1 0 ONESHOT\nMISSION LIST\nMISSION SETNEXT 0\n"
                     "MISSION REMOVE 0\nMISSION CLEAR\nPLAYER LIST\nPLAYER SWAPTEAM 0\nPLAYER ZEROSCORE ALL\n"
                     "PLAYER BAN ALL\nPLAYER PUNT 1\nWEAPON LIST\nWEAPON SET 300 NEVER\nWEAPON SET ALL ARMORY\n"
                     "CMD score 1 2 3\nCHAT SEND hello\nCHAT GET\nPETERRABBIT SEXCHANGE ALL\nPETERRABBIT FLING\n"
                     "PETERRABBIT ARMAGEDDON\nPLAYER KILL 0\nMISSION CYCLE\nGOTO MENUSTATE\n");
}

bool fuzz_AdminFrames(const FuzzInput& input) {
    static constexpr int POLLS = 8;
    static AdminConsole console;
    if (!console.Port()) console.Listen(0);
    RemoteClient stranger(console.Port());
    stranger.SendRaw({input.bytes.begin(), input.bytes.end()});
    for (int i = 0; i < POLLS; ++i) console.Poll();
    stranger.Read();
    return !stranger.answers.empty();
}

Bytes fuzz_AdminFramesSeed() { return seed_Text({"\0\0\r\n\x0e\0\0\0QUERY\0", 14}); }
