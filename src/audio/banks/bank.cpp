#include "audio/banks/bank.h"
#include "audio/banks/sample.h"
#include "audio/mission.h"
#include "audio/mixer/channels.h"
#include "core/memory.h"
#include "core/text/names.h"
#include "platform/system/timer.h"

SndTrigSet* sndtrig_FindSet(std::string_view name, SndTrigBank* bank) {
    if (!bank) return nullptr;
    for (SndTrigSet& set : bank->sets)
        if (name_Same(set.name, name)) return &set;
    return nullptr;
}

SndTrigEntry* sndtrig_FindEntry(std::string_view name, SndTrigBank* bank) {
    if (!bank) return nullptr;
    for (SndTrigEntry& entry : bank->entries)
        if (name_Same(entry.name, name)) return entry.present ? &entry : nullptr;
    return nullptr;
}

int sndtrig_GetEntryVolume(std::string_view name, SndTrigBank* bank) {
    const SndTrigEntry* entry = sndtrig_FindEntry(name, bank);
    return entry ? entry->volume : -1;
}

AudioSample* sndtrig_GetEntrySample(std::string_view name, SndTrigBank* bank) {
    return sndtrig_LoadEntrySample(sndtrig_FindEntry(name, bank));
}

AudioSample* sndtrig_LoadEntrySample(SndTrigEntry* entry) {
    if (!entry) return nullptr;
    if (entry->sample || entry->unloadable || !entry->file_name) return entry->sample;
    entry->sample = snd_LoadSample(entry->file_name);
    entry->unloadable = !entry->sample;
    if (entry->sample) mem_SetBlockId(entry->sample, entry->group);
    return entry->sample;
}

static void FreeSample(SndTrigEntry* entry) {
    entry->sample = aud_FreeSample(entry->sample);
    entry->unloadable = false;
}

static bool FreeIfIdle(SndTrigEntry* entry) {
    bool idle = entry && entry->sample && aud_CountSampleUses(entry->sample) == 0;
    if (idle) FreeSample(entry);
    return idle;
}

void sndtrig_FreeIdleEntrySamples(SndTrigBank* bank) {
    for (SndTrigEntry& entry : bank->entries) FreeIfIdle(&entry);
}

void sndtrig_FreeIdleSamples(SndTrigSet* set, bool force) {
    for (SndTrigLayer& layer : set->layers) {
        if ((layer.flags & LAYER_KEEP) && !force) continue;
        for (SndTrigMember& member : layer.members)
            if (FreeIfIdle(member.entry)) set->last_played_ms = 0;
    }
}

void sndtrig_ExpireBank(SndTrigBank* bank, int seconds) {
    uint32_t now = time_TickMs(), oldest = static_cast<uint32_t>(seconds) * 1000;
    for (SndTrigSet& set : bank->sets)
        if (set.last_played_ms && now - set.last_played_ms > oldest) sndtrig_FreeIdleSamples(&set, /*force=*/false);
    for (SndTrigEntry& entry : bank->entries) entry.unloadable = false;   // perhaps only memory was lacking
}

void sndtrig_FreeEntrySamples(SndTrigBank* bank) {
    for (SndTrigEntry& entry : bank->entries) FreeSample(&entry);
}

void sndtrig_UnloadSamples(SndTrigBank* bank) {
    for (SndTrigSet& set : bank->sets)
        for (SndTrigLayer& layer : set.layers)
            for (SndTrigMember& member : layer.members)
                if (member.entry) FreeSample(member.entry);
}

void sndtrig_FlushBank(SndTrigBank* bank) { sndtrig_FreeEntrySamples(bank); }   // members have only their entries'

void sndtrig_FreeSets(SndTrigBank* bank) {
    sndtrig_UnloadSamples(bank);
    for (SndTrigSet& set : bank->sets) {
        for (SndTrigLayer& layer : set.layers) mem_Free(layer.members.data());
        mem_Free(set.layers.data());
    }
    mem_Free(bank->sets.data());
    bank->sets = {};
}

void sndtrig_CloseBank(SndTrigBank* bank) {
    if (!bank) return;
    sndtrig_FreeSets(bank);
    sndtrig_FreeEntrySamples(bank);
    mem_Free(bank->entries.data());
    mem_Free(bank->triggers.data());
    mem_Free(bank->file_names.data());
    *bank = {};
}
