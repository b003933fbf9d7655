// The running game: the starter mission as a player sees it.
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "support/game.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"

static Picture See(float x, float y, float heading, float pitch, float hour) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(hour);
    game.Place(x, y, heading, pitch);
    game.Play(20);
    return game.Draw();
}

SHOT(game_start) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.Play(60);
    return game.Draw();
}
SHOT(game_village) { return See(-75, -60, 40, 0, 9.5f); }
SHOT(game_square) { return See(-44, -34, 55, 2, 9.5f); }
SHOT(game_square_night) { return See(-44, -34, 55, 2, 22); }
SHOT(game_meadow) { return See(20, -70, 130, -3, 10); }
SHOT(game_wood) { return See(-290, 20, 60, 0, 15); }
SHOT(game_beach) { return See(-165, -112, 120, 2, 9); }
SHOT(game_house) { return See(-40, -4, 150, 2, 9.5f); }

// Within the first house, which stands on flat ground.
static Picture SeeRoom(float x, float y, float heading, float hour) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(hour);
    game.Place(x, y, heading, -6);
    game.player->pose.position.z =
        polytrn_GetGroundHeight(game.player->pose.position.x, game.player->pose.position.y) + 0x4000;
    game.Play(20);
    return game.Draw();
}
SHOT(game_room) { return SeeRoom(-51, 5, 60, 9.5f); }
SHOT(game_room_night) { return SeeRoom(-51, 5, 60, 23); }
SHOT(game_night) { return See(-40, -4, 150, 2, 23); }

// The same house with its door open: what is seen is what is hit.
SHOT(game_door) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(9.5f);
    game.Place(-46, -2, 130, 0);
    for (StaticDcb& house : dcb_Static())
        if (house.item && house.item->kind == KIND_BUILDING) obj_OperateDoor(&house, EVENT_DOOR_OPEN);
    game.Play(70);
    return game.Draw();
}

// A truck that someone has left on a sandbank.
SHOT(game_mirror) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game_Video.water_quality = 2;
    game.SetHour(9.5f);
    game.Place(-176, -134, 225, -4);
    for (VehicleDcb& truck : dcb_Moving())
        if (truck.item && truck.item->kind == KIND_VEHICLE) {
            truck.pose = {
                {math_ToFixed(-186), math_ToFixed(-146), envState.waterLevel + 0x2000}, ANGLE_QUARTER / 2, 0, 0};
            truck.previous = truck.pose;
            truck.move = nullptr;
            truck.flags &= ~DCB_MATRIX_SET;
        }
    game.Play(4);
    return game.Draw();
}

// Someone seen from the side, a picture every few ticks: feet that slide and bodies that jump would show here.
struct SideView {
    static constexpr int COLUMNS = 6, ROWS = 2, WIDTH = 300, HEIGHT = 260;
    Strip strip{COLUMNS, ROWS, WIDTH, HEIGHT};
    PlayedGame game{"island.bms", WIDTH, HEIGHT};
    const PersonDcb* watched = game.player;
    FixedVec start;

    void Add(int i, int ticks, std::initializer_list<int> keys = {}) {
        game.Play(ticks, keys);
        // The camera stands still for a row, so that a foot on the ground keeps its place in the pictures.
        if (i % COLUMNS == 0) start = watched->pose.position;
        cam_View.free = true;
        cam_View.pose = {{start.x + (5 << 16), start.y + (3 << 15), start.z + (5 << 14)}, INT32_MIN, 0, 0};
        strip.Add(game.Draw());
    }
};
static Picture Move(std::initializer_list<int> keys, float heading = 90) {
    SideView view;
    if (!view.game.ok) return view.strip.picture;
    view.game.Place(-60, -70, heading);
    view.game.Play(60, keys);
    for (int i = 0; i < SideView::COLUMNS * SideView::ROWS; ++i) view.Add(i, 6, keys);
    return view.strip.picture;
}
SHOT(game_strip_run) { return Move({ACTION_FORWARD}); }
SHOT(game_strip_back) { return Move({ACTION_BACK}); }
SHOT(game_strip_side) { return Move({ACTION_STRAFE_LEFT}, 0); }

// A guard who is shot from the front on flat ground, then one from behind on a slope.
SHOT(game_strip_death) {
    SideView view;
    if (!view.game.ok) return view.strip.picture;
    view.game.SetHour(9.5f);
    view.game.Place(-90, -70, 0);
    PersonDcb* guard = nullptr;
    for (int i = 0; i < SideView::COLUMNS * SideView::ROWS; ++i) {
        if (i % SideView::COLUMNS == 0) {
            for (PersonDcb& person : dcb_People())
                if (person.item && &person != view.game.player && !(person.flags & DCB_DEAD)) guard = &person;
            if (!guard) break;
            FixedVec at{math_ToFixed(i ? -10 : -60), math_ToFixed(i ? -130 : -70), 0};
            at.z = polytrn_GetGroundHeight(at.x, at.y);
            guard->pose = guard->previous = {at, ANGLE_QUARTER, 0, 0};
            guard->body_yaw = ANGLE_QUARTER;
            view.watched = guard;
            person_Hurt(guard, INT16_MAX, ANIM_DEATH_BULLET + (i ? 0 : 2));
        }
        view.Add(i, i % SideView::COLUMNS == SideView::COLUMNS - 1 ? 60 : 12);
    }
    return view.strip.picture;
}

// The player, who was crouched, then one who lay: neither may rise first.
SHOT(game_strip_death_low) {
    SideView view;
    if (!view.game.ok) return view.strip.picture;
    for (int i = 0; i < SideView::COLUMNS * SideView::ROWS; ++i) {
        bool first = i % SideView::COLUMNS == 0;
        if (first) {
            view.game.Restart();
            view.watched = view.game.player;
            view.game.Place(-60, -70, 90);
            view.game.Press(i ? ACTION_PRONE : ACTION_CROUCH);
            view.game.Play(80);
        }
        view.Add(i, 5);
        if (first) person_Hurt(view.game.player, INT16_MAX, ANIM_DEATH_BULLET + 2);
    }
    return view.strip.picture;
}

// What can be hit, in the colours of its surfaces.
SHOT(game_collision) {
    game_DebugFlags |= DEBUG_SHOW_COLLISION;
    Picture picture = See(-40, -4, 150, 2, 9.5f);
    game_DebugFlags &= ~DEBUG_SHOW_COLLISION;
    return picture;
}
