// The whole program with a mission running, moved on by hand: what it shows and where it ends are the same every time.
// For pictures of the game and for tests that play it. It hosts a mission of a network game as a match, and plays it.
#pragma once
#include "core/math/fixed.h"
#include "game/settings/settings.h"
#include "support/shots.h"
#include <string>

struct DCB;
struct PersonDcb;

class PlayedGame {
public:
    enum Opening { WITHOUT_OPENING, WITH_OPENING };   // of a mission that has one
    // Width 0: without a window, as a server runs. On a first start the program chooses its video options itself.
    explicit PlayedGame(const std::string& mission = "island.bms", int width = 1024, int height = 768,
                        bool firstStart = false, const GameSettings& settings = {}, Opening opening = WITHOUT_OPENING);
    ~PlayedGame();

    // Runs ticks with these commands given in each, as held keys do.
    void Play(int ticks, std::initializer_list<int> commands = {});
    void Press(int command);   // once
    // With the player's own keys: takes this rifle, and raises it to the eye. False: it did not come.
    bool TakeRifle(const std::string& weapon);
    bool Aim(const std::string& weapon);
    // Puts the player somewhere, in metres as missions count them (x east, y north), looking along a heading.
    void Place(float x, float y, float headingDegrees, float pitchDegrees = 0);
    // In or before a building, in metres from its middle (ahead, to its left), the heading from its own.
    void PlaceAt(int buildingSsn, float ahead, float left, float turnDegrees, float pitchDegrees = 0);
    DCB* FindStatic(int ssn);   // null: none
    void EndTruce();            // until then no soldier sees or hears the player
    void SetHour(float hour);
    void Restart();   // the same mission again, with the same dice
    Picture Draw();   // a few frames, so that everything has settled

    PersonDcb* player = nullptr;
    bool ok = false;

private:
    Opening opening_;
    void Start();
    void SkipChoice();
};

// What a first start chooses on this machine. Its picture has the shape of the desktop, so the size is set apart.
const GameSettings& test_FirstSettings();
