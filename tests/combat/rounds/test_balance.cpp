// Is the fight for the village fair? A plain player tries it: slow to react, no good shot, and never in cover.
#include "combat/player/player.h"
#include "combat/rounds/range.h"
#include "game/actions/actions.h"
#include "input/input.h"
#include "missions/save/save.h"
#include "world/sim/soldier/ai/mind.h"
#include <gtest/gtest.h>
#include <random>

namespace {

// Plays the village fight several times with different seeds and checks that its outcome stays
// within bounds. Begin restarts one loaded game and seeds its chance; then the player stands
// still, is made invulnerable, or is steered by a PlainPlayer. That one looks every few ticks,
// walks towards the nearest guard while it has no target, and otherwise aims and fires through
// queued input. The limits are wide, as they judge totals or times and not a single exact course.
constexpr int SECOND = TICKS_PER_SECOND;

int GuardsLeft() {
    // An item_index of 0 marks a place in the pool that nobody uses.
    int left = 0;
    for (const PersonDcb& person : dcb_People()) left += person.item_index && person.team == 2 && person.health > 0;
    return left;
}

// Runs to the nearest guard, stops for one who is in sight, and fires short bursts from the hip.
class PlainPlayer {
public:
    PlainPlayer(PlayedGame& game, unsigned seed) : game_(game), me_(*game.player), dice_(seed) {}

    void PlayTick() {
        if (tick_++ % LOOK_TICKS == 0) Look();
        bool aims = target_ && tick_ >= readyAt_;
        // Counted from readyAt_, so a burst starts the moment the reaction time is over.
        bool fires = aims && (tick_ - readyAt_) % BURST_EVERY < BURST_TICKS;
        // Aims between bursts and on the tick a burst begins, but doesn't correct while firing.
        if (aims && !firing_) Aim();
        // Queued just when the state changes: the trigger stays held until the release, which also
        // comes when the target is lost in mid-burst.
        if (fires != firing_) inp_QueueAction(ACTION_FIRE, /*value=*/0, fires ? INPUT_MOUSE : INPUT_RELEASED);
        firing_ = fires;
        if (!target_) inp_QueueAction(ACTION_FORWARD);
        bool empty = player_Slot() && player_Slot()->loaded == 0;
        if (empty && tick_ % SECOND == 0) inp_QueueAction(ACTION_RELOAD);
        game_.Play(1);
    }

private:
    static constexpr int LOOK_TICKS = 8, REACTION = SECOND, BURST_EVERY = 2 * SECOND / 3, BURST_TICKS = 14;
    static constexpr double AIM_ERROR = 0.5;   // degrees, to either side and up and down
    static constexpr Fixed SEES = 70 * FIXED_ONE;

    Fixed DistanceTo(const DCB* other) const { return math_Length(other->pose.position - me_.pose.position); }

    // What is behind is noticed only when it shoots.
    bool Sees(const PersonDcb& guard) {
        // The difference wraps, so 350 against 10 degrees counts as 20. It is widened before abs,
        // because the lowest Angle has no positive counterpart.
        Angle aside = soldier_HeadingTo(me_.pose.position, guard.pose.position) - me_.pose.yaw;
        bool noticed = std::abs(int64_t{aside}) < Degrees(45) || guard.flags & DCB_LOUD_SHOT;
        // The costly search for an open point comes last. It fills point_, which Aim then uses.
        return noticed && guard.health > 0 && DistanceTo(&guard) < SEES &&
               soldier_FindOpenPoint(me_, soldier_Eyes(me_), guard, &point_);
    }

    void Look() {
        // Keeps a target that is still in sight, which renews point_ and leaves readyAt_ alone.
        if (target_ && Sees(*target_)) return;
        target_ = nullptr;
        const PersonDcb* nearest = nullptr;
        for (const PersonDcb& guard : dcb_People()) {
            if (!guard.item_index || guard.team != 2 || guard.health < 1) continue;
            if (!nearest || DistanceTo(&guard) < DistanceTo(nearest)) nearest = &guard;
            // The first one seen in pool order, not the nearest. Sees isn't called again after
            // that, so point_ still belongs to the target.
            if (!target_ && Sees(guard)) target_ = &guard;
        }
        readyAt_ = tick_ + REACTION;
        if (target_ || !nearest) return;
        // The soldiers' pathfinding stands in for a player's eye for the streets.
        PersonDcb walker = me_;
        walker.control |= CONTROL_MOVE;
        soldier_GoTo(&walker, &way_, nearest->pose.position, FIXED_ONE);
        me_.pose.yaw = way_.heading;
        me_.pose.pitch = 0;
    }

    void Aim() {
        // The dice give 0 to 2000, which becomes -1 to 1 and so -0.5 to 0.5 degrees; 1000 means no
        // error.
        auto error = [this] { return Degrees(AIM_ERROR * (static_cast<double>(dice_() % 2001) / 1000 - 1)); };
        Mind sights;
        soldier_LookAt(me_, &sights, point_);
        me_.pose.yaw = sights.heading + error();
        me_.pose.pitch = sights.pitch + error();
    }

    PlayedGame& game_;
    PersonDcb& me_;
    std::mt19937 dice_;
    Mind way_;
    const PersonDcb* target_ = nullptr;
    FixedVec point_;
    int tick_ = 0, readyAt_ = 0;
    bool firing_ = false;
};

void Begin(PlayedGame& game, unsigned seed) {
    game.Restart();
    // Seeded after the restart, so whatever chance the restart used up doesn't matter.
    math_SeedRandomB(seed * 7919);
    game.EndTruce();
}

int CountGuardsShots(PlayedGame& game, int ticks) {
    int shots = 0;
    for (int i = 0; i < ticks; ++i) {
        game.Play(1);
        // A round counts while it is at most one tick old, which is why the game is played tick by
        // tick.
        for (const Round& round : rounds_GetPool())
            shots += round.active && round.max_age - round.life <= 1 && round.carrier && round.carrier->team == 2;
    }
    return shots;
}

}   // namespace

TEST(Village, WhoStandsBeforeTheGuardsHasTimeToFindCover) {
    PlayedGame game("island.bms", 0);
    for (unsigned seed = 1; seed <= 6; ++seed) {
        Begin(game, seed);
        game.Place(-80, -55, 35);   // 20 m before the sandbags, in full view of the guards
        int ticks = 0;
        // Ends after 60 seconds at the latest; a player still alive by then breaks the upper limit
        // of 40.
        for (; ticks < 60 * SECOND && game.player->health > 0; ++ticks) game.Play(1);
        EXPECT_GT(ticks, 4 * SECOND) << seed;
        EXPECT_LT(ticks, 40 * SECOND) << "who only stands there is shot; " << seed;
    }
}

TEST(Village, AfterALoadTheGuardsShootNoFasterThanBefore) {
    PlayedGame game("island.bms", 0);
    int before = 0, after = 0;
    for (unsigned seed = 1; seed <= 6; ++seed) {
        Begin(game, seed);
        game.Place(-80, -55, 35);
        // Keeps the guards shooting for the whole count.
        game.player->invulnerable = 1;
        game.Play(8 * SECOND);
        before += CountGuardsShots(game, 4 * SECOND);
        Bytes saved = save_BuildGame("", 2);
        game.Restart();
        // Null means that the load went well.
        ASSERT_EQ(save_RestoreGame(saved), nullptr);
        after += CountGuardsShots(game, SECOND);
    }
    EXPECT_GT(after, 0);
    // Four seconds were counted before and one after, so a quarter is the same rate, and half as
    // much again is allowed: 50 before gives 12, then a limit of 18.
    EXPECT_LT(after, before / 4 * 3 / 2);
}

// Who does not wait for the comrades, and takes no first aid.
TEST(Village, APlainPlayerCanWinButNotUnhurt) {
    constexpr int TRIES = 8;
    PlayedGame game("island.bms", 0);
    int wins = 0, hurt = 0;
    for (unsigned seed = 1; seed <= TRIES; ++seed) {
        Begin(game, seed);
        PlainPlayer player(game, seed);
        for (int tick = 0; tick < 180 * SECOND && game.player->health > 0 && GuardsLeft(); ++tick) player.PlayTick();
        wins += GuardsLeft() == 0;
        // A player who died counts as hurt too.
        hurt += game.player->health < 100;
    }
    EXPECT_GE(wins, 3);
    EXPECT_GE(hurt, TRIES / 2);
}
