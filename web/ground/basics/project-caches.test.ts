/*
 * Checks that a per-project value is made lazily, ended by clearing, and made again for an effect
 * that outlives it.
 */
import { createEffect, createRoot, createSignal, onCleanup } from "solid-js";
import { expect, test } from "vitest";
import { clearProjectCaches, perProject } from ".";

test("what belongs to a project ends with it, and whoever still shows it turns to the next one's", () => {
  const ended: string[] = [];
  const draft = perProject(() => {
    const [text, setText] = createSignal("");
    onCleanup(() => ended.push(text()));
    return { text, setText };
  });
  const shown: string[] = [];
  const leave = createRoot((dispose) => {
    createEffect(() => shown.push(draft().text()));
    return dispose;
  });
  draft().setText("Louder");
  clearProjectCaches();
  draft().setText("Softer");
  expect(draft()).toBe(draft());
  // Clearing ends the first draft while it still holds "Louder", then reruns the effect, which
  // makes a fresh, empty one.
  expect([ended, shown]).toEqual([["Louder"], ["", "Louder", "", "Softer"]]);
  leave();
});
