/*
 * Runs the generation client against a fake service, with a signed-in account set up before each
 * test and cleared after it. The cases follow a request from its start through polling to its
 * results, then failures to start, then the recovery of one stored output. A last table pins down
 * how typed times are parsed.
 */
import { parseTime } from "@engine/basics";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { answer, fakeService, signInHere } from "../testing";
import { requestGeneration, restoreGeneratedMedia } from "./generation";

beforeEach(() => signInHere("ada"));
afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

it("waits for what is generated, also while the connection is gone", async () => {
  // Polls take these in order; the null makes the fake throw as fetch does without a connection,
  // so polling has to survive a rejected request.
  const answers = [
    { status: "pending" },
    null,
    { status: "completed", output: { images: [{ url: "a" }], url: "b" } },
  ];
  let sent: unknown;
  fakeService({
    "POST /v1/generate": ({ json }) => {
      sent = json;
      return answer(202, { generation_id: "g" });
    },
    "GET /v1/generations/g": () => {
      const next = answers.shift();
      if (!next) throw new TypeError("Failed to fetch");
      return next;
    },
  });
  const request = {
    model: "m",
    prompt: `a  lake\n${"x".repeat(60)}`,
    images: [{ object: "uploads/1" }],
  };
  // The run of spaces and the line break each collapse to one space, so "a lake " takes 7
  // characters and 35 of the 60 x's fill the limit of 42 before the ellipsis.
  expect(await requestGeneration(request, 5)).toEqual({
    name: `a lake ${"x".repeat(35)}…`,
    results: [{ url: "a" }, { url: "b" }],
    generationId: "g",
  });
  expect(sent).toMatchObject({ images: [`${location.origin}/v1/file/uploads/1`] });
});

it.each([
  [400, { error: "unknown_model" }, "NOT_IMPLEMENTED", "m is not available yet."],
  [400, { error: "no_credit" }, "INTERNAL_SERVER_ERROR", "Generation failed to start (no_credit)."],
  [200, { generation_id: "g" }, "INTERNAL_SERVER_ERROR", "Generation failed to start."],
])("says why %i %j starts nothing", async (status, json, code, message) => {
  fakeService({ "POST /v1/generate": () => answer(status, json) });
  await expect(requestGeneration({ model: "m", prompt: "" })).rejects.toMatchObject({
    message,
    data: { code },
  });
});

it("restores the very variant that is missing, from safe keys only", async () => {
  // The first key has a ".." segment and the last lies outside "generations", so two remain and
  // "(2)" picks the second.
  const keys = ["generations/../x", "generations/g/1.png", "generations/g/2.png", "users/a"];
  const asked = fakeService({
    "GET /v1/generations/g": () =>
      new Response(JSON.stringify({ status: "completed", r2_keys: keys }), {
        headers: { "Content-Type": "application/json" },
      }),
    "GET /v1/file/generations/g/2.png": () => new Response("two"),
  });
  expect(await (await restoreGeneratedMedia("g", { name: "Sunset (2)" })).text()).toBe("two");
  expect(asked).toHaveLength(2);
  await expect(restoreGeneratedMedia("g", { name: "Sunset" })).rejects.toThrow("exact variant cannot be");
});

// 45f giving 1.5 means 30 frames to the second; the minus sign covers the whole time: -(3600 + 120
// + 3).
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
