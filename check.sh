#!/bin/bash
# Builds everything and runs the tests.
set -euo pipefail
cd "$(dirname "$0")"
./build.sh
ctest --test-dir build --output-on-failure --parallel "$(nproc)"
