#include "worldrender/particles/defs/reader.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "worldrender/particles/defs/values.h"
#include <algorithm>
#include <cstdlib>

static constexpr size_t SOUND_NAME_LENGTH = 31, FILE_NAME_LENGTH = 323;
static constexpr std::string_view END_MARK = "[tabledef_edithandles]";   // an editor's notes follow
static constexpr std::string_view SOUND_KEY = "collide_sound", GRAPHIC_KEY = "graphic";

void ParticleReader::BeginFile(std::string_view name) {
    file_ = name;
    faulty_ = false;
    if (!IsBlockOpen()) section_ = NO_SECTION;
}

void ParticleReader::Fault(const char* what) {
    if (!faulty_) library_.ReportFault(text_Format("%s:%d: %s", file_.c_str(), line_, what));
    faulty_ = true;
}

int ParticleReader::ptl_ParseLine(const AsciiLine* line, int number) {
    if (!line) {
        if (IsBlockOpen()) Fault("the last block is not closed");
        return 1;
    }
    line_ = number;
    std::string_view key = line->token[0];
    if (name_Same(key, END_MARK) || key.find(END_MARK) != key.npos) return 1;

    LineValues values(*line);
    if (name_Same(key, "[effectdef]")) {
        section_ = EFFECT;
    } else if (name_Same(key, "[particledef]")) {
        section_ = PARTICLE;
    } else if (name_Same(key, "[tabledef]")) {
        section_ = TABLE;
    } else if (section_ == EFFECT) {
        EffectLine(key, values);
    } else if (section_ == PARTICLE) {
        ParticleLine(key, values);
    } else if (section_ == TABLE) {
        TableLine(key, values);
    } else {
        Fault("a line stands before the first section; the file is not read");
        return 1;
    }
    if (values.fault) Fault(values.fault);
    return 0;
}

// --- Effects

void ParticleReader::EffectLine(std::string_view key, LineValues& values) {
    if (name_Same(key, "id")) {
        values.ReadText(&effect_id_, PTL_NAME_LENGTH);
    } else if (name_Same(key, "pdefs")) {
        std::vector<std::string> names;
        for (std::string name; values.ReadText(&name, PTL_NAME_LENGTH);) names.push_back(name);
        effect_ = std::make_unique<_ParticleEffectDef>(effect_id_, library_);
        effect_->SetMemberNames(std::move(names));
        effect_->SetSourceName(file_, line_);
    } else if (key == "}" && effect_) {
        library_.Add(std::move(effect_));
    }
}

// --- Tables

void ParticleReader::TableLine(std::string_view key, LineValues& values) {
    if (key == "{") {
        table_ = std::make_unique<_ParticleTableDef>(library_);
        table_->SetSourceName(file_, line_);
        table_filled_ = 0;
        table_rows_ = 0;
        return;
    }
    bool isId = name_Same(key, "id"), isRow = key.find('t') != key.npos;
    if (!table_) {
        if (isId || isRow) Fault("a table's line stands outside a block");
    } else if (key == "}") {
        library_.Add(std::move(table_));
    } else if (isId) {
        table_rows_ = 0;
        if (std::string id; values.ReadText(&id, PTL_NAME_LENGTH)) table_->SetId(id);
    } else if (isRow && table_rows_ < TABLE_ROWS) {
        ++table_rows_;
        for (int i = 0, value = 0; i < TABLE_ROW_VALUES && values.Read(&value); ++i) {
            if (table_filled_ == CURVE_ENTRIES) return Fault("a table has more than 256 values");
            table_->entries[table_filled_++] = static_cast<uint8_t>(value);
        }
    }
}

// --- Particles

namespace {

// Reads the line into the field of its key.
struct KeyReader {
    std::string_view key;
    LineValues& values;
    int* last_color;
    bool done = false;

    bool Takes(const char* name) {
        if (done || !name_Same(key, name)) return false;
        done = true;
        return true;
    }
    void Gap() {}
    void Key(const char* name, auto& field) {
        if (Takes(name)) values.Read(&field);
    }
    void Key(const char* name, uint32_t& color) {
        if (!Takes(name)) return;
        color = 0;
        for (int i = 0; i < 3; ++i) {
            values.Read(&last_color[i]);
            color = color << 8 | (last_color[i] & 255);
        }
    }
};

bool IsGraphicNumber(char c) { return c >= '1' && c < '1' + PTL_GRAPHICS; }

}   // namespace

void ParticleReader::ParticleLine(std::string_view key, LineValues& values) {
    bool graphicLine =
        name_Begins(key, GRAPHIC_KEY) && key.size() == GRAPHIC_KEY.size() + 1 && IsGraphicNumber(key.back());
    bool graphicKey = key.size() > 3 && name_Lower(key[0]) == 'g' && IsGraphicNumber(key[1]) && key[2] == '_';
    if (key == "{") {
        graphics_ = 0;
    } else if (key == "}") {
        EndParticle();
    } else if (name_Same(key, "id")) {
        std::string id;
        if (!values.ReadText(&id, PTL_NAME_LENGTH)) return;
        params_ = {};
        params_.id = id;
        particle_ = std::make_unique<_ParticleDef>(library_);
        particle_->SetSourceName(file_, line_);
    } else if (graphicLine) {
        GraphicLine(/*first=*/key.back() == '1', values);
    } else if (graphicKey) {
        GraphicKey(key.substr(3), values);
    } else {
        ParticleKey(key, values);
    }
}

void ParticleReader::ParticleKey(std::string_view key, LineValues& values) {
    ParticleParams& p = params_;
    if (name_Same(key, "child_id")) {
        p.has_child |= values.ReadText(&p.child_id, PTL_NAME_LENGTH);
    } else if (name_Same(key, "flags")) {
        p.flags = values.ReadKeywords(PTL_FLAG_WORDS);
    } else if (name_Same(key, "move")) {
        p.move = values.ReadKeywords(PTL_MOVE_WORDS);
    } else if (name_Begins(key, SOUND_KEY)) {
        long long number = std::strtoll(std::string(key.substr(SOUND_KEY.size())).c_str(), nullptr, 10);
        if (number >= 0 && number < PTL_COLLIDE_SOUNDS) values.ReadText(&p.collide_sound[number], SOUND_NAME_LENGTH);
    } else {
        KeyReader reader{key, values, color_};
        ptl_VisitKeys(reader, p);
        if (p.emit_maxoverride < 0) Fault("emit_maxoverride is negative, and counts as 0");
        if (p.emit_rate < 0) Fault("emit_rate is negative, and counts as 0");
        p.emit_maxoverride = std::max(p.emit_maxoverride, 0);
        p.emit_rate = std::max(p.emit_rate, 0.0f);
        p.emit_burst = std::max(p.emit_burst, 1);
    }
}

// The number in the key only tells the first graphic from a further one.
void ParticleReader::GraphicLine(bool first, LineValues& values) {
    graphics_ = first ? 1 : std::min(graphics_ + 1, PTL_GRAPHICS);
    params_.graphic_count = graphics_;
    ParticleGraphic& graphic = params_.graphics[graphics_ - 1];
    values.ReadText(&graphic.file, FILE_NAME_LENGTH);
    graphic.blend = values.ReadBlend();
    static_cast<ParticleLook&>(graphic) = params_;
    graphic.flip_frames = 1;
}

void ParticleReader::GraphicKey(std::string_view key, LineValues& values) {
    ParticleGraphic& graphic = params_.graphics[std::max(graphics_ - 1, 0)];
    KeyReader reader{key, values, color_};
    ptl_VisitGraphicKeys(reader, graphic);
    int frames = std::clamp(graphic.flip_frames, 1, PTL_FLIP_FRAMES);
    if (frames != graphic.flip_frames) Fault("flip_frames must lie between 1 and 16");
    graphic.flip_frames = frames;
}

void ParticleReader::EndParticle() {
    if (!particle_) return Fault("a particle definition has no id, and is left out");
    particle_->SetParams(params_);
    if (!particle_->system_class) Fault("no particle system supports these flags and moves");
    library_.Add(std::move(particle_));
}
