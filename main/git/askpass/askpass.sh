#!/bin/sh
# Git and ssh start this program with a question, and read the answer from what it prints.
exec "$QUORVELAN_NODE" "$QUORVELAN_ASKPASS" "$@"
