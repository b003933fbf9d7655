// Writes documents as the online service's list of games is one (menu/browser/serverlist.cpp has the format).
#pragma once
#include "core/bytes/bytes.h"
#include <string>
#include <string_view>
#include <vector>

struct ListedServer {
    int id = 0;
    uint32_t address = 0x0100007F;   // 127.0.0.1
    std::vector<std::string> values, players;
};

class ListDocument {
public:
    ListDocument& Begin(uint32_t version = 0x10000);
    ListDocument& Fields(const std::vector<std::string>& names);
    ListDocument& Servers(const std::vector<ListedServer>& servers);
    std::string End();   // the whole document

    ListDocument& Part(std::string_view tag, Bytes body);   // any other; the body is scrambled here
    const std::string& Text() const { return text_; }       // without an end

private:
    std::string text_;
};

// A GLB_TABLE with six columns and what belongs to it, as mark-up.
std::string test_GameTable(std::string_view name);

// The games of the test site: `count` of them, on loopback addresses, with 8 fields and up to 16 players each.
std::string test_GameList(int count);
