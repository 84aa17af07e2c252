#!/usr/bin/python3
"""main_processor.py COMMAND...: simulates the console's main processor.

The core process runs while the main processor sleeps. COMMAND starts the process, on the device that
RYX_DEVICE names. When the process requests a boot, the main processor boots, ends the process, and
stays awake for a few seconds. Then it goes back to sleep, and COMMAND starts the process again.

If the process ends for another reason, this program reports that and exits with the same status.
"""
import contextlib
import os
import select
import signal
import subprocess
import sys
import time
from pathlib import Path

LAB = Path(__file__).parent
SECONDS_AWAKE = 3
LAST_WORDS = "0", "halt", "reboot"  # the process writes one of these to boot_requests when it ends
UPDATE = "8"
CAUSES = {"0": "none", "1": "companion viewer", "2": "companion device", "4": "remote play",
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
    # Somebody may delete the file, and the process then creates a new one.
    follower = subprocess.Popen(["tail", "--follow=name", "--retry", f"--lines=+{seen + 1}", requests],
                                stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
    try:
        ready, _, _ = select.select([follower.stdout, end_of_core], [], [])
        return follower.stdout.readline().strip() if follower.stdout in ready else ""
    finally:
        follower.kill()
        follower.wait()
        os.close(end_of_core)


def ends(core, seconds):
    with contextlib.suppress(subprocess.TimeoutExpired):
        core.wait(seconds)
    return core.returncode is not None


def stop(core):
    core.terminate()
    if not ends(core, seconds=60):
        print("The core process doesn't stop, so it is killed.", flush=True)
        core.kill()
        core.wait()


def sleep(command, device):
    """Runs the core process until it requests a boot, and ends it."""
    requests = device / "boot_requests"
    requests.touch()
    seen = len(requests.read_text().splitlines())
    core = subprocess.Popen([LAB / "end_with", str(os.getpid()), "TERM", *command])
    try:
        (device / "console").write_text(str(core.pid))  # for lab/world
        request = next_request(requests, seen, core)
        # With the setting StandbyTestPattern = 4, the process also writes a "0" without ending.
        if request in ("", *LAST_WORDS) and ends(core, seconds=5):
            status = core.returncode if core.returncode >= 0 else 128 - core.returncode
            print(f"The core process has exited with status {status}.", flush=True)
            sys.exit(status)
        print(f"{describe(request)}. The main processor boots.", flush=True)
        if request == UPDATE:
            # The lab has no newer software to install, so it withdraws the update.
            subprocess.run([LAB / "world", "withdraw"])
    finally:
        stop(core)


def main(*command):
    device = Path(os.environ["RYX_DEVICE"])
    for stop in signal.SIGINT, signal.SIGTERM:
        signal.signal(stop, lambda *_: sys.exit())
    while True:
        sleep(command, device)
        time.sleep(SECONDS_AWAKE)
        print("The main processor goes back to sleep.", flush=True)


if __name__ == "__main__":
    main(*sys.argv[1:])
