#include "missions/report.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "game/ticks.h"
#include "missions/events.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include <utility>
#include <vector>

static void WriteText(const std::string& path, const std::string& text) {
    file_Replace(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

void mission_WriteUsageReport(std::string_view fileName) {
    std::string name(fileName.substr(0, 27));
    size_t point = name.find('.');
    if (point == name.npos) return;
    name = name.substr(0, point) + ".nfo";

    std::string out = "Object usage for " + name;
    out += text_Format("\nNumber of OITEMS (people and players)        :\t%d\n", dcb_GetCount(POOL_PEOPLE));
    out += text_Format("\nNumber of MITEMS (vehicles and moving things):\t%d\n", dcb_GetCount(POOL_MOVING));
    out += text_Format("\nNumber of DITEMS (static things)             :\t%d\n", dcb_GetCount(POOL_STATIC));
    out += text_Format("\nNumber of MARKERS (You Know Markers)         :\t%d\n\n", dcb_GetCount(POOL_MARKERS));

    std::vector<int> uses(itm_Defs.size());
    for (int pool = 0; pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i)
            if (itm_Get(dcb_GetObject(pool, i)->item_index))
                ++uses[static_cast<size_t>(dcb_GetObject(pool, i)->item_index)];
    for (size_t i = 1; i < uses.size(); ++i)
        if (uses[i]) out += text_Format("type id-%07d  count-%04d  %s \n", itm_Defs[i].id, uses[i], itm_Defs[i].name);
    WriteText(name, out + "\n\n");
}

// --- The listing

static std::string Place(FixedVec p) {
    return text_Format("(%.1f, %.1f, %.1f)", double(p.x) / FIXED_ONE, double(p.y) / FIXED_ONE, double(p.z) / FIXED_ONE);
}

static std::string DescribeFlags(uint32_t flags) {
    static constexpr std::pair<uint32_t, const char*> NAMES[] = {
        {DCB_PLAYER, "player"},
        {DCB_MOUNTED, "on guard"},
        {DCB_REFLECTED, "reflected"},
        {DCB_INDESTRUCTIBLE, "indestructible"},
        {DCB_NO_TERRAIN_SHADOW, "no shadow"},
    };
    std::string line;
    flags &= ~static_cast<uint32_t>(DCB_MATRIX_SET);
    for (auto [flag, name] : NAMES) {
        if (flags & flag) line += std::string(", ") + name;
        flags &= ~flag;
    }
    return flags ? line + text_Format(", flags %X", flags) : line;
}

static std::string DescribeMarker(const MarkerDcb& m) {
    std::string line;
    if (m.size) line = text_Format(", radius %.1f", double(m.size) / FIXED_ONE);
    if (m.effect_name[0])
        line += text_Format(", effect %s with key %i", text_Printable(m.effect_name).c_str(), m.effect_key);
    if (m.location >= 0)
        line += text_Format(", location \"%s\"", text_Printable(mission_LocationNames[m.location]).c_str());
    if (m.wait) line += text_Format(", wait %i s", m.wait / TICKS_PER_SECOND);
    if (m.completing_event) line += text_Format(", completed by event %i", m.completing_event);
    return line;
}

static std::string DescribeObject(const DCB& object, int index) {
    const ItemDef& item = *object.item;
    int heading =
        static_cast<int>(static_cast<uint32_t>(ANGLE_QUARTER - object.pose.yaw) * 360.0 / 4294967296.0 + 0.5) % 360;
    std::string line = text_Format("%4i  %-5i %-20s SSN %-5i %s heading %i", index, item.id, item.name, object.ssn,
                                   Place(object.pose.position).c_str(), heading);
    auto add = [&](const char* what, int value) {
        if (value) line += text_Format(", %s %i", what, value);
    };
    if (object.name[0]) line += text_Format(", \"%s\"", text_Printable(object.name).c_str());
    add("team", object.team);
    add("group", object.mission_group);
    add("set", object.group);
    if (object.ai && object.ai->route_mode)
        line += text_Format(", route %i from point %i", object.ai->route, object.ai->route_point);
    if (object.parent) line += text_Format(", on SSN %i", object.parent->ssn);
    if (const MarkerDcb* marker = dcb_AsMarker(&object)) line += DescribeMarker(*marker);
    return line + DescribeFlags(object.flags) + "\n";
}

static std::string DescribePool(const char* name, int pool) {
    std::string lines;
    int used = 0;
    for (int i = 0; i < dcb_GetCount(pool); ++i) {
        const DCB* object = dcb_GetObject(pool, i);
        if (!object->item) continue;
        lines += DescribeObject(*object, i);
        ++used;
    }
    return text_Format("\n%s: %i of %i\n", name, used, dcb_Pools[pool].capacity) + lines;
}

// A heading and what follows it; nothing when nothing does.
static std::string Section(const char* heading, const std::string& lines) {
    return lines.empty() ? "" : "\n" + std::string(heading) + "\n" + lines;
}

static std::string DescribeGroups() {
    int members[MISSION_GROUPS] = {};
    for (int pool : {POOL_STATIC, POOL_PEOPLE, POOL_MOVING})
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            int group = dcb_GetObject(pool, i)->mission_group;
            if (group > 0 && group < MISSION_GROUPS) ++members[group];
        }
    std::string out;
    for (int i = 1; i < MISSION_GROUPS; ++i) {
        const MissionGroup& g = mission_Groups[i];
        if (members[i] || g.designer_values[0] || g.designer_values[1] || g.designer_values[2])
            out += text_Format("%4i  %i members, values %i %i %i\n", i, members[i], g.designer_values[0],
                               g.designer_values[1], g.designer_values[2]);
    }
    return out;
}

static std::string DescribeRoutes() {
    std::string out;
    for (int i = 0; i < MISSION_ROUTES; ++i) {
        const MissionRoute& route = mission_Routes[i];
        if (!route.count) continue;
        out += text_Format("%4i  %s:", i, route.flags & ROUTE_ENDS ? "once" : "round and round");
        for (uint32_t p = 0; p < route.count; ++p) {
            const DCB* marker = mission_GetRoutePoint(i, static_cast<int>(p));
            out += marker ? text_Format(" SSN %i", marker->ssn) : std::string(" (nothing)");
        }
        out += "\n";
    }
    return out;
}

static std::string DescribeAreas() {
    std::string out;
    for (int i = 0; i < mission_Header.area_count; ++i) {
        const MissionArea& a = mission_Areas[i];
        out +=
            text_Format("%4i  %s to %s\n", a.id, Place({a.x0, a.y0, a.z0}).c_str(), Place({a.x1, a.y1, a.z1}).c_str());
    }
    return out;
}

static std::string DescribeZones() {
    std::string out;
    for (int i = 0; i < mission_ZoneCount; ++i) {
        const MissionZone& z = mission_Zones[i];
        out += text_Format("%4i  kind %i, %s to %s, values %i %i\n", i, z.kind, Place(z.low).c_str(),
                           Place(z.high).c_str(), z.value1, z.value2);
    }
    return out;
}

std::string mission_Describe() {
    const MissionHeader& h = mission_Header;
    std::string out =
        text_Format("%s, by %s\nterrain %s, environment %s, map flags %08X\n", text_Printable(h.name).c_str(),
                    h.designer[0] ? text_Printable(h.designer).c_str() : "nobody", text_Printable(h.terrain).c_str(),
                    text_Printable(h.environment).c_str(), h.map_flags);
    out += DescribePool("People", POOL_PEOPLE);
    out += DescribePool("Vehicles and moving things", POOL_MOVING);
    out += DescribePool("Static things", POOL_STATIC);
    out += DescribePool("Markers", POOL_MARKERS);
    out += Section("Groups", DescribeGroups()) + Section("Routes", DescribeRoutes()) +
           Section("Areas", DescribeAreas()) + Section("Zones", DescribeZones());
    return out + text_Format("\n%zu events, %zu conditions, %zu actions\n", evt_Block.events.size(),
                             evt_Block.triggers.size(), evt_Block.actions.size());
}
