// Finds hosts for a client connection: asks at a steady interval, by broadcast over a range of ports, at single
// targets or in this process, and keeps a list of the sessions that answer. Asks with NP_SEND while it is active,
// whatever state the connection is in.
// The game itself does not call FindSession.
#pragma once
#include "vexa/np/protocol.h"
#include <list>

// Kept at a time: anyone may answer, and one machine with thousands of games must leave room for the others'.
inline constexpr size_t NP_SESSIONS_MOST = 1024, NP_SESSIONS_EACH = 100;

struct VexaNPSession {
    int32_t id;
    uint32_t address;
    int port;
    VexaNPSessionInfo info;
    uint32_t firstSeen, lastSeen;   // ticks
};

struct VexaNPEnumeratorTarget {
    uint32_t address;
    int port;
    std::string text;   // of both
    uint32_t tag = 0;
};

struct VexaNPEnumerator {
    static VexaNPEnumerator* Create(VexaNPConnection* connection);   // takes the place of an older one
    static void Destroy(VexaNPEnumerator** enumerator);

    // ---- Set by the owner ----

    uint32_t address = 0;   // 0xFFFFFFFF for a broadcast
    int firstPort = 0, lastPort = 65535, portStep = 1;
    int interval = 2000;    // milliseconds
    int lifetime = 10000;   // without an answer; negative: for ever
    std::function<void(VexaNPSession*)> onFound, onRemoved;
    uint32_t pingMode = 0;       // not 0: hosts of every version answer
    bool local = false;          // asks only in this process, and calls nobody back
    bool useTargets = false;     // asks the targets, and hears only them ...
    bool broadcastToo = false;   // ... or also the ports above, and hears anyone
    uint32_t tag = 0;            // comes back with the answers to broadcasts; not 0: no others count

    void Start();
    void Stop() { active = false; }   // the sessions stay
    void PurgeSessions();
    const std::list<VexaNPSession>& Sessions() const { return sessions_; }
    VexaNPSession* FindSession(int32_t id);
    VexaNPSession* FindSessionByAddress(uint32_t address, int port);
    VexaNPEnumeratorTarget* AddTarget(uint32_t address, int port);   // or the one that is there
    VexaNPEnumeratorTarget* FindTarget(uint32_t address, int port);
    void ClearTargets() { targets_.clear(); }

    // ---- For the library ----

    bool active = false;
    uint32_t started = 0;   // tick
    void Ask(uint32_t now);
    void OnReply(uint32_t from, int port, const VexaNPSessionInfo& info);
    void ForgetSilent(uint32_t now);

    explicit VexaNPEnumerator(VexaNPConnection* connection) : connection_(connection) {}

private:
    void SendEnumRequest(uint32_t to, int port, uint32_t requestTag);
    void SendJunctionProbe();
    void Forget(std::list<VexaNPSession>::iterator session);

    VexaNPConnection* connection_;
    bool asked_ = false;
    uint32_t lastAsked_ = 0;
    std::list<VexaNPEnumeratorTarget> targets_;
    std::list<VexaNPSession> sessions_;
    int32_t lastId_ = 0;
};
