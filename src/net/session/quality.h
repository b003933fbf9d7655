// The network quality meter: one level for how well the game runs, from the frame rate, the latency and the packets
// that fail, on the server over its players, on a client over their own line. And the state of the icons that show it:
// hud/overlays/neticons.h draws them.
#pragma once
#include <array>
#include <cstdint>

enum NetQualityLevel { QUALITY_UNKNOWN, QUALITY_GOOD, QUALITY_FAIR, QUALITY_POOR };

// Of the server or of the client. Each measure goes from 0 (none) or 1 (best) to 255.
struct NetQualitySide {
    enum Measure { FRAMES, LATENCY, PROBLEMS, MEASURES };
    static constexpr int SAMPLES = 5;

    std::array<std::array<int, SAMPLES>, MEASURES> ring = {};
    int next = 0;
    std::array<int, MEASURES> averages = {};
    int value = 0;   // the worst of them
};

struct NetQualityMeter {
    int level = QUALITY_UNKNOWN;
    int value = 0;
    int override_value = -1;   // in place of both sides' values
    NetQualitySide server, client;
};
extern NetQualityMeter net_Quality;

enum NetProblem { PROBLEM_SENDING = 1, PROBLEM_RECEIVING = 2, PROBLEM_BOTH = 3, PROBLEMS_FORGOTTEN = 4 };

struct NetIcon {
    int level = 0;
    std::array<int, 3> level_alphas = {};
    int problems = 0;   // a sum of the first two NetProblem
    int problem_ticks = 0, problem_alpha = 0;
    int blink_ticks = 0;
    bool blink = false;
    uint32_t quiet_until = 0;   // milliseconds of the system; 0: it tells of problems
    int lobby_alpha = 0, lobby_ticks = 0;
    bool lobby_blink = false;
};
extern NetIcon net_Icon;

void net_ResetQualityMeter();
void net_ResetNetIcon();

void net_UpdateQuality();   // once a second
void net_SetNetIconLevel(int level);
void net_FadeNetIcon();   // once a tick
void net_ReportNetProblem(NetProblem problem);

void net_AddClientLatency(int milliseconds);   // of an answered ping
void net_CountClientProblem();                 // a packet that failed
