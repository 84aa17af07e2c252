# For lab/network and lab/online.

# start_server LOG READY COMMAND...: starts a server in the world of lab/network, and waits until the shell
# command READY succeeds. The server writes to the file LOG. It ends with this process, also if that has become
# another program by then. Its id is in $!.
start_server() {
  local log=$1 ready=$2 end=$((SECONDS + 60))
  shift 2
  # In a session of its own it doesn't see the terminal's Ctrl-C.
  setsid setpriv --pdeathsig KILL nsenter --net=/run/netns/world "$@" </dev/null &>"$log" &
  until eval "$ready"; do
    if ! kill -0 $! 2>/dev/null || ((SECONDS > end)); then
      echo "This server doesn't start: $*" >&2
      cat "$log" >&2
      exit 1
    fi
    sleep 0.01
  done
}
