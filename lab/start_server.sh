# A function for lab/network and lab/online, which source this file.

# start_server LOG READY COMMAND...: starts a server in the world of lab/network, and waits until the shell
# command READY succeeds. The server's output goes to the file LOG, and its process id is in $!. The server ends
# with this process, even if this process has replaced itself with another program (exec).
start_server() {
  local log=$1 ready=$2 end=$((SECONDS + 60))
  shift 2
  # In a session of its own, the server doesn't get the terminal's Ctrl-C.
  setsid "$(dirname "$0")/end_with" $$ KILL nsenter --net=/run/netns/world "$@" </dev/null &>"$log" &
  until eval "$ready"; do
    if ! kill -0 $! 2>/dev/null || ((SECONDS > end)); then
      echo "This server hasn't started: $*" >&2
      cat "$log" >&2
      exit 1
    fi
    sleep 0.01
  done
}
