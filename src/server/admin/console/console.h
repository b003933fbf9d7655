// The remote administration console: an operator's text commands over TCP, in the menus and in a mission.
// docs/server.md tells how a client speaks with it.
//
//     LoadConfig   at start-up: "admin.cfg", who may log in and from where
//     Listen       when the setting "remote_admin_port" is not 0; only then "admin_log.txt" is begun
//     Poll         in every tick; never waits
//     Shutdown     at exit
#pragma once
#include "core/log/log.h"
#include "server/admin/console/accounts.h"
#include <array>
#include <list>

struct AdminConnection {
    int socket = -1;
    uint32_t address = 0;
    std::string received;   // at most ADMIN_FRAME_MOST bytes
    std::string unsent;
    std::string key;   // 32 characters; the client scrambles its login with it
    bool loggedIn = false;
    bool closing = false;   // once all is sent
    bool ended = false;     // the client sends no more
    std::string user;
    uint32_t rights = 0;   // AdminRight
};

inline constexpr size_t ADMIN_FRAME_MOST = 1024;
inline constexpr size_t ADMIN_CONNECTIONS = 32;   // of more, the oldest without a login gives way

class AdminConsole {
public:
    int LoadConfig(std::string_view fileName);   // 0, or -1 when it cannot be read
    int Listen(int port);                        // 0, or -1 with a line in the log
    void Poll();
    void Shutdown();
    int Port() const;   // 0: it does not listen
    size_t Connections() const { return connections_.size(); }

private:
    void Accept();
    void Serve(AdminConnection* connection);
    bool ProcessFrame(AdminConnection* connection);
    void Login(AdminConnection* connection, std::string_view payload);
    void ExecuteCommand(AdminConnection* connection, std::string_view line);
    void SendText(AdminConnection* connection, std::string_view text);
    void SendBytes(AdminConnection* connection, std::string_view bytes);

    int listener_ = -1;
    std::list<AdminConnection> connections_;   // in the order in which they came
    AdminAccounts accounts_;
    TextLog log_{"admin_log.txt"};
};
extern AdminConsole admin_Console;
