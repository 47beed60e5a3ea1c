/*
 * Loads every template family and checks that the text a slider shows, when typed back in, leads
 * to the same text again. Mismatches are gathered in a list, so one run names them all.
 */
import { FAMILIES } from "@templates/families/index";
import { createSliderValue } from "@ui/controls/slider-value";
import { createRoot } from "solid-js";
import { expect, test } from "vitest";

test("typing what any slider of a template shows sets it to just that", async () => {
  const wrong: string[] = [];
  let count = 0;
  for (const family of FAMILIES.values()) {
    const { controls } = await family.load();
    for (const control of controls.flatMap((section) => section.controls)) {
      if (control.kind !== "slider") continue;
      const { key, min, max, step, format } = control as unknown as Record<string, never>;
      if (typeof max !== "number") continue;
      count++;
      createRoot((dispose) => {
        const slider = createSliderValue({ value: 0, onChange() {}, min, max, step, format });
        for (const share of [0.1, 0.4, 0.5, 0.8, 1]) {
          // From 0 to 10, a share of 0.4 gives 4 before snapping.
          const value = slider.snapped(min + (max - min) * share);
          const read = slider.readText(slider.format(value));
          // Texts are compared, since a format may show fewer digits than the value has.
          if (read === null || slider.format(slider.within(read)) !== slider.format(value))
            wrong.push(`${family.id} ${key}: ${slider.format(value)} → ${read} (${value})`);
        }
        dispose();
      });
    }
  }
  // The count keeps the test from passing when hardly any sliders were tried.
  expect([count > 300, wrong]).toEqual([true, []]);
});
