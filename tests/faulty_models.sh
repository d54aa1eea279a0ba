#!/bin/bash
# A mapping statement that can't be right fails the build, with a message that says why.
#
# usage: faulty_models.sh GENERATE
set -euo pipefail
generate=$1
models=$(dirname "$0")/../models
copy=$(mktemp -d)
trap 'rm -r "$copy"' EXIT

# expect STATEMENTS MESSAGE: gives the IETF leaf "paths" these statements.
expect() {
  cp "$models"/*.yang "$copy"
  sed -i "s|map:to \"maximum-paths\";|$1|" "$copy/ietf-ospf.yang"
  if "$generate" "$copy" "$copy" 2>"$copy/message" || ! grep -qF "/spf-control/paths: $2" "$copy/message"; then
    echo "$1 should fail with: $2"
    cat "$copy/message"
    exit 1
  fi
}

expect 'map:to "most-paths";' "the other model has no /ospf/processes/process/vrfs/vrf/most-paths"
expect 'map:to "timers";' "a leaf can't go to the container /ospf/processes/process/vrfs/vrf/timers"
expect 'map:to "/routing/routing-instance/name";' "the other model has no /routing/routing-instance/name"
expect 'map:to "maximum-paths"; map:to "router-id";' "more targets than kinds of routing instance"
expect 'map:to "maximum-paths"; map:also "most-paths";' "the other model has no"
expect 'map:to "maximum-paths"; map:by "split-prefix";' "split_prefix needs 2 of map:also's targets, not 0"
expect 'map:by "switch-on";' "switch_on needs 2 of map:to's targets, not 0"
expect 'map:to "/ospf/processes/process/nsr"; map:by "switch-to-true";' "switch_to_true needs 2 of map:to's targets"
expect 'map:as "join-prefix";' "join_prefix needs 1 or more of map:to's targets, not 0"
expect 'map:to "maximum-paths"; map:by "switch-off";' "src/mappings/needs.h doesn't list switch_off"
