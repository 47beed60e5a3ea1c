/*
 * Checks the guards for messages between the boards' page and the chat at the edges of what they
 * accept. Valid samples sit right on a limit, and the tables change one thing at a time, so a
 * refusal points to a single rule. The last test covers the prefix that marks chats about boards.
 */
import { expect, it } from "vitest";
import {
  isOrvelOrganiseProject,
  ORVEL_ORGANISE_MAX_BYTES,
  validOrvelOrganiseIn,
  validOrvelOrganiseOut,
} from "./orvel-organise";

/**
 * The lowest x, the greatest width and the least height that pass; one step further in the cases
 * below is refused.
 */
const rect = { x: -20_000, y: 0, width: 20_000, height: 0 };
/**
 * Eight characters are the shortest id allowed.
 */
const result = { kind: "result", id: "org-1234", ok: true };
const failed = { ...result, ok: false, error: "x".repeat(2000) };
/** With the quotes and the rest of the message around it. */
const largest = "x".repeat(ORVEL_ORGANISE_MAX_BYTES - JSON.stringify({ ...result, data: "" }).length);
/**
 * An object that contains itself makes JSON.stringify throw, which has to count as refused and not
 * escape from the guard.
 */
const ring: Record<string, unknown> = {};
ring.ring = ring;

it.each([
  [true, { kind: "open" }],
  [false, { kind: "open", extra: 1 }],
  [false, ["open"]],
  [true, { kind: "dock", rect: null }],
  [false, { kind: "dock" }],
  [true, { kind: "dock-actions", rect }],
  [false, { kind: "dock", rect: { ...rect, x: -20_001 } }],
  [false, { kind: "dock", rect: { ...rect, width: 20_001 } }],
  [false, { kind: "dock", rect: { ...rect, height: -1 } }],
  [false, { kind: "dock", rect: { ...rect, y: Number.NaN } }],
  [false, { kind: "dock", rect: { ...rect, z: 0 } }],
  [true, failed],
  [false, { ...failed, error: `${failed.error}x` }],
  [false, { ...result, ok: false }],
  [false, { ...result, ok: 1 }],
  [true, { ...result, data: largest }],
  [false, { ...result, data: `${largest}x` }],
  [false, { ...result, data: ring }],
])("answers %s to what comes from the boards, case %#", (isValid, message) => {
  expect(validOrvelOrganiseOut(message)).toBe(isValid);
});

it.each([
  [true, {}],
  [true, { id: "x".repeat(64) }],
  [false, { id: "x".repeat(65) }],
  [false, { id: "x".repeat(7) }],
  [false, { id: "org 1234" }],
  [false, { op: "constructor" }],
  [false, { kind: "result" }],
])("answers %s to the request with %j", (isValid, change) => {
  // The change is spread last and so replaces fields of a request that is valid without it, as the
  // empty change shows.
  const request = { kind: "request", id: "org-1234", op: "library", ...change };
  expect(validOrvelOrganiseIn(request)).toBe(isValid);
});

it("tells chats about boards from those of projects", () => {
  expect(["orvel:ann", "orvel", "my orvel:"].map(isOrvelOrganiseProject)).toEqual([true, false, false]);
});
