#!/bin/bash
# Builds everything into the folder build. Installs first what a Debian 12 lacks for that, as root.
set -euo pipefail
cd "$(dirname "$0")"
.ci/install cmake g++ libexpat1-dev libgmock-dev libgtest-dev libyang2-dev libyang2-tools ninja-build pkg-config
cmake -G Ninja -B build >/dev/null
cmake --build build
