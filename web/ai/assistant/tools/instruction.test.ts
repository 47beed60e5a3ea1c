/*
 * Holds the outside text to exactly three lines fewer, with no chat-only words or unfilled easing
 * mark, and with a guide list that still ends properly.
 */
import { expect, test } from "vitest";
import { externalInstructions, VELK_AI_INSTRUCTIONS } from "./instruction";

test("clients from outside aren't told of what only the chat has", () => {
  const lines = externalInstructions(VELK_AI_INSTRUCTIONS).split("\n");
  expect(VELK_AI_INSTRUCTIONS.split("\n").length - lines.length).toBe(3);
  expect(lines.join("\n")).not.toMatch(/taste|cite_reference|import_attachment|For design work|\{EASING/i);
  const guides = lines.find((line) => line.includes("get_guide"));
  expect(guides).toMatch(/first: basics, .+ troubleshooting\.$/);
});
