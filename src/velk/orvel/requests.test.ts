import { expect, it } from "vitest";
import { validateOrvelHttpRequest, validatePlatformRequest } from "./requests";

const ID = "0a1b2c3d-0000-4000-8000-00000000000f";
const CURSOR = encodeURIComponent(`2025-02-28T10:00:00.5+02:00|${ID}`);

const may = (method: string, path: string, more: object = {}, validate = validateOrvelHttpRequest) => {
  try {
    return !!validate({ id: ID, method, path, accessToken: "a.b", ...more });
  } catch (error) {
    expect((error as Error).message).toMatch(/^Orvel (account )?request is not permitted\.$/);
    return false;
  }
};

it.each<[boolean, string, object?]>([
  [true, "discovery"],
  [true, `discovery?limit=120&cursor=${CURSOR}`],
  [false, "discovery?limit=121"],
  [false, "discovery?limit=012"],
  [false, "discovery?limit=9&limit=9"],
  [false, "discovery?sort=new"],
  [false, `discovery?cursor=${CURSOR.replace("02-28", "02-30")}`],
  [false, `discovery?cursor=${CURSOR}%7C`],
  [true, `boards/${ID}?limit=96`],
  [false, `boards/${ID}?limit=97`],
  [false, `boards/${ID.toUpperCase()}`],
  [false, `boards/./${ID}`],
  [false, `x/../boards/${ID}`],
  [false, `boards/${ID}#top`],
  [false, `boards/${ID}/members`],
  [true, "boards"],
  [true, `saves?mediaId=${ID}`],
  [false, "saves"],
  [true, `media/${ID}`],
  [true, `media/${ID}/display?variant=feed`],
  [false, `media/${ID}/display`],
  [false, `media/${ID}/display?variant=original`],
  [false, "boards", { body: "{}" }],
  [false, "boards", { accessToken: "a b" }],
  [false, "boards", { accessToken: "a".repeat(16_385) }],
  [false, "boards", { id: "1" }],
])("answers %s to reading %s", (isPermitted, path, more) =>
  expect(may("GET", `/api/orvel/v1/${path}`, more)).toBe(isPermitted),
);

const save = { action: "save", boardId: ID, mediaId: ID };
const board = { name: "My board", operationId: ID, visibility: "private" };

it.each<[boolean, string, unknown]>([
  [true, "saves", save],
  [false, "saves", { ...save, more: 1 }],
  [false, "saves", { ...save, action: "unsave" }],
  [false, "saves", [save]],
  [false, `saves?mediaId=${ID}`, save],
  [true, "boards", board],
  [true, "boards", { ...board, name: "🌊".repeat(72) }],
  [false, "boards", { ...board, name: "🌊".repeat(73) }],
  [false, "boards", { ...board, name: "My  board" }],
  [false, "boards", { ...board, name: "" }],
  [false, "boards", { ...board, operationId: ID.replace("-4", "-9") }],
  [false, "boards?", board],
  [false, "discovery", {}],
])("answers %s to sending %s %j", (isPermitted, path, body) =>
  expect(may("POST", `/api/orvel/v1/${path}`, { body: JSON.stringify(body) })).toBe(isPermitted),
);

it("lets people's own details through, whole and within their lengths", () => {
  const path = "/api/orvel/platform/v1/profile";
  const names = ["username", "company", "role", "websiteUrl", "instagram", "x", "threads", "linkedin"];
  const empty = Object.fromEntries(names.map((name) => [name, ""]));
  const post = (details: object) =>
    may("POST", path, { body: JSON.stringify(details) }, validatePlatformRequest);
  expect([post(empty), post({ ...empty, username: "a".repeat(24) })]).toEqual([true, true]);
  const { x: _, ...rest } = empty;
  expect([post({ ...empty, username: "a".repeat(25) }), post(rest), post({ ...rest, y: "" })]).toEqual([
    false,
    false,
    false,
  ]);
  const get = (asked: string) => may("GET", asked, {}, validatePlatformRequest);
  expect([get(path), get(`${path}?a=1`), get("/api/orvel/v1/boards"), may("GET", path)]).toEqual([
    true,
    false,
    false,
    false,
  ]);
});
