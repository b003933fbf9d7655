// Writes definitions as ".ptl" text, which reads back into the same definitions.
#include "core/text/format.h"
#include "platform/files/diskfile.h"
#include "worldrender/particles/defs/keys.h"
#include "worldrender/particles/manager.h"
#include "worldrender/particles/particles.h"
#include <span>

namespace {

struct KeyWriter {
    std::FILE* file;
    std::string prefix;

    void Line(const char* key, const std::string& value) {
        std::fprintf(file, "\t%s%s\t= %s;\n", prefix.c_str(), key, value.c_str());
    }
    void Gap() { std::fputs("\n", file); }
    void Key(const char* key, float value) { Line(key, text_Format("%5.3f", value)); }
    void Key(const char* key, int value) { Line(key, text_Format("%d", value)); }
    void Key(const char* key, Vec3 v) { Line(key, text_Format("%5.3f, %5.3f, %5.3f", v.x, v.y, v.z)); }
    void Key(const char* key, uint32_t color) {
        Line(key, text_Format("%u, %u, %u", color >> 16 & 255, color >> 8 & 255, color & 255));
    }
    void Key(const char* key, const ParticleFunc& func) {
        if (func.table.empty()) return;
        Line(key, func.table + (func.modifiers & CURVE_INVERT ? " invert" : "") +
                      (func.modifiers & CURVE_REVERSE ? " reverse" : ""));
    }
};

void WriteKeywords(std::FILE* file, const char* key, uint32_t bits, std::span<const ParticleKeyword> words) {
    if (!bits) return;
    std::fprintf(file, "%s\t=  ", key);
    for (const ParticleKeyword& word : words)
        if (bits & word.bit) std::fprintf(file, "%s ", word.name);
    std::fputs(";\n", file);
}

void WriteGraphic(std::FILE* file, const ParticleGraphic& graphic, int number) {
    // Without the quotes the blend mode would be read as the file's name.
    const char* name = graphic.file.empty() ? "\"\"" : graphic.file.c_str();
    std::fprintf(file, "\tgraphic%d =\t%s, %s;\n", number, name, PTL_BLEND_NAMES[graphic.blend]);
    KeyWriter keys{file, text_Format("g%d_", number)};
    ptl_VisitGraphicKeys(keys, graphic);
}

bool EndBlock(std::FILE* file) {
    std::fputs("\n}\n", file);
    return !std::ferror(file);
}

}   // namespace

bool _ParticleEffectDef::WriteText(std::FILE* file) const {
    std::fprintf(file, "\n[effectdef]\n{\n\tid = %s;\n", id_.c_str());
    size_t count = GetMemberCount();
    if (count) std::fputs("\tpdefs = ", file);
    for (size_t i = 0; i < count; ++i)
        std::fprintf(file, "%s%s", GetMemberName(i).c_str(), i + 1 < count ? ", " : ";\n");
    return EndBlock(file);
}

bool _ParticleTableDef::WriteText(std::FILE* file) const {
    if (variant) return true;
    std::fprintf(file, "\n[tabledef]\n{\n\tid = %s;\n", id_.c_str());
    const uint8_t* entry = entries.data();
    for (int row = 1; row <= TABLE_ROWS; ++row) {
        std::fprintf(file, "\ttl%d = ", row);
        for (int i = 1; i <= TABLE_ROW_VALUES; ++i)
            std::fprintf(file, "%u%s", *entry++, i < TABLE_ROW_VALUES ? ", " : ";\n");
    }
    return EndBlock(file);
}

bool _ParticleDef::WriteText(std::FILE* file) const {
    std::fprintf(file, "\n[particledef]\n{\nid\t= %s;\n", params.id.c_str());
    if (params.has_child) std::fprintf(file, "child_id\t= %s;\n", params.child_id.c_str());
    WriteKeywords(file, "flags", params.flags, PTL_FLAG_WORDS);
    WriteKeywords(file, "move", params.move, PTL_MOVE_WORDS);
    std::fprintf(file, "lod\t= %5.3f;\n\n", params.lod);
    KeyWriter keys{file};
    ptl_VisitKeys(keys, params);
    for (int i = 0; i < params.graphic_count; ++i) WriteGraphic(file, params.graphics[i], i + 1);
    for (int i = 0; i < PTL_COLLIDE_SOUNDS; ++i)
        if (!params.collide_sound[i].empty())
            std::fprintf(file, "collide_sound%d\t= %s;\n", i, params.collide_sound[i].c_str());
    return EndBlock(file);
}

bool ptl_WriteDefinitions(std::string_view path) {
    _ParticleManager* manager = ptl_GetManager();
    std::FILE* file = manager ? disk_Open(path, "wb") : nullptr;
    if (!file) return false;
    bool written = true;
    auto write = [&](const auto& definitions) {
        for (const auto& def : definitions) written &= def->WriteText(file);
    };
    write(manager->library.tables);
    write(manager->library.particles);
    write(manager->library.effects);
    return std::fclose(file) == 0 && written;
}
