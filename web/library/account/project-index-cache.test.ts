/*
 * Checks the cache of project media with fakes in place of the service. The first one names its
 * answers by id and version, as in "a1", which shows the load that each came from.
 */
import { expect, test, vi } from "vitest";
import { createProjectIndexCache, type SavedProject } from "./project-index-cache";

const project = (id: string, version = 1): SavedProject => ({ id, version, updated_at: "" });
const media = (name: string) => ({
  folders: [],
  entries: [],
  unavailable: [{ name, kind: "IMAGE" as const, reason: "" }],
});

test("a project's media are loaded once for all who ask, and anew when it was saved", async () => {
  const fetch = vi.fn(async ({ id, version }: SavedProject) => media(`${id}${version}`));
  const cache = createProjectIndexCache({ fetch, limit: 2 });
  const stopped = new AbortController();
  // Both share one load, and the signal ends only the first caller's wait.
  const waits = [cache.load(project("a"), stopped.signal), cache.load(project("a"))];
  stopped.abort(new Error("closed"));
  expect(await Promise.allSettled(waits)).toMatchObject([
    { status: "rejected", reason: { message: "closed" } },
    { status: "fulfilled", value: media("a1") },
  ]);
  expect(fetch).toHaveBeenCalledTimes(1);
  expect(cache.peek(project("a", 2))).toBe(null);
  expect(await cache.load(project("a", 2))).toEqual(media("a2"));
  // The one that was asked for longest ago makes room.
  for (const id of ["b", "c"]) await cache.prefetch(project(id));
  // With room for two, a@1, a@2, b@1 and c@1 were loaded in this order, which leaves b and c.
  expect(["a", "b", "c"].map((id) => cache.peek(project(id, id === "a" ? 2 : 1)) !== null)).toEqual([
    false,
    true,
    true,
  ]);
});

test("what is on its way when the account changes is dropped", async () => {
  const cache = createProjectIndexCache({ fetch: async () => media("secret") });
  const loading = cache.load(project("a"));
  cache.clear();
  // The fake ignores its signal, so it is the cache's check after `fetch` that turns the answer
  // away.
  await expect(loading).rejects.toThrow("The library cache was cleared.");
  expect(cache.peek(project("a"))).toBe(null);
});
