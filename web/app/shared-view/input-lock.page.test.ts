/*
 * Tries the input lock on a small page that has the canvas, a panel with a field, and a button
 * marked as allowed. The lock listens on the window in the capture phase, so a listener on the
 * body hears just what it lets through. The tests send keys, presses, wheels and clipboard events
 * to these places and compare what arrived, or what was prevented, with what a viewer may do.
 */
import "@editor/canvas/features";
import { registerEditorCommands } from "@canvas/commands";
import { createCameraController } from "@document/camera";
import { allCommands, registerCommands } from "@document/commands";
import { createTestWorld } from "@document/world/core/testing";
import { ENGINE_CANVAS_ID } from "@editor/engine-provider";
import { afterEach, beforeEach, expect, test } from "vitest";
import { lockSharedViewInput, SHARED_VIEW_ALLOW_ATTR } from "./input-lock";

/**
 * Kept outside the hooks because one test lifts the lock halfway. The second call after that test
 * does no harm, since aborting twice has no further effect.
 */
let unlock: () => void;
beforeEach(() => {
  unlock = lockSharedViewInput();
  document.body.innerHTML = `<canvas id="${ENGINE_CANVAS_ID}"></canvas><div id="panel"><input></div>
    <button ${SHARED_VIEW_ALLOW_ATTR}>Play</button>`;
});
afterEach(() => {
  unlock();
  document.body.replaceChildren();
});

/** A press of keys that are written as in "Shift+Mod+G". */
function press(target: EventTarget, keys: string): void {
  // Splits at each plus but keeps one at the very end as the key itself: "Mod++" gives "mod" and
  // "+", "Shift+Mod+G" gives "shift", "mod" and "g".
  const parts = keys.toLowerCase().match(/[^+]+|\+$/g)!;
  const key = parts.at(-1)!;
  const holds = (name: string) => parts.slice(0, -1).includes(name);
  // "Mod" is sent as Ctrl and "Ctrl" as Meta, so the two names never set the same flag.
  const init = {
    key,
    shiftKey: holds("shift"),
    altKey: holds("alt"),
    metaKey: holds("ctrl"),
    ctrlKey: holds("mod"),
  };
  for (const type of ["keydown", "keyup"]) {
    target.dispatchEvent(new KeyboardEvent(type, { ...init, bubbles: true, cancelable: true }));
  }
}

test("of all the editor's commands only playing, winding and zooming have keys", () => {
  const world = createTestWorld();
  const ran = new Set<string>();
  const commands = allCommands();
  // Without `enabled` a command runs even where the empty test world would have it switched off,
  // and the replaced `perform` notes the name instead of changing anything.
  const listed = commands.map(({ enabled: _, ...command }) => ({
    ...command,
    perform: () => void ran.add(command.name),
  }));
  registerCommands(listed);
  const keyboard = registerEditorCommands(world, createCameraController(world));
  keyboard.init();
  const pressAll = () => {
    // The characters from code 32 to 126, so that plain typing is tried as well as the listed
    // shortcuts.
    const letters = Array.from({ length: 95 }, (_, at) => String.fromCharCode(32 + at));
    for (const target of [document.body, ...document.querySelectorAll("canvas, input, button")]) {
      for (const keys of [...commands.flatMap(({ keys = [] }) => keys), ...letters]) press(target, keys);
    }
  };
  try {
    pressAll();
    expect([...ran].sort()).toEqual([
      "move-playhead",
      "play",
      "playhead-to-end",
      "playhead-to-start",
      "zoom-in",
      "zoom-out",
      "zoom-reset",
      "zoom-to-fit",
    ]);
    // The same presses without the lock are the counter-check: if they reached no commands here
    // either, the short list above would prove nothing about the lock.
    unlock();
    pressAll();
    expect(ran.size).toBeGreaterThan(40);
  } finally {
    keyboard.dispose();
    // Puts the real commands back even when an expectation fails, so that the recording ones don't
    // stay registered.
    registerCommands(commands);
  }
});

test("presses move the view alone, and drops, pastes and menus reach nothing", () => {
  const heard: string[] = [];
  const wheels: boolean[] = [];
  document.body.addEventListener("wheel", ({ altKey }) => wheels.push(altKey));
  const types = [
    "pointerdown",
    "pointermove",
    "click",
    "dblclick",
    "contextmenu",
    "drop",
    "paste",
    "beforeinput",
  ];
  for (const type of types) {
    document.body.addEventListener(type, ({ target }) =>
      heard.push(`${type} ${(target as Element).localName}`),
    );
  }
  const panel = document.querySelector("#panel")!;
  const canvas = document.querySelector("canvas")!;
  const button = document.querySelector("button")!;
  for (const target of [panel, canvas, button]) {
    // The move must report a held button. With `buttons` at 0 the lock would forget the press on
    // the panel and let the move through to the body.
    const at = (clientX: number, buttons = 1) => ({ bubbles: true, cancelable: true, clientX, buttons });
    target.dispatchEvent(new PointerEvent("pointerdown", at(0)));
    target.dispatchEvent(new PointerEvent("pointermove", at(4)));
    target.dispatchEvent(new PointerEvent("pointerup", at(4, 0)));
    for (const type of types.slice(2)) {
      target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
    }
  }
  const ofPointer = ["pointerdown", "pointermove", "click"];
  // With Alt a wheel turns the device that it is over.
  for (const altKey of [true, false]) {
    canvas.dispatchEvent(new WheelEvent("wheel", { altKey, bubbles: true, cancelable: true }));
  }
  // The turn with Alt is sent first and swallowed, so the one without it is all that the body
  // hears.
  expect(wheels).toEqual([false]);
  expect(heard).toEqual(["canvas", "button"].flatMap((name) => ofPointer.map((type) => `${type} ${name}`)));
});

test("what may be used has the browser's own menu and copying, of which the editor hears nothing", () => {
  const heard: string[] = [];
  const types = ["contextmenu", "copy", "auxclick", "paste"];
  for (const type of types) document.body.addEventListener(type, () => heard.push(type));
  // `dispatchEvent` answers false when a cancelable event was prevented, hence the negation. On
  // the button the first three keep their default action and paste loses it, though the body hears
  // none of them.
  const isPrevented = (selector: string) =>
    types.map(
      (type) =>
        !document
          .querySelector(selector)!
          .dispatchEvent(new Event(type, { bubbles: true, cancelable: true })),
    );
  expect(isPrevented("button")).toEqual([false, false, false, true]);
  expect(isPrevented("#panel input")).toEqual([true, true, true, true]);
  expect(heard).toEqual([]);
});
