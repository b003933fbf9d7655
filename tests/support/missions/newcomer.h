// Somebody who plays for the first time, to try how hard a mission is. They know only what a player sees: they walk to
// the waypoint that is shown, notice an enemy who stands open before them after a moment, aim with an error, stop to
// shoot, and turn to who has hit them. Where a way leads over water they sail; what stands at their waypoint they drive
// on, whoever shoots at them. They act only through queued input actions; their dice are their own.
//
// Where a mission asks for more than its waypoints show (charges, a tank's gun, a lamp) they follow the steps that win
// it, but fight for themselves on the way. They do not choose another way, save the game, throw grenades, give orders
// or leave a tank that burns. What confuses people in a vehicle does not confuse them: at its gun they are too good.
#pragma once
#include "support/missions/walkthrough.h"
#include <random>

struct NewcomerTry {
    bool won = false, died = false;
    int seconds = 0, enemies_left = 0;
    int stopped_by_player = 0, stopped_by_comrades = 0, stopped_otherwise = 0;   // enemies
    int comrades = 0, comrades_left = 0;                                         // in the mission, and alive at its end
    uint32_t wins_met = 0;
    int orders_done = 0;
    float x = 0, y = 0;   // where it ended
};

class Newcomer {
public:
    Newcomer(PlayedGame* game, unsigned seed, std::vector<WalkStep> orders = {});
    NewcomerTry Play(int minutes);
    std::vector<WalkStep> without_vehicle;   // their orders once it has burst

private:
    struct Seen {
        const PersonDcb* who = nullptr;
        int since = 0, last = -10000;   // ticks
    };
    void Look();
    const PersonDcb* ChooseEnemy();
    void Fight(const PersonDcb& enemy);
    void Walk();
    void FollowOrders();
    const WalkStep* FindNextTarget();
    void ShootFromSeat();
    void CountPeople();
    bool Ride();     // false: on foot, and stays so
    bool Escape();   // true: has been told to get out, and does
    const DCB* FindSupplies();
    void OnPain();
    void Aim(FixedVec point, float error);
    void Hold(int command) { held_.push_back(command); }
    float Roll(float low, float high) { return std::uniform_real_distribution<float>(low, high)(dice_); }

    PlayedGame* game_;
    std::mt19937 dice_;
    Walker feet_;
    std::vector<WalkStep> orders_;
    size_t order_ = 0;   // the next of them
    WalkStep aimed_{};   // at whom a mounted gun is turned
    std::vector<Seen> seen_;
    std::vector<int> held_;
    const PersonDcb* enemy_ = nullptr;
    int reaction_, health_ = 0, tick_ = 0;
    int aimUntil_ = 0, burstUntil_ = 0, pauseUntil_ = 0, turnAt_ = 0, quietSince_ = 0, begun_ = 0, empty_ = 0,
        strafe_ = 0, moved_ = 0, sought_ = 0, farFight_ = 0, goesOnUntil_ = 0, shotAt_ = 0, readyAt_ = 0,
        escapesAt_ = 0;
    size_t read_ = 0;   // of the messages
    bool usesScope_, kneels_ = false, fires_ = false, noRounds_ = false;
    float errorYaw_ = 0, errorPitch_ = 0;
    FixedVec hurtFrom_, lastSeen_, stood_;
    NewcomerTry result_;
};
