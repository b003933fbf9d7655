// The remote administration console: an operator's text commands over TCP, in the menus and in a mission.
// docs/server.md tells how a client speaks with it.
//
//     LoadConfig   at start-up: "admin.cfg", who may log in and from where
//     Listen       when the setting "remote_admin_port" is not 0; only then "admin_log.txt" is begun
//     Poll         in every tick; never waits
//     Shutdown     at exit
// The game itself does not call AdminConsole::Port.
#pragma once
#include "core/log/log.h"
#include "platform/socket.h"
#include "server/admin/console/accounts.h"
#include <list>
#include <vector>

// Whose addresses were noted within the last second.
class RecentAddresses {
public:
    bool Has(uint32_t address);
    void Note(uint32_t address);

private:
    struct Entry {
        uint32_t address, time;   // milliseconds
    };
    std::vector<Entry> entries_;
};

struct AdminConnection {
    int socket = SOCKET_FAILED;
    uint32_t address = 0;
    std::string received, unsent;
    std::string key;   // the client scrambles its login with it
    bool logged_in = false;
    std::string user;
    uint32_t rights = 0;    // AdminRight
    bool ended = false;     // the client sends no more
    bool closing = false;   // once all is sent
};

class AdminConsole {
public:
    int LoadConfig(std::string_view fileName);   // 0, or -1 when it cannot be read
    int Listen(int port);                        // 0, or -1 with a line in the log
    void Poll();
    void Shutdown();
    int Port() const;   // 0: it does not listen

private:
    bool Accept();
    bool MakeRoom();
    void Serve(AdminConnection* connection);
    void ProcessFrame(AdminConnection* connection);
    void LogVisit(const char* what, uint32_t address);
    void Login(AdminConnection* connection, std::string_view payload);
    void ExecuteCommand(AdminConnection* connection, std::string_view line);

    int listener_ = SOCKET_FAILED;
    std::list<AdminConnection> connections_;   // in the order in which they came
    AdminAccounts accounts_;
    RecentAddresses failed_;    // whose login was wrong: the next one from there waits
    RecentAddresses visited_;   // who connected: the log need not hold each time
    TextLog log_{"admin_log.txt"};
};
extern AdminConsole admin_Console;
