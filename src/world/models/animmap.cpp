#include "world/models/animmap.h"
#include "core/files/files.h"
#include "core/files/lastextension.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "render/objects/transformtable.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <array>
#include <memory>

struct AnimMap {
    // The animations of a state stand in the order in which they play; the newest line's plays first.
    struct State {
        std::vector<const BoneAnimation*> animations;
        size_t next = 0;
    };
    std::string name;
    std::array<State, ANIMATION_STATES> states;
    std::vector<std::unique_ptr<AnimChannel>> channels;

    bool Has(int state) const { return !states[static_cast<size_t>(state)].animations.empty(); }
    // The animation that a state plays now; the next start takes the next one.
    const BoneAnimation* Take(int state) {
        State& s = states[Has(state) ? static_cast<size_t>(state) : 0];
        if (s.animations.empty()) return nullptr;
        s.next %= s.animations.size();
        return s.animations[s.next++];
    }
    void Add(int state, const BoneAnimation* animation) {
        State& s = states[static_cast<size_t>(state)];
        if (state == 0) s.animations.clear();
        s.animations.insert(s.animations.begin(), animation);
    }
};

static constexpr int BLEND_TICKS = 10, SLOW_BLEND_TICKS = 15, LOOP_BLEND_TICKS = 8;
static constexpr int FALL_TICKS = 45;   // of the dead, down to the ground
static constexpr float LAST_PHASE = 0.99999f;

static struct {
    bool ready = false;
    std::vector<std::unique_ptr<AnimMap>> maps;
    std::vector<std::unique_ptr<BoneAnimation>> animations;   // one a file, shared by all maps
    AnimChannel* current = nullptr;                           // taken by the next attachment
    const BoneAnimation* fallback = nullptr;
} cache;

// --- Loading -----------------------------------------------------------------------------------------------

static const BoneAnimation* FindAnimation(const std::string& file) {
    for (const auto& a : cache.animations)
        if (name_Same(a->fileName, file)) return a.get();
    BoneAnimation* loaded = bonefile_LoadBonesFile(file);
    if (!loaded) return cache.fallback;
    cache.animations.emplace_back(loaded);
    return loaded;
}

// Puts a channel at the start of its map's state 0, whose bone list its poses use from then on.
static bool StartReset(AnimChannel* channel) {
    const BoneAnimation* reset = channel->map->Take(0);
    if (!reset) return false;
    channel->player = {};
    channel->player.skeleton = reset;
    bone_StartAnimation(&channel->player, &channel->player.current, reset, PLAY_DEFAULTS, 0);
    channel->state = 0;
    channel->animation = reset;
    channel->climbed = 0;
    channel->hands_weight = channel->lying_weight = 0;
    channel->look_weight = 1;
    return true;
}

static AnimChannel* NewChannel(AnimMap* map) {
    auto* channel = map->channels.emplace_back(std::make_unique<AnimChannel>()).get();
    channel->map = map;
    return channel;
}

void animmap_Init() {
    if (!cache.ready) {
        cache.ready = true;
        cache.fallback = FindAnimation("failsafe.bad");
    }
    for (auto& map : cache.maps)
        for (auto& channel : map->channels) StartReset(channel.get());
}

void animmap_Shutdown() {
    for (PersonDcb& person : dcb_People()) person.body_channel = person.upper_channel = nullptr;
    cache = {};
}

int animmap_FindStateByName(std::string_view token) {
    if (token.size() <= 5) return -1;
    std::string_view name = token.substr(5);
    for (int i = 0; i < ANIMATION_STATES; ++i)
        if (name_Same(name, anim_GetStateName(i))) return i;
    return -1;
}

static AnimMap* reading;   // the map whose file ParseASCIIFile reads

static int ReadLine(const AsciiLine* line, int number) {
    if (!line || line->count < 2) return 0;
    int state = animmap_FindStateByName(line->token[0]);
    if (state < 0) {
        log_Problem("%s:%d: unknown animation state \"%s\"", reading->name.c_str(), number, line->token[0]);
        return 0;
    }
    for (int i = 1; i < line->count && line->token[i][0] != '/'; ++i)
        if (const BoneAnimation* animation = FindAnimation(file_SetLastExtension(line->token[i], "bad")))
            reading->Add(state, animation);
    return 0;
}

int animmap_LoadMap(std::string_view name, uint32_t key, AnimChannel** channel) {
    if (channel) *channel = nullptr;
    if (!cache.ready || name.empty()) return 0;
    std::string file = file_SetLastExtension(name, "adm");
    if (!file_ExistsAny(file)) file = "default.adm";

    auto found =
        std::find_if(cache.maps.begin(), cache.maps.end(), [&](auto& map) { return name_Same(map->name, file); });
    AnimMap* map = found != cache.maps.end() ? found->get() : nullptr;
    if (map && !map->channels.empty()) {
        cache.current = map->channels.back().get();
        if (channel) *channel = cache.current;
        return 1;
    }
    int result = 0;
    if (!map) {
        if (!file_ExistsAny(file)) {
            cache.current = nullptr;   // whoever attaches regardless gets nothing, rather than another kind's map
            return 0;
        }
        map = cache.maps.emplace_back(std::make_unique<AnimMap>()).get();
        map->name = file;
        reading = map;
        result = ParseASCIIFile(file, ReadLine, key) == 0;
    }
    cache.current = NewChannel(map);
    StartReset(cache.current);
    if (channel) *channel = cache.current;
    return result;
}

void animmap_FreeChannel(AnimChannel* channel) {
    if (!channel) return;
    if (cache.current == channel) cache.current = nullptr;
    auto& channels = channel->map->channels;
    channels.erase(std::find_if(channels.begin(), channels.end(), [&](auto& c) { return c.get() == channel; }));
}

void animmap_AttachToObject(DCB* object) {
    PersonDcb* person = dcb_AsPerson(object);
    if (!person || !cache.current) return;
    AnimMap* map = cache.current->map;
    auto attach = [&](AnimChannel* channel) -> AnimChannel* {
        if (StartReset(channel)) {
            channel->owner = object;
            return channel;
        }
        animmap_FreeChannel(channel);
        return nullptr;
    };
    person->body_channel = attach(cache.current->owner ? NewChannel(map) : cache.current);
    person->deferred_body = 0;
    person->upper_channel = attach(NewChannel(map));
    person->deferred_upper = 0;
}

void animmap_DetachObject(DCB* object) {
    PersonDcb* person = dcb_AsPerson(object);
    if (!person) return;
    animmap_FreeChannel(person->body_channel);
    animmap_FreeChannel(person->upper_channel);
    person->body_channel = person->upper_channel = nullptr;
}

void animmap_BindModelBones(GpmModel* model) {
    for (RModel& level : model->levels) {
        if (level.transformTag != obj_Tag("bfst")) level.transformTag = obj_Tag("bone");
        RegisterFunction registers;
        obj_FindTypeOps(level.transformTag, &level.draw, &registers);
    }
    model->pose = obj_FindTypeOpC(model->levels[0].transformTag);
}

// --- Playing -----------------------------------------------------------------------------------------------

static void Blend(AnimChannel* channel, const BoneAnimation* animation, int ticks, uint32_t startFrame) {
    bone_BlendTo(&channel->player, animation, ticks, startFrame, PLAY_DEFAULTS);
    channel->animation = animation;
}

static void Advance(AnimChannel* channel, AnimPlay* play) {
    if (!play->animation || play->flags & PLAY_ENDED) return;
    play->phase += play->rate;
    if (play->phase < 1) return;
    if (!(play->flags & PLAY_LOOP)) {
        play->phase = LAST_PHASE;
        play->flags |= PLAY_ENDED | (play->flags & PLAY_HOLD_ASKED ? uint32_t{PLAY_HELD} : 0);
        return;
    }
    play->phase -= 1;
    if (play->flags & PLAY_HOLD_ASKED) {
        play->flags |= PLAY_HELD;
        play->phase = LAST_PHASE;
    } else if (play == &channel->player.current && !channel->player.pending.animation) {
        // Once round: the state's next animation takes its turn.
        const BoneAnimation* next = channel->map->Take(channel->state);
        if (next != channel->animation) Blend(channel, next, LOOP_BLEND_TICKS, 0);
    }
}

void animmap_AdvanceWeaponAnim(AnimChannel* channel) {
    BonePlayer& player = channel->player;
    if (!player.pending.animation) {
        Advance(channel, &player.current);
        return;
    }
    Advance(channel, &player.pending);
    Advance(channel, &player.current);
    player.blendFraction += player.blendStep;
    if (--player.blendTicks <= 0) {
        player.current = player.pending;
        player.pending = {};
    }
}

void animmap_SetAnimation(AnimChannel* channel, int state) {
    if (state <= 0 || state >= ANIMATION_STATES) return;
    const BoneAnimation* animation = channel->map->Take(state);
    if (!animation) return;
    channel->player.pending = {};   // it would take over in the midst of the new one
    bone_StartAnimation(&channel->player, &channel->player.current, animation, PLAY_DEFAULTS, 0);
    channel->state = state;
    channel->animation = animation;
    channel->lying_weight = 0;
}

int animmap_GetLength(AnimChannel* channel, int state) {
    if (state <= 0 || !animmap_HasState(channel, state)) return 0;
    const BoneAnimation* animation = channel->map->Take(state);
    if (!animation->framesPerSecond) return 0;
    return static_cast<int>(animation->frames * TICKS_PER_REAL_SECOND / animation->framesPerSecond + 0.5) + 1;
}

bool animmap_HasState(const AnimChannel* channel, int state) {
    return state >= 0 && state < ANIMATION_STATES && channel->map->Has(state);
}

// Going down from a run takes a movement of its own, when the map has one.
static int TransitionTo(int from, int to) {
    bool running = from == ANIM_WALK || from == ANIM_RUN_2 || from == ANIM_RUN_3 || from == ANIM_RUN;
    if (running && to == ANIM_PRONE_WALK) return ANIM_RUN_TO_PRONE;
    if (running && to == ANIM_CROUCH_WALK) return ANIM_RUN_TO_CROUCH;
    if (from == ANIM_WALK + 1 && to == ANIM_CROUCH_WALK + 1) return ANIM_RUN_RIGHT_TO_CROUCH;
    if (from == ANIM_WALK + 7 && to == ANIM_CROUCH_WALK + 7) return ANIM_RUN_LEFT_TO_CROUCH;
    return 0;
}

static void AdvanceState(AnimChannel* channel, int32_t* requested, int32_t* deferred, uint32_t startFrame) {
    if (*requested < 0 || *requested >= ANIMATION_STATES) *requested = 0;
    if ((*requested >= ANIM_CLIMB_IDLE && *requested <= ANIM_CLIMB_TOP) ||
        (*requested >= ANIM_DEATH_GRENADE && *requested < ANIM_DEATH_BULLET))
        channel->climbed = 0;

    if (*requested != channel->state) {
        int ticks = anim_BlendsSlowly(*requested) ? SLOW_BLEND_TICKS : BLEND_TICKS;
        int transition = *deferred ? 0 : TransitionTo(channel->state, *requested);
        if (transition && channel->map->Has(transition)) {
            *deferred = *requested;
            *requested = transition;
        }
        Blend(channel, channel->map->Take(*requested), ticks, startFrame);
        channel->state = *requested;
    }
    if (*deferred) {
        AnimPlay& play = channel->player.pending.animation ? channel->player.pending : channel->player.current;
        if (play.flags & PLAY_HELD) {
            *requested = *deferred;
            *deferred = 0;
            play.flags = play.animation->flags & 0xFFFF;
        } else {
            play.flags |= PLAY_HOLD_ASKED;
        }
    }
    animmap_AdvanceWeaponAnim(channel);
}

static void Fade(float* value, bool in, int ticks) {
    float step = 1.0f / static_cast<float>(ticks);
    *value = std::clamp(*value + (in ? step : -step), 0.0f, 1.0f);
}

static bool EndsOnTheGround(int state) {
    bool crawls = state >= ANIM_PRONE_WALK && state < ANIM_PRONE_WALK + 8;
    return crawls || state == ANIM_IDLE_PRONE || state == ANIM_TURN_PRONE || state == ANIM_RUN_TO_PRONE ||
           state >= ANIM_DEATH_FIRE;
}

void animmap_AdvanceObject(AnimMotion* motion, DCB* object) {
    PersonDcb* person = dcb_AsPerson(object);
    if (!person || !person->body_channel) return;
    bool dead = person->flags & DCB_DEAD;
    if (AnimChannel* upper = person->upper_channel) {
        AdvanceState(upper, &person->requested_upper, &person->deferred_upper, 0);
        Fade(&upper->hands_weight, upper->state != ANIM_RESET, BLEND_TICKS);
        Fade(&upper->look_weight, !dead, BLEND_TICKS);
    }
    AnimChannel* body = person->body_channel;
    AdvanceState(body, &person->requested_body, &person->deferred_body, person->start_frame);
    person->start_frame = 0;
    bool lies = EndsOnTheGround(body->state) && person_IsOnBareGround(*person);
    Fade(&body->lying_weight, lies, dead ? FALL_TICKS : BLEND_TICKS);
    if (!motion) return;

    RootMotion sample = bone_SampleMotion(body->player);
    motion->forward = static_cast<Fixed>(sample.z * 32768);
    motion->right = static_cast<Fixed>(sample.x * 32768);
    motion->up = static_cast<Fixed>(sample.y * 32768);
    motion->height = static_cast<Fixed>(sample.a * 65536);
    motion->ground = 0x2000 + static_cast<Fixed>(sample.b * 65536);
    motion->flags = sample.flags;
    if (body->climbed) motion->up = motion->height - body->climbed;
    body->climbed = motion->height;
}
