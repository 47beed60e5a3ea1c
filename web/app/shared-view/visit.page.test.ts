/*
 * Checks that a remembered visit gives its path a single time and only while it is fresh. The
 * first test goes through the functions that write the visit; the table stores the record itself,
 * so that it can choose the ages.
 */
import { beforeEach, expect, test } from "vitest";
import { markSharedViewReached, pendingShareLoginTarget, rememberSharedViewVisit } from "./visit";

const KEY = "velk:share-login-return";
const token = "a".repeat(43);
beforeEach(() => localStorage.clear());

test("leads back to a shared project once", () => {
  rememberSharedViewVisit("no token");
  expect(pendingShareLoginTarget()).toBeNull();
  rememberSharedViewVisit(token);
  markSharedViewReached(token);
  expect([pendingShareLoginTarget(), pendingShareLoginTarget()]).toEqual([`/view/${token}`, null]);
});

// A visit lasts 30 minutes, or 60 seconds once reached, and both limits hold.
test.each([
  [29 * 60, undefined, true],
  [31 * 60, undefined, false],
  [29 * 60, 59, true],
  [29 * 60, 61, false],
])("after %i s, and %s s after signing in, leads back: %s", (created, reached, leads) => {
  const ago = (seconds: number) => Date.now() - seconds * 1000;
  const visit = { token, createdAt: ago(created), ...(reached && { reachedAt: ago(reached) }) };
  localStorage.setItem(KEY, JSON.stringify(visit));
  expect(pendingShareLoginTarget() !== null).toBe(leads);
});
