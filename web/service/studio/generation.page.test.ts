/*
 * Checks in a browser page that generated media come back from a made-up service, and how texts
 * are read as times. Someone is signed in before each test; afterwards they are signed out and the
 * real `fetch` is put back.
 */
import { parseTime } from "@ground/basics";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { restoreGeneratedMedia } from "./generation";

beforeEach(() => signInHere("ada"));
afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

it("restores the very variant that is missing, from safe keys only", async () => {
  // The first and last keys are left out, so "(2)" picks the second of the two that remain.
  const keys = ["generations/../x", "generations/g/1.png", "generations/g/2.png", "users/a"];
  const asked = fakeService({
    "GET /v1/generations/g": () =>
      new Response(JSON.stringify({ status: "completed", r2_keys: keys }), {
        headers: { "Content-Type": "application/json" },
      }),
    "GET /v1/file/generations/g/2.png": () => new Response("two"),
  });
  expect(await (await restoreGeneratedMedia("g", { name: "Sunset (2)" })).text()).toBe("two");
  // One request for the generation, one for the file.
  expect(asked).toHaveLength(2);
  await expect(restoreGeneratedMedia("g", { name: "Sunset" })).rejects.toThrow("exact variant cannot be");
});

it.each([
  ["45f", 1.5],
  ["1:30", 90],
  ["-1:02:03", -3723],
  ["2.5", 2.5],
  ["12s", 12],
  ["1:2:3:4", null],
  ["", null],
  [Number.NaN, null],
])("reads the time %j as %j seconds", (text, seconds) => expect(parseTime(text)).toBe(seconds));
