#!/bin/bash
# Hosts find the module's functions by name, and a name follows from the order of the nodes in the models. This holds
# the build against exports.txt, which has a line for each plain name: the name, "+" if it is exported with two
# leading underscores as well, and the path of its node.
#
# usage: exports.sh LIBRARY GENERATED_LIST
set -euo pipefail
library=$1
list=$(dirname "$0")/exports.txt
export LC_ALL=C

if ! diff -U0 "$list" "$2"; then
  echo "A line with '-' is a name that went away or now means another node, which breaks hosts that use it."
  echo "If there are only lines with '+', copy $2 to $list."
  exit 1
fi

diff --label listed --label exported -U0 \
  <(awk 'BEGIN { print "vrf_cond_check_callback" } { print $1 } $2 == "+" { print "__" $1 }' "$list" | sort) \
  <(nm --dynamic --defined-only --just-symbols "$library" | sort)

# Loading runs no code, and needs the C library alone.
diff <(echo "NEEDED libc.so.6") <(objdump -p "$library" | awk '$1 ~ /^(NEEDED|INIT|INIT_ARRAY)$/ { print $1, $2 }')
