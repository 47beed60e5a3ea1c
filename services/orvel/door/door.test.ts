/*
 * Tries the routes for programs with a token against a running service, from page cursors to a
 * person's profile. Both tests share the service and one person, whose token goes with every
 * request.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../../testing";

let velk: TestService;
let token: string;
beforeAll(async () => {
  velk = await startTestService();
  token = (await velk.signUp("ada@example.com")).token;
});
afterAll(() => velk.close());

/** A moment and an id. */
const CURSOR = /^\d{4}-\d\d-\d\dT[\d:.]{12}Z\|[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;

/**
 * Follows nextCursor until there is none and answers the ids in the order in which they came.
 */
async function readAll(place: string, list: string, limit: number): Promise<string[]> {
  const ids: string[] = [];
  let cursor: string | null = null;
  do {
    // Without a cursor the spread adds nothing, so the first request has only its limit.
    const query = new URLSearchParams({ limit: String(limit), ...(cursor && { cursor }) });
    const page = await velk.askJson(`GET /api/orvel/v1/${place}?${query}`, { token });
    ids.push(...page[list].map(({ id }: { id: string }) => id));
    cursor = page.nextCursor;
    if (cursor) expect(cursor).toMatch(CURSOR);
  } while (cursor);
  return ids;
}

it("leads through the wall and through a board page by page", async () => {
  const wall = await readAll("discovery", "items", 100);
  // More than one page's worth, so at least one cursor was followed. The equal sizes below show
  // that no picture came twice.
  expect(wall.length).toBeGreaterThan(100);
  expect(new Set(wall).size).toBe(wall.length);
  const operationId = crypto.randomUUID();
  const json = { operationId, name: "Trips", visibility: "private" };
  await velk.askJson("POST /api/orvel/v1/boards", { token, json });
  const saved = wall.slice(0, 5);
  for (const mediaId of saved) {
    const save = { action: "save", boardId: operationId, mediaId };
    await velk.askJson("POST /api/orvel/v1/saves", { token, json: save });
  }
  // Five pictures in twos make pages of 2, 2 and 1. The last one saved comes first, hence the
  // reversed order.
  expect(await readAll(`boards/${operationId}`, "media", 2)).toEqual(saved.reverse());
});

it("saves what people show of themselves whole, or not at all", async () => {
  const path = "/api/orvel/platform/v1/profile";
  const details = {
    username: "ada_l",
    company: "Nordlys",
    role: "",
    websiteUrl: "ada.example",
    instagram: "@ada",
    x: "",
    threads: "",
    linkedin: "https://www.linkedin.com/in/ada-l/",
  };
  // Addresses gain their scheme, and links come back as bare names.
  const kept = { ...details, websiteUrl: "https://ada.example", instagram: "ada", linkedin: "ada-l" };
  expect(await velk.askJson(`POST ${path}`, { token, json: details })).toMatchObject(kept);
  // The new name comes with a bad address. That "ada_l" is still there afterwards shows that the
  // name wasn't saved alone.
  const wrong = { ...details, username: "another", websiteUrl: "nowhere" };
  expect((await velk.askJson(`POST ${path}`, { token, json: wrong })).status).toBe(400);
  expect(await velk.askJson(`GET ${path}`, { token })).toMatchObject(kept);
});
