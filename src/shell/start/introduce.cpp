#include "shell/start/introduce.h"
#include "render/models/animmap.h"
#include "render/models/models.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/mission/fader.h"
#include "world/objects/services.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/soldier.h"

static void IntroduceClasses() {
    obj_AddClass({.tag = "plyr"});
    obj_AddClass({.tag = "sldr", .event = soldier_Event});
    obj_AddClass({.tag = "door", .event = obj_DoorEvent});
    obj_AddClass({.tag = "tree", .event = obj_TreeEvent});
}

void main_IntroduceRooms() {
    IntroduceClasses();
    modelgpm_Introduce();
    world_Services.rebuild_proximity = sim_ResetProximity;
    world_Services.object_removed = animmap_DetachObject;
    // PENDING: lights, sounds and particles of a removed object
}
