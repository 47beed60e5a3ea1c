/*
 * Takes both stock tools through one story against a fake service: refusal while signed out,
 * search, import by number and by id, and the failures. The steps share the module's remembered
 * results, so their order matters.
 */
import { createStage } from "@canvas/offline/testing";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, test, vi } from "vitest";
import { velkAiCallTool } from "..";
import { call } from "../testing";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

/**
 * Draws a new picture for each request, because the body of a Response can be read only once.
 */
async function picture(): Promise<Response> {
  const canvas = new OffscreenCanvas(40, 30);
  canvas.getContext("2d")!.fillRect(0, 0, 40, 30);
  return new Response(await canvas.convertToBlob());
}
/**
 * The thumbnail address doubles as the key in signedUrls, which leads to a path that the fake
 * service answers.
 */
const row = (id: number) => ({
  ...{ id, title: `Harbour ${id}`, category: [], aspect_ratio: "landscape", width: 40, height: 30 },
  ...{ migrated_micro_url: null, migrated_thumbnail_url: `https://stock.example/${id}` },
});

test("a stock photo is found by words, seen on a sheet, and comes into Media by its number", async () => {
  const { world } = await createStage();
  await expect(call(world, "search_stock", { query: "harbour" })).rejects.toThrow("signed in");
  signInHere("ada");
  const images = [row(1), row(2)];
  const signedUrls = { "https://stock.example/1": "/thumb/1", "https://stock.example/2": "/thumb/2" };
  // Read at each download, so setting it later turns the same route into a 429.
  let isEnough = false;
  fakeService({
    "POST /backend/functions/v1/stock-search": () => ({ success: true, images, signedUrls, total: 7 }),
    "GET /thumb/1": picture,
    "GET /thumb/2": () => answer(404, {}),
    "GET /stock-service/download": () =>
      isEnough ? answer(429, { message: "Daily limit reached" }) : picture(),
  });
  const { content } = await velkAiCallTool(world, "search_stock", { query: "harbour" });
  // The second thumbnail answers 404, yet a sheet is still expected.
  expect(content).toMatchObject([
    { type: "text", text: expect.stringContaining('2 of 7 stock photos for "harbour"') },
    { type: "image", mimeType: "image/jpeg" },
  ]);
  const { media_id, width } = await call(world, "add_stock_image", { image: 2 });
  expect(width).toBe(40);
  expect(world.assets.get(media_id)?.name).toContain("Harbour 2");
  // As a text it is an id, whatever place that photo has.
  images.reverse();
  // The fake service returns this same array, now reversed: place 1 holds Harbour 2, while id "1"
  // still belongs to Harbour 1.
  await velkAiCallTool(world, "search_stock", { query: "harbour" });
  expect((await call(world, "add_stock_image", { image: "1" })).name).toContain("Harbour 1");
  // The project may have been opened anew between the two calls.
  const { world: reopened } = await createStage();
  expect((await call(reopened, "add_stock_image", { image: 1 })).name).toContain("Harbour 2");
  isEnough = true;
  await expect(call(world, "add_stock_image", { image: "1" })).rejects.toThrow("Don't retry today");
  // Two results were shown and neither has the id 9, so both lookups fail.
  await expect(call(world, "add_stock_image", { image: 9 })).rejects.toThrow("run search_stock first");
});
