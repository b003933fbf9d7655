/*
 * Writes a list document as a run of parts, where each part is a tag, the length of its body in 32
 * bits and the scrambled body. `Begin`, `Fields` and `Servers` fill a body and hand it to `Part`,
 * which appends it to one growing text; they chain in that order, and `End` adds the closing part
 * and gives the text away. The two functions at the end make fixed test data, the same on each
 * run: a list of any length and a page of table mark-up.
 */
#include "support/online/listdocument.h"
#include "vexa/keys.h"
#include "vexa/text/scramble.h"
#include <algorithm>
#include <utility>

// Only the body is scrambled, so a reader can find the parts by tag and length. `body` is taken by
// value and scrambled in place, which keeps its length as written in the head.
ListDocument& ListDocument::Part(std::string_view tag, Bytes body) {
    VexaScramble::Encode(body.data(), static_cast<int>(body.size()), VEXA_SERVER_LIST_KEY);
    ByteWriter head;
    head.Put(tag.data(), tag.size());
    head.U32(static_cast<uint32_t>(body.size()));
    text_.append(head.Data().begin(), head.Data().end()).append(body.begin(), body.end());
    return *this;
}

ListDocument& ListDocument::Begin(uint32_t version) {
    ByteWriter body;
    body.U32(version);
    return Part("GSB ", body.Release());
}

static void PutTexts(ByteWriter* out, const std::vector<std::string>& texts) {
    for (const std::string& text : texts) out->TextZ(text);
}

ListDocument& ListDocument::Fields(const std::vector<std::string>& names) {
    ByteWriter body;
    body.U16(static_cast<uint32_t>(names.size()));
    PutTexts(&body, names);
    return Part("FLDS", body.Release());
}

// The values carry no count of their own, unlike the players: a reader knows how many there are
// from `Fields`. Each server must have as many values as there are fields, in the same order.
ListDocument& ListDocument::Servers(const std::vector<ListedServer>& servers) {
    ByteWriter body;
    body.U16(static_cast<uint32_t>(servers.size()));
    for (const ListedServer& server : servers) {
        body.I32(server.id);
        body.U32(server.address);
        PutTexts(&body, server.values);
        body.U16(static_cast<uint32_t>(server.players.size()));
        PutTexts(&body, server.players);
    }
    return Part("SVRS", body.Release());
}

std::string ListDocument::End() {
    Part("XXXX", {});
    return std::move(text_);
}

std::string test_GameList(int count) {
    static const std::vector<std::string> NAMES = {"Harbour Watch",  "The Long Shore", "Night Owls", "Quiet Valley",
                                                   "Old Lighthouse", "Friday Squad",   "Red Ridge",  "Twelve Bridges"};
    static const std::vector<std::string> TYPES = {"TDM", "COOP", "KOTH", "CTF", "DM"};
    static const std::vector<std::string> PLACES = {"Proving Ground", "Island", "Arena", "Saltmarsh"};
    ListDocument document;
    document.Begin().Fields(
        {"ServerName", "GameType", "MissionName", "Players", "MaxPlayers", "VER1", "Expbits", "ServerFlags"});
    constexpr int SERVERS_A_PART = 50;
    std::vector<ListedServer> part;
    for (int i = 0; i < count; ++i) {
        const auto at = [i](const std::vector<std::string>& list, int step) {
            return list[static_cast<size_t>(i / step) % list.size()];
        };
        ListedServer server{.id = 70000 + i,
                            .address =
                                0x7F | static_cast<uint32_t>(1 + i % 250) << 24 | static_cast<uint32_t>(i / 250) << 16};
        // Runs through 0 to 16 in a mixed order: 0, 7, 14, 4. Above 12 the limit below becomes 32,
        // so no game holds more than its maximum.
        const int players = i * 7 % 17;
        server.values = {at(NAMES, 1) + (i < 8 ? "" : " " + std::to_string(i / 8 + 1)),
                         at(TYPES, 1),
                         at(PLACES, 3),
                         std::to_string(players),
                         std::to_string(players > 12 ? 32 : 16),
                         i % 9 == 4 ? "2" : "3",
                         i % 7 == 5 ? "2" : "1",
                         i % 5 ? "0" : "1"};
        // Sixteen numbers are set aside for each server, so no name comes twice: server 1 has
        // players 17 to 23.
        for (int player = 0; player < players; ++player)
            server.players.push_back("Player " + std::to_string(i * 16 + player + 1));
        part.push_back(server);
        // 120 servers make parts of 50, 50 and 20; a count of 0 makes none. The exchange leaves
        // `part` empty for the next ones.
        if (part.size() == SERVERS_A_PART || i + 1 == count) document.Servers(std::exchange(part, {}));
    }
    return document.End();
}

std::string test_GameTable(std::string_view name) {
    const std::string place = "<POSITION><WIDTH>700</WIDTH><HEIGHT>400</HEIGHT></POSITION>";
    std::string columns;
    // The column number is the count of slashes so far, one from each closing tag; another slash
    // in a header would make the numbers skip.
    for (const char* field :
         {"ServerName", "MissionName", "PLAYERTOTAL", "PING", "FQStatRestrictArrayString", "RestrictServerSort"})
        columns += "<HEADER COLUMN=" + std::to_string(std::ranges::count(columns, '/')) + " FIELD=" + field +
                   " WIDTH=100>A column</HEADER>";
    return "<WINDOW TYPE=GLB_TABLE NAME=" + std::string(name) + ">" + place +
           "<TARGET>/join?@RID@</TARGET><GLB_TABLE>" + place + "<COLUMN COUNT=6>" + columns +
           "</COLUMN></GLB_TABLE><GLB_INFO_PLAYER_DETAILS>" + place +
           "<COLUMN COUNT=1><HEADER COLUMN=0 FIELD=PLAYERNAME>Who</HEADER></COLUMN></GLB_INFO_PLAYER_DETAILS>" +
           "<GLB_INFO_SERVER_DETAILS>" + place + "<FIELDS count=2><FORMAT>%s%%%d%s%s</FORMAT>" +
           "<FIELD which=0>ServerName</FIELD><FIELD which=9>PING</FIELD></FIELDS></GLB_INFO_SERVER_DETAILS>" +
           "<GLB_INFO_BUTTON><POSITION><TOP>410</TOP><WIDTH>100</WIDTH><HEIGHT>30</HEIGHT></POSITION></"
           "GLB_INFO_BUTTON>" +
           "</WINDOW>";
}
