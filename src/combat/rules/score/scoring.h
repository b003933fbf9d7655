// Scoring: turns what happens in a game into statistics and points, for the player and for their team.
// The server reports each event as it happens; the points are those of the score table (scoretable.h).
#pragma once

struct DCB;

enum ScoreEvent : int {
    SCORE_SHOT = 1,   // value: the weapon's statid
    SCORE_HIT = 2,    // the subject was hit; other: by what, whose carrier is the shooter; value: statid
    SCORE_KILL = 3,   // the subject killed the other; without an other: the subject died
    SCORE_MEDIC_HEAL = 5,
    SCORE_MEDIC_SAVE = 6,
    SCORE_RESPAWN = 7,   // reported, and worth nothing
    SCORE_FLAG_SAVED = 8,
    SCORE_FLAG_CAPTURED = 9,   // other: the flag
    SCORE_FLAG_PICKED_UP = 10,
    SCORE_TARGET_DESTROYED = 11,
    SCORE_ITEM_POINTS = 12,   // other: the object whose item is worth them
    SCORE_TAKEOVER_ATTEMPT = 13,
    SCORE_TAKEOVER = 14,
    SCORE_IN_ZONE = 18,   // these three: once more VAR_ZONE_QUANTUM seconds have passed there
    SCORE_IN_ATTACK_ZONE = 19,
    SCORE_IN_DEFEND_ZONE = 20,
    SCORE_RESULT = 21,        // value: a GameResult
    SCORE_SAMPLE = 22,        // of the class and the weapon in hand
    SCORE_WEAPON_KILL = 23,   // value: statid
    SCORE_FORWARD_TAKEOVER = 24,
    SCORE_ALIVE = 25,
};

// 0: applied, or ignored for a spectator. -1: the event scores nothing, or the game type has no rules.
int score_AddEvent(int gameType, DCB* subject, int event, DCB* other = nullptr, int value = 0);
