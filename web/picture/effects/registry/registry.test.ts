/*
 * Checks how effect parameters pass between their stored form, their typed values and the uniforms
 * for the GPU, and how paint ids lead to effects. The codec tests use a small definition with one
 * parameter of each kind; the others go through the real registry, so a new effect is checked as
 * soon as it is registered.
 */
import { expect, test } from "vitest";
import { SHADER_PAINTS } from "../library";
import {
  buildGpuUniforms,
  decodeEffectParams,
  defaultEffectParams,
  defaultParamStep,
  encodeEffectUniforms,
  presetEffectParams,
} from "./codec";
import type { EffectDefinition, EffectParam } from "./definition";
import { choice, color, number, toggle } from "./params";
import {
  EFFECT_REGISTRY,
  effectKeyFromPaintId,
  findLayerEffect,
  getEffectForPaintId,
  paintIdFor,
} from "./registry";

/**
 * Written out because the short forms have none for a list of colours. Its `max` counts colours:
 * of five stored ones, the first three are read.
 */
const colors: EffectParam = { key: "inks", label: "Inks", kind: "colors", uniform: "u_inks", max: 3 };
const sample: EffectDefinition = {
  key: "sample",
  label: "Sample",
  group: "Film",
  description: "",
  fragment: "",
  image: null,
  params: [
    colors,
    toggle("on", "On", "u_on"),
    number("amount", "Amount", [0, 1], "u_amount"),
    choice("mode", "Mode", ["Floyd–Steinberg", "Bayer 4"], { uniform: "u_mode", map: { "Bayer 4": 4 } }),
    color("tint", "Tint", "u_tint"),
  ],
  presets: [
    {
      name: "First",
      params: { inks: ["#000000"], on: true, amount: 0.5, mode: "Floyd–Steinberg", tint: "#ff8000" },
    },
  ],
};

test("stored values read back as they were, and useless ones leave the default", () => {
  // Key, stored value, value read. The fallbacks are those of the sample's only preset, so "no"
  // reads as true and "12px" as 0.5.
  const cases: [string, unknown, unknown][] = [
    ["inks", "red, ,blue", ["red", "blue"]],
    ["inks", "", ["#000000"]],
    ["inks", "a,b,c,d,e", ["a", "b", "c"]],
    ["on", "false", false],
    ["on", 0, false],
    ["on", "no", true],
    ["amount", "12px", 0.5],
    ["amount", "0.25", 0.25],
    ["mode", "Sierra", "Floyd–Steinberg"],
    ["mode", "Bayer 4", "Bayer 4"],
  ];
  for (const [key, stored, read] of cases) {
    expect(decodeEffectParams(sample, { [key]: stored })[key], `${key}: ${stored}`).toEqual(read);
  }
});

test("colours keep their commas to themselves, and their alpha", () => {
  const params = {
    ...defaultEffectParams(sample),
    inks: ["rgb(1,2,3)", "rgba(255, 0, 0, 0.5)"],
    amount: NaN,
  };
  const stored = encodeEffectUniforms(sample, params, null);
  // NaN is not stored at all, so `amount` comes back as its default of 0.5. An alpha of 0.5
  // becomes the byte 80, which is 128 / 255 when read again.
  expect(stored).toEqual({ inks: "#010203,#ff000080", on: 1, mode: "Floyd–Steinberg", tint: "#ff8000" });
  const uniforms = buildGpuUniforms(sample, decodeEffectParams(sample, stored));
  expect(uniforms).toMatchObject({ u_inksCount: 2, u_on: true, u_amount: 0.5, u_mode: 0 });
  expect(uniforms.u_inks).toEqual([
    [1 / 255, 2 / 255, 3 / 255, 1],
    [1, 0, 0, 128 / 255],
  ]);
});

test("a paint id names an effect only when the registry knows it", () => {
  for (const value of ["paper:", "PAPER:glow", "glow", 7, null])
    expect(effectKeyFromPaintId(value)).toBeNull();
  expect(getEffectForPaintId("paper:glow")).toBe(findLayerEffect("glow"));
  expect(getEffectForPaintId("paper:nothing")).toBeNull();
  // A paint is in the registry but not among the layer effects, so only the lookup by paint id
  // finds it.
  expect(findLayerEffect(SHADER_PAINTS[0].key)).toBeUndefined();
  expect(getEffectForPaintId(paintIdFor(SHADER_PAINTS[0].key))).toBe(SHADER_PAINTS[0]);
});

test("what effects measure in pixels grows with its layer", () => {
  // Collects the names of the offenders, so that a failure tells which parameters to mend.
  const left = [...EFFECT_REGISTRY.values()].flatMap(({ key, params }) =>
    params
      .filter(({ unit, isLength }) => unit?.trim() === "px" && !isLength)
      .map((param) => `${key} ${param.key}`),
  );
  expect(left, "isLength is missing").toEqual([]);
});

test("every effect's presets hold a valid value for each of its parameters", () => {
  for (const definition of EFFECT_REGISTRY.values()) {
    expect(definition.presets.length, definition.key).toBeGreaterThan(0);
    for (const preset of definition.presets) {
      const params = presetEffectParams(definition, preset);
      const where = `${definition.key}, ${preset.name}`;
      expect(Object.keys(params).toSorted(), where).toEqual(
        definition.params.map(({ key }) => key).toSorted(),
      );
      // Equal keys are not enough: a row of `presetTable` that is too short leaves its last keys
      // with undefined.
      expect(Object.values(params), where).not.toContain(undefined);
      // A value that the codec drops or replaces would not survive this way there and back.
      expect(decodeEffectParams(definition, encodeEffectUniforms(definition, params, null)), where).toEqual(
        params,
      );
      // A number without limits of its own is held to 0 to 1.
      for (const { key, kind, min = 0, max = 1 } of definition.params) {
        if (kind !== "number") continue;
        expect(params[key], `${where}, ${key}`).toBeGreaterThanOrEqual(min);
        expect(params[key], `${where}, ${key}`).toBeLessThanOrEqual(max);
      }
    }
  }
});

test("sliders step finely over short ranges", () => {
  const step = (min?: number, max?: number) => defaultParamStep({ min, max } as EffectParam);
  // Without limits the step is 0.01, as it is over a range of 20; over 100 it is 1.
  expect([step(), step(-10, 10), step(0, 100)]).toEqual([0.01, 0.01, 1]);
});
