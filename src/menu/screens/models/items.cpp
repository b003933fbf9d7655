// ITEM_DATABASE: the game's vehicles and weapons, each as a model that turns.
#include "gfx/ghw/device/device.h"
#include "gfx/system/gsys.h"
#include "menu/screens/models/modelview.h"
#include "menu/screens/screens.h"
#include "menu/widgets/lists/list.h"
#include "world/models/models.h"
#include <utility>

static constexpr ScreenWindows ITEMS{"ITEM_DATABASE"};

static constexpr struct Item {
    const char* model;
    int movingParts;
    const char* name;
} TABLE[] = {
    {"Dbuggy1.3di", PARTS_OF_CARS, "Dune Buggy"},
    {"Datv1.3di", PARTS_OF_CARS, "ATV"},
    {"Dsuv1.3di", PARTS_OF_CARS, "SUV"},
    {"Dhum1.3di", PARTS_OF_CARS, "HMMWV"},
    {"DTruck1.3di", PARTS_OF_CARS, "Transport Truck"},
    {"DAH61.3di", PARTS_OF_HELICOPTERS, "Little Bird"},
    {"Dchnk1.3di", PARTS_OF_HELICOPTERS, "Chinook"},
    {"Dzdiac1.3di", PARTS_STAND, "Zodiac"},
    {"Dlcac1.3di", PARTS_STAND, "LCAC"},
    {"Dmrk51.3di", PARTS_STAND, "Mark V"},
    {"M9K_3rd.3di", PARTS_STAND, "Knife"},
    {"colt_3rd.3di", PARTS_STAND, "Colt 45"},
    {"M9_3RD.3di", PARTS_STAND, "Beretta 9mm"},
    {"shtg_3RD.3di", PARTS_STAND, "Shotgun"},
    {"M4_3RD.3di", PARTS_STAND, "M4"},
    {"CR15_3RD.3di", PARTS_STAND, "CAR15"},
    {"CR203_3RD.3di", PARTS_STAND, "CAR15 + M203"},
    {"m16_3RD.3di", PARTS_STAND, "M16"},
    {"m203_3RD.3di", PARTS_STAND, "M16 + M203"},
    {"M21_3RD.3di", PARTS_STAND, "M21"},
    {"M24_3RD.3di", PARTS_STAND, "M24"},
    {"w300_3RD.3di", PARTS_STAND, "Winchester 300"},
    {"M82_3RD.3di", PARTS_STAND, "Barret 50cal"},
};

static struct {
    int chosen = 0;   // a row of the table; kept from one visit to the next
    bool up = false;
    GpmModel* model = nullptr;
} screen;

static void Show(int row) {
    if (!screen.up || row < 0 || row >= std::ssize(TABLE)) return;
    if (std::exchange(screen.model, nullptr)) modelgpm_UnloadModel(TABLE[screen.chosen].model);
    screen.chosen = row;
    screen.model = modelgpm_GetModel(TABLE[row].model);
}

static void itemdb_OnList(MenuEvent event, const WindowEvent& data, int) {
    auto* list = dynamic_cast<_ListWnd*>(data.window);
    if (event == EVENT_ITEM_SELECTED && list) Show(list->GetSelectedValue());
}

static void itemdb_OnDisplay(MenuEvent event, const WindowEvent& data, int) {
    if (event == EVENT_PRESSED) gsys_ToggleGrayOverride();
    if (event != EVENT_CUSTOM_DRAW || !screen.up) return;
    const ShownModel shown{screen.model};
    modelview_DrawTurning(data.As<RectEvent>().rect, {&shown, 1}, TABLE[screen.chosen].movingParts);
}

void itemdb_Setup() {
    ITEMS.On("ITEM_LIST", HEAR_ITEMS, itemdb_OnList);
    ITEMS.On("ITEM_DISPLAY", HEAR_DRAW | HEAR_PRESS, itemdb_OnDisplay);
}

void itemdb_Refresh() {
    itemdb_Deactivate();
    if (Ghw::GetDevice()) {
        modelview_Open(/*farDistance=*/1000);
        screen.up = true;
        Show(screen.chosen);
    }
    auto* list = ITEMS.Find<_ListWnd>("ITEM_LIST");
    if (!list) return;
    list->DeleteItem(LIST_ALL);
    for (int row = 0; row < std::ssize(TABLE); ++row) list->InsertItemValue(TABLE[row].name, row);
    list->SelectItem(screen.chosen);
}

void itemdb_Deactivate() {
    if (!std::exchange(screen.up, false)) return;
    screen.model = nullptr;
    modelview_Close();
}
