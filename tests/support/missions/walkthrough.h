// A mission played to its end by a short table of steps. The walker acts as a player does, only through queued input
// actions: turns, walks along the paths that soldiers know, fires, and never writes to the world.
#pragma once
#include "support/game.h"
#include <string>
#include <vector>

enum class Deed {
    GO,       // to x, y
    ESCORT,   // the same, but never far ahead of the object with the SSN
    SHOOT,    // the object with the SSN, from where it can be seen
    FIRE,     // once, at the ground at x, y
    TAKE,     // a weapon of this category in hand
    WAIT,     // for a message
    OVER,     // until the mission is over; to x, y meanwhile, if they are given
    BOARD,    // a vehicle or a gun with the SSN: walks up to it and takes the seat
    DRIVE,    // the vehicle, be it a boat or a lorry, to x, y; number: km/h at most, 0: as fast as it goes
    LEAVE,    // the vehicle or gun, once it stands
};

struct WalkStep {
    Deed deed;
    int number = 0;   // SSN or category; of a player -1 less the slot
    float x = 0, y = 0;
    const char* message = nullptr;
    int seconds = 60;   // after which the step has failed
    int seat = 0;       // to board: as the number keys choose them, from 0: driver, gunner, passengers

    bool operator==(const WalkStep&) const = default;
};

struct Walk {
    std::string failed;                  // the step that did, and why; empty: none
    std::vector<std::string> messages;   // all that were shown, in order
    int ticks = 0;
};

struct Walker {
    explicit Walker(PlayedGame* playedGame = nullptr) : game(playedGame) {}
    bool invincible = false;   // asks for full health each second, as a player may
    FixedVec aim_error{};      // at a gun: so far beside the target
    Walk Run(const std::vector<WalkStep>& steps);
    void Idle(int seconds);   // does nothing, until the mission is over
    bool LeaveEndScreen();    // waits for it, and presses Escape
    // Without a game of its own: queues the next tick's actions; true: done. Somebody else plays the tick, and then
    // has the walker read what was shown.
    bool Act(const WalkStep& step);
    void Read();
    Walk walk;

private:
    bool Do(const WalkStep& step);   // one tick; true: it is done
    bool GoTo(FixedVec goal, Fixed near);
    bool Shoot(const WalkStep& step);
    bool FireOnce(FixedVec place);
    bool Board(const WalkStep& step);
    bool Drive(const WalkStep& step);
    bool Leave();
    bool TurnTo(FixedVec point);   // true: looks there
    void Tick();

    PlayedGame* game;
    std::vector<int> commands_;   // of this tick
    FixedVec path_[16], goal_{}, last_{};
    int corners_ = 0, corner_ = 0, age_ = 0, stuck_ = 0, dodge_ = 0, dodges_ = 0;
    int step_ticks_ = 0, fired_ = 0;
    std::vector<std::string> shown_[2];
};

// Both in order, with anything between them.
bool test_CameInOrder(const std::vector<std::string>& messages, const std::vector<std::string>& wanted);
