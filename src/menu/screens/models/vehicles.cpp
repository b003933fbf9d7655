// VEHICLE: in a vehicle bay the player chooses one of the vehicles that it offers, and the host delivers it.
#include "core/text/format.h"
#include "game/role.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "menu/screens/models/modelview.h"
#include "menu/screens/screens.h"
#include "menu/widgets/lists/list.h"
#include "net/client/client.h"
#include "net/client/requests.h"
#include "world/models/models.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

static constexpr ScreenWindows VEHICLE{"VEHICLE"};
static constexpr int ASK_EVERY = 64;   // ticks; each tick while there is no answer
static constexpr int WITHOUT_LIMIT = 255, NONE = -1;

static struct {
    int chosen = NONE;   // a row of itm_Spawnables
    int ticks = 0;
} screen;

static const DCB* Bay() {
    const DCB* bay = player_Local ? player_Local->parent : nullptr;
    return bay && bay->item && (bay->item->attrib2 & ITEM2_VEHICLE_BAY) ? bay : nullptr;
}

// ---- The list ----

// "Tank   (1/3)": one now, and three in the whole game.
static std::string Describe(const Spawnable& vehicle, const ClientVehicleLimit& limit) {
    auto count = [](int number) { return number == WITHOUT_LIMIT ? "inf" : std::to_string(number); };
    std::string counts = count(limit.spawnable);
    if (limit.spawnable != WITHOUT_LIMIT) counts += "/" + count(limit.remaining);
    return std::string(vehicle.name) + "   (" + counts + ")";
}

static void vehiclescr_FillVehicleList() {
    auto* list = VEHICLE.Find<_ListWnd>("ITEM_LIST");
    if (!list) return;
    int selected = list->GetFirstSelected(), scrolled = list->GetFirstRow();
    list->DeleteItem(LIST_ALL);
    const DCB* bay = client_State.vehicle_limits_ready ? Bay() : nullptr;
    for (int row = 0; bay && row < SPAWNABLES_MOST; ++row) {
        const Spawnable& vehicle = itm_Spawnables[row];
        if (!vehicle.item_id || !(bay->item->vehicles >> row & 1)) continue;
        auto limit = std::ranges::find(client_State.vehicle_limits, vehicle.item_id, &ClientVehicleLimit::item_id);
        if (limit == client_State.vehicle_limits.end() || (!limit->spawnable && !limit->remaining)) continue;
        list->InsertItemValue(Describe(vehicle, *limit), row);
    }
    int count = list->GetItemCount();
    screen.chosen = NONE;
    if (!count) return;
    list->SelectItem(std::min(selected, count - 1));
    list->ScrollTo(scrolled);
    screen.chosen = list->GetSelectedValue();
}

static void vehiclescr_OnVehicleList(MenuEvent event, const WindowEvent& data, int) {
    auto* list = dynamic_cast<_ListWnd*>(data.window);
    if (event == EVENT_ITEM_SELECTED && list) screen.chosen = list->GetSelectedValue();
}

// ---- The vehicle ----

// With the guns that stand on it. Rotors that stand for fast ones are left out.
static void vehiclescr_DrawVehicle(MenuEvent event, const WindowEvent& data, int) {
    if (event != EVENT_CUSTOM_DRAW) return;
    std::vector<ShownModel> models;
    const ItemDef* item =
        screen.chosen == NONE ? nullptr : itm_Get(itm_FindById(itm_Spawnables[screen.chosen].item_id));
    if (item && item->models[0]) {
        uint32_t blurred = 0;
        for (int part : {item->rotor_parts[1], item->rotor_parts[3], item->aux_parts[3]})
            if (part) blurred |= 1u << part;
        models.push_back({item->models[0], {}, blurred});
        for (const ItemAttachment& attachment : item->attachments) {
            const ItemDef* gun = itm_Get(itm_FindById(attachment.item_id));
            const GpmUserpoint* point = modelgpm_FindUserpointByName(item->models[0], attachment.point);
            if (gun && point) models.push_back({gun->models[0], math_FixedToFloatVec(point->position)});
        }
    }
    modelview_DrawTurning(data.As<RectEvent>().rect, models, PARTS_OF_CARS | PARTS_OF_HELICOPTERS);
}

// ---- The screen ----

enum Answer { ACCEPT, CANCEL };

static void vehiclescr_OnClose(MenuEvent, const WindowEvent&, int answer) {
    inp_FlushActions();
    const DCB* bay = Bay();
    if (answer == ACCEPT && bay && screen.chosen != NONE) client_SendVehicleRequest(bay, screen.chosen);
    mainmenu_RequestCloseInGameMenu();
}

void vehiclescr_Setup() {
    VEHICLE.On("ACCEPT", HEAR_PRESS, vehiclescr_OnClose, ACCEPT);
    VEHICLE.On("CANCEL", HEAR_PRESS, vehiclescr_OnClose, CANCEL);
    VEHICLE.On("ITEM_LIST", HEAR_ITEMS, vehiclescr_OnVehicleList);
    VEHICLE.On("ITEM_DISPLAY", HEAR_DRAW, vehiclescr_DrawVehicle);
}

// What an earlier visit was offered may be gone.
void vehiclescr_Refresh() {
    client_State.vehicle_limits_ready = false;
    screen = {.ticks = -1};   // the next tick asks
    vehiclescr_FillVehicleList();
}

void vehiclescr_Tick() {
    if (!mainmenu_IsInGameMenu("VEHICLE") || ++screen.ticks % ASK_EVERY) return;
    client_RequestVehicleLimits();
    if (client_State.vehicle_limits_ready)
        vehiclescr_FillVehicleList();
    else
        screen.ticks = -1;
}
