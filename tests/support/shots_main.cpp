// The program that draws the pictures: ./check shots.
#include "core/log/log.h"
#include "gfx/ghw/machine/adapter.h"
#include "support/party/party.h"
#include "support/shots.h"
#include <algorithm>
#include <cstring>
#include <png.h>
#include <string>

// A local static is built on first call, so shots registering from other files during static
// initialisation always find a finished list.
static std::vector<Shot*>& Shots() {
    static std::vector<Shot*> shots;
    return shots;
}

Shot::Shot(const char* shotName, Picture (*drawShot)()) : name(shotName), draw(drawShot) { Shots().push_back(this); }

static bool SavePng(const std::string& path, const Picture& picture) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(picture.width);
    image.height = static_cast<png_uint_32>(picture.height);
    // Three bytes a pixel, lowest first: 0xFF102030 is stored as 30 20 10, and its alpha is
    // dropped. The row stride of 0 given below tells libpng that rows follow each other without
    // padding.
    image.format = PNG_FORMAT_BGR;
    std::vector<uint8_t> rows;
    for (uint32_t p : picture.pixels)
        for (int shift : {0, 8, 16}) rows.push_back(static_cast<uint8_t>(p >> shift));
    return png_image_write_to_file(&image, path.c_str(), 0, rows.data(), 0, nullptr) != 0;
}

// shots FOLDER [card] [NAME...]; with "card" the pictures are NAME_card.png
int main(int argc, char** argv) {
    party_RunMember();
    if (argc < 2) return 2;
    const char* ending = ".png";
    if (argc > 2 && !std::strcmp(argv[2], "card")) {
        Ghw::softwarePassesAsCard = true;
        ending = "_card.png";
        // Moves the folder up over "card", so that argv[1] is the folder again and names start at
        // argv[2] in both forms of the command.
        argv[2] = argv[1];
        ++argv;
        --argc;
    }
    // Registration order across source files is unspecified; sorting makes each run draw in the
    // same order.
    std::sort(Shots().begin(), Shots().end(), [](auto* a, auto* b) { return std::strcmp(a->name, b->name) < 0; });
    int failed = 0;
    for (const Shot* shot : Shots()) {
        bool wanted =
            argc == 2 || std::any_of(argv + 2, argv + argc, [&](auto* s) { return std::strstr(shot->name, s); });
        if (!wanted) continue;
        std::string path = std::string(argv[1]) + "/" + shot->name + ending;
        bool saved = SavePng(path, shot->draw());
        log_Info("%s %s", saved ? "drawn" : "NOT SAVED", path.c_str());
        // A failed save does not stop the others; it only turns the exit code to 1.
        failed += !saved;
    }
    return failed ? 1 : 0;
}
