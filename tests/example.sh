#!/bin/bash
# Translates an example and compares all that the command answers with what the example expects. A result that
# is a whole configuration, and not an edit, must also be valid by the models, and lose nothing when a tool reads and
# prints it by them: an empty container without "presence" would go.
#
# usage: example.sh TRANSLATE DIRECTORY
set -euo pipefail
translate=$(realpath "$1")
models=$(realpath "$(dirname "$0")/../models")
cd "$2"
answer=$(mktemp -d)
trap 'rm -r "$answer"' EXIT
failed=0

# expect REQUEST STATUS RESULT MESSAGES
expect() {
  local status=0
  "$translate" "$1" >"$answer/result" 2>"$answer/messages" || status=$?
  diff -u --label "expected: $3" --label "from $1" "$3" "$answer/result" || failed=1
  diff -u --label "expected: $4" --label "messages on $1" "$4" "$answer/messages" || failed=1
  if [[ $status != "$2" ]]; then
    echo "$1: exit status $status, expected $2"
    failed=1
  fi
  if [[ $2 == 0 ]] && ! grep -q 'nc:operation=' "$3"; then
    yanglint -t config -f xml -p "$models" "$models"/{ietf-routing,ietf-ospf,tavik-ospf,Tavik-*}.yang "$3" |
      diff -u --label "$3" --label "$3 after yanglint" "$3" - || failed=1
  fi
}

case $(basename "$(dirname "$PWD")") in
  both)
    expect ietf.xml 0 native.xml /dev/null
    expect native.xml 0 ietf.xml /dev/null
    ;;
  to-native | to-ietf)
    if [[ -e notes.txt ]]; then notes=notes.txt; else notes=/dev/null; fi
    expect request.xml 0 result.xml "$notes"
    ;;
  refused) expect request.xml 1 /dev/null message.txt ;;
  *)
    echo "$PWD is no example"
    failed=1
    ;;
esac
exit "$failed"
