/*
 * Finds the Position control inside the assembled SCREENS and checks its options, labels and
 * writes for several sets of params.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import type { OptionsControl } from "../../registry/controls";
import { SCREENS } from "./screen-settings";

test("the own icon of a home screen can be put wherever there is a place, and nowhere else", () => {
  const place = SCREENS.controls
    .flatMap(({ controls }) => controls)
    .find(
      (control): control is OptionsControl => control.kind === "options" && control.label === "Position",
    )!;
  const offered = (params: TemplateParams) =>
    typeof place.options === "function" ? place.options(params) : place.options;
  const shown = (params: TemplateParams) =>
    offered(params).find(({ value }) => value === place.read?.(params))?.label;

  // With no params, the default layout counts.
  expect(offered({})).toHaveLength(20);
  const hidden = "calendar photos camera maps clock mail reminders tv news appstore games health wallet siri";
  // One other grid icon stays visible, which gives two grid places: before it and behind it.
  const few = Object.fromEntries(hidden.split(" ").map((id) => [`homeShow_${id}`, false]));
  const labels = offered(few).map(({ label }) => label);
  expect(labels).toEqual(["Grid 1", "Grid 2", "Dock 1", "Dock 2", "Dock 3", "Dock 4"]);
  // Round trip: each offered value is written, then read back, and must land on its own label.
  expect(offered(few).map(({ value }) => shown({ ...few, ...place.write?.(value, few) }))).toEqual(labels);
  expect(shown({ homeShow_user: false })).toBe("Hidden");
});
