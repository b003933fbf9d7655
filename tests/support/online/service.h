// The online service for tests, on this machine: its gateway, its lobby and the host that takes statistics reports. It
// knows no accounts: everybody may come in, and each lobby hears what the test has it do. `Tick` does the work.
//
//     TestService service;
//     party.onTick = [&] { service.Tick(); };
//     PartyMember& host = party.Start("Host", {.files = {service.Marker()}});
//
// ./check service runs it alone, for trying by hand.
#pragma once
#include "core/text/names.h"
#include "support/online/gateway.h"
#include "vexa/np/connection.h"
#include "vexa/service/statement.h"
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <set>

using ServiceVars = std::map<std::string, std::string, NameOrder>;

// One program that is connected.
struct ServiceVisitor {
    VexaNPConnection* connection = nullptr;
    ServiceVars identity;   // that it brought along
    ServiceVars cookies;
    bool verified = false, hosts = false, plays = false;

    // Of the game that it hosts
    ServiceVars setup, game;
    std::map<int, ServiceVars> players;   // by their slots
    std::set<std::string> tickets;        // that were given to players who want to join, and not shown yet

    std::string Place() const;   // "127.0.0.1:32768": of the game, too
};

class TestService {
public:
    explicit TestService(int gatewayPort = 0);   // 0: a free one
    ~TestService();
    TestService(const TestService&) = delete;
    TestService& operator=(const TestService&) = delete;
    void Tick();

    // "_devzell.txt", which sends a program here.
    std::pair<std::string, std::string> Marker() const;
    std::string GatewayPlace() const;

    void StopLobby();    // everybody is disconnected
    void StartLobby();   // at the same place as before

    // ---- What it does from now on ----

    std::string start_page;                                   // STARTUPURL
    std::string web_domain;                                   // of its pages, "127.0.0.1:8080"
    std::string more_lines;                                   // of the gateway's reply
    std::optional<std::string> reply;                         // the whole reply; "" keeps silent
    bool is_found = true;                                     // the lobby answers who looks for it
    bool verifies = true, lets_in = true;                     // asks who the player is; likes the answer
    bool answers = true;                                      // requests to host, to play and to let somebody in
    int refuse_host = 0, refuse_play = 0, refuse_enter = 0;   // a message code
    bool wants_tickets = false;                               // from each player who joins a game

    // ---- What it says by itself ----

    using Values = std::initializer_list<std::pair<const char*, std::string>>;
    static void Say(const ServiceVisitor& to, const char* statement, Values values = {});
    static void Command(const ServiceVisitor& to, const std::string& line) {
        Say(to, "ServerCommand", {{"Cmd", line}});
    }

    // ---- What it knows ----

    std::list<ServiceVisitor> visitors;
    ServiceVisitor* FindGame(std::string_view serverName = {});   // any, or that one; null: nobody hosts it
    // What the join page gives a player as cookies: PUBNAMEINFO, PUBPCID and PUBJOINTICKET.
    static std::vector<std::pair<std::string, std::string>> MakeTickets(ServiceVisitor* game, const std::string& player,
                                                                        const std::string& account);

    std::vector<std::string> heard;   // "ClientHostUpdate 3": each statement, with how many variables it had
    int CountHeard(std::string_view beginning) const;
    std::vector<std::string> reports;   // to the statistics host, unscrambled

private:
    static void OnMessage(VexaNPConnection* from, ByteReader& body);
    void OnStatement(ServiceVisitor* visitor, const VexaStatementObject& statement);
    void OnHostRequest(ServiceVisitor* visitor, const VexaStatementObject& statement);
    void OnPlayRequest(ServiceVisitor* visitor, const VexaStatementObject& statement);
    void OnEnterRequest(ServiceVisitor* visitor, const VexaStatementObject& statement);
    std::string GatewayReply() const;
    void TakeReports();

    TestGateway gateway_;
    VexaUdpSocket* sink_;
    VexaNPManager* manager_ = nullptr;
    VexaNPProtocol* protocol_ = nullptr;
    int port_ = 0;
};
