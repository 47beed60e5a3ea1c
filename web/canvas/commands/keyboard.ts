import { settleCanvasInput } from "@canvas/input";
import { continueTextEdit } from "@canvas/tools";
import type { CameraController } from "@document/camera";
import { isKeyboardTaken } from "@document/commands/keyboard-owner";
import { keysOf } from "@document/commands/keys";
import { type Command, commandsOnKeys, performCommand } from "@document/commands/table";
import type { EditorWorld } from "@document/world/core";
import { isTypingTarget } from "@ground/page";
import { createSpaceKey } from "./hold-space";

const cameras = new WeakMap<EditorWorld, CameraController>();
/** The view of the project's canvas, while it is open in the editor. */
export const cameraOf = (world: EditorWorld): CameraController | undefined => cameras.get(world);

const MENU = '[role="menu"], [role="listbox"], [role="menubar"]';
const isInsideMenu = ({ target }: Event): boolean =>
  target instanceof Element && target.closest(MENU) !== null;

/** Keys with which a control works that was reached with the keyboard. */
const CONTROL_KEYS = ["enter", " ", "arrowleft", "arrowright", "arrowup", "arrowdown", "home", "end"];

/**
 * What got the focus by keyboard. A pressed key makes the browser call any focus visible: asked only then, a
 * button that was clicked would be pressed again by the space bar that should play.
 */
let reachedByKeyboard: EventTarget | null = null;
const noteFocus = ({ target }: Event): void => {
  // After a click in a menu its button gets the focus back by script, and it counts as visible.
  const isPointed = document.documentElement.hasAttribute("data-pointed");
  const isVisible = target instanceof Element && target.matches(":focus-visible");
  reachedByKeyboard = isVisible && !isPointed ? target : null;
};

const isForControl = ({ target, key }: KeyboardEvent): boolean =>
  CONTROL_KEYS.includes(key.toLowerCase()) &&
  target instanceof HTMLElement &&
  target !== document.body &&
  !(target instanceof HTMLCanvasElement) &&
  (target === reachedByKeyboard || target.role === "slider");

/** Who went to a button by keyboard comes back to what is selected with Escape, and lets go of that with the next. */
function leaveControl(event: KeyboardEvent): boolean {
  const { target } = event;
  if (target !== reachedByKeyboard || isTypingTarget(event)) return false;
  if (!(target instanceof HTMLElement) || target instanceof HTMLCanvasElement) return false;
  // A row of the layer list is the layer itself, and a panel goes on hearing the keys for what is in it.
  const isPlace = target.matches("[data-layer-eid]") || target.querySelector("button, input, [tabindex]");
  if (isInsideMenu(event) || target === document.body || isPlace) return false;
  target.blur();
  event.preventDefault();
  return true;
}

/** Binds the table of commands to the keyboard while an engine runs. */
export function registerEditorCommands(world: EditorWorld, camera: CameraController) {
  cameras.set(world, camera);
  const space = createSpaceKey(world, () => void perform(" ", null));
  let listening: AbortController | null = null;
  let serialAtPress = world.history.newestSerial;
  let isMenuFading = false;

  /** A menu that is closed keeps the focus while it fades. Asked before the menu hears of the key that closes it. */
  function noteFadingMenu({ target }: KeyboardEvent): void {
    const menu = target instanceof Element ? target.closest(MENU) : null;
    isMenuFading = menu?.closest("[data-closed], [data-expanded]")?.matches("[data-closed]") === true;
  }

  /** Runs the first command on the keys that has something to do. Whether the keys belong to the editor. */
  function perform(keys: string, event: KeyboardEvent | null): boolean {
    // A field that gave the focus away leaves the keys to the editor.
    const isTyping = event !== null && isTypingTarget(event) && event.target === document.activeElement;
    const reachable = commandsOnKeys(keys).filter((command) => command.whileTyping || !isTyping);
    const command = reachable.find(({ enabled }) => !enabled || enabled(world));
    // The browser's own meaning of such keys would only surprise.
    if (!command) return reachable.length > 0 && keys.includes("mod+");
    if (event?.repeat && !command.repeats) return true;
    // A drag is at work: whatever changed now would become part of it.
    if (world.pointer.state === "pressed" && world.history.isTransacting) return true;
    return run(command, keys, event?.repeat === true);
  }

  function run(command: Command, keys: string, repeated: boolean): boolean {
    const { history } = world;
    if (!repeated) serialAtPress = history.newestSerial;
    const result = performCommand(world, command, keys);
    if (repeated && command.repeats === "as one step") history.velkFoldSince(serialAtPress);
    return result !== false;
  }

  function onKeyDown(event: KeyboardEvent): void {
    // What is chosen in a submenu closes that at once, and the menu around it a moment later.
    if ((isKeyboardTaken() && !isMenuFading) || document.body.inert || event.isComposing) return;
    settleCanvasInput(world);
    if (event.key === "Escape" && leaveControl(event)) return;
    const keys = keysOf(event);
    // Who presses a button beside the text that they write goes on writing.
    const isBeside = !isTypingTarget(event) && event.target !== reachedByKeyboard && !isInsideMenu(event);
    if (isBeside && continueTextEdit(world, event)) return;
    if (!keys.includes("mod+")) {
      if (isTypingTarget(event) || isForControl(event)) return;
      if (!isMenuFading && isInsideMenu(event)) return;
      if (!isMenuFading && event.key === "Escape" && event.defaultPrevented) return;
      if (event.key === " ") {
        event.preventDefault();
        space.press();
        return;
      }
    }
    // With Shift a plain key does what it does without, unless there is a command of its own, were it idle just now.
    const isKnown = commandsOnKeys(keys).length > 0;
    const known = isKnown || keys.includes("mod+") ? keys : keys.replace("shift+", "");
    // The browser tells of copied files only where it may go on with its own "paste".
    if (perform(known, event) && known !== "mod+v") event.preventDefault();
  }

  function onKeyUp(event: KeyboardEvent): void {
    if (event.key !== " ") return;
    if (isTypingTarget(event)) space.cancel();
    else if (space.release()) event.preventDefault();
  }

  return {
    init(): void {
      listening = new AbortController();
      const { signal } = listening;
      window.addEventListener("keydown", noteFadingMenu, { signal, capture: true });
      window.addEventListener("keydown", onKeyDown, { signal });
      window.addEventListener("keyup", onKeyUp, { signal });
      window.addEventListener("focusin", noteFocus, { signal });
      window.addEventListener("blur", space.cancel, { signal });
    },
    dispose(): void {
      listening?.abort();
      space.cancel();
    },
  };
}
