#include "missions/load/records.h"
#include <cstring>
#include <type_traits>

// Both records are lists of fields at fixed places: each stands below once, for reading and for writing.

namespace {
struct FieldReader {
    std::span<const uint8_t> data;
    template <typename T> void operator()(size_t offset, T& field) const {
        ByteReader at(data);
        at.Seek(offset);
        if constexpr (std::is_same_v<T, float>)
            field = at.F32();
        else if constexpr (sizeof(T) == 4)
            field = static_cast<T>(at.U32());
        else if constexpr (sizeof(T) == 2)
            field = static_cast<T>(at.U16());
        else
            field = static_cast<T>(at.U8());
    }
    template <typename T, size_t N> void operator()(size_t offset, T (&fields)[N]) const {
        for (size_t i = 0; i < N; ++i) (*this)(offset + i * sizeof(T), fields[i]);
    }
};

struct FieldWriter {
    uint8_t* data;
    template <typename T> void operator()(size_t offset, const T& field) const {
        ByteWriter value;
        if constexpr (std::is_same_v<T, float>)
            value.F32(field);
        else if constexpr (sizeof(T) == 4)
            value.U32(static_cast<uint32_t>(field));
        else if constexpr (sizeof(T) == 2)
            value.U16(static_cast<uint16_t>(field));
        else
            value.U8(static_cast<uint8_t>(field));
        std::memcpy(data + offset, value.Data().data(), sizeof(T));
    }
    template <typename T, size_t N> void operator()(size_t offset, const T (&fields)[N]) const {
        for (size_t i = 0; i < N; ++i) (*this)(offset + i * sizeof(T), fields[i]);
    }
};
}   // namespace

template <typename V, typename Header> static void VisitHeader(const V& at, Header& h) {
    at(3, h.version);
    at(4, h.name);
    at(36, h.designer);
    at(68, h.terrain);
    at(84, h.dialogue);
    at(132, h.terrain_kind);
    at(136, h.map_flags);
    at(152, h.water_level);
    at(156, h.fog_distance);
    at(160, h.fog_color);
    at(164, h.item_count);
    at(168, h.decoration_count);
    at(172, h.marker_count);
    at(176, h.organic_count);
    at(180, h.event_count);
    at(188, h.win_text);
    at(196, h.lose_text);
    at(220, h.environment);
    at(246, h.water_color);
    at(249, h.water_murk);
    at(252, h.sun_parameter);
    at(256, h.sun_angle);
    at(262, h.win_result);
    at(263, h.lose_result);
    at(264, h.health_change);
    at(268, h.mana_change);
    at(272, h.music_value);
    at(276, h.reverb);
    at(280, h.tileset);
    at(554, h.list_value);
    at(555, h.saves);
    at(556, h.win_score);
    at(572, h.player_value);
    at(576, h.area_count);
    at(578, h.weapon_length);
    at(580, h.time_limit);
    at(582, h.available_length);
    at(584, h.time_of_day);
    at(586, h.day_length);
}

bool mission_ReadHeader(ByteReader* file, MissionHeader* header) {
    *header = {};
    std::span<const uint8_t> data = file->Take(HEADER_SIZE);
    if (data.empty() || std::memcmp(data.data(), "BMS", 3) != 0) return false;
    VisitHeader(FieldReader{data}, *header);
    if (header->version < MISSION_VERSION) {
        *header = {};
        return false;
    }
    std::copy(data.begin(), data.end(), header->stored.begin());
    // Texts from outside end where their fields do.
    auto end = [](auto& text) { text[std::size(text) - 1] = 0; };
    end(header->name);
    end(header->designer);
    end(header->terrain);
    end(header->dialogue);
    end(header->environment);
    end(header->tileset);
    return true;
}

void mission_WriteHeader(ByteWriter* file, const MissionHeader& header) {
    std::array<uint8_t, HEADER_SIZE> data = header.stored;
    std::memcpy(data.data(), "BMS", 3);
    VisitHeader(FieldWriter{data.data()}, header);
    file->Put(data);
}

template <typename V, typename Record> static void VisitObject(const V& at, Record& r) {
    at(0, r.type);
    at(4, r.name_id);
    at(8, r.ssn);
    at(12, r.flags);
    at(16, r.position.x);
    at(20, r.position.y);
    at(24, r.position.z);
    at(28, r.radius);
    at(32, r.accuracy);
    at(36, r.second_accuracy);
    at(40, r.hearing);
    at(44, r.vision_range);
    at(48, r.route_point);
    at(52, r.second_miss_chance);
    at(54, r.miss_chance);
    at(56, r.heading);
    at(58, r.pitch);
    at(60, r.roll);
    at(62, r.respawn);
    at(64, r.search_timer);
    at(66, r.fire_timer);
    at(68, r.completing_event);
    at(72, r.alert);
    at(73, r.team);
    at(74, r.most_players);
    at(75, r.least_players);
    at(76, r.designer_setting);
    at(77, r.soldier_setting);
    at(78, r.group);
    at(79, r.route);
    at(80, r.angle);
    at(81, r.designer_value);
    at(92, r.reaction_timer);
    at(96, r.text_id);
    at(100, r.waypoint_value);
    at(112, r.profile);
    at(120, r.effect);
    at(153, r.object_set);
    at(154, r.designer_byte1);
    at(155, r.spawn_group);
    at(156, r.max_attack);
    at(160, r.linked);
    at(164, r.designer_byte2);
    at(165, r.team_budget);
}

void mission_ReadObject(ByteReader* file, MissionObjectRecord* record) {
    *record = {};
    std::span<const uint8_t> data = file->Take(OBJECT_SIZE);
    if (!data.empty()) VisitObject(FieldReader{data}, *record);
}

void mission_WriteObject(ByteWriter* file, const MissionObjectRecord& record) {
    std::array<uint8_t, OBJECT_SIZE> data = {};
    VisitObject(FieldWriter{data.data()}, record);
    file->Put(data);
}
