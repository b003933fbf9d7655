// Ground must not stand in a house: it would be drawn there, and with it what grows on it.
#include "rooms.h"
#include "core/math/fixed.h"
#include "world/models/files/read3di.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <string>

// The air of each room, where the model itself has it.
using Rooms = std::vector<FixedBox>;

static std::map<std::string, Rooms, NameOrder> ReadRooms(const MakeContent& content) {
    std::map<std::string, Rooms, NameOrder> rooms;
    make_WithArchive(content, "models/", [&] {
        for (const ItemDef& item : itm_Defs) {
            std::string name = item.model_names[0];
            GpmModel model;
            if (item.kind != KIND_BUILDING || rooms.contains(name) || !content.files.contains(name)) continue;
            if (!modelgpm_Read3DI(name, &model)) continue;
            for (const CVolume& volume : model.collision.volumes)
                if (volume.kind == VOLUME_ROOM) rooms[name].push_back(volume.bounds);
        }
    });
    return rooms;
}

// How far the ground reaches into the room at its worst; negative: it stays below the floor.
static Fixed HighestGround(const FixedMatrix& toWorld, const FixedBox& room) {
    constexpr Fixed STEP = FIXED_ONE / 4;
    Fixed highest = INT32_MIN;
    for (Fixed x = room.min.x; x <= room.max.x; x += STEP)
        for (Fixed y = room.min.y; y <= room.max.y; y += STEP) {
            FixedVec floor;
            math_TransformFixed(toWorld, {x, y, room.min.z}, &floor);
            highest = std::max(highest, polytrn_GetGroundHeight(floor.x, floor.y) - floor.z);
        }
    return highest;
}

void rooms_KeepOffGround(const MakeSource& source, const MakeContent& content) {
    static const auto rooms = ReadRooms(content);   // models are made before missions
    for (const DCB& object : dcb_Static()) {
        auto found = object.item ? rooms.find(object.item->model_names[0]) : rooms.end();
        if (found == rooms.end()) continue;
        FixedMatrix toWorld;
        math_AnglesToMatrix(&toWorld, object.pose);
        for (const FixedBox& room : found->second)
            if (Fixed above = HighestGround(toWorld, room); above > 0)
                make_Fail(source, 0, "the ground reaches %.2f m into a room of %d (%s): raise it by a <Y>, or move it",
                          static_cast<double>(math_ToFloat(above)), object.ssn, object.item->name);
    }
}
