#!/usr/bin/python3
"""main_processor.py COMMAND...: simulates the console's main processor.

The core process runs while the main processor sleeps. COMMAND starts it, on the device that
RYX_DEVICE names. When the process requests a boot, the main processor boots, ends the process, and
stays awake for a few seconds. Then it goes back to sleep, and COMMAND starts the process again.

If the process ends for another reason, this program reports that and exits with the same status.
"""
import os
import select
import signal
import subprocess
import sys
import time
from pathlib import Path

SECONDS_AWAKE = 3
LAST_WORDS = "0", "halt", "reboot"  # the process writes one of these to boot_requests when it ends
UPDATE = "8"
CAUSES = {"1": "companion viewer", "2": "companion device", "4": "remote play",
          UPDATE: "update", "16": "remote download"}


def describe(request):
    """Describes a line of the device's boot_requests in words (src/system/kernel/shutdown.h)."""
    cause, _, data = request.partition(" ")
    data = bytes.fromhex(data)
    user = f", user {int.from_bytes(data[:4], 'little'):#x}" if data else ""
    operation = data[4:].rstrip(b"\0").decode()
    reason = CAUSES.get(cause, "unknown")
    return f"Boot request, cause {cause}: {reason}{user}{operation and ', '}{operation}"


def next_request(requests, seen, core):
    """Waits for the request that follows the first `seen` ones. Returns "" if the core process ends first."""
    end_of_core = os.pidfd_open(core.pid)
    follower = subprocess.Popen(["tail", "--follow", f"--lines=+{seen + 1}", requests],
                                stdout=subprocess.PIPE, text=True)
    try:
        ready, _, _ = select.select([follower.stdout, end_of_core], [], [])
        return follower.stdout.readline().strip() if follower.stdout in ready else ""
    finally:
        follower.kill()
        follower.wait()
        os.close(end_of_core)


def sleep(command, device):
    """Runs the core process until it requests a boot, and ends it."""
    requests = device / "boot_requests"
    seen = len(requests.read_text().splitlines())
    core = subprocess.Popen(["setpriv", "--pdeathsig", "TERM", *command])
    try:
        (device / "console").write_text(str(core.pid))  # for lab/world
        request = next_request(requests, seen, core)
        if request in ("", *LAST_WORDS):
            status = core.wait()
            status = status if status >= 0 else 128 - status
            print(f"The core process has exited with status {status}.", flush=True)
            sys.exit(status)
        print(f"{describe(request)}. The main processor boots.", flush=True)
        if request == UPDATE:
            # The lab has no newer software to install, so it withdraws the update.
            subprocess.run([Path(__file__).parent / "world", "withdraw"])
    finally:
        core.terminate()
        core.wait()


def main(*command):
    device = Path(os.environ["RYX_DEVICE"])
    (device / "boot_requests").touch()
    for stop in signal.SIGINT, signal.SIGTERM:
        signal.signal(stop, lambda *_: sys.exit())
    while True:
        sleep(command, device)
        time.sleep(SECONDS_AWAKE)
        print("The main processor goes back to sleep.", flush=True)


if __name__ == "__main__":
    main(*sys.argv[1:])
