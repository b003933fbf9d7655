#!/usr/bin/env bash
# fuzz.sh [NAME] [SECONDS]: runs libFuzzer on one row of tests/fuzz/readers.cpp, or on all, 20 seconds each unless
# told. A row works in build/fuzz/run/NAME, where its corpus grows from run to run and its findings stay.
# To see a finding again, there: FUZZ_ROW=NAME ../../fuzzer FILE
set -euo pipefail
cd "$(dirname "$0")/.."
export root=$PWD seconds=20
name=
for word in "$@"; do if [[ $word =~ ^[0-9]+$ ]]; then seconds=$word; else name=$word; fi; done

scripts/install.sh fuzz
scripts/build.sh play content
scripts/build.sh fuzz fuzzer
rows=$(build/fuzz/fuzzer | grep "^${name:+$name }") || { echo "There is no row $name" >&2; exit 2; }

cores=$(nproc)   # now: it would obey OMP_NUM_THREADS
export SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy TARNWATCH_HURRY=1 OMP_NUM_THREADS=1 LP_NUM_THREADS=2
export ASAN_OPTIONS=detect_leaks=0 UBSAN_OPTIONS=print_stacktrace=1
fuzz_row() {
    mkdir -p "$root/build/fuzz/run/$1/corpus"; cd "$root/build/fuzz/run/$1"
    FUZZ_ROW=$1 ../../fuzzer corpus -max_total_time="$seconds" -timeout="$2" -malloc_limit_mb=257 -rss_limit_mb=4096 \
        -print_final_stats=1 >log.txt 2>&1
    local status=$? tried
    tried=$(sed -n 's/^stat::number_of_executed_units: *//p' log.txt)
    [ $status = 0 ] && { echo "$1: $tried inputs, no finding"; return; }
    echo "$1: ${tried:-some} inputs, a finding; see build/fuzz/run/$1/log.txt"
    grep -m 1 -E 'runtime error|SUMMARY|assertion' log.txt
    return 1
}
export -f fuzz_row
xargs -P "${FUZZ_JOBS:-$cores}" -L1 bash -c 'fuzz_row "$@"' - <<<"$rows"
