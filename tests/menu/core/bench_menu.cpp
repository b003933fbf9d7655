// How fast menus load, run and draw.
#include "core/text/format.h"
#include "gfx/ghw/ghw_scenes.h"
#include "menu/videos/videoplayer.h"
#include "support/gpu/muted_gpu.h"
#include "support/menu.h"
#include <benchmark/benchmark.h>
#include <thread>

// Our own share of a tick and a frame: every class of window, with 2,000 rows in the table.
static void MenuUpdateAndDraw(benchmark::State& state) {
    // Made before the device, so that it is in place when the device starts and outlives it at the
    // end.
    MutedGpu muted;
    RealGhw device(1024, 768);
    TestMenu menu(1024, 768);
    menu.Open("S", test_EveryWindow(2000));
    menu.Move(100, 270);
    for (auto _ : state) {
        menu->Update();
        Ghw::BeginScene();
        menu->Draw();
        Ghw::EndScene();
    }
}
BENCHMARK(MenuUpdateAndDraw)->Unit(benchmark::kMillisecond);

// The handlers are added as a screen adds them: when it hears that it has been loaded.
static void MenuLoad500WindowsWith100Handlers(benchmark::State& state) {
    std::string buttons = "<FONT><NAME>Arial22</NAME></FONT>";
    for (int i = 0; i < 500; ++i)
        buttons += test_Window("BUTTON", text_Format("BUTTON_%d", i), {0, i, 100, i + 20},
                               "%LOOK%<STRING JUSTIFY=CENTER>A button</STRING>");
    for (auto _ : state) {
        // The clock stands still while the menu, its style and its font are set up, and again
        // while the menu is destroyed at the inner brace. What is measured is Load with the
        // handlers it sets going.
        state.PauseTiming();
        {
            TestMenu menu;
            menu->ParseStyleText("LOOK <APPEARANCE STATE=DEFAULT TYPE=IMAGE>test_cells.png</APPEARANCE>"
                                 "<APPEARANCE STATE=MOUSEOVER TYPE=COLOR>FF405060</APPEARANCE>");
            FontCache_Load("Arial22");
            // On any other event the loop ends at once. On the loaded event it takes every fifth
            // button, BUTTON_0 to BUTTON_495, which makes the 100 handlers.
            menu->AddHandler([](ListenerEvent event, const MenuEventData&, int) {
                for (int i = 0; i < 100 && event == MENU_SCREEN_LOADED; ++i)
                    mnu_Menu->AddHandler("S", text_Format("BUTTON_%d", 5 * i), HEAR_PRESS,
                                         [](MenuEvent, const WindowEvent&, int) {});
            });
            state.ResumeTiming();
            menu.Load("S", test_Window("PLAIN", "MAIN", {0, 0, 800, 600}, buttons));
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}
BENCHMARK(MenuLoad500WindowsWith100Handlers)->Unit(benchmark::kMillisecond);

// Whole frames on the real device.
static void MenuMainAt1920x1080(benchmark::State& state) {
    RealGhw device(1920, 1080);
    TestMenu menu(1920, 1080);
    menu->LoadStyleFile("menu_style.mns");
    menu->LoadScreenFile("main.mnu");
    if (menu->ActivateScreen("STARTUP", PUSH_HISTORY) != MENU_OK) return state.SkipWithError("no main menu");
    for (auto _ : state) {
        menu->Update();
        Ghw::BeginScene();
        Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        menu->Draw();
        Ghw::EndScene();
        Ghw::Present();
        // Waits until the GPU has finished the frame. Otherwise the loop would measure how fast
        // frames can be queued, and the rate below would be too high.
        Ghw::IssueGpuFence();
        while (!Ghw::WaitForGpu()) std::this_thread::yield();
    }
    state.counters["frames"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}
BENCHMARK(MenuMainAt1920x1080)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()->Iterations(120);

// A frame of a large video: decoded, turned into colours, uploaded and drawn.
static void MenuVideoFrame1280x720(benchmark::State& state) {
    constexpr int WIDTH = 1280, HEIGHT = 720, FRAMES = 50;
    VideoEncoder encoder(WIDTH, HEIGHT, 25, 4000);
    VideoPicture picture{WIDTH, HEIGHT, std::vector<uint32_t>(WIDTH * HEIGHT)};
    std::vector<Bytes> frames;
    for (uint32_t i = 0; i < FRAMES; ++i) {
        // A grey ramp across the picture, moved by three pixels with each frame, and a green one
        // down it. At pixel 600 of frame 2 the grey is 606 / 6 = 101, or 0x656565, and row 0 adds
        // no green. As the ramp moves, the encoder cannot get by with repeating a still picture.
        for (uint32_t at = 0; at < picture.pixels.size(); ++at)
            picture.pixels[at] = (at + 3 * i) % WIDTH / 6 * 0x010101 + at / WIDTH / 4 * 0x100;
        frames.push_back(encoder.Encode(picture));
    }
    file_Replace("bench.ivf", ivf_Write(WIDTH, HEIGHT, 25, frames));
    RealGhw device(WIDTH, HEIGHT);
    VideoPlayer player;
    if (!player.Open("bench.ivf")) return state.SkipWithError("no video");
    player.SetLooping(true);
    // 40 ms is one frame at 25 frames a second, so each round has a new one to decode. Looping
    // lets the rounds go on past the 50 frames in the file.
    for (uint32_t now = 0; auto _ : state) {
        player.Advance(now += 40);
        Ghw::BeginScene();
        player.Draw({0, 0, WIDTH, HEIGHT});
        Ghw::EndScene();
    }
}
BENCHMARK(MenuVideoFrame1280x720)->Unit(benchmark::kMillisecond);
