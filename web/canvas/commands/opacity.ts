/*
 * Sets the opacity of the selected layers from typed digits, remembering the last digit so that a
 * second one can complete a number.
 */
import { selectedForEdit } from "@document/commands/delete";
import type { EditorWorld, StepSerial } from "@document/world/core";
import { setComponent } from "@document/world/core";

const PAIR_MS = 700;
let last: { world: EditorWorld; digit: number; at: number; step: StepSerial } | null = null;

/** 5 gives 50 %, 0 gives 100 %, and two digits in quick succession give their number: 4, 5 gives 45 %. */
export function typeOpacity(world: EditorWorld, digit: number): void {
  const now = performance.now();
  const first = last?.world === world && now - last.at < PAIR_MS ? last : null;
  // 0 then 5 within the time gives 5 %. A completed pair clears `last`, so a third digit starts
  // afresh.
  const percent = first ? first.digit * 10 + digit : digit === 0 ? 100 : digit * 10;
  const before = world.history.newestSerial;
  world.history.transaction("Opacity", () => {
    for (const eid of selectedForEdit(world)) {
      setComponent(world, eid, world.components.Appearance, { opacity: percent / 100 });
    }
  });
  const step = world.history.newestSerial;
  // The pair becomes one history step, but only if nothing was recorded in between and the second
  // digit recorded something itself.
  if (first && before === first.step && step !== before) world.history.velkFoldInto(first.step);
  last = first ? null : { world, digit, at: now, step };
}
