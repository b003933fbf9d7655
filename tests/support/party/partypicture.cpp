#include "support/party/partypicture.h"
#include "game/game.h"
#include "game/state.h"
#include "gfx/ghw/frame/scene.h"

static std::string DrawFrame(int width, int height) {
    std::string pixels(static_cast<size_t>(width * height) * 4, '\0');
    game_Session.black_frames = 0;
    for (int i = 0; i < 3; ++i) state_GetCurrent()->draw();   // textures come in the first ones
    GpuRect all{0, 0, width, height};
    Ghw::ReadBackBuffer(&all, reinterpret_cast<uint32_t*>(pixels.data()), width * height, 1);
    return pixels;
}

void party_DrawInto(Picture* sheet, int left, int top, PartyMember& member, int width, int height) {
    std::string pixels = member.Ask([](int w, int h) { return DrawFrame(w, h); }, width, height);
    auto row = static_cast<size_t>(width) * 4;
    if (pixels.size() < row * static_cast<size_t>(height)) return;   // it has ended
    for (int y = 0; y < height; ++y)
        std::memcpy(&sheet->pixels[static_cast<size_t>((top + y) * sheet->width + left)],
                    &pixels[static_cast<size_t>(y) * row], row);
}
