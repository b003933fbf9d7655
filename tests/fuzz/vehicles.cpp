// What comes from outside about an AI vehicle goes into one that then drives on.
#include "fuzz/readers.h"
#include "game/role.h"
#include "net/codecs/replication.h"
#include "support/game.h"
#include "vehicles/ai/fleet.h"
#include "vehicles/ai/netstate.h"

// `read` says whether it believes the bytes.
template <typename Read> static bool DriveOn(Read read) {
    return fuzz_InGame("island.bms", [&](PlayedGame& game) {
        VehicleDcb* jeep = fleet_Add({.x = 60});
        if (!jeep || !jeep->vehicle_ai) return false;
        bool believed = read(jeep);
        game.Play(40);
        return believed;
    });
}

bool fuzz_VehicleState(const FuzzInput& input) {
    return DriveOn([&](VehicleDcb* jeep) {
        ByteReader state(input.bytes);
        NetSyncRecord record{.object = jeep, .mode = SYNC_CLIENT_READS, .kind = SYNC_WORLD_UPDATE, .in = &state};
        // The record is read as a client reads it; the game has to be host again before it plays
        // on.
        game_Role.host = false;
        bool believed = ai_NetPack(&record) == 0;
        game_Role.host = true;
        return believed;
    });
}

bool fuzz_SavedVehicle(const FuzzInput& input) {
    Bytes block = input.bytes;
    // The span has a fixed size, so a short input is filled up with zeros and a long one cut.
    block.resize(AI_SAVE_SIZE);
    return DriveOn([&](VehicleDcb* jeep) {
        return ai_LoadRecord(jeep, std::span<const uint8_t, AI_SAVE_SIZE>(block.data(), AI_SAVE_SIZE));
    });
}
