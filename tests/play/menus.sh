#!/usr/bin/env bash
# menus.sh BUILD [ROUNDS]: the menus in a real window on a display of its own, with real clicks and keys.
# First the program itself goes into a mission and out again, so many times; then the tests of test_realwindow.cpp run.
# Nothing waits for a fixed time: each step waits for its line in the program's error log.
set -euo pipefail
root=$(cd "$(dirname "$0")/../.." && pwd)
build=$(cd "$1" && pwd); rounds=${2:-1}
dir=$build/run/window
source "$root/tests/support/leaks.sh"
port=$((20000 + $$ % 10000))   # below those that the system gives away; nobody else's game on this machine is joined
rm -rf "$dir"; mkdir -p "$dir"; cd "$dir"
for file in tarnwatch.pff GAMEMUS.SBF MENUMUS.SBF; do ln -s "$build/content/$file" .; done

game=
host=
site=
trap 'kill $server $game $host $site 2>/dev/null || true' EXIT
mkfifo display
Xvfb -displayfd 3 -screen 0 1024x768x24 -nolisten tcp -noreset 3>display 2>xvfb.txt &
server=$!
read -r number <display
export DISPLAY=:$number SDL_VIDEODRIVER=x11 SDL_AUDIODRIVER=dummy XDG_RUNTIME_DIR=$dir XDG_CONFIG_HOME=$dir
export LSAN_OPTIONS=suppressions=$root/tests/support/leaks.txt:print_suppressions=0 LP_NUM_THREADS=2

fail() { echo "menus.sh: $1" >&2; tail -n 8 _errlog.txt output.txt site.txt >&2; exit 1; }

seen=0   # lines of the log that were waited for
has_logged() {
    local line
    line=$(tail -n +$((seen + 1)) _errlog.txt 2>/dev/null | grep -n -m 1 "Menu: $1" | cut -d: -f1) || true
    [ -n "$line" ] && seen=$((seen + line))
}
# expect LINE [COMMAND...]: the command is repeated until the line has come.
expect() {
    local line=$1 until=$((SECONDS + 300)); shift
    until has_logged "$line"; do
        kill -0 $game 2>/dev/null || { has_logged "$line" && return; fail "the program ended before \"$line\""; }
        [ $SECONDS -lt $until ] || fail "no \"$line\""
        "$@"
        sleep 0.1
    done
}
# At a place of the menus' grid, which is the screen's here. Press and release come with no pause between them.
click() { xdotool mousemove "$1" "$2" mousedown 1 mouseup 1; }
# For what may not take a click yet. Two of them are too far apart for a double click.
click_again() { click "$1" "$2"; sleep 1; }
press() { click "$2" "$3"; expect "pressed $1"; }
# The list comes after its page, and takes the choice with it.
choose_game() { click_again 250 197; click_again 680 480; }
come_in() { expect "showing DEATH"; expect "left DEATH" click 600 135; }
# A key in the very tick after a menu has closed counts as held over, so now and then it takes a second one.
key_again() { [ $SECONDS -lt $again ] || { xdotool key "$1"; again=$((SECONDS + 15)); }; }
pause() { again=0; expect "showing INGAME" key_again Escape; }

# Any key ends the intro; without one it would end by itself.
start() {
    rm -f _errlog.txt; seen=0
    "$build/tarnwatch" /w /ERRLOG /STARTPAGE "$start_page" >output.txt 2>&1 &
    game=$!
    expect "playing the intro"
    # There is no window manager to do this.
    xdotool search --sync --onlyvisible --pid $game --all --name . windowmove 0 0 windowfocus --sync
    "$@"
    expect "showing STARTUP"
}
ends() { wait $game || search_crashed output.txt || fail "the program does not end well"; }

# Where Xlib ends the program for a driver that does not fit, one line says what to do. Newer ones ignore the variable.
LIBGL_DRIVERS_PATH=/nonexistent timeout 10 "$build/tarnwatch" /w >driver.txt 2>&1 || true
! grep -q 'X Error' driver.txt || grep -q 'OpenGL does not work here' driver.txt || fail "nothing tells of the driver"

# The online service's pages come from a web server of the tests.
"$build/tests/test_menu" --gtest_also_run_disabled_tests --gtest_filter=DISABLED_TestSite.StaysUp >site.txt 2>&1 &
site=$!
until start_page=$(grep -som1 'http://.*' site.txt); do
    kill -0 $site 2>/dev/null || { cat site.txt >&2; exit 1; }
    sleep 0.1
done
grep -om1 '127.0.0.1:[0-9]*' site.txt >_devzell.txt

# A first start writes the settings. Tips go off, because Escape would close them first.
start true; kill $game; ends
sed -i -E 's/^(enable_[a-z]*tips[^0-9]*)1/\10/; s/^(video_res[^0-9]*)[0-9]+x[0-9]+/\1800x600/;
    s/^(mpipaddressstring[^0-9]*)[0-9.]+/\1127.0.0.1/; s/^(mplanservertojoinportm[a-z]* )[0-9]+/\1'$port'/' game.cfg

start xdotool key space
click 150 365; expect "showing PLAYER_INFO"
press SIDE_RED 429 118
press TESTPLAYERVOICE 445 490
press RESET_PLAYER 160 282; press QUERY_NO 318 338
press ACCEPT 655 543; expect "showing STARTUP"
click 150 365; expect "showing PLAYER_INFO"
xdotool key Escape; expect "showing STARTUP"
click 150 401; expect "showing ITEM_DATABASE"
press ITEM_LIST 150 263
press ITEM_DISPLAY 540 310
click 125 543; expect "showing STARTUP"
click 150 257; expect "showing SINGLE_PLAYER"
campaign=("$root"/content/world/tarn[0-9])
for _ in $(seq "$rounds"); do
    # Tarn Island, below the campaign; far from the click before, or the two are a double click.
    press IA_LIST 270 $((173 + 30 * ${#campaign[@]}))
    press ACCEPT 650 543
    come_in
    pause; xdotool key Escape; expect "left INGAME"
    pause; press RESTART 150 331
    come_in
    expect "showing CMAP" xdotool key o
    press CREATE_WAYPOINTS 640 251; click 250 200; xdotool type Here; xdotool key Return; expect "pressed WPNAME_OK"
    press GOCODE_ZULU 710 537
    xdotool key Escape; expect "left CMAP"
    pause; press ABORT 150 415; press CONFIRM_NO 318 338
    press ABORT 150 415; press CONFIRM_YES 482 338
    expect "showing SINGLE_PLAYER"
done
xdotool key Escape; expect "showing STARTUP"

# Somebody else's game, on this machine alone, is found and joined.
mkdir host; for file in tarnwatch.pff GAMEMUS.SBF MENUMUS.SBF; do ln -s "$build/content/$file" host; done
cat >host/host.cfg <<END
mission "arena_dm.bms"
game_name "Owls"
startdelay 9999
mpipaddressstring "127.0.0.1"
mplanserverportmin $port
mplanserverportmax $port
END
(cd host && exec env -u DISPLAY "$build/tarnwatch" /SERVEONLY /MANY /HOST host.cfg >output.txt 2>&1) &
host=$!
click 150 293; expect "showing LAN_MULTI_PLAYER"
xdotool type Vic; expect "pressed NAME_ACCEPT" xdotool key Return
join() { click 300 237; sleep 0.5; click 655 543; }   # the list is empty at first
expect "pressed LAN_JOINGAME" join; expect "left LAN_MULTI_PLAYER"
until=$((SECONDS + 300))
until tail -n +$((seen + 1)) _errlog.txt | grep -q player_initPlayer; do   # before that, Escape ends the joining
    sleep 0.5; kill -0 $game; [ $SECONDS -lt $until ] || fail "nobody lets the guest in"
done
# Before the match begins the player may still choose weapons.
again=0; expect "showing WEAPON" key_again f
click 386 224; click 386 290                       # the sidearm
press ACCEPT 526 463; expect "left WEAPON"
again=0; expect "showing WEAPON" key_again f
xdotool key Escape; expect "left WEAPON"
pause; press ABORT 150 415; press CONFIRM_YES 482 338
expect "showing LAN_MULTI_PLAYER"
kill $host; wait $host || fail "the server ended with status $?"; host=
xdotool key Escape; expect "showing STARTUP"

# The online service: log in, look at a game, and ask for it.
click 150 329; expect "showing QZ_MULTI_PLAYER"
expect "pressed NAME" click_again 615 183; xdotool type Vic   # once the page has come
press PASSWORD 615 221; xdotool type rosebud
press LOGIN 615 305
expect "pressed GLB_INFO_BUTTON" choose_game; press GLB_INFO_BUTTON 680 480
press JOIN 655 543
until=$((SECONDS + 300))
until grep -q 'GET /join.html?id=7' nginx1/access.log; do
    kill -0 $game; [ $SECONDS -lt $until ] || fail "the service is not asked for the game"
    sleep 0.2
done
click 125 543; expect "showing STARTUP"
kill $site; site=
press EXIT 150 509
ends

"$build/tests/test_menu" --gtest_also_run_disabled_tests --gtest_filter='DISABLED_RealWindow.*' >output.txt 2>&1 ||
    search_crashed output.txt || { cat output.txt >&2; exit 1; }
echo "menus in a real window: passed"
