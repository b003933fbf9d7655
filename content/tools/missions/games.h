// The games of a place. NAME.games beside NAME.npj makes a mission for each game type out of one source:
//
//     middle 105 -80           where the origin of the .npj lies, in metres as missions count them (x east, y north)
//     turned 100 399 400       objects 100 to 399 stand twice: their twins have numbers 400 higher, lie half a turn
//                              round the middle, and are of the other side. So both sides find the same
//     pair 6003 6004           ... and a 6003 there is a 6004 here (before "turned")
//     points 3                 ... and the first ordered point is the last of so many (likewise)
//     part flags 60 69         objects, with their twins, that only the games have which name this part
//     put 2145 0 10 90 hill    an item without a line in the .npj: metres east and north of the middle, how it is
//                              turned, and its part
//     include match            the lines of world/match.games, which all places share
//     game arena_ctf CTF "Cove Farm: capture the flag" sides flags
//
// NAME.txt has the texts of all of them and NAME.pcx.png is the picture while they load. GAME.plan has what happens in
// a game; the others have NAME.plan. Their script is world/match.wac, then NAME.wac, and their weapons are those of
// world/match.loadout.
#pragma once
#include "missions/load/markup.h"
#include "script.h"
#include <map>
#include <set>

class GamesOfPlace {
public:
    struct Game {
        std::string name, title;
        uint32_t type = 0;   // MAP_...
        std::set<std::string> parts;
    };

    // Moves the place to its middle and adds the twins.
    GamesOfPlace(const MakeSource& source, MarkupMission* place);
    const std::vector<Game>& All() const { return games_; }
    MarkupMission Select(const Game& game, const MarkupMission& place) const;

private:
    void Read(const MakeSource& source);
    void Put(Words& line);
    void AddTwins(Words& line);
    void AddPart(Words& line);
    void AddGame(Words& line);

    MarkupMission* place_;
    FixedVec middle_;
    std::vector<Game> games_;
    std::map<int, std::string> parts_;   // by SSN
    std::map<int, int> pairs_;           // of item ids
    int points_ = 0;
    int put_ = 0;                // objects so far
    std::map<int, int> twins_;   // the number of the first by that of the second
};
