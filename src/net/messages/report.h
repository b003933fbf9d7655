// The report of a game that is over: everybody's statistics. It is longer than a message, so clients fetch it in
// pieces, in order.
#pragma once
#include "net/messages/message.h"

// | reason, 1 | results of sides 1 and 2, 2 each | count, 1 | columns: ScoreField, 1 | kind, 1 |
// | count, 1 | players, the best first: slot, 1 | name | 0 | squad's tag | team, 1 | state, 1 | result, points,
//   item points, kills, deaths, flags saved, shots for each kill: 2 each | a value for each column, 2 each |
// | count, 1 | teams from 0: a value for each column, 2 each |
// All values are signed: penalties can cost more points than a player has.
struct GameOverReport {
    struct Column {
        int field = 0;
        uint8_t kind = 0;   // 1: in the full table too
        void Describe(auto& fields) {
            fields.U8(field);
            fields.U8(kind);
        }
    };
    struct Player {
        int slot = 0;
        std::string name, squad_tag;
        int team = 0, state = 0;
        int result = 0, points = 0, item_points = 0, kills = 0, deaths = 0, flags_saved = 0, shots_per_kill = 0;
        std::vector<int> values;
        std::string DisplayName() const { return squad_tag.empty() ? name : squad_tag + ' ' + name; }
    };
    static constexpr size_t PLAYERS = 251, TEAMS = 5;

    int reason = 0, results[2] = {};
    std::vector<Column> columns;
    std::vector<Player> players;
    std::vector<std::vector<int>> teams;

    void Describe(auto& fields) {
        fields.U8(reason);
        for (int& result : results) fields.U16(result);
        fields.List8(columns);
        DescribeCount(fields, &players, PLAYERS);
        for (Player& player : players) {
            std::string unused;
            fields.U8(player.slot);
            fields.Text(player.name, NAME_MOST);
            fields.Text(unused, NAME_MOST);
            fields.Text(player.squad_tag, NAME_MOST);
            fields.U8(player.team);
            fields.U8(player.state);
            for (int* value : {&player.result, &player.points, &player.item_points, &player.kills, &player.deaths,
                               &player.flags_saved, &player.shots_per_kill})
                fields.I16(*value);
            DescribeValues(fields, &player.values);
        }
        DescribeCount(fields, &teams, TEAMS);
        for (std::vector<int>& values : teams) DescribeValues(fields, &values);
    }

private:
    static void DescribeCount(auto& fields, auto* list, size_t most) {
        size_t count = std::min(list->size(), most);
        fields.U8(count);
        list->resize(std::min(count, most));
    }
    void DescribeValues(auto& fields, std::vector<int>* values) {
        values->resize(columns.size());
        for (int& value : *values) fields.I16(value);
    }
};

// | offset, 2 |
struct ReportRequest {
    static constexpr uint8_t ID = 43;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int offset = 0;
    void Describe(auto& fields) { fields.U16(offset); }
};
// | length of the whole, 2 | offset, 2 | a piece |
struct ReportMessage {
    static constexpr uint8_t ID = 86;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t PIECE = 200;
    int total = 0, offset = 0;
    Bytes piece;
    void Describe(auto& fields) {
        fields.U16(total);
        fields.U16(offset);
        fields.Rest(piece);
    }
};
