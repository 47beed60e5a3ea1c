/*
 * Checks the colour of gradients at single points, and the probes that compare template programs
 * by their text.
 */
import { expect, test } from "vitest";
import { sampleGradientColor, templateSourceProbes } from ".";

test.each([
  ["linear", 0, 50, 10, "#000000"],
  ["linear", 1, 50, 10, "#808080"],
  ["linear", 1, 100, 90, "#FFFFFF"],
  ["radial", 1, 75, 50, "#808080"],
] as const)("a %s gradient of extent %d at %d, %d is %s", (kind, sx, x, y, colour) => {
  const stops = [
    { offset: 0, color: 0 },
    { offset: 1, color: 0xffffff },
  ];
  // The centre lies at 50, 50 of a 100 by 100 box. In the radial case x 75 is 25 pixels off it and
  // halfway between the stops.
  const gradient = { kind, px: 0.5, py: 0.5, sx, sy: sx, rotation: 0, stops };
  expect(sampleGradientColor(gradient, x, y, 100, 100)).toBe(colour);
});

test("two programs are told apart by what they do", () => {
  // The header contains the end as well, so `significantLines` must drop it before only one line
  // differs.
  const program = (end: number, body = "draw();") =>
    `// header ${end}\n/* a\n note */\nconst KEY = "velk:a";\nconst END = "${end}f";\n\n  ${body}`;
  const { significantLines, endFrame, constText, differOnlyInLoop } = templateSourceProbes;
  const [first, second] = [significantLines(program(120)), significantLines(program(90))];
  expect(first).toBe('const KEY = "velk:a";\nconst END = "120f";\ndraw();');
  expect([endFrame(first), constText(first, "KEY")]).toEqual([120, "velk:a"]);
  expect(differOnlyInLoop(first, second)).toBe(true);
  // Here both END and the body differ.
  expect(differOnlyInLoop(first, significantLines(program(90, "other();")))).toBe(false);
});
