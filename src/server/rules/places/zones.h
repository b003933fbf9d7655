// Zone ownership. In the zone games the sides take numbered zones from each other, in order; a zone is all the
// objects that carry its number. Rebuilt at every mission start, recounted by the server when an object changes sides.
// The game itself does not call MemberCount.
#pragma once
#include <cstdint>
#include <vector>

struct DCB;

inline constexpr int ZONE_NUMBER_MOST = 30;

constexpr int server_GetOpponent(int team) { return team == 1 ? 2 : 1; }

class ZoneManager {
public:
    struct Member {
        DCB* object;
        int index;   // within its zone, counted from the end of the list
    };

    void Rebuild();
    void Reset();
    void AddMember(DCB* object);
    void NumberMembers();
    void RecountMasks();

    // Bit z: the team holds an object of zone z. Teams are 0 to 4; others read 0 and write nothing.
    uint32_t GetTeamMask(int team) const;
    void SetTeamMaskBit(int team, int zone);
    int GetHomeZone(int team) const;
    void SetHomeZone(int team, int zone);

    uint32_t TeamZoneMask(int team) const;   // the zones that it holds outright
    bool CanTakeZone(int team, const DCB* object) const;
    int FirstTakeableZone(int team) const;   // 0: none

    bool FindMember(const DCB* object, int* zone, int* index) const;
    bool IsMember(const DCB* object) const;
    int MemberCount() const { return static_cast<int>(members_.size()); }
    int CountTeamMembers(int team) const;
    const std::vector<Member>& Members() const { return members_; }

    bool AllOneTeam(int* team) const;                          // only in the zone games
    bool OpponentMaskUnchanged(int team, const DCB* object);   // recounts the masks

private:
    static constexpr int TEAMS = 5;
    static bool IsTeam(int team) { return team >= 0 && team < TEAMS; }
    bool HoldsOutright(int team, int zone) const;

    uint32_t masks_[TEAMS] = {};
    int homes_[TEAMS] = {};
    std::vector<Member> members_;
};
extern ZoneManager server_Zones;
