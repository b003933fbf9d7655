// Reads a mission's plan: names, scenery, goals and events.
#include "core/math/fixed.h"
#include "core/text/format.h"
#include "hud/map/grid.h"
#include "missionplan.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstring>
#include <set>

// A delay shorter than one round is refused by Milliseconds.
static constexpr int ROUND_MS = 64;   // of the events' clock
// The goals' markers become the points of this route, in the order of their lines.
static constexpr int PLAYERS_ROUTE = 120;
// A word's place in this list is the kind that is written into the zone, so the order is part of
// the format and a new word cannot go in between.
static constexpr const char* ZONE_KINDS[] = {"", "health", "mana", "next", "reverb", "location", "music"};

// --- Names

void PlanNames::Add(const Words& line, const std::string& kind, const std::string& name, int32_t number) {
    // All kinds share one map, so an object and a goal cannot have the same name either. The first
    // entry stays as it was, and the line that brings the second fails.
    if (!names_.emplace(name, Named{kind, number}).second) line.Fail("\"%s\" stands twice", name.c_str());
}

// A name that stands for something of another kind counts as absent.
bool PlanNames::Has(const std::string& kind, const std::string& name) const {
    auto found = names_.find(name);
    return found != names_.end() && found->second.kind == kind;
}

// Fail does not return, so the name is sure to be in the map when its number is fetched.
int32_t PlanNames::Find(const Words& line, const std::string& kind, const std::string& name) const {
    if (!Has(kind, name)) line.Fail("there is no %s \"%s\"", kind.c_str(), name.c_str());
    return names_.at(name).number;
}

// The way back from number to name, for Describe. Numbers are unique only within a kind, hence
// both are compared; a number without a name is given as digits.
std::string PlanNames::NameOf(const std::string& kind, int32_t number) const {
    for (const auto& [name, named] : names_)
        if (named.kind == kind && named.number == number) return name;
    return std::to_string(number);
}

// Scripts do not say which kind they mean, so the name alone decides. Variable 7 becomes "V7", an
// object with SSN 7 just "7", and an unknown name gives an empty string, which Resolve takes as a
// failure.
std::string PlanNames::InScript(const std::string& name) const {
    auto found = names_.find(name);
    if (found == names_.end()) return {};
    return (found->second.kind == "variable" ? "V" : "") + std::to_string(found->second.number);
}

// --- What the plan says

MissionPlan::MissionPlan(const MakeSource& source, MarkupMission* mission) : source_(source), mission_(mission) {
    events_.events.emplace_back();   // no waypoint can be completed by event 0, so that one stays empty
    events_.events[0].flags = EVENT_AT_START;
    eventNames_.push_back("(none)");
    Script script(source, {"event"});
    // The first reading gives each name its number and fills the records; events get only their
    // names here. Scenery and objects have to stand above the lines that use them, as those look
    // them up at once.
    script.Run([&](const std::string& what, Words& line) { Declare(what, line); });
    // Events may name others that stand below them.
    script.Run([&](const std::string& what, Words& line) {
        if (what == "event") AddEvent(&script, line);
        while (line.More()) line.Name();
    });
    // With the empty event alone there is nothing to run, so the mission gets a count of 0 and not
    // 1.
    if (events_.events.size() == 1) events_.events.clear();
    mission_->header.event_count = static_cast<int32_t>(events_.events.size());
}

void MissionPlan::Declare(const std::string& what, Words& line) {
    MissionHeader& header = mission_->header;
    if (what == "event") {
        eventNames_.push_back(line.Name());
        // The number is the event's place in eventNames_, where "(none)" holds 0, so the first is
        // 1. AddEvent has to append the events in this same order, or conditions and actions would
        // point at the wrong ones.
        names_.Add(line, "event", eventNames_.back(), static_cast<int32_t>(eventNames_.size() - 1));
        while (line.More()) line.Name();   // which the second reading takes
    } else if (what == "include") {
        // The name is sought from the folder of the plan that includes it, not from where the tool
        // runs.
        MakeSource folder{std::filesystem::path(source_.path).parent_path().string(), source_.file.parent_path()};
        MakeSource other = make_Below(folder, line.Name() + ".plan");
        // The included lines go into this same plan, so its names, groups and counters run on, and
        // a name used in both files fails as a double.
        Script(other, {}).Run([&](const std::string& word, Words& inside) { Declare(word, inside); });
    } else if (what == "scenery") {
        AddScenery(line);
    } else if (what == "saves") {
        header.saves = static_cast<uint8_t>(line.Number());
    } else if (what == "sun" || what == "moon") {
        SetSky(line, what == "moon");
    } else if (what == "minutes") {
        header.time_limit = static_cast<int16_t>(line.Number());
    } else if (what == "object" || what == "route" || what == "variable") {
        std::string name = line.Name();
        names_.Add(line, what, name, static_cast<int32_t>(line.Number()));
        // Called only for its check: a name for an SSN that no object has fails here, not later
        // where it is used.
        if (what == "object") Record(line, names_.Find(line, what, name));   // which has to be there
    } else if (what == "marker") {
        std::string name = line.Name();
        MissionObjectRecord& marker = Record(line, static_cast<int>(line.Number()));
        // Markers count from 1. The number goes into the record as well as under the name, so that
        // both agree.
        names_.Add(line, what, name, marker.route_point = ++markers_);
        // Copies at most one byte less than the field holds; a longer name is cut.
        if (line.More()) std::strncpy(marker.effect, line.Name().c_str(), sizeof marker.effect - 1);
    } else if (what == "group") {
        AddGroup(line);
    } else if (what == "armed") {
        AddGuns(line);
    } else if (what == "area" || what == "boundary") {
        AddArea(line, what == "boundary");
    } else if (what == "zone") {
        AddZone(line);
    } else if (what == "goal") {
        AddGoal(line);
    } else if (what == "win" || what == "lose") {
        AddResult(line, what == "win");
    } else {
        line.Fail("a plan has no \"%s\"", what.c_str());
    }
}

// The header has the path of both: where they rise, and how far the sun's leans (env_SetSunPath). It is reckoned from
// where one of them shall stand at the hour of the beginning.
void MissionPlan::SetSky(Words& line, bool moon) {
    // A day is 360 degrees, thus 15 an hour, and time_of_day counts 256ths of an hour. The sun has
    // risen 0 degrees at 6:00 and 90 at noon; the moon goes half a day apart and is highest at
    // midnight. The hour must be in the header before this line is read.
    constexpr float DEGREE = 0.0174533f;
    MissionHeader& header = mission_->header;
    float hour = static_cast<float>(header.time_of_day) / 256, risen = (hour + (moon ? 6 : -6)) * 15 * DEGREE;
    float bearing = line.Number(), lean = moon ? 30 : 20;   // the usual ones
    if (!moon && line.NumberFollows()) {
        // The sine of the height is that of the way risen times the cosine of the lean, solved
        // here for the lean. At noon the way is 90 degrees, so a height of 70 gives a cosine of
        // 0.94 and a lean of 20. A cosine above 1 asks for more height than the hour allows, and a
        // sun that is not up has none.
        float height = line.Number(), highest = std::sin(risen), cosine = std::sin(height * DEGREE) / highest;
        if (height <= 0 || highest <= 0 || cosine > 1)
            line.Fail("at this hour the sun stands at most %.0f degrees high", std::asin(highest) / DEGREE);
        lean = std::max(std::round(std::acos(cosine) / DEGREE), 1.0f);   // 0 is the usual one
        header.sun_parameter = static_cast<int32_t>(lean);
    }
    // How far the body has moved round from where it rose. At noon this is 90 degrees whatever the
    // lean, so a bearing of 180 gives 180 + 90 + 720 = 990, then 270, and 630 is stored. Adding
    // 720 keeps the remainder from going negative for usual bearings, and the last 360 keeps the
    // result from being 0.
    float aside = std::atan2(std::sin(lean * DEGREE), std::cos(risen) * std::cos(lean * DEGREE)) / DEGREE;
    header.sun_angle = static_cast<int32_t>(std::lround(bearing + aside + 720)) % 360 + 360;   // 0 is the usual one
}

// The reference points into the mission's list of objects, so it must not be kept across
// AddScenery, which appends to that list and may move it.
MissionObjectRecord& MissionPlan::Record(Words& line, int ssn) {
    for (MarkupObject& object : mission_->objects)
        if (object.record.ssn == ssn) return object.record;
    line.Fail("no object has the SSN %i", ssn);
}

// The houses and plants, what sounds there, the paths that soldiers know, and where the map's grid begins: of a
// mission, or of a file that is none.
void MissionPlan::AddScenery(Words& line) {
    hasScenery_ = true;
    std::string name = line.Name();
    // A file made as scenery goes before a whole mission of the same name.
    MakeSource source = make_InWorld(source_, name + ".scenery");
    if (!std::filesystem::exists(source.file)) source = make_InWorld(source_, name + ".npj");
    auto higher = static_cast<int>(line.Number(0));
    MarkupMission from;
    if (markup_Read(make_WindowsText(make_ReadLines(source)), &from) != 0)
        line.Fail("%s is no mark-up mission", source.path.c_str());
    // Moves the scenery's SSNs out of the way of the mission's. Route points are SSNs too and have
    // to move along: with 1000 given, object 12 becomes 1012, and so does a point that names it.
    for (MarkupObject& object : from.objects) object.record.ssn += higher;
    for (MissionRoute& route : from.routes)
        for (uint32_t p = 0; p < route.count; ++p) route.points[p] += static_cast<uint32_t>(higher);
    // `used` has the SSNs already taken, also by scenery added earlier; `points` has those that
    // the copied routes need, whose objects must come along whatever they are.
    std::set<int> used, points;
    bool hasOrigin = false;
    for (const MarkupObject& object : mission_->objects) {
        used.insert(object.record.ssn);
        hasOrigin |= object.record.type == hud_GridOriginItemId;
    }
    for (int i = 0; i < MISSION_ROUTES; ++i) {
        if (!from.routes[i].count) continue;
        // Routes keep their numbers, as they are not moved like SSNs; two under one number cannot
        // be joined.
        if (mission_->routes[i].count) line.Fail("route %i is the scenery's", i);
        mission_->routes[i] = from.routes[i];
        for (uint32_t p = 0; p < from.routes[i].count; ++p) points.insert(static_cast<int>(from.routes[i].points[p]));
    }
    for (const MarkupObject& object : from.objects) {
        const ItemDef* item = itm_Get(itm_FindById(object.record.type));
        if (!item) continue;
        // Taken are buildings and decorations that are neither markers nor spawn points, markers
        // with a sound that loops, the grid's origin if the mission has none of its own, and the
        // points of routes. All else in the file stays behind.
        bool stands = (item->kind == KIND_BUILDING || item->kind == KIND_DECORATION) && !object.marker &&
                      !(item->attrib & ITEM_SPAWN_POINT);
        bool sounds = object.marker && item->loop_names[0][0];
        bool isOrigin = object.record.type == hud_GridOriginItemId && !hasOrigin;
        if (!stands && !sounds && !isOrigin && !points.count(object.record.ssn)) continue;
        if (used.count(object.record.ssn)) line.Fail("SSN %i is the scenery's", object.record.ssn);
        mission_->objects.push_back(object);
    }
}

void MissionPlan::AddGroup(Words& line) {
    std::string name = line.Name();
    // Groups count from 1, as 0 in a record means that the object is in none.
    if (++groups_ >= MISSION_GROUPS) line.Fail("there are 63 groups");
    names_.Add(line, "group", name, groups_);
    while (line.More()) {
        // A member is given by its SSN or by the name of an object declared above.
        MissionObjectRecord& member = Record(line, line.NumberFollows() ? static_cast<int>(line.Number())
                                                                        : names_.Find(line, "object", line.Name()));
        if (member.group) line.Fail("SSN %i is in a group already", member.ssn);
        member.group = static_cast<int8_t>(groups_);
    }
}

// They share an object set.
void MissionPlan::AddGuns(Words& line) {
    // Each line takes the next set, from 1 on; the record has one byte for it, hence the limit.
    if (++sets_ > UINT8_MAX) line.Fail("there are 255 object sets");
    while (line.More()) Record(line, names_.Find(line, "object", line.Name())).object_set = static_cast<uint8_t>(sets_);
}

struct Box {
    Fixed x0, y0, x1, y1;
};
static Box ReadBox(Words& line) {
    // The declarations run from left to right, so the four words are read as x, y, x, y.
    Fixed x0 = math_ToFixed(line.Number()), y0 = math_ToFixed(line.Number());
    Fixed x1 = math_ToFixed(line.Number()), y1 = math_ToFixed(line.Number());
    // Any two opposite corners will do: 10 5 -3 8 becomes x from -3 to 10 and y from 5 to 8.
    return {std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)};
}

void MissionPlan::AddArea(Words& line, bool boundary) {
    // Ids count from 1 in the order of the lines. Boundaries share the count and the kind "area",
    // so events name both alike.
    auto id = static_cast<int32_t>(areas_.size()) + 1;
    names_.Add(line, "area", line.Name(), id);
    Box box = ReadBox(line);
    areas_.push_back({.id = id, .x0 = box.x0, .x1 = box.x1, .y0 = box.y0, .y1 = box.y1});
    if (boundary) areas_.back().flags = AREA_BOUNDARY;
}

void MissionPlan::AddZone(Words& line) {
    constexpr Fixed HIGH = 1000 * FIXED_ONE;
    std::string word = line.Name();
    auto kind = static_cast<int32_t>(std::ranges::find(ZONE_KINDS, word) - ZONE_KINDS);
    if (kind == std::ssize(ZONE_KINDS)) line.Fail("there is no zone \"%s\"", word.c_str());
    Box box = ReadBox(line);
    // The plan gives a zone no heights, so it reaches 1000 units down and up from zero.
    MissionZone zone{{box.x0, box.y0, -HIGH}, {box.x1, box.y1, HIGH}, kind};
    if (kind == ZONE_NEXT_MISSION) {
        std::string name = line.Name();
        // The name travels in the two values, four bytes each. A shorter one is filled up with
        // zero bytes, a longer one is cut after eight letters.
        name.resize(8);
        ByteReader letters(name.data(), name.size());
        zone.value1 = letters.I32();
        zone.value2 = letters.I32();
    } else {
        zone.value1 = static_cast<int32_t>(line.Number());
    }
    zones_.push_back(zone);
}

void MissionPlan::AddGoal(Words& line) {
    std::string name = line.Name();
    auto ssn = static_cast<int>(line.Number());
    MissionObjectRecord& marker = Record(line, ssn);
    // A goal's number is the SSN of its marker, so that "reach" can go from the name straight to
    // the record.
    names_.Add(line, "goal", name, ssn);
    marker.text_id = static_cast<int32_t>(line.Number());
    if (line.Take("with_next")) marker.flags |= RECORD_CHAINED;
    MissionRoute& route = mission_->routes[PLAYERS_ROUTE];
    if (route.count == ROUTE_POINTS) line.Fail("there are 32 waypoints");
    route.flags = ROUTE_ENDS | ROUTE_OF_PLAYERS;
    // The route keeps SSNs, not places, and its order is that of the goal lines.
    route.points[route.count++] = static_cast<uint32_t>(ssn);
}

void MissionPlan::AddResult(Words& line, bool win) {
    MissionHeader& header = mission_->header;
    // Wins and losses are counted apart, each from 1 to 8. The third win has number 3 and place 2:
    // win_text[2] becomes 3, and "result" sets bit 2, which is 4, in win_result.
    int number = win ? ++wins_ : ++losses_;
    if (number > 8) line.Fail("there are 8 of them");
    names_.Add(line, win ? "win" : "lose", line.Name(), number);
    auto at = static_cast<size_t>(number - 1);
    (win ? header.win_text : header.lose_text)[at] = static_cast<uint8_t>(number);
    if (win) header.win_score[at] = static_cast<uint8_t>(line.Number());
    if (line.Take("result")) (win ? header.win_result : header.lose_result) |= static_cast<uint8_t>(1 << at);
}

// --- Events

static int16_t Milliseconds(Words& line) {
    // The plan has seconds, the event whole milliseconds in 16 signed bits: 1.5 becomes 1500. As
    // the least is 64, a delay that was given is never 0, which AddEvent and Describe read as
    // none.
    float ms = line.Number() * 1000;
    if (ms < ROUND_MS || ms > 32767) line.Fail("a delay lasts 0.064 to 32.767 seconds");
    return static_cast<int16_t>(ms);
}

void MissionPlan::AddEvent(Script* script, Words& line) {
    MissionEvent event;
    // The name was taken in the first reading and is only passed over here.
    line.Name();
    while (line.More()) {
        std::string word = line.Name();
        if (word == "again") {
            event.flags |= EVENT_REPEAT;
            event.rearm_delay = Milliseconds(line);
        } else if (word == "after") {
            event.action_delay = Milliseconds(line);
        } else if (word == "start") {
            event.flags |= EVENT_AT_START;
        } else if (word == "end") {
            event.flags |= EVENT_AT_END;
        } else {
            line.Fail("an event has no \"%s\"", word.c_str());
        }
    }
    if (event.action_delay && event.flags & (EVENT_AT_START | EVENT_AT_END))
        line.Fail("an event at the mission's start or end cannot wait");
    // An event has no list of its own but a stretch of the common ones: where it begins, and a
    // count that AddEventLine raises. This holds because a block is read to its end before the
    // next event begins.
    event.first_trigger = static_cast<uint32_t>(events_.triggers.size());
    event.first_action = static_cast<uint32_t>(events_.actions.size());
    // It has to be in the list before its block is read, since AddEventLine works on the last
    // event.
    events_.events.push_back(event);
    script->RunBlock(line.Line(), [&](const std::string& what, Words& inside) { AddEventLine(what, inside); });
}

void MissionPlan::AddEventLine(const std::string& what, Words& line) {
    MissionEvent& event = events_.events.back();
    if (what == "when" || what == "and" || what == "or" || what == "xor") {
        // "when" must be the first condition and cannot come again; the other three need one
        // before them.
        if ((what == "when") != (event.trigger_count == 0)) line.Fail("\"when\" begins, the others go on");
        // In "when A" and "or B" it is the trigger of A that gets TRIGGER_OR. "and" sets no flag,
        // being what holds without one.
        if (event.trigger_count)   // how it is joined stands with the one before
            events_.triggers.back().flags |= what == "or" ? TRIGGER_OR : what == "xor" ? TRIGGER_XOR : 0u;
        uint32_t flags = line.Take("not") ? TRIGGER_NOT : 0u;
        PlannedAct act = plan_ReadCondition(line, names_);
        events_.triggers.push_back({flags, act.type, act.subtype, act.values[0], act.values[1], act.values[2]});
        ++event.trigger_count;
    } else if (what == "reach") {
        std::string goal = line.Name();
        // Reaching is no action of the event: the goal's marker notes the event's number instead.
        // It has room for one, and 0 there means none.
        int16_t& completing = Record(line, names_.Find(line, "goal", goal)).completing_event;
        if (completing) line.Fail("another event reaches \"%s\" already", goal.c_str());
        completing = static_cast<int16_t>(events_.events.size() - 1);
    } else if (what == "do") {
        PlannedAct act = plan_ReadAction(line, names_);
        auto& v = act.values;
        events_.actions.push_back({0, act.type, act.subtype, v[0], v[1], v[2], v[3], v[4]});
        ++event.action_count;
    } else {
        line.Fail("an event has no \"%s\"", what.c_str());
    }
}

// Hands over what was gathered apart from the mission; groups, goals, routes and results went
// straight into its records and header while the plan was read.
void MissionPlan::AddTo(MissionFile* file) const {
    file->areas = areas_;
    file->zones = zones_;
    file->events = events_;
    file->header.area_count = static_cast<int16_t>(areas_.size());
}

std::string MissionPlan::Describe() const {
    std::string out = "\nEvents\n";
    // Starts at 1 to pass over the empty event.
    for (size_t i = 1; i < events_.events.size(); ++i) {
        const MissionEvent& event = events_.events[i];
        out += text_Format("%4zu  %s", i, eventNames_[i].c_str());
        if (event.flags & EVENT_AT_START) out += ", at the start";
        if (event.flags & EVENT_AT_END) out += ", at the end";
        if (event.flags & EVENT_REPEAT) out += text_Format(", again after %.1f s", event.rearm_delay / 1000.0);
        const char* join = "when";
        for (uint32_t t = event.first_trigger; t < event.first_trigger + event.trigger_count; ++t) {
            const MissionTrigger& trigger = events_.triggers[t];
            out += text_Format("\n          %s %s", join, trigger.flags & TRIGGER_NOT ? "not " : "") +
                   plan_SayCondition({trigger.type, trigger.subtype, {trigger.a, trigger.b, trigger.c}}, names_);
            // The flag tells how this trigger is joined to the next, so the word is kept for the
            // next turn.
            join = trigger.flags & TRIGGER_OR ? "or" : trigger.flags & TRIGGER_XOR ? "xor" : "and";
        }
        if (event.action_delay) out += text_Format("\n          after %.1f s:", event.action_delay / 1000.0);
        // Goals are noted at their markers and not in the event, so the objects have to be
        // searched for them.
        for (const MarkupObject& object : mission_->objects)
            if (object.record.completing_event == static_cast<int>(i))
                out += "\n          -> reach " + names_.NameOf("goal", object.record.ssn);
        for (uint32_t a = event.first_action; a < event.first_action + event.action_count; ++a) {
            const MissionAction& action = events_.actions[a];
            out += "\n          -> " +
                   plan_SayAction({action.type, action.subtype, {action.a, action.b, action.c, action.d, action.e}},
                                  names_);
        }
        out += "\n";
    }
    return out;
}

// Replaces each @name in a script by its number and gives back the changed lines; the script's
// file stays as it is. What is put in has no "@", so the inner loop ends once all in a line are
// replaced.
std::vector<std::string> MissionPlan::Resolve(const MakeSource& script) const {
    std::vector<std::string> lines = make_ReadLines(script);
    for (size_t i = 0; i < lines.size(); ++i)
        for (size_t at; (at = lines[i].find('@')) != std::string::npos;) {
            size_t end = at + 1;
            while (end < lines[i].size() &&
                   (std::isalnum(static_cast<unsigned char>(lines[i][end])) || lines[i][end] == '_'))
                ++end;
            std::string name = lines[i].substr(at + 1, end - at - 1);
            std::string meant = names_.InScript(name);
            if (meant.empty()) make_Fail(script, static_cast<int>(i) + 1, "the plan has no \"%s\"", name.c_str());
            // With a variable numbered 7, "V@name" would else become "VV7"; stepping back one
            // letter lets the new V replace the old one.
            if (meant[0] == 'V' && at > 0 && lines[i][at - 1] == 'V') --at;   // "V@name" is the same
            lines[i].replace(at, end - at, meant);
        }
    return lines;
}
