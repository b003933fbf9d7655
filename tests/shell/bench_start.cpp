// What a player waits for, in a program that has just started: its main menu, and a mission that they click on. The
// program is a process of its own with a first start's settings at 1280 x 720, but no intro.
#include "core/input/mouse.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "menu/core/gamemenu.h"
#include "menu/widgets/lists/list.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/menus.h"
#include "shell/start/startup.h"
#include "support/bench/frametime.h"
#include "support/bench/fresh.h"
#include "support/game.h"
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <ctime>
#include <sys/wait.h>
#include <unistd.h>

static constexpr char VARIABLE[] = "TARNWATCH_FRESH";   // the pipe's end and the mission's row; -1: none

namespace {

struct Moment {
    double wall, processor;   // seconds
};
struct Moments {
    Moment menu, click, mission;
};

// --- In the program

struct {
    int pipe = -1, row = 0, frames = 0;
    void (*drawMenu)() = nullptr;
    void (*drawMission)() = nullptr;
    Moments at{};
} fresh;

double Seconds(clockid_t clock) {
    timespec t;
    clock_gettime(clock, &t);
    return static_cast<double>(t.tv_sec) + 1e-9 * static_cast<double>(t.tv_nsec);
}
Moment Now() { return {Seconds(CLOCK_MONOTONIC), Seconds(CLOCK_PROCESS_CPUTIME_ID)}; }

void Finish() {
    Ghw::IssueGpuFence();
    while (!Ghw::WaitForGpu()) std::this_thread::sleep_for(std::chrono::microseconds(20));
}

void Click(MenuPoint at) {
    MenuPoint pixel = mnu_Menu->GetScale().ToScreen(at);
    mouse_OnInput({.action = MouseAction::Move, .x = pixel.x, .y = pixel.y, .dx = 1});
    for (MouseAction action : {MouseAction::Press, MouseAction::Release})
        mouse_OnInput({.action = action, .x = pixel.x, .y = pixel.y, .button = 1, .clicks = 1});
}
MenuPoint Middle(std::string_view window) {
    MenuRect rect = mnu_Menu->Find<_Window>({}, window)->GetScreenRect();
    return {rect.left + rect.Width() / 2, rect.top + rect.Height() / 2};
}

void Tell() {
    bool told = write(fresh.pipe, &fresh.at, sizeof fresh.at) == sizeof fresh.at;
    _exit(told ? EXIT_SUCCESS : EXIT_FAILURE);
}

void DrawMenu() {
    fresh.drawMenu();
    if (++fresh.frames == 1) {
        Finish();
        fresh.at.menu = Now();
        if (fresh.row < 0) Tell();
    }
    if (fresh.frames == 30) Click(Middle("PLAY_ALONE"));
    if (fresh.frames == 60) {
        auto* list = mnu_Menu->Find<_ListWnd>({}, "IA_LIST");
        MenuRect rect = list->GetScreenRect();
        Click({rect.left + 20, rect.top + rect.Height() * (2 * fresh.row + 1) / (2 * list->GetRowCount())});
    }
    if (fresh.frames == 90) fresh.at.click = Now(), Click(Middle("ACCEPT"));
}

void DrawMission() {
    bool black = game_Session.black_frames > 0;
    fresh.drawMission();
    if (black) return;
    Finish();
    fresh.at.mission = Now();
    Tell();
}

}   // namespace

void fresh_Run() {
    const char* order = std::getenv(VARIABLE);
    if (!order || std::sscanf(order, "%d %d", &fresh.pipe, &fresh.row) != 2) return;
    fresh.drawMenu = std::exchange(menus_MainMenu.draw, DrawMenu);
    fresh.drawMission = std::exchange(loop_State.draw, DrawMission);
    int status = EXIT_SUCCESS;
    if (!main_StartUp({"/w", "/MANY"}, &status) || !main_OpenWindow()) _exit(EXIT_FAILURE);
    main_OpenModules();
    state_Run(&menus_MainMenu);
    _exit(EXIT_FAILURE);
}

// --- In the benchmark

static bool RunFresh(int row, Moments* out) {
    int ends[2];
    if (pipe(ends) != 0) return false;
    std::string order = std::to_string(ends[1]) + " " + std::to_string(row);
    int id = fork();
    if (id == 0) {
        setenv(VARIABLE, order.c_str(), 1);
        execl("/proc/self/exe", "benches", nullptr);
        _exit(EXIT_FAILURE);
    }
    close(ends[1]);
    bool told = read(ends[0], out, sizeof *out) == sizeof *out;
    close(ends[0]);
    waitpid(id, nullptr, 0);
    return told;
}

static void WriteSettings() {
    cfg_Settings = test_FirstSettings();
    cfg_SaveGameCfg();
}

static void StartToMenu(benchmark::State& state) {
    WriteSettings();
    double processor = 0;
    for (auto _ : state) {
        double start = Seconds(CLOCK_MONOTONIC);
        Moments at;
        if (!RunFresh(/*row=*/-1, &at)) return state.SkipWithError("the program does not start");
        state.SetIterationTime(at.menu.wall - start);
        processor += at.menu.processor;
    }
    state.counters["cpu_ms"] = 1000 * processor / static_cast<double>(state.iterations());
}

static void ClickToMission(benchmark::State& state, int row) {
    WriteSettings();
    double processor = 0;
    for (auto _ : state) {
        Moments at;
        if (!RunFresh(row, &at)) return state.SkipWithError("the mission does not start");
        state.SetIterationTime(at.mission.wall - at.click.wall);
        processor += at.mission.processor - at.click.processor;
    }
    state.counters["cpu_ms"] = 1000 * processor / static_cast<double>(state.iterations());
}

static void InMilliseconds(benchmark::internal::Benchmark* b) {
    b->Unit(benchmark::kMillisecond)->Iterations(5)->UseManualTime();
}
BENCHMARK(StartToMenu)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(ClickToMission, first, 0)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(ClickToMission, second, 1)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(ClickToMission, third, 2)->Apply(InMilliseconds);
BENCHMARK_CAPTURE(ClickToMission, island, 3)->Apply(InMilliseconds);
