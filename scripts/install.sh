#!/usr/bin/env bash
# Installs the Debian packages that are missing. `install.sh play` takes what the program needs,
# `install.sh check` also what the tests need. Says what it installs; does nothing when all is there.
# On a terminal one line shows the progress. What apt-get says is in build/install.log.
set -euo pipefail
cd "$(dirname "$0")/.."
need=(g++ cmake ninja-build pkg-config libsdl2-dev libepoxy-dev libfreetype-dev libpng-dev zlib1g-dev
      libsquish-dev libimgui-dev libvpx-dev flite fonts-liberation libgl1 libegl1 libgl1-mesa-dri)
# The menus' narrow letters: until Debian 12, with its libc6 2.36, they are a part of fonts-liberation.
dpkg --compare-versions "$(dpkg-query -W -f '${Version}' libc6)" lt 2.37 || need+=(fonts-liberation-sans-narrow)
[ "${1:-play}" = check ] &&
    need+=(libgtest-dev libbenchmark-dev imagemagick sox clang-format ccache mold xvfb xdotool glslang-tools iproute2
           netcat-openbsd libpcre2-8-0 openssl)   # the last two for the server of nginx.sh, which needs their libraries
[ "${1:-play}" = fuzz ] && need+=(clang libclang-rt-dev)
[ "${1:-play}" = tidy ] && need+=(clang-tidy)
[ "${1:-play}" = on ] && need=(mmdebstrap debian-archive-keyring rsync)

missing=()
for package in "${need[@]}"; do
    [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null || true)" = installed ] || missing+=("$package")
done
[ ${#missing[@]} -gt 0 ] || exit 0

echo "Installing: ${missing[*]}"
as_root=()
if [ "$(id -u)" != 0 ]; then
    as_root=(sudo)
    command -v sudo >/dev/null || {
        echo "Only root can do that, and there is no sudo here. As root: apt-get install ${missing[*]}" >&2
        exit 1
    }
fi

show_progress() {
    [ -t 2 ] || { cat >/dev/null; return; }
    while IFS=: read -r step _ percent _; do
        case $step in
        dlstatus) printf '\r\033[KDownloading: %d%%' "${percent%.*}" >&2 ;;
        pmstatus) printf '\r\033[KInstalling: %d%%' "${percent%.*}" >&2 ;;
        esac
    done
    printf '\r\033[K' >&2
}

install() {
    "${as_root[@]}" apt-get update -qq || return
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
        -o APT::Status-Fd=1 "${missing[@]}"
}
mkdir -p build
if ! install 2>&1 | tee build/install.log | show_progress; then
    grep -vE '^(dl|pm)status:' build/install.log | tail -n 20 >&2
    echo "They could not be installed; build/install.log has it all" >&2
    exit 1
fi
