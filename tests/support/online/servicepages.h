// The online service's pages, for tests and for trying by hand: a login that lets everybody in, the games that the
// lobby knows, and the links by which a player hosts one or joins it. `Tick` does the work, after the service's own.
//
//     TestService service;
//     ServicePages pages(&service);
//     party.onTick = [&] { service.Tick(); pages.Tick(); };
#pragma once
#include "support/online/scriptedserver.h"
#include "support/online/service.h"

class ServicePages {
public:
    explicit ServicePages(TestService* service);   // whose gateway names them from now on
    void Tick() { server_.Tick(); }
    ScriptedServer& Server() { return server_; }

    std::string join_title;   // in place of the link: "" is the right one

private:
    ScriptedAnswer Answer(std::string_view request);
    ScriptedAnswer LogIn(std::string_view form) const;
    ScriptedAnswer Join(int id, const ServiceVars& cookies) const;
    std::string ListGames() const;

    TestService* service_;
    ScriptedServer server_;
};
