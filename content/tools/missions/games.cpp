/*
 * Reads the list of games of one place, completes the place while reading, and later cuts a
 * mission out of it for each game. The constructor runs the lines in the order of the text. Those
 * that move or double objects work on what stands at that moment, so "middle" belongs before
 * "put", and "pair", "points" and "put" before the "turned" that needs them. Parts and twins are
 * kept by SSN, and Select uses both to drop what a game does not name.
 */
#include "games.h"
#include <cmath>
#include <cstdio>

static constexpr int FIRST_PUT = 1000;   // SSN

GamesOfPlace::GamesOfPlace(const MakeSource& source, MarkupMission* place) : place_(place) { Read(source); }

void GamesOfPlace::Read(const MakeSource& source) {
    Script(source, {}).Run([&](const std::string& what, Words& line) {
        if (what == "middle") {
            middle_ = {math_ToFixed(line.Number()), math_ToFixed(line.Number()), 0};
            for (MarkupObject& object : place_->objects) object.pose.position = object.pose.position + middle_;
        } else if (what == "include") {
            // The included lines fill the same maps and counters, as if they stood here.
            Read(make_InWorld(source, line.Name() + ".games"));
        } else if (what == "put") {
            Put(line);
        } else if (what == "pair") {
            int one = static_cast<int>(line.Number()), other = static_cast<int>(line.Number());
            pairs_[one] = other;
            pairs_[other] = one;
        } else if (what == "points") {
            points_ = static_cast<int>(line.Number());
        } else if (what == "turned") {
            AddTwins(line);
        } else if (what == "part") {
            AddPart(line);
        } else if (what == "game") {
            AddGame(line);
        } else {
            line.Fail("a place has no \"%s\"", what.c_str());
        }
    });
}

void GamesOfPlace::Put(Words& line) {
    MarkupObject object;
    object.record.type = static_cast<int>(line.Number());
    object.record.ssn = FIRST_PUT + put_++;
    object.pose.position = middle_;
    object.pose.position.x += math_ToFixed(line.Number());
    object.pose.position.y += math_ToFixed(line.Number());
    // Turns the other way round, from another zero: 90 becomes 0, 0 becomes 90 and 180 becomes
    // 270. 450 is 360 + 90, which keeps the remainder from going below zero for inputs up to 450.
    object.record.heading = static_cast<int16_t>(std::lround(450 - line.Number()) % 360);
    parts_[object.record.ssn] = line.Name();
    place_->objects.push_back(object);
}

void GamesOfPlace::AddTwins(Words& line) {
    int first = static_cast<int>(line.Number()), last = static_cast<int>(line.Number());
    int higher = static_cast<int>(line.Number());
    static constexpr uint8_t OTHER_SIDE[] = {0, 2, 1, 4, 3};
    // The count is taken before the loop, because twins are appended to the same list and must not
    // be doubled in turn.
    for (size_t i = 0, count = place_->objects.size(); i < count; ++i) {
        MarkupObject twin = place_->objects[i];
        if (twin.record.ssn < first || twin.record.ssn > last) continue;
        FixedVec& position = twin.pose.position;
        position = {2 * middle_.x - position.x, 2 * middle_.y - position.y, position.z};
        twin.pose.yaw += 0x80000000;
        twin.record.heading = static_cast<int16_t>((twin.record.heading + 180) % 360);
        if (pairs_.count(twin.record.type)) twin.record.type = pairs_[twin.record.type];
        // 0 means no group and stays. With 3 points, 1 becomes 3, 2 stays and 3 becomes 1.
        if (twin.record.spawn_group)
            twin.record.spawn_group = static_cast<uint8_t>(points_ + 1 - twin.record.spawn_group);
        if (twin.record.team < std::size(OTHER_SIDE)) twin.record.team = OTHER_SIDE[twin.record.team];
        // Noted before the number changes: with 400 higher, 460 leads back to 60.
        twins_[twin.record.ssn + higher] = twin.record.ssn;
        twin.record.ssn += higher;
        place_->objects.push_back(twin);
    }
}

void GamesOfPlace::AddPart(Words& line) {
    std::string name = line.Name();
    int first = static_cast<int>(line.Number()), last = static_cast<int>(line.Number(static_cast<float>(first)));
    // Parts go by the number of the first object. Select looks up a twin under that one, so a part
    // that names 460 itself would not be found.
    for (int ssn = first; ssn <= last; ++ssn)
        if (!parts_.emplace(ssn, name).second) line.Fail("SSN %i is in a part already", ssn);
}

void GamesOfPlace::AddGame(Words& line) {
    Game game;
    game.name = line.Name();
    std::string type = line.Name();
    game.type = markup_GameTypeFlag(type);
    if (!game.type) line.Fail("there is no game type \"%s\"", type.c_str());
    game.title = line.Name();
    while (line.More()) game.parts.insert(line.Name());
    games_.push_back(game);
}

MarkupMission GamesOfPlace::Select(const Game& game, const MarkupMission& place) const {
    MarkupMission mission = place;
    std::erase_if(mission.objects, [&](const MarkupObject& object) {
        // An object without a part stays in every game.
        auto twin = twins_.find(object.record.ssn);
        auto part = parts_.find(twin == twins_.end() ? object.record.ssn : twin->second);
        return part != parts_.end() && !game.parts.count(part->second);
    });
    if (game.type & (MAP_DM | MAP_KOTH))   // without sides everybody may drive every vehicle
        for (MarkupObject& object : mission.objects) object.record.team = 0;
    std::set<uint32_t> left;
    for (const MarkupObject& object : mission.objects) left.insert(static_cast<uint32_t>(object.record.ssn));
    // An emptied route has a count of 0, which CheckRoutes passes over. Otherwise it would fail
    // the build over markers that went with their part.
    for (MissionRoute& route : mission.routes)
        if (route.count && !left.count(route.points[0])) route = {};
    mission.header.map_flags |= game.type;
    std::snprintf(mission.header.name, sizeof mission.header.name, "%s", game.title.c_str());
    return mission;
}
