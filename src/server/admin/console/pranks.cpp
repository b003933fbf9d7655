// "PETERRABBIT" of the administration console.
#include "core/math/random.h"
#include "core/text/names.h"
#include "net/messages/talk.h"
#include "net/session/send.h"
#include "server/admin/console/commands.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/remote.h"

// The first combination that speaks of the nationalities of a side.
static uint16_t FindLook(int side) {
    for (int row = 0; row < AVATAR_ROWS; ++row) {
        const AvatarRow* nation = avatar_Table.GetDivision(row);
        if (!nation || (nation->side != 0) != (side != 0)) continue;
        for (int entry = 0; entry < AVATAR_ENTRIES; ++entry)
            for (uint16_t code : avatar_Table.ListCombos(row, entry))
                if (avatar_Table.GetComboKey(code)) return code;
    }
    return 0;
}

// All of a side look alike. They leave their team for a moment: joining it dresses them.
static void ExchangeLooks(ServerPlayerSlot* slot) {
    int team = slot->player->team;
    int side = team == 1 ? 0 : 1;
    slot->skin[SKIN_SIDE_A + side] = FindLook(side);
    slot->player->team = 0;
    server_SetPlayerTeam(slot->player, team);
}

// A guest's own program moves them, and can only be told where they are: they begin at the top.
static void Throw(PersonDcb* player) {
    auto speed = static_cast<Fixed>((math_Random() + 0xFFFF) & 0x7FFFFFFF);
    if (!person_IsRemote(*player)) {
        player->velocity.z = speed;
        return;
    }
    player->pose.position.z += static_cast<Fixed>(int64_t{speed} * speed / (2 * GRAVITY));
    sim_ResetMotionState(player);
}

AdminReplies admin_Prank(AdminWords words) {
    if (words.empty()) return {""};
    bool all = words.size() < 2 || name_Same(words[1], "ALL");
    int number = 0;
    bool chosen = all || admin_ReadNumber(words[1], &number);
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!server_IsPlayerSlot(slot) || !slot.player || !chosen) continue;
        if (name_Same(words[0], "SEXCHANGE") && words.size() > 1 && (all || slot.player->team == number))
            ExchangeLooks(&slot);
        if (name_Same(words[0], "ARMAGEDDON")) {
            slot.player->pose.position = {};
            sim_ResetMotionState(slot.player);
        }
        if (name_Same(words[0], "FLING") && (all || slot.number == (number & 0xFF))) Throw(slot.player);
    }
    if (name_Same(words[0], "ARMAGEDDON"))
        net_Send(TO_PLAYERS, TextMessage{.channel = CHANNEL_SERVER, .text = "ARMAGEDDON!!!"});
    return {"OK - Hippity Hoppity"};
}
