/*
 * Ramps the parts of doors between closed and open, in a fixed pool of slots. An object's parts
 * lie in consecutive slots from its first_fader, and the door functions find them by part number
 * through GetPart. On the host an event starts the ramp and sends the new state; a client only
 * sends a request, and its door changes when fader_Follow brings the host's state. Each machine
 * then ticks the value on its own, and the host sends once more when the ramp ends.
 */
#include "world/objects/mission/fader.h"
#include "audio/game/sound.h"
#include "core/log/assert.h"
#include "game/role.h"
#include "net/client/requests.h"
#include "server/senders.h"
#include "world/objects/classes/classes.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <memory>

static struct {
    std::unique_ptr<Fader[]> list = std::make_unique<Fader[]>(FADERS_MOST);
    int count = 0;
} faders;

void fader_Reset() {
    std::fill_n(faders.list.get(), faders.count, Fader{});
    faders.count = 0;
}

// Slots are handed out in order and come back only with fader_Reset; fader_Unbind clears a slot
// but leaves it counted.
int fader_Alloc() { return faders.count < FADERS_MOST ? faders.count++ : -1; }
Fader* fader_Get(int index) {
    return index >= 0 && index < faders.count ? &faders.list[static_cast<size_t>(index)] : nullptr;
}
int fader_GetCount() { return faders.count; }

static void TickOne(Fader* fader) {
    if (fader->state == FADER_OPENING) {
        // Clamped, so the last step may be shorter: a rate of 0.3 reaches 1.0 on the fourth tick.
        fader->value = std::min(fader->value + fader->rate, FIXED_ONE);
        if (fader->value < FIXED_ONE) return;
        fader->state = FADER_OPEN;
    } else if (fader->state == FADER_CLOSING) {
        fader->value = std::max(fader->value - fader->rate, 0);
        if (fader->value > 0) return;
        fader->state = FADER_CLOSED;
    } else {
        return;
    }
    if (game_Role.host) server_SendObjectStateIndex(fader->object, fader->part);
}

void fader_Tick() {
    for (int i = 0; i < faders.count; ++i) TickOne(&faders.list[static_cast<size_t>(i)]);
}

// --- Doors

static Fader* GetPart(const DCB* door, int part) {
    if (door->first_fader < 0) return nullptr;
    // Part 1 is first_fader itself: with first_fader 20, part 3 is slot 22. The owner test below
    // is what ends the loops over parts, at a slot of another object or of none.
    Fader* fader = fader_Get(door->first_fader + part - 1);
    return fader && fader->object == door ? fader : nullptr;
}

void fader_Unbind(const DCB* object) {
    for (int part = 1; Fader* fader = GetPart(object, part); ++part) *fader = {};
}

// False: it stands or goes that way already.
static bool Start(Fader* fader, FaderState wanted) {
    bool opens = wanted == FADER_OPENING;
    bool isOpen = fader->state == FADER_OPEN || fader->state == FADER_OPENING;
    if (opens == isOpen) return false;
    // The value stays as it is, so a door turned round at 0.4 runs back from there.
    fader->state = wanted;
    const DCB* door = fader->object;
    snd_Play3D(opens ? door->item->door_open : door->item->door_close, door->pose.position, fader->object);
    return true;
}

bool obj_OperateDoorPart(DCB* door, int part, FaderState wanted) {
    ASSERT(game_Role.host);
    Fader* fader = part > 0 && (wanted == FADER_OPENING || wanted == FADER_CLOSING) ? GetPart(door, part) : nullptr;
    if (!fader || !Start(fader, wanted)) return false;
    server_SendObjectStateIndex(door, part);
    return true;
}

void obj_OperateDoor(DCB* door, int event) {
    if (event != EVENT_DOOR_OPEN && event != EVENT_DOOR_CLOSE) return;
    FaderState wanted = event == EVENT_DOOR_OPEN ? FADER_OPENING : FADER_CLOSING;
    for (int part = 1; const Fader* fader = GetPart(door, part); ++part) {
        bool isOpen = fader->state == FADER_OPEN || fader->state == FADER_OPENING;
        // Parts that already go the wanted way are skipped here, since the client's request names
        // the part but not the direction.
        if (isOpen == (wanted == FADER_OPENING)) continue;
        if (game_Role.host)
            obj_OperateDoorPart(door, part, wanted);
        else
            client_SendDoorOperate(door, part);
    }
}

void fader_Follow(DCB* door, int part, FaderState state) {
    Fader* fader = GetPart(door, part);
    if (!fader) return;
    if (state == FADER_OPENING || state == FADER_CLOSING) {
        Start(fader, state);
        return;
    }
    // A resting state sets the value at once and without sound, however far the local ramp had
    // come.
    fader->state = state;
    fader->value = state == FADER_OPEN ? FIXED_ONE : 0;
}

bool obj_IsDoorOpen(const DCB* door) {
    const Fader* first = GetPart(door, 1);
    return first && first->state == FADER_OPEN;
}

Fixed obj_GetDoorValue(const DCB* door, int part) {
    const Fader* fader = GetPart(door, part);
    return fader ? fader->value : 0;
}

void obj_DoorEvent(DCB* door, int code, int) {
    if (code == EVENT_DOOR_OPEN || code == EVENT_DOOR_CLOSE) obj_OperateDoor(door, code);
}
