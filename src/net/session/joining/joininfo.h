// Join information: what a client presents when it connects. It travels as named chunks of the handshake, each value
// as text.
#pragma once
#include <cstdint>
#include <string>

struct VexaNPConnection;

inline constexpr int NET_PACKET_USUAL = 1300, NET_PACKET_LEAST = 100, NET_PACKET_MOST = 16384;   // bytes

struct NetJoinInfo {
    int32_t build_type = 0, version = 2, build = 1, debug = 0;
    int32_t protocol = 20042002, sub_protocol = 180;
    std::string version_text, country_code;
    int32_t app_id = 0, rid = 0, fid = 0, hid = 0;   // of the lobby
    std::string expansion;                           // goes with the hello
    std::string player_name;                         // goes as the connection's name
    std::string password;
    uint16_t skins[2] = {};   // avatar codes, by side
    int8_t side = 0;          // 0, 1, or -1 for either
    uint8_t classes[2] = {};
    int8_t voices[2] = {};
    uint8_t spectator = 0;
    std::string spectator_password, country, language;
    int32_t time_zone_bias = 0;
    std::string pc_id;   // the lobby's name for them; never sent
    int32_t packet_size = NET_PACKET_USUAL;
};

NetJoinInfo net_DescribePlayer();   // who plays here, as game_Start has them
void net_AttachJoinInfo(VexaNPConnection* connection, NetJoinInfo info);
int32_t net_ExpansionCrc();   // of the active expansion's "version.txt"; 0: there is none
NetJoinInfo net_ReadJoinInfo(const VexaNPConnection* connection);   // texts cut to their fields
