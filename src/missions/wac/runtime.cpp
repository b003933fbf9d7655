// PENDING: the scripts' compiler, interpreter and keywords
#include "game/text/messages.h"
#include "missions/wac/wac.h"
#include "world/objects/dcb/pools.h"

void wac_InitGroups() {}
void wac_AddGroup(std::string_view, std::span<const uint16_t>) {}
void wac_LoadScripts() {}
void wac_Reset() {}
void wac_UpdateGroups() {}
void wac_Tick() {}

static int32_t variables[256];
int32_t* wac_GetVariable(int number) { return number >= 0 && number < 256 ? &variables[number] : nullptr; }

DcbHandle wac_FindObjectBySsn(int ssn) {
    for (int pool = POOL_PEOPLE; pool <= POOL_MARKERS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i)
            if (static_cast<uint16_t>(dcb_GetObject(pool, i)->ssn) == static_cast<uint16_t>(ssn))
                return dcb_HandleOf(dcb_GetObject(pool, i));
    return DCB_NONE;
}

void wac_ShowMessage(std::string_view text) { hud_AddSystemMessage(text, -1, LOG_TICKS); }
void wac_ConsoleCommand(std::string_view) {}
bool wac_ToggleCheat(std::string_view) { return false; }
void wac_ExecRemote(const ScriptMessage&) {}
void wac_SaveState(ByteWriter* save) { save->Zeros(WAC_STATE_SIZE); }
bool wac_LoadState(ByteReader* save) {
    save->Skip(WAC_STATE_SIZE);
    return !save->Failed();
}

const std::string& wac_GetError() {
    static std::string none;
    return none;
}

bool wac_IsOn(const DCB*, const DCB*) { return false; }
bool wac_IsNear(const DCB*, const DCB*, Fixed) { return false; }
bool wac_HasSight(const DCB*, const DCB*, Fixed) { return false; }
bool wac_Sees(const DCB*, const DCB*, Fixed) { return false; }
bool wac_AmAttached(const DCB*) { return false; }
bool wac_AmRiding(const DCB*) { return false; }
bool wac_AmDriving(const DCB*) { return false; }
bool wac_AmOnGun(const DCB*) { return false; }
bool wac_Use(DCB*) { return false; }
bool wac_Speak(DCB*, std::string_view, Fixed) { return false; }
