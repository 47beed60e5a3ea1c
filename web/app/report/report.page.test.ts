/*
 * Tests the wording of targets and keys, the counting and trimming of the action trail, and the
 * order in which fitProblemReport drops parts. The trail is a module-wide list that nothing
 * clears; the 70 steps recorded here push out whatever stood there before.
 */
import { expect, it } from "vitest";
import { actionTrailLines, describeKey, describeTarget, recordAction } from "./action-trail";
import { type DiagnosticReport, fitProblemReport } from "./problem-report";

// Each row has the markup, the element pressed and the words expected. The svg shows that the
// search climbs to the button, and the input that its value isn't told.
it.each([
  [`<button aria-label="Play"><svg></svg></button>`, "svg", `button "Play"`],
  [`<input placeholder="Project name" value="secret plan">`, "input", `field "Project name"`],
  [`<div role="tab">  My\n film </div>`, "div", `tab "My film"`],
  [`<canvas></canvas>`, "canvas", "canvas"],
  [`<p>Text</p>`, "p", "empty area"],
])("names what was pressed: %s", (html, selector, words) => {
  const place = document.createElement("div");
  place.innerHTML = html;
  expect(describeTarget(place.querySelector(selector))).toBe(words);
});

const none = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false };
it.each([
  [{ ...none, key: "a" }, null],
  [{ ...none, key: "A", shiftKey: true }, null],
  [{ ...none, key: "a", metaKey: true }, "⌘A"],
  [{ ...none, key: "Escape" }, "Escape"],
  [{ ...none, key: "Shift", shiftKey: true }, null],
  [{ ...none, key: "z", ctrlKey: true, shiftKey: true }, "⌃⇧Z"],
])("notes keys that do something, not what is written: %j", (event, words) => {
  expect(describeKey(event)).toBe(words);
});

it("counts what is done again and forgets the oldest", () => {
  // 70 steps and one merged click make 71 entries, so the oldest 11, step 0 to step 10, fall out.
  for (let i = 0; i < 70; i++) recordAction(`step ${i}`, 0);
  for (let i = 0; i < 5; i++) recordAction("click canvas", 1000);
  const lines = actionTrailLines(3500);
  expect([lines.length, lines[0], lines.at(-1)]).toEqual([60, "- 3.5s step 11", "- 2.5s click canvas ×5"]);
});

it("fits a report by leaving out what is largest and least telling", () => {
  const lines = Array.from({ length: 40 }, (_, i) => `line ${i}`);
  // Holds just the fields that fitProblemReport works on, a little under 9,000 characters as JSON.
  const report = {
    document: { text: "x".repeat(5000) },
    documentNote: null,
    screenshot: "y".repeat(3000),
    consoleTail: lines,
    actionTrail: lines,
  } as unknown as DiagnosticReport;
  const fitted = (budget: number): DiagnosticReport => JSON.parse(fitProblemReport(report, budget));
  expect(fitted(20_000)).toEqual(report);
  expect(fitted(5000)).toMatchObject({
    document: null,
    documentNote: expect.stringContaining("5000 chars, file 50"),
  });
  expect(fitted(2000)).toMatchObject({ screenshot: null, consoleTail: lines });
  // 20 lines of each list are still too many for 500 characters; 5 fit.
  expect(fitted(500)).toMatchObject({ consoleTail: lines.slice(-5), actionTrail: lines.slice(-5) });
});
