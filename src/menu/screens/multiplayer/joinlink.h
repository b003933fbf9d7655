// The link by which a page of the online service sends a player into a game. It is the page's title:
//
//     [HOSTKEY=text]                                   they host
//     [NK=address:port&APPID=number&LAN=number]        they join. It may go on:
//         &LANADDR=address:port                        used when LAN is not 0
//         &JUNCTION=address:port&JCODE=number          through which the server is reached
//
// Addresses are dotted. What else is named is passed over.
#pragma once
#include <string_view>

struct LobbyLink;

enum JoinLinkKind { LINK_FAULTY, LINK_HOSTS, LINK_JOINS };
JoinLinkKind mainmenu_ParseJoinLink(std::string_view title, LobbyLink* link);   // a faulty one changes nothing
