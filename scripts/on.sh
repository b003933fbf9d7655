#!/usr/bin/env bash
# on.sh RELEASE [WORD...]: runs ./check WORD... on another Debian release, "trixie" or "forky". Its system, with a copy of
# this folder in it, lies in build/on/RELEASE and stays there for the next time; to begin anew, remove it.
# Needs root, for mount and chroot. Ends with status 3 when that release cannot be had here.
set -euo pipefail
cd "$(dirname "$0")/.."
release=${1:-}
[[ $release =~ ^[a-z]+$ ]] || { echo "Name a release: ./check on trixie" >&2; exit 2; }
# Only this script and what it starts see what is mounted here, and it goes with the last of them. So nothing is left to
# unmount, and who removes build/ meanwhile removes nothing of the machine's.
if [ -z "${MOUNTS_APART:-}" ]; then
    scripts/install.sh on || exit 3
    mkdir -p build/on   # root would own build/, and ./play could not build there
    as_root=()
    [ "$(id -u)" = 0 ] || as_root=(sudo -H)
    "${as_root[@]}" unshare --mount true || { echo "Only root can do this, where it may mount" >&2; exit 3; }
    exec "${as_root[@]}" env MOUNTS_APART=1 unshare --mount "$PWD/scripts/on.sh" "$@"
fi
shift

system=build/on/$release
exec 8>"$system.lock"   # what is started here keeps it, too
flock -n 8 || { echo "Waiting for another run on $release" >&2; flock 8; }
if [ ! -d "$system" ]; then
    echo "Fetching the system of $release"
    rm -rf --one-file-system "$system.new"
    # Its packages are signed; that the list of them is old does no harm.
    mmdebstrap --variant=apt --include=ccache --aptopt='Acquire::Check-Valid-Until "false"' \
        --aptopt='Acquire::Retries "3"' "$release" "$system.new" >"$system.log" 2>&1 || {
        tail -n 20 "$system.log" >&2
        echo "$release cannot be fetched here; $system.log has it all" >&2
        exit 3
    }
    mv "$system.new" "$system"
fi
cp --remove-destination /etc/resolv.conf /etc/hosts "$system/etc/"

# Only files that differ are written, and are new to the build there.
copy=$system/root/tarnwatch
mkdir -p "$copy"
rsync -rlpc --delete --exclude=/build --exclude=/run --exclude=/.git --exclude=/compile_commands.json ./ "$copy"

# Its compilers' results lie with those of all other builds.
cache=$HOME/.cache/ccache
mkdir -p "$cache" "$system/root/.cache/ccache"
mount --bind "$cache" "$system/root/.cache/ccache"
mount --rbind /dev "$system/dev"
mount -t proc proc "$system/proc"
exec env -i HOME=/root PATH=/usr/sbin:/usr/bin:/sbin:/bin TERM="${TERM:-dumb}" \
    CMAKE_BUILD_PARALLEL_LEVEL="${CMAKE_BUILD_PARALLEL_LEVEL:-}" chroot "$system" /root/tarnwatch/check "$@"
