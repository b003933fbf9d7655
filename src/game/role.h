// The role: what this program is in the running game, and who plays on it. The session layer sets the role before a
// mission loads; settings of the game stand in game/game.h.
#pragma once
#include <cstdint>

struct PersonDcb;

struct GameRole {
    bool host = true;     // it decides: the server role, which single-player games have too
    bool client = true;   // somebody plays here
    bool network_game = false;
};
extern GameRole game_Role;

// The person that is played on this machine; null before there is one.
extern PersonDcb* player_Local;
