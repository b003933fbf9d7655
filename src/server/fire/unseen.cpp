// Which of the last shots a player has not been told of, the ones that pass closest to them first.
#include "server/fire/shots.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <utility>

static constexpr Fixed FLIGHT = 1000 * FIXED_ONE;
static constexpr size_t TOLD_MOST = 255;

static int64_t Dot(FixedVec a, FixedVec b) { return int64_t{a.x} * b.x + int64_t{a.y} * b.y + int64_t{a.z} * b.z; }

static Fixed DistanceOfPass(const FiredRound& round, FixedVec player) {
    FixedVec way = player - round.muzzle;
    FixedVec direction = math_PointAhead({{}, round.yaw, round.pitch}, FIXED_ONE);
    auto along = static_cast<Fixed>(std::clamp<int64_t>(Dot(way, direction) >> 16, 0, FLIGHT));
    FixedVec apart = way - math_Scale(direction, along);
    apart.z /= 2;
    return math_Length(apart);
}

std::span<const FiredRound* const> server_PickUnseenRounds(ServerPlayerSlot* slot) {
    struct Passing {
        Fixed distance;
        const FiredRound* round;
    };
    static std::vector<Passing> passing;
    static std::vector<const FiredRound*> picked;
    passing.clear();
    picked.clear();
    int32_t since = std::exchange(slot->lastRoundStamp, server_State.frame);
    if (!since) return picked;
    DcbHandle own = dcb_HandleOf(slot->player);
    auto hasSeen = [own](const FiredRound& round) { return round.shooter == own && !round.from_charge; };
    for (const FiredRound& round : server_FiredRounds())
        if (round.frame > since && round.shooter != DCB_NONE && !hasSeen(round))
            passing.push_back({DistanceOfPass(round, slot->player->pose.position), &round});
    std::ranges::stable_sort(passing, {}, &Passing::distance);
    for (const Passing& one : passing)
        if (picked.size() < TOLD_MOST) picked.push_back(one.round);
    return picked;
}
