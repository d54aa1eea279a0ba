#!/bin/bash
# Translates an example configuration and shows both sides.
set -euo pipefail
cd "$(dirname "$0")"
./build.sh >&2
request=${1:-examples/both/vrf/ietf.xml}
printf '\n%s:\n\n' "$request"
cat "$request"
printf '\nin the other model:\n\n'
build/translate "$request"
