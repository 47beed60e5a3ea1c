import type { Pointer, XEvent } from "x11";
import type { PointerSample } from "../screens";
import { asked, type DisplayServer } from "./display-server";
import { readScale } from "./displays";
import { readPointerShapes } from "./pointer-shapes";

/** Buttons 4 to 7 are the turns of the wheel. */
const isPress = (button: number) => button < 4 || button > 7;

/**
 * Follows the pointer over the whole desktop, in time's order. Buttons come as they are pressed, also in other
 * programs' windows, at the place of the last sample.
 */
export async function followPointer(
  server: DisplayServer,
  intervalMs: number,
  told: (sample: PointerSample) => void,
): Promise<() => void> {
  const { X, root, fixes, input } = server;
  const [scale, nameOf] = await Promise.all([readScale(server), readPointerShapes(server)]);
  let cursor: string | undefined;
  let place = { x: 0, y: 0 };
  const tell = (event?: "down" | "up") =>
    told({ timeMs: Date.now(), ...place, ...(event && { event }), ...(cursor && { cursor }) });
  const readShape = async () => {
    cursor = nameOf(await asked((answer) => fixes.GetCursorImage(answer)));
  };

  const hear = (event: XEvent) => {
    if (event.name === "CursorNotify") readShape().catch(() => {});
    else if (event.name === "XIRawButtonPress" && isPress(event.detail)) tell("down");
    else if (event.name === "XIRawButtonRelease" && isPress(event.detail)) tell("up");
  };
  const select = (mask: string[]) => input.XISelectEvents(root, { deviceId: input.AllMasterDevices, mask });
  X.on("event", hear);
  fixes.SelectCursorInput(root, fixes.CursorNotifyMask.DisplayCursor);
  select(["RawButtonPress", "RawButtonRelease"]);
  await readShape().catch(() => {});

  const start = performance.now();
  let count = 0;
  let timer: NodeJS.Timeout | null = null;
  const sample = async () => {
    const found = await asked<Pointer>((answer) => X.QueryPointer(root, answer)).catch(() => null);
    if (!timer) return;
    if (found) {
      place = { x: found.rootX / scale, y: found.rootY / scale };
      tell();
    }
    // Counted from the start: a plain interval has whole milliseconds and drifts.
    timer = setTimeout(sample, Math.max(0, start + ++count * intervalMs - performance.now()));
  };
  timer = setTimeout(sample, 0);

  return () => {
    if (timer) clearTimeout(timer);
    timer = null;
    X.off("event", hear);
    fixes.SelectCursorInput(root, 0);
    select([]);
  };
}
