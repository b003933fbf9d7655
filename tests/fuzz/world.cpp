// The tables in which a server sends its world: a client makes the objects, sets them up and lets them live for a
// while.
//
// | message, 1 | length of its body, 2 | the body | ...
#include "combat/player/player.h"
#include "fuzz/readers.h"
#include "game/role.h"
#include "net/client/joining/joining.h"
#include "net/client/joining/objects.h"
#include "net/client/joining/state.h"
#include "net/messages/tables.h"
#include "net/session/manager.h"
#include "server/server.h"
#include "server/setup/records.h"
#include "shell/loop/missionload.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/worldtick.h"

static constexpr int TICKS = 20;

// Each handler gets a reader of its own body, so one that reads too little or too much cannot
// shift the next message. A length beyond the end is cut to what is left, and fewer than three
// bytes are no message. Only messages with a row in the client's table count.
static int Receive(ByteReader script) {
    int received = 0;
    while (script.Left() >= 3) {
        uint8_t id = script.U8();
        size_t length = script.U16();
        ByteReader body(script.Take(std::min(length, script.Left())));
        for (const VexaNPMessageRow* row = net_ClientTable; row->name; ++row)
            if (row->id == id) row->handler(nullptr, body), ++received;
    }
    return received;
}

// Goes through a client's joining in order: clear the old mission, take the tables, link the
// objects, set up the world, then tick. The role is put back at the end, as the game around it is
// a host's.
static bool Live(ByteReader script) {
    server_ClearMissionState();
    GameRole before = std::exchange(game_Role, {.host = false, .client = true, .network_game = true});
    player_Local = nullptr;
    mission_Reset();
    client_Setup = {};
    // Open only while the messages are read.
    client_Setup.takes_world = true;
    int received = Receive(script);
    client_Setup.takes_world = false;
    // Linked after the last message, when the objects of all tables are there.
    client_LinkObjects();
    main_SetUpWorld(/*restart=*/1);
    // The first person with an item becomes the player; with none, the world ticks without one.
    for (PersonDcb& person : dcb_People())
        if (person.item && !player_Local) player_Local = &person;   // as the one whom the server names
    for (int i = 0; i < TICKS; ++i) sim_WorldTick();
    // Leaves no pointer into the pool of people for the next input.
    player_Local = nullptr;
    game_Role = before;
    return received > 0;
}

bool fuzz_WorldTables(const FuzzInput& input) {
    return fuzz_InGame("island.bms", [&](PlayedGame&) { return Live(ByteReader(input.bytes)); });
}

// The body is written apart first, because its length goes before it.
template <typename Message> static void Put(ByteWriter* script, Message message) {
    ByteWriter body;
    net_WriteMessage(&body, message);
    script->U8(Message::ID);
    script->U16(static_cast<uint32_t>(body.Position()));
    script->Put(body.Data());
}

// A small world: the first things of each pool of a running host.
Bytes fuzz_WorldTablesSeed() {
    static constexpr int EACH = 30;
    ByteWriter script;
    fuzz_WithGame([&] {
        PlayedGame game("island.bms", 0, 0);
        StaticTableMessage statics;
        MovingTableMessage moving;
        PeopleTableMessage people;
        MarkerTableMessage markers;
        // Takes the first 30 places of each pool, or as many as it has. Moving things and people
        // without an item are passed over and not replaced, so their tables can be shorter.
        for (int i = 0; i < EACH; ++i) {
            if (i < dcb_GetCount(POOL_STATIC)) statics.records.push_back(server_DescribeStatic(dcb_Static()[i]));
            if (i < dcb_GetCount(POOL_MOVING) && dcb_Moving()[i].item)
                moving.records.push_back(server_DescribeMoving(dcb_Moving()[i]));
            if (i < dcb_GetCount(POOL_PEOPLE) && dcb_People()[i].item)
                people.records.push_back(server_DescribePerson(dcb_People()[i]));
            if (i < dcb_GetCount(POOL_MARKERS)) markers.records.push_back(server_DescribeMarker(dcb_Markers()[i]));
        }
        Put(&script, statics);
        Put(&script, moving);
        Put(&script, people);
        Put(&script, markers);
        return true;
    });
    // Released outside the game, which has ended by then; the script holds only written bytes.
    return script.Release();
}
