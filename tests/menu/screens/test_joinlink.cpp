// The links by which the online service's pages send a player into a game.
#include "core/text/format.h"
#include "lobby/lobby.h"
#include "menu/screens/multiplayer/joinlink.h"
#include "vexa/text/address.h"
#include <gtest/gtest.h>

static std::string Read(std::string_view title) {
    LobbyLink link;
    const JoinLinkKind kind = mainmenu_ParseJoinLink(title, &link);
    if (kind == LINK_FAULTY) return "faulty";
    if (kind == LINK_HOSTS) return "host " + link.host_key;
    auto place = [](uint32_t address, int port) { return VexaNet::AddrPortToText(address, port); };
    std::string text = text_Format("%s %d %d", place(link.address, link.port).c_str(), link.app_id, link.lan);
    if (link.lan_address) text += " near " + place(link.lan_address, link.lan_port);
    if (link.junction_address)
        text += " by " + place(link.junction_address, link.junction_port) + " " + std::to_string(link.junction_code);
    return text;
}

TEST(JoinLink, NamesAGameOrIsFaulty) {
    static constexpr const char* CASES[][2] = {
        {"[HOSTKEY=some text]", "host some text"},
        {"[HOSTKEY=] and more", "host "},
        {"[NK=10.0.0.1:32768&APPID=1234&LAN=0]", "10.0.0.1:32768 1234 0"},
        {"[nk=10.0.0.1:1&appid=9&lan=1&lanaddr=192.168.0.7:2&NEW=x] tail", "10.0.0.1:1 9 1 near 192.168.0.7:2"},
        {"[NK=10.0.0.1:1&APPID=9&LAN=0&JUNCTION=10.0.0.2:3&JCODE=77]", "10.0.0.1:1 9 0 by 10.0.0.2:3 77"},
        {"[NK=10.0.0.1:1&APPID=9&LAN=0", "faulty"},
        {"[NK=host.example:1&APPID=9&LAN=0]", "faulty"},
        {"[NK=300.0.0.1:1&APPID=9&LAN=0]", "faulty"},
        {"[NK=10.0.0.1.5:1]", "faulty"},
        {"[NK=0.0.0.0:1]", "faulty"},
        {"[NK=10.0.0.1]", "faulty"},
        {"[NK=10.0.0.1:0]", "faulty"},
        {"[NK=10.0.0.1:65536]", "faulty"},
        {"[NK=10.0.0.1:1&APPID=99999999999]", "faulty"},
        {"[NK=10.0.0.1:1&APPID=-1]", "faulty"},
        {"[NK=10.0.0.1:1&APPID]", "faulty"},
        {"[NK=10.0.0.1:1&LAN=1&LANADDR=here]", "faulty"},
        {"[NK=]", "faulty"},
        {"[]", "faulty"},
        {"", "faulty"},
    };
    for (const auto& [title, expected] : CASES) EXPECT_EQ(Read(title), expected) << title;
}
