#include "shell/start/introduce.h"
#include "combat/player/input/commands.h"
#include "combat/player/player.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/soldiers.h"
#include "game/game.h"
#include "game/input/input.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "gfx/ghw/device/device.h"
#include "menu/errors.h"
#include "menu/ingame.h"
#include "missions/load/bms.h"
#include "render/faces/faces.h"
#include "render/frame/frame.h"
#include "render/objects/transforms.h"
#include "shell/loop/gameloop.h"
#include "shell/start/graphics.h"
#include "world/models/animmap.h"
#include "world/models/models.h"
#include "world/models/pose/attach.h"
#include "world/objects/avatars/avatars.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/services.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/soldier.h"
#include "world/sim/tick/worldtick.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/shadows/shadows.h"

static void IntroduceClasses() {
    obj_AddClass({.tag = "plyr"});
    obj_AddClass({.tag = "sldr", .event = soldier_Event});
    obj_AddClass({.tag = "door", .event = obj_DoorEvent});
    obj_AddClass({.tag = "tree", .event = obj_TreeEvent});
}

static void IntroduceWeapons() {
    soldier_Services.fire = wpn_FireAt;
    soldier_Services.player_hurt = player_FeelHit;
    mission_Loadout.is_available = [](std::string_view weapon) { return wpn_GetDefByName(weapon) != nullptr; };
    mission_Warn = main_SoftwareWarning;
    mission_Loadout.set_weapons = [](std::string_view list) { game_Start.loadout = list; };
}

void main_IntroduceRooms() {
    IntroduceClasses();
    IntroduceWeapons();
    render_AddTransforms();
    modelgpm_Introduce();
    sim_Steps.faces = face_TickAll;
    world_Services.rebuild_proximity = sim_ResetProximity;
    world_Services.object_removed = [](DCB* object) {
        animmap_DetachObject(object);
        face_DetachObject(object);
        attach_FreeLights(object);   // PENDING: its sounds and particles
    };
    world_Services.add_lights = attach_CreateObjectLights;
    world_Services.add_shadow = [](DCB* object, int) { object->shadow = shadow_AddCaster(object); };
    world_Services.add_face = [](DCB* object) {
        if (!Ghw::GetDevice()) return;
        const PersonDcb* person = dcb_AsPerson(object);
        bool ownHead = person && person->combo && person->combo->head;
        object->face = face_AttachToObject(object, ownHead ? person->combo->head_name.c_str() : object->item->face);
    };
    world_Services.forget_render_effects = [](DCB* object) {
        scar_ForgetObject(object);
        shadow_ForgetCaster(object);
    };
}
