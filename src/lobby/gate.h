// The gateway's query: learns where the online service's lobby is, once in a run, into lobby_Gate. A worker asks;
// whoever started it calls ParseGateReply in every tick until the state is no longer GATE_ASKING.
#pragma once
#include <string>

enum GateState {
    GATE_IDLE = 0,
    GATE_ASKING = 1,
    GATE_DONE = 2,
    GATE_FAILED = -1,   // also: no answer within 10 s
    GATE_NO_WORKER = -2,
    GATE_NO_HOST = -3,   // these five stay until the program ends
    GATE_NO_PORT = -4,
    GATE_NO_TAG = -5,
    GATE_NO_SOCKET = -6,
    GATE_NOT_STARTED = -7,
    GATE_WORKER_FAILED = -8,
    GATE_BAD_REPLY = -9,
};

// Whom to ask, and how this program names itself there.
struct QZUClientGateManager {
    GateState state = GATE_IDLE;
    std::string host = "127.0.0.1";
    int port = 7597;
    std::string tag;   // of "gt.ssc", or the usual one
};
extern QZUClientGateManager lobby_GateManager;

namespace QZUClientManager {

void LoadGateTag();      // at start-up; the overrides of the command line and of "_devzell.txt", too
int StartGateQuery();    // 0, or the state that says why not
void ParseGateReply();   // one look
void StopGateQuery();
int RunGateQuery();   // from start to end, for a server. 0 or -1
bool HasGateInfo();   // with the lobby's name, which hosting needs

void SetStartUrlTemplate(const std::string& text);
void UpdateWebUrls();   // lobby_Gate.start_url anew
std::string BuildWebUrl(std::string text);

}   // namespace QZUClientManager
