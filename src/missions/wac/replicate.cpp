#include "missions/wac/replicate.h"
#include "game/role.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "net/session/send.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"

// An object's handle has 2 bytes, any other value 4; a text ends with a NUL.
static constexpr size_t TEXT_MOST = 250;

static void Describe(auto& fields, const WacKeyword& keyword, WacCall& call, std::string& text) {
    for (int i = 0; i < keyword.Count(); ++i) {
        if (wac_IsText(keyword.types[i]))
            fields.Text(text, TEXT_MOST);
        else if (keyword.types[i] == TYPE_SSN)
            fields.U16(call.value[i]);
        else
            fields.U32(call.value[i]);
    }
}

ScriptMessage wac_MakeMessage(int keyword, WacCall call) {
    int row = wac_FirstRowOfHandler(keyword);
    std::string text(call.text);
    ByteWriter body;
    MessageWriter fields(&body);
    Describe(fields, wac_Keywords()[static_cast<size_t>(row)], call, text);
    return {static_cast<uint16_t>(row), body.Release()};
}

// Null: they play here.
static ServerPlayerSlot* SlotOfLoop() {
    const DCB* player = dcb_FromHandle(static_cast<DcbHandle>(wac_Values.item));
    return player && player != player_Local ? server_FindSlotByDcb(player) : nullptr;
}

// What is only seen, heard or read for a moment is over when somebody comes.
static bool ChangesAnObject(const WacKeyword& keyword) {
    return keyword.types[0] == TYPE_SSN && keyword.types[1] != TYPE_FILENAME;
}

bool wac_Replicate(int keyword, const WacCall& call) {
    const WacKeyword& row = wac_Keywords()[static_cast<size_t>(keyword)];
    uint8_t kind = row.kind;
    if (!game_Role.network_game || !(kind & (KIND_ALL_CLIENTS | KIND_LOOP_PLAYER))) return false;
    if (kind & KIND_ALL_CLIENTS) {
        ScriptMessage action = wac_MakeMessage(keyword, call);
        if (ChangesAnObject(row)) server_NoteAction(action);
        net_Send(TO_REMOTE_PLAYERS, std::move(action));
        return false;
    }
    ServerPlayerSlot* slot = SlotOfLoop();
    if (slot) net_Send(ToSlot(slot), wac_MakeMessage(keyword, call));
    return slot;
}

// The server may only name what is meant for clients. Handlers check the values.
void wac_ExecRemote(const ScriptMessage& message) {
    std::span<const WacKeyword> keywords = wac_Keywords();
    if (game_Role.host || message.keyword >= keywords.size()) return;
    const WacKeyword& keyword = keywords[message.keyword];
    if (!(keyword.kind & (KIND_ALL_CLIENTS | KIND_LOOP_PLAYER))) return;
    WacCall call;
    std::string text;
    ByteReader body(message.arguments);
    MessageReader fields(&body);
    Describe(fields, keyword, call, text);
    call.text = text;
    keyword.handler(call);
}
