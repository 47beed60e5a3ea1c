/*
 * Checks the generation service against a faked backend: how answers become jobs and outputs,
 * which upload targets are refused, what may be retried, and that a change of account stops
 * requests. One service made for a single account serves all tests, so each starts signed in as
 * that account and ends signed out with the globals restored. fakeService takes answers by method
 * and path and returns the list of what was asked.
 */
import { answer, fakeService, signInHere } from "@service/session/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createGenerationService, isRetryableGenerationError, ProductionApiError } from "./client";

const ID = "0f7a1c52-9d3e-4b71-8a60-5c2d9e8f1a34";
const service = createGenerationService("ada");

beforeEach(() => signInHere("ada"));
afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

it.each<[string, object, object]>([
  [
    "a film in the older form",
    { output: { video: { url: "https://a.example/1.mp4" } } },
    { status: "completed" },
  ],
  ["nothing usable", { outputs: [{ url: "/1.png" }] }, { status: "failed" }],
  ["a failure without a word", { status: "failed" }, { error: "Generation failed. Nothing was charged." }],
])("reads %s", async (_, told, expected) => {
  // The case is spread last, so it can replace the completed status, as the third one does.
  fakeService({ [`GET /v1/generations/${ID}`]: () => ({ status: "completed", ...told }) });
  expect(await service.poll(ID)).toMatchObject(expected);
});

it("lists what it knows of the account's history, and leaves out settings that it doesn't", async () => {
  const item = {
    id: ID,
    model: "m",
    mode: "image",
    status: "completed",
    createdAt: "2026-01-02T03:04:05.000Z",
  };
  // Three of these values don't come through: the ratio falls back to 1:1 for an image, the count
  // is cut from 12 to 8, and the upscaler is left out.
  const request = { prompt: "A fox", aspectRatio: "2:1", count: 12, upscaler: "later", resolution: "2K" };
  // The second has no request, so it gets a prefixed id and a count of 1; the third has an unknown
  // mode and is dropped.
  const items = [
    { ...item, clientRequestId: "mine", request },
    { ...item, outputs: [] },
    { ...item, mode: "smell" },
  ];
  fakeService({ "GET /v1/generations": () => ({ items, nextCursor: "c" }) });
  const page = await service.history(null);
  expect(page).toMatchObject({
    nextCursor: "c",
    items: [
      {
        id: "mine",
        generationId: ID,
        aspectRatio: "1:1",
        count: 8,
        resolution: "2K",
        requestAvailable: true,
      },
      { id: `server:${ID}`, prompt: "", count: 1, requestAvailable: false },
    ],
  });
  expect(page!.items[0]).not.toHaveProperty("upscaler");
  // A 501 stands for a service without history, which is null and not an error.
  fakeService({ "GET /v1/generations": () => answer(501, {}) });
  expect(await service.history(null)).toBeNull();
});

it.each([
  ["elsewhere", "https://elsewhere.example/v1/uploads/put", "uploads/a"],
  ["another place", "/v1/uploads/put/", "uploads/a"],
  ["a way out", "/v1/uploads/put?upload=1", "uploads/../a"],
])("sends no reference to %s", async (_, address, object) => {
  const uploadUrl = new URL(address, location.origin).href;
  const asked = fakeService({ "POST /v1/uploads": () => ({ uploadUrl, fileRef: { object } }) });
  const file = new File(["x"], "a.png", { type: "image/png" });
  await expect(service.upload(file)).rejects.toMatchObject({ code: "invalid_upload_target" });
  // Only the question for an address went out; the file itself was never sent.
  expect(asked).toEqual(["POST /v1/uploads"]);
});

it("asks again only where nobody has refused", () => {
  const isRetried = (status: number) => isRetryableGenerationError(new ProductionApiError("", status));
  expect([408, 429, 500, 503].map(isRetried)).toEqual([true, true, true, true]);
  expect([400, 401, 404, 501].map(isRetried)).toEqual([false, false, false, false]);
  expect(isRetryableGenerationError(new TypeError("Failed to fetch"))).toBe(true);
});

it("generates for nobody else who signs in meanwhile", async () => {
  // The service was made for the other account, and has to refuse before it asks anything.
  signInHere("eve");
  const asked = fakeService({});
  await expect(service.remove(ID)).rejects.toMatchObject({ code: "unauthorized" });
  expect(asked).toEqual([]);
});
