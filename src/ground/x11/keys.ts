/*
 * Grabs key combinations on the root window and calls back when one is pressed. An accelerator is
 * turned into a keycode and a modifier mask, grabbed once for each state of the locks, and kept in
 * a map that the one event listener searches at every key press. Dropping it undoes the same four
 * grabs.
 */
import x11 from "x11";
import { asked, type DisplayServer } from "./display-server";

const MODIFIERS: Record<string, number> = {
  CommandOrControl: 4,
  Control: 4,
  Shift: 1,
  Alt: 8,
  Super: 64,
};
const CAPS_LOCK = 2;
const NUM_LOCK = 16;
/** A grab holds for exactly one state of the locks. */
const LOCKS = [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK];
const FIRST_KEYCODE = 8;
const KEYCODES = 248;

export const readKeyboard = ({ X }: DisplayServer) =>
  asked<number[][]>((answer) => X.GetKeyboardMapping(FIRST_KEYCODE, KEYCODES, answer));

/**
 * The row's index counts from the first keycode, so a symbol in row 2 has keycode 10. Null when
 * the symbol is unknown or on no key.
 */
export const keycodeOf = (rows: number[][], symbol: number | undefined): number | null => {
  const row = symbol === undefined ? -1 : rows.findIndex((symbols) => symbols.includes(symbol));
  return row < 0 ? null : row + FIRST_KEYCODE;
};

interface HeldKey {
  code: number;
  modifiers: number;
  pressed: () => void;
}

/** Keys that reach this program whatever window has the focus, such as "CommandOrControl+Shift+9". */
export function createGlobalKeys(server: DisplayServer) {
  const { X, root } = server;
  const held = new Map<string, HeldKey>();
  X.on("event", (event) => {
    if (event.name !== "KeyPress" || event.wid !== root) return;
    // The locks are taken out and only the eight modifier bits kept, as pointer buttons lie above
    // them. Control, Shift and Num Lock arrive as 21 and leave 5.
    const modifiers = event.buttons & ~(CAPS_LOCK | NUM_LOCK) & 0xff;
    for (const key of held.values()) {
      if (key.code === event.keycode && key.modifiers === modifiers) key.pressed();
    }
  });
  const release = ({ code, modifiers }: Omit<HeldKey, "pressed">) => {
    for (const locks of LOCKS) X.UngrabKey(root, code, modifiers | locks);
  };

  return {
    /** False when another program has the key. */
    async hold(accelerator: string, pressed: () => void): Promise<boolean> {
      const names = accelerator.split("+");
      const name = names.pop()!;
      // Single letters are looked up in lower case, "R" as XK_r; longer names must match the
      // table's spelling.
      const symbol = x11.keySyms[`XK_${name.length === 1 ? name.toLowerCase() : name}`]?.code;
      // The layout may have changed since the last time.
      const code = keycodeOf(await readKeyboard(server), symbol);
      if (code === null || held.has(accelerator)) return false;
      const modifiers = names.reduce((sum, one) => sum | (MODIFIERS[one] ?? 0), 0);
      try {
        await Promise.all(
          LOCKS.map((locks) =>
            asked<void>((answer) => X.GrabKey(root, 0, modifiers | locks, code, 1, 1, answer)),
          ),
        );
      } catch {
        // Some of the four grabs may have succeeded, and they would go on swallowing the key.
        release({ code, modifiers });
        return false;
      }
      held.set(accelerator, { code, modifiers, pressed });
      return true;
    },
    drop(accelerator: string) {
      const key = held.get(accelerator);
      if (key) release(key);
      held.delete(accelerator);
    },
  };
}
