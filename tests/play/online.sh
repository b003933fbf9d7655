#!/usr/bin/env bash
# online.sh BUILD [PICTURES]: two players meet by the online service, each in a real window, with real clicks and
# keys. Ann logs in and hosts; Vic finds her game in the list, joins it by a double click, and both play. The service is
# tests/support/online/service_main.cpp. With a folder, each step's picture goes there.
set -euo pipefail
root=$(cd "$(dirname "$0")/../.." && pwd)
build=$(cd "$1" && pwd); pictures=${2:+$(mkdir -p "$2" && cd "$2" && pwd)}
dir=$build/run/online
source "$root/tests/support/leaks.sh"
rm -rf "$dir"; mkdir -p "$dir"; cd "$dir"
export SDL_VIDEODRIVER=x11 SDL_AUDIODRIVER=dummy LP_NUM_THREADS=2
export LSAN_OPTIONS=suppressions=$root/tests/support/leaks.txt:print_suppressions=0

declare -A game display seen
started=()
trap 'kill "${started[@]}" 2>/dev/null || true' EXIT
fail() { echo "online.sh: $1" >&2; tail -n 8 */_errlog.txt */output.txt service.txt >&2; exit 1; }

# until_true SECONDS WHAT COMMAND...
until_true() {
    local until=$((SECONDS + $1)) what=$2; shift 2
    until "$@"; do [ $SECONDS -lt $until ] || fail "$what"; sleep 0.2; done
}

mkfifo commands; exec 4<>commands
"$build/service" 0 <&4 >service.txt 2>&1 &
started+=($!)
until_true 10 "the service does not start" grep -q "runs at" service.txt
gateway=$(sed -n 's/.*runs at \(.*\)\.$/\1/p' service.txt)
heard() { grep -q "$1" service.txt; }

has_logged() {   # WHO LINE
    local line
    line=$(tail -n +$((${seen[$1]} + 1)) "$1/_errlog.txt" 2>/dev/null | grep -n -m 1 "$2" | cut -d: -f1) || true
    [ -n "$line" ] && seen[$1]=$((seen[$1] + line))
}
expect() { until_true 300 "$1 has no \"$2\"" has_logged "$1" "$2"; }   # WHO LINE
x() { DISPLAY=${display[$1]} xdotool "${@:2}"; }
picture() { [ -z "$pictures" ] || DISPLAY=${display[$1]} import -window root "$pictures/$1-$2.png"; }
click() { x "$1" mousemove "$2" "$3" mousedown 1 mouseup 1; }
# A page may still be on its way.
press_once() { click "$1" "$3" "$4"; sleep 0.5; has_logged "$1" "Menu: pressed $2"; }
press() { until_true 300 "$1 cannot press $2" press_once "$@"; }   # WHO WINDOW X Y

settings='version 1
video_res 800x600
mpipaddressstring "127.0.0.1"
enable_keyboardtips 0
enable_gameplaytips 0
startdelay 0'
begin() {   # WHO: to the first screen
    local who=$1
    mkdir "$who"
    for file in tarnwatch.pff GAMEMUS.SBF MENUMUS.SBF; do ln -s "$build/content/$file" "$who"; done
    echo "$gateway" >"$who/_devzell.txt"
    printf '%s\n' "$settings" "game_name \"The match of $who\"" >"$who/game.cfg"
    mkfifo "$who/display"
    Xvfb -displayfd 3 -screen 0 800x600x24 -nolisten tcp -noreset 3>"$who/display" 2>"$who/xvfb.txt" &
    started+=($!)
    read -r number <"$who/display"
    display[$who]=:$number seen[$who]=0
    (cd "$who" && DISPLAY=:$number XDG_RUNTIME_DIR=$PWD XDG_CONFIG_HOME=$PWD exec "$build/tarnwatch" /w /MANY /ERRLOG \
        >output.txt 2>&1) &
    game[$who]=$!; started+=($!)
    expect "$who" "Menu: playing the intro"
    x "$who" search --sync --onlyvisible --name . windowmove 0 0 windowfocus --sync
    x "$who" key space
    expect "$who" "Menu: showing STARTUP"
}

log_in() {   # WHO
    click "$1" 150 329; expect "$1" "Menu: showing QZ_MULTI_PLAYER"
    press "$1" NAME 615 183
    x "$1" type "$1"
    press "$1" PASSWORD 615 221
    x "$1" type rosebud
    picture "$1" login
    press "$1" LOGIN 615 305
    expect "$1" "Menu: pressed RELOAD"   # by the page itself
    sleep 1; picture "$1" categories
}

# Where a place may be chosen, takes the first.
come_in() { expect "$1" "player_init.layer"; sleep 3; click "$1" 600 135; }   # WHO

begin Ann
log_in Ann
click Ann 290 543; expect Ann "Menu: showing MULTI_PLAYER_HOST"
press Ann RADIO_TAB_HOST_MISSIONS 485 118
x Ann mousemove 200 349 click --repeat 2 --delay 50 1   # Deathmatch
picture Ann host
press Ann START_GAME 655 543
until_true 120 "the lobby has no game" heard "ClientHostRequest"
come_in Ann
until_true 300 "the lobby does not hear what is played" heard "ClientHostUpdate"   # with the key for tickets

begin Vic
log_in Vic
press Vic ALL_GAMES 230 207
sleep 1; picture Vic list
x Vic mousemove 160 171 click --repeat 2 --delay 50 1
until_true 120 "nobody joins" heard "ClientPlayRequest"
come_in Vic
until_true 120 "the lobby has not seen Vic come" heard "ClientHostPlayerAdded"
sleep 5; picture Vic game; picture Ann game
ends() {   # WHO
    kill "${game[$1]}"
    wait "${game[$1]}" || search_crashed "$1/output.txt" || fail "the program of $1 does not end well"
}
ends Vic
until_true 120 "the lobby has not seen Vic go" heard "ClientHostPlayerRemoved"
ends Ann
echo "two players by the online service, in real windows: passed"
