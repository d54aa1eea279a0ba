#!/bin/bash
# Builds everything into the folder build. Installs first what a Debian 12 lacks for that, as root.
set -euo pipefail
cd "$(dirname "$0")"

packages=(cmake g++ libexpat1-dev libgtest-dev libyang2-dev libyang2-tools ninja-build pkg-config)
if ! dpkg -s "${packages[@]}" >/dev/null 2>&1; then
  echo "Installing ${packages[*]}"
  apt-get -qq update
  DEBIAN_FRONTEND=noninteractive apt-get -qq install --no-install-recommends "${packages[@]}" >/dev/null
fi

cmake -G Ninja -B build >/dev/null
cmake --build build
