import { appendChild, createEntity, EffectType, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { type EffectParam, LAYER_EFFECTS } from "@picture/effects";
import { afterEach, expect, test, vi } from "vitest";
import { buildEffectCatalogue, takesEffect } from "./catalogue";
import { formatEffectParam, humanizeOption } from "./params/format";
import { nativeFilterCss } from "./previews/filter-css";

afterEach(() => vi.unstubAllGlobals());

test("a layer is offered what it can take, and repeats right after what draws it anew", () => {
  const world = createTestWorld();
  const layer = (kind: GeometryKind) => {
    const eid = createEntity(world);
    setComponent(world, eid, world.components.Geometry, kind);
    return eid;
  };
  const [frame, box] = [layer(GeometryKind.RECT), layer(GeometryKind.RECT)];
  appendChild(world, box, frame);
  const offered = (eid: number) => {
    const groups = buildEffectCatalogue({ world, eid });
    const labelOf = (item: (typeof groups)[number]["items"][number]) =>
      item.kind === "native" ? item.label : item.definition.label;
    return new Map(groups.map(({ group, items }) => [group, items.map(labelOf)]));
  };
  const names = [...offered(box).keys()];
  expect(names.filter((name) => name !== "3D")).toEqual([
    "Blur",
    "Lens",
    "Light",
    "Adjust",
    "Redraw",
    "Repeat",
    "Film",
    "Follow",
    "Path",
  ]);
  expect(offered(box).get("Blur")).toEqual(["Layer blur", "Background blur", "Edge blur"]);
  expect([...offered(box).values()].flat()).not.toContain("Perspective");
  const missing = LAYER_EFFECTS.filter(({ group, label }) => !offered(frame).get(group)?.includes(label));
  expect(
    missing.map(({ key, group }) => `${key} stands under "${group}", which is no group of effects`),
  ).toEqual([]);

  // What an adjustment layer lends can change only pictures.
  const lent = buildEffectCatalogue({ world, eid: frame, isLent: true });
  expect(lent.map(({ group }) => group)).toEqual(names.filter((name) => !["3D", "Path"].includes(name)));
  expect(lent[0].items).toHaveLength(2);
  const pasted = [
    { type: EffectType.BACKGROUND_BLUR, shader: null },
    { type: EffectType.LAYER_BLUR, shader: null },
    { type: EffectType.SHADER, shader: { code: "paper:transform-3d", uniforms: null } },
    { type: EffectType.SHADER, shader: { code: "paper:glow", uniforms: null } },
  ].map((effect) => ({ ...effect, value: 1, isHidden: false }));
  const takes = (isLent: boolean) =>
    pasted.map((effect) => takesEffect({ world, eid: frame, isLent }, effect));
  expect([takes(true), takes(false)]).toEqual([[false, true, false, true], Array(4).fill(true)]);

  vi.stubGlobal("localStorage", { getItem: (key: string) => (key === "velk.layer3d" ? "0" : null) });
  expect(offered(frame).has("3D")).toBe(false);
});

test("filters are previewed with the amount that a new one has", () => {
  const { BACKGROUND_BLUR, HUE_ROTATION, INVERT, LAYER_BLUR, SATURATE } = EffectType;
  expect([LAYER_BLUR, BACKGROUND_BLUR, HUE_ROTATION, INVERT, SATURATE].map(nativeFilterCss)).toEqual([
    "blur(3.412px)",
    "none",
    "hue-rotate(100deg)",
    "invert(1)",
    "saturate(0.8)",
  ]);
});

test("parameters are written as finely as they step", () => {
  const text = (param: Partial<EffectParam>, value: number) => formatEffectParam(param as EffectParam)(value);
  expect(text({ step: 1, unit: " px", zero: "Auto" }, 0.2)).toBe("Auto");
  expect(text({ step: 1, unit: "°" }, -0.3)).toBe("0°");
  expect(text({ step: 0.5, unit: "px" }, 16)).toBe("16.0px");
  expect(text({ zero: "Off" }, 0.004)).toBe("0.00");
  expect(["tension", "floydFine", "Bayer 4", "Source colour", "Centre"].map(humanizeOption)).toEqual([
    "Tension",
    "Floyd Fine",
    "Bayer 4",
    "Source color",
    "Center",
  ]);
});
