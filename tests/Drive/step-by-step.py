#!/usr/bin/env python3
"""Lets somebody play the game step by step and look at pictures of it in between. The game stands still meanwhile.

    step-by-step.py GAME keys            start a game for keyboard and mouse, in a window without a display
    step-by-step.py GAME pad             start one for the pad, whose frames stumble like those of a busy machine
    step-by-step.py GAME do 'STEP; ...'  play on, and save a sheet of small pictures and the last picture
    step-by-step.py GAME end             close the game

GAME is any name. Its pictures, saved games and log are in /tmp/step-by-step/GAME.

Steps:  wait SECONDS                     tap CONTROL [TIMES]
        hold CONTROL+CONTROL SECONDS     down CONTROL, up CONTROL
        look RIGHT DOWN [SECONDS]        move the mouse, in pixels
        point X Y                        put the mouse there, in menus; the picture has 960 x 540 pixels
        stick left|right X Y             push a stick of the pad to the right and up, from -1 to 1
Controls: letters, digits, and the names below.

Needs the packages python3 and imagemagick, and for keyboard and mouse also xvfb and xdotool. Build the game first.
"""
import os
import shutil
import signal
import subprocess
import sys
import time
from pathlib import Path

ROOT = Path(__file__).resolve().parents[2]
SIZE = (960, 540)
PICTURE_INTERVAL = 0.5  # seconds
MOST_PICTURES = 12  # in a sheet

MOUSE = {"left": "1", "right": "3", "wheelup": "4", "wheeldown": "5"}
KEYS = {"shift": "Shift_L", "ctrl": "Control_L", "tab": "Tab", "enter": "Return", "esc": "Escape", "delete": "Delete",
        "pageup": "Prior", "pagedown": "Next", "arrowup": "Up", "arrowdown": "Down", "arrowleft": "Left",
        "arrowright": "Right"}
PAD = {"LB": "LEFT_SHOULDER", "RB": "RIGHT_SHOULDER", "LT": "LEFT_TRIGGER", "RT": "RIGHT_TRIGGER",
       "LS": "LEFT_THUMB", "RS": "RIGHT_THUMB"}


class Game:
    def __init__(self, folder):
        self.folder = folder
        self.small_pictures = []

    def launch(self, name, command, **options):
        with open(self.folder / f"{name}.txt", "w") as log:
            process = subprocess.Popen(command, cwd=ROOT, stdout=log, stderr=log, start_new_session=True, **options)
        (self.folder / f"{name}.pid").write_text(str(process.pid))

    def get_pid(self, name):
        return int((self.folder / f"{name}.pid").read_text())

    def end(self):
        for file in self.folder.glob("*.pid"):
            try:
                os.killpg(int(file.read_text()), signal.SIGKILL)
            except ProcessLookupError:
                pass
            file.unlink()

    def do(self, steps):
        number = len(list(self.folder.glob("*-last.jpg"))) + 1
        self.play([step.split() for step in steps.replace("\n", ";").split(";") if step.strip()])
        last, sheet = (self.folder / f"{number:04}-{name}.jpg" for name in ("last", "sheet"))
        subprocess.run(["convert", self.last_picture, last], check=True)
        print(last)
        if self.small_pictures:
            step = -(-len(self.small_pictures) // MOST_PICTURES)
            subprocess.run(["montage", *self.small_pictures[::step], "-resize", "640x", "-tile", "3x", "-geometry",
                            "+4+4", sheet], check=True)
            print(f"{sheet} (a picture each {step * PICTURE_INTERVAL} s)")
        for picture in self.small_pictures:
            picture.unlink()


class KeyboardGame(Game):
    """The real program in a real window, on an X server that keeps its screen in a file."""

    def __init__(self, folder):
        super().__init__(folder)
        self.last_picture = folder / "last.xwd"
        self.next_picture_time = 0.0

    def start(self):
        display = next(f":{i}" for i in range(40, 100) if not Path(f"/tmp/.X{i}-lock").exists())
        (self.folder / "display").write_text(display)
        self.launch("screen", ["Xvfb", display, "-screen", "0", "{}x{}x24".format(*SIZE), "-fbdir", self.folder])
        time.sleep(1)
        self.launch("game", ["build/release/VaelApp"],
                    env=os.environ | {"DISPLAY": display, "XDG_DATA_HOME": str(self.folder), "SDL_AUDIODRIVER": "dummy"})
        while not (window := self.call_xdotool("search", "--name", "Vael").split()):
            time.sleep(0.5)
        self.call_xdotool("windowfocus", window[0])
        self.do("wait 4")

    def call_xdotool(self, *arguments):
        display = (self.folder / "display").read_text()
        return subprocess.run(["xdotool", *arguments], env=os.environ | {"DISPLAY": display}, capture_output=True,
                              text=True).stdout

    def play(self, steps):
        os.kill(self.get_pid("game"), signal.SIGCONT)
        self.next_picture_time = time.time()
        for step in steps:
            self.run(step)
        os.kill(self.get_pid("game"), signal.SIGSTOP)
        self.save_picture(self.last_picture)

    def save_picture(self, file):
        shutil.copyfile(self.folder / "Xvfb_screen0", file)

    def wait(self, seconds):
        end = time.time() + seconds
        while (now := time.time()) < end:
            if now >= self.next_picture_time:
                self.next_picture_time += PICTURE_INTERVAL
                self.small_pictures.append(self.folder / f"small{len(self.small_pictures):03}.xwd")
                self.save_picture(self.small_pictures[-1])
            time.sleep(max(0.0, min(end, self.next_picture_time) - time.time()))

    def press(self, control, direction):
        if control in MOUSE:
            self.call_xdotool("mouse" + direction, MOUSE[control])
        else:
            self.call_xdotool("key" + direction, KEYS.get(control, control))

    def look(self, right, down, seconds):
        parts = max(1, round(seconds / 0.03))
        done = (0, 0)
        for part in range(1, parts + 1):
            goal = (round(right * part / parts), round(down * part / parts))
            self.call_xdotool("mousemove_relative", "--", str(goal[0] - done[0]), str(goal[1] - done[1]))
            done = goal
            self.wait(seconds / parts)

    def run(self, step):
        match step:
            case ["wait", seconds]:
                self.wait(float(seconds))
            case ["tap", control, *times]:
                for _ in range(int(times[0]) if times else 1):
                    self.run(["hold", control, "0.08"])
                    self.wait(0.2)
            case ["hold", controls, seconds]:
                for control in controls.split("+"):
                    self.press(control, "down")
                self.wait(float(seconds))
                for control in controls.split("+"):
                    self.press(control, "up")
            case ["down" | "up" as direction, control]:
                self.press(control, direction)
            case ["look", right, down, *seconds]:
                self.look(float(right), float(down), float(seconds[0]) if seconds else 0.3)
            case ["point", x, y]:
                self.call_xdotool("mousemove", x, y)
                self.wait(0.1)
            case _:
                sys.exit("There is no step \"{}\".".format(" ".join(step)))


class PadGame(Game):
    """The driver, which reads its script from a pipe."""

    def __init__(self, folder):
        super().__init__(folder)
        self.last_picture = folder / "last.png"

    def start(self):
        os.mkfifo(self.folder / "script")
        writer = os.open(self.folder / "script", os.O_RDWR)  # the game inherits it, so the pipe stays open between steps
        self.launch("game", ["build/release/VaelDrive", "--user", self.folder, "--stumble", "on", "--set",
                             "Debug=false", "--set", f"Screen.Width={SIZE[0]}", "--set", f"Screen.Height={SIZE[1]}",
                             self.folder / "script"], pass_fds=[writer])
        self.write(["opening on", "draw off"])
        self.do("wait 4")

    def expect_running(self):
        try:
            os.close(os.open(self.folder / "script", os.O_WRONLY | os.O_NONBLOCK))  # fails when nobody reads the pipe
        except OSError:
            sys.exit("The game has ended: " + (self.folder / "game.txt").read_text())

    def write(self, lines):
        with open(self.folder / "script", "w") as script:
            script.writelines(line + "\n" for line in lines)

    def play(self, steps):
        done = self.folder / "done.png"
        done.unlink(missing_ok=True)
        self.expect_running()
        lines = [line for step in steps for line in self.translate(step)]
        self.write([f"film {round(PICTURE_INTERVAL * 60)} {self.folder}/small", *lines, "film 0",
                    f"snap {self.last_picture}", f"snap {done}"])
        while not done.exists():
            self.expect_running()
            time.sleep(0.05)
        self.small_pictures = sorted(self.folder.glob("small*.png"))

    def translate(self, step):
        """Returns the driver's lines for a step."""
        def name(control):
            return "CT_PAD_" + PAD.get(control, control.upper())

        def wait(seconds):
            return f"frames {round(float(seconds) * 60)}"

        match step:
            case ["wait", seconds]:
                return [wait(seconds)]
            case ["tap", control, *times]:
                return [f"press {name(control)}", wait(0.08), f"release {name(control)}", wait(0.2)] * int(
                    times[0] if times else 1)
            case ["hold", controls, seconds]:
                names = [name(control) for control in controls.split("+")]
                return [f"press {n}" for n in names] + [wait(seconds)] + [f"release {n}" for n in names]
            case ["down", control]:
                return [f"press {name(control)}"]
            case ["up", control]:
                return [f"release {name(control)}"]
            case ["stick", side, x, y]:
                return [f"press CT_PAD_{side.upper()}_STICK_{axis} {value}" for axis, value in (("X", x), ("Y", y))]
        sys.exit("There is no step \"{}\".".format(" ".join(step)))


def main():
    match sys.argv[1:]:
        case [name, "keys" | "pad" as device]:
            folder = Path("/tmp/step-by-step") / name
            if folder.exists():
                Game(folder).end()
                shutil.rmtree(folder)
            folder.mkdir(parents=True)
            (folder / "device").write_text(device)
            (KeyboardGame if device == "keys" else PadGame)(folder).start()
        case [name, "do", steps]:
            folder = Path("/tmp/step-by-step") / name
            (KeyboardGame if (folder / "device").read_text() == "keys" else PadGame)(folder).do(steps)
        case [name, "end"]:
            Game(Path("/tmp/step-by-step") / name).end()
        case _:
            sys.exit(__doc__)


main()
