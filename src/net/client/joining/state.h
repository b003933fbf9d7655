// What the steps of a client's mission start leave for each other. net/client/joining/ alone uses it.
#pragma once
#include "net/client/joining/block.h"
#include "world/objects/mission/tables.h"
#include <map>
#include <optional>

struct ClientSetup {
    BlockDownload server_info, session_record;
    bool setup_done = false;
    bool has_header = false;
    MissionHeader header;
    std::optional<int16_t> clock, day_length;   // as they stand on the server now

    bool takes_world = false;            // between request 10 and its end: else no table is taken
    uint32_t world_begun = 0;            // the server's milliseconds
    uint32_t world_ended = 0;            // 0: it has not all come yet
    int locations = 0;                   // markers with a name of a place, so far
    std::map<uint16_t, uint8_t> minds;   // the vehicles' AI states by handle, until their records are there
};
extern ClientSetup client_Setup;
