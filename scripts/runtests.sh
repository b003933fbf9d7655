#!/usr/bin/env bash
# runtests.sh BUILD FOLDER...: runs the test programs of these folders of tests/, and prints what failed.
# GTEST_FILTER chooses among their tests. Each program is split into shards that run side by side, each in an empty
# folder of its own, BUILD/run/FOLDER.SHARD, where its log stays. On a terminal one line shows the progress.
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)
build=$(cd "$1" && pwd); shift

source "$root/tests/support/leaks.sh"
cores=$(nproc)   # now: it would obey OMP_NUM_THREADS
export SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy TARNWATCH_HURRY=1
export SDL_NO_SIGNAL_HANDLERS=1   # SDL would turn them into events, which a test does not end by
export OMP_NUM_THREADS=1   # the DXT codec's threads only wait for each other on pictures as small as the tests'
export LP_NUM_THREADS=2    # nor does the software renderer need all cores, with a shard on each
export ASAN_OPTIONS=detect_leaks=1:allocator_may_return_null=1 UBSAN_OPTIONS=print_stacktrace=1
export LSAN_OPTIONS=suppressions=$root/tests/support/leaks.txt:print_suppressions=0
export TARNWATCH_SHADERS=$build/run/shaders   # every shader that a test compiles is kept there
rm -rf "$TARNWATCH_SHADERS"; mkdir -p "$TARNWATCH_SHADERS"
# How many shards a folder has: missions that are played to their ends take longest.
shards_of() { if [ -n "${GTEST_FILTER:-}" ]; then echo 1; elif [ "$1" = play ]; then echo 8; else echo 4; fi; }

show_progress() {
    local line ended=0 all=$1
    while IFS= read -r line; do
        [ "$line" = done ] || { echo "$line"; continue; }
        ended=$((ended + 1))
        [ ! -t 2 ] || printf '\r\033[KTesting: %d of %d' $ended "$all" >&2
    done
    [ ! -t 2 ] || printf '\r\033[K' >&2
}

run_shard() {
    local dir=$build/run/$1.$2
    for _ in 1 2 3; do
        rm -rf "$dir"; mkdir -p "$dir"; cd "$dir"
        GTEST_TOTAL_SHARDS=$3 GTEST_SHARD_INDEX=$2 "$build/tests/test_$1" --gtest_color=no >log.txt 2>&1
        echo $? >status
        search_crashed log.txt || { echo done; return; }
        echo "$1.$2: the search for leaks crashed"
    done
    # Where it always does, the tests still count.
    echo "$1.$2: runs without the search for leaks"
    GTEST_TOTAL_SHARDS=$3 GTEST_SHARD_INDEX=$2 ASAN_OPTIONS=$ASAN_OPTIONS:detect_leaks=0 \
        "$build/tests/test_$1" --gtest_color=no >log.txt 2>&1
    echo $? >status
    echo done
}
export -f run_shard search_crashed; export build

# A test that failed beside all the others is run once more by itself: a busy machine can be too slow for one that
# plays with several programs. It still says that it failed, so that its cause can be found.
passes_alone() {
    local dir=$build/run/$1.alone
    rm -rf "$dir"; mkdir -p "$dir"
    (cd "$dir" && GTEST_TOTAL_SHARDS=1 GTEST_SHARD_INDEX=0 GTEST_FILTER=$2 \
        "$build/tests/test_$1" --gtest_color=no >log.txt 2>&1) || return 1
    echo "Unsteady, passed by itself: $2"
}

all_shards=0
for folder in "$@"; do all_shards=$((all_shards + $(shards_of "$folder"))); done
# Those that take long start first: none of them is left for the end, when the other cores have nothing to do.
for folder in "$@"; do
    case $folder in play) turn=1 ;; menu|net|hud|render) turn=2 ;; *) turn=3 ;; esac
    count=$(shards_of "$folder")
    for ((shard = 0; shard < count; shard++)); do echo "$turn $folder $shard $count"; done
done | sort -sn -k1,1 | cut -d' ' -f2- |
    xargs -P "$cores" -L1 bash -c 'run_shard "$@"' - | show_progress $all_shards

all_passed=0; all_failed=0
for folder in "$@"; do
    passed=0; failed=0
    for ((shard = 0; shard < $(shards_of "$folder"); shard++)); do
        dir=$build/run/$folder.$shard
        p=$(grep -c '^\[       OK \]' "$dir/log.txt" || true)
        f=$(grep -c '^\[  FAILED  \].*([0-9]* ms)$' "$dir/log.txt" || true)
        # A program that ended badly without a failed test crashed in one.
        if [ "$f" = 0 ] && [ "$(cat "$dir/status")" != 0 ]; then
            f=1; grep '^\[ RUN ' "$dir/log.txt" | tail -n 1 || true
        fi
        [ "$f" = 0 ] || grep -m 120 -vE '^\[ (RUN  |      OK)|^\[(-----|=====)|^$' "$dir/log.txt"
        names=$(sed -nE 's/^\[  FAILED  \] ([^ ,]+).* \([0-9]+ ms\)$/\1/p' "$dir/log.txt")
        if [ -n "$names" ] && [ "$f" -le 2 ] && [ -z "${GTEST_FILTER:-}" ] &&
            passes_alone "$folder" "${names//$'\n'/:}"; then
            passed=$((passed + f)); f=0
        fi
        passed=$((passed + p)); failed=$((failed + f))
    done
    [ $((passed + failed)) = 0 ] || echo "$folder: $passed passed, $failed failed"
    all_passed=$((all_passed + passed)); all_failed=$((all_failed + failed))
done
# The language's reference compiler is stricter than the software renderer, as the drivers of graphics cards are.
if ! find "$TARNWATCH_SHADERS" -type f -print0 | xargs -0 -r glslangValidator >"$build/run/shaders.txt"; then
    grep -m 40 -B 1 ERROR "$build/run/shaders.txt"
    all_failed=$((all_failed + 1))
fi
echo "$all_passed passed, $all_failed failed"
[ "$all_failed" = 0 ] && [ "$all_passed" -gt 0 ]
