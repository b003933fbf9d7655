// "admin.cfg": who may log in at the administration console, and from which addresses.
//
//     ip_restrict = 192.168.*      only addresses that match one of these lines may connect at all
//     NAME PASSWORD 7F             an account with its rights, in hexadecimal
#pragma once
#include "core/text/ascii.h"
#include <vector>

enum AdminRight : uint32_t {
    RIGHT_GET = 0x1,
    RIGHT_SET = 0x2,
    RIGHT_MISSION = 0x4,
    RIGHT_PLAYER = 0x8,
    RIGHT_WEAPON = 0x10,
    RIGHT_CMD = 0x20,
    RIGHT_SERVER = 0x40,   // GOTO, CHAT, ADMINUSER and BANLIST
    RIGHT_PRANKS = 0x80000000,
};

struct AdminAccount {
    std::string name, password;
    uint32_t rights = 0;
};

struct AdminAccounts {
    std::vector<AdminAccount> accounts;
    std::vector<std::string> patterns;   // of addresses: "192.168.*"
    bool restricted = false;             // there was an "ip_restrict" line, if only a faulty one

    bool MayConnect(uint32_t address) const;
    // Null: no such account, or another password. Names in any case; of two with one name only the first counts.
    const AdminAccount* Find(std::string_view name, std::string_view password) const;
};

int admin_ParseConfigLine(const AsciiLine* line, int number, AdminAccounts* out);   // always 0: goes on

bool admin_IsAddressPattern(std::string_view pattern);
bool admin_MatchAddress(std::string_view pattern, uint32_t address);
