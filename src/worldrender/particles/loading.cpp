// Finds and reads the particle files. The first definition of a name wins, so the order counts: the plain files of the
// folder "ptl", then its scrambled ones, each by name, then the archives in the order of their slots.
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/text/ascii.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "platform/files/diskfile.h"
#include "render/manager/manager.h"
#include "worldrender/particles/defs/reader.h"
#include "worldrender/particles/draw/passes.h"
#include "worldrender/particles/manager.h"
#include "worldrender/particles/stock.h"

static constexpr const char *FOLDER = "ptl\\", *PLAIN_EXTENSION = ".ptl";

static AsciiHandler BeginFile(ParticleReader* reader, std::string_view name) {
    reader->BeginFile(name);
    return [reader](const AsciiLine* line, int number) { return reader->ptl_ParseLine(line, number); };
}

// Not through the file layer: with an archive open it does not look at the disk.
static void ReadFolder(ParticleReader* reader, const char* extension, uint32_t key) {
    for (const DiskEntry& entry : disk_List(std::string(FOLDER) + "*" + extension)) {
        std::string path = FOLDER + entry.name;
        Bytes data;
        if (!file_ReadDiskAll(path, &data)) continue;
        std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
        if (text.starts_with(SCRAMBLED_MARK)) {
            text.remove_prefix(SCRAMBLED_MARK.size());
            asc_Descramble(data.data() + SCRAMBLED_MARK.size(), text.size(), key);
        }
        ascii_ParseText(text, BeginFile(reader, path));
        gfx_Manager.RedrawLoadingProgress();
    }
}

static void ReadArchive(ParticleReader* reader, const PffArchive& archive, const char* scrambled, uint32_t key) {
    for (const PffEntry& entry : archive.entries) {
        bool wanted = file_HasExtension(entry.name, PLAIN_EXTENSION) || file_HasExtension(entry.name, scrambled);
        if (entry.inUse && wanted) ParseASCIIFile(entry.name, BeginFile(reader, entry.name), key);
    }
}

int ptl_LoadAll(uint32_t key) {
    if (!ptl_Manager) ptl_Manager = std::make_unique<_ParticleManager>();
    if (ptl_Manager->ready || main_Switches.noParticles) return 0;
    const char* scrambled = game_Facts.scrambled_particles ? ".ptg" : ".ptu";
    ParticleReader reader(ptl_Manager->library);
    ReadFolder(&reader, PLAIN_EXTENSION, key);
    ReadFolder(&reader, scrambled, KEY_PARTICLES);
    for (int slot = 0; slot < PFF_SLOTS; ++slot)
        if (const PffArchive* archive = pff_GetArchive(slot)) ReadArchive(&reader, *archive, scrambled, key);
    gfx_Manager.RedrawLoadingProgress();
    ptl_Manager->ready = true;
    return 0;
}

bool ptl_IsReady() { return ptl_GetManager() != nullptr; }

void ptl_Shutdown() {
    ptl_InvalidateGfx();
    ptl_UnloadGfx();
    ptl_Manager.reset();
    ptl_Stock = {};
}
