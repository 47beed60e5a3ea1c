import { randomUUID } from "node:crypto";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { areas } from "./areas";
import type { AreaRights, Ask, Rule, Tester, Things } from "./rights";
import { startTestService, type TestService } from "./testing";

const ofProject: Ask = ({ project }) => ({ query: { id: project } });
const save: Ask = ({ project }) => ({
  query: { id: project, baseVersion: "1", sha256: "b", format: "3", name: "Film" },
  bytes: "second",
});
const wish = { filename: "a.png", contentType: "image/png", size: 1, assetType: "assets" };
const self: Ask = () => ({});
/** A picture that everybody sees. */
const wallPicture: Ask = ({ onWall }) => ({ places: { id: onWall } });
/** A picture of one pixel. */
const PHOTO = Uint8Array.from(atob("UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA=="), (letter) =>
  letter.charCodeAt(0),
);

/** For people who are signed in. Newer folders say this of their own routes, in a `rights.ts`. */
const SHARED: AreaRights = {
  routes: {
    "GET /backend/auth/user": { ask: self },
    "POST /backend/auth/user": { ask: () => ({ json: { data: {} } }) },
    "POST /backend/auth/confirm-email": { ask: ({ address }) => ({ json: { token_hash: address } }) },
    "POST /backend/auth/sign-out": { ask: () => ({ json: { scope: "others" } }) },
    "POST /backend/auth/identities": {
      ask: () => ({ json: { provider: "apple", current_password: "long enough" } }),
      strangerGets: 200,
    },
    "POST /backend/auth/disconnect": { ask: () => ({ json: { provider: "apple" } }) },
    "POST /backend/data": {
      ask: () => ({ json: { table: "account_handles", action: "select", columns: ["handle"] } }),
    },
    "POST /backend/rpc/is_admin": { ask: self },
    "POST /backend/rpc/claim_account_handle": {
      ask: () => ({ json: { p_handle: `a${randomUUID().slice(0, 8)}` } }),
      strangerGets: 200,
    },
    "POST /backend/rpc/save_account_public_details": { ask: () => ({ json: {} }), strangerGets: 200 },
    "POST /backend/photos": { ask: () => ({ bytes: PHOTO }), strangerGets: 200 },
    // With a wrong password, or the others would find nobody.
    "POST /backend/functions/v1/delete-account": {
      ask: () => ({ json: { password: "none" } }),
      ownerGets: 400,
    },
    "POST /backend/functions/v1/stock-list": {
      ask: () => ({ json: { kind: "merged" } }),
      strangerGets: 200,
    },
    "POST /backend/functions/v1/stock-search": {
      ask: () => ({ json: { query: "lemon" } }),
      strangerGets: 200,
    },
    "POST /backend/functions/v1/generate-query-embedding": { ask: self, ownerGets: 501 },
    "POST /backend/functions/v1/batch-sign-urls": { ask: () => ({ json: { urls: [] } }) },
    "POST /backend/functions/v1/sign-modal-url": { ask: () => ({ json: { imageId: 1, quality: "medium" } }) },
    "GET /backend/functions/v1/download-proxy-png": {
      ask: () => ({ query: { imageId: "1", quality: "small" } }),
      ownerGets: 404,
    },
    "POST /backend/rpc/get_paginated_images_grid_only": { ask: () => ({ json: { p_page: 1 } }) },
    "POST /backend/rpc/get_collection_images": {
      ask: () => ({ json: { p_page: 1, p_collection_id: "none" } }),
    },
    "POST /backend/rpc/get_related_images": { ask: () => ({ json: { p_image_id: 1, p_limit: 1 } }) },
    "POST /backend/rpc/search_colors_by_rgb_distance_multi": {
      ask: () => ({
        json: { search_r: 0, search_g: 0, search_b: 0, distance_threshold: 1, result_limit: 1 },
      }),
    },
    "POST /backend/rpc/count_images_by_category": { ask: self },
    "POST /backend/rpc/get_collections_with_previews": { ask: self },
    "POST /backend/rpc/get_saved_images": {
      ask: ({ board }) => ({ json: { p_page: 1, p_folder_id: board } }),
    },
    "POST /backend/rpc/get_saved_image_ids": { ask: self },
    "POST /backend/rpc/get_boards_with_previews": { ask: self },
    "POST /backend/rpc/set_image_saved": {
      ask: () => ({ json: { p_image_id: 1, p_saved: true } }),
      ownerGets: 404,
    },
    "POST /backend/rpc/set_image_in_board": {
      ask: ({ board }) => ({ json: { p_image_id: 1, p_folder_id: board, p_in: true } }),
      ownerGets: 404,
    },
    "POST /backend/rpc/create_board": { ask: () => ({ json: { p_name: "A" } }), strangerGets: 200 },
    "POST /backend/rpc/rename_board": { ask: ({ board }) => ({ json: { p_folder_id: board, p_name: "B" } }) },
    "POST /backend/rpc/delete_board": { ask: ({ board }) => ({ json: { p_folder_id: board } }) },
    "POST /analytics/feedback": {
      ask: () => ({ json: { mood: "good", product: "studio", message: "", pathname: "/", source: "menu" } }),
      strangerGets: 200,
    },
    "POST /analytics/email-preferences": { ask: () => ({ json: { op: "read" } }) },
    "POST /v1/problems": {
      ask: () => ({ json: { kind: "problem", message: "a", diagnostic: "", path: "/", product: "studio" } }),
      strangerGets: 200,
    },
    // Nobody here is an administrator.
    "GET /v1/taste/items": { ask: self, ownerGets: 403 },
    "POST /v1/taste/items": { ask: () => ({ json: [] }), ownerGets: 403 },
    "POST /v1/taste/status": { ask: () => ({ json: { ids: [], status: "approved" } }), ownerGets: 403 },
    "POST /v1/taste/remove": { ask: () => ({ json: { ids: [] } }), ownerGets: 403 },
    "POST /v1/taste/upload": {
      ask: () => ({ query: { id: "ref-abcdef", part: "media" }, bytes: PHOTO }),
      ownerGets: 403,
    },
    "GET /v1/taste/log": { ask: self, ownerGets: 403 },
    "PUT /v1/taste/guides": { ask: () => ({ json: { topics: {}, checks: "" } }), ownerGets: 403 },
    "GET /v1/taste/kinds": { ask: self },
    "GET /v1/taste/search": { ask: () => ({ query: { style: "none" } }) },
    "POST /v1/taste/log": {
      ask: () => ({ json: { project: "a", frame: "A", refs: ["ref-abcdef"], adapted: "" } }),
    },
    "GET /v1/taste/guides": { ask: self },
    "POST /v1/upload-presign": { ask: () => ({ json: wish }), strangerGets: 200 },
    "POST /v1/uploads": { ask: () => ({ json: {} }), strangerGets: 200 },
    "POST /v1/upload-multipart-init": { ask: () => ({ json: wish }), strangerGets: 200 },
    "POST /v1/upload-multipart-part": {
      ask: ({ parts }) => ({ query: { ...parts, part: "1" }, bytes: "x" }),
    },
    "POST /v1/upload-multipart-complete": { ask: ({ parts }) => ({ json: { ...parts, parts: [] } }) },
    "POST /v1/upload-multipart-abort": { ask: ({ parts }) => ({ json: parts }) },
    "POST /__sign": { ask: ({ key }) => ({ json: { keys: [key] } }) },
    "POST /v1/save-asset": { ask: ({ key }) => ({ json: { key, name: "a", mime: "image/png" } }) },
    "GET /v1/library": { ask: () => ({ query: { after: `9000000000000_${randomUUID()}` } }) },
    "PATCH /v1/library/rows/:id": { ask: ({ row }) => ({ places: { id: row }, json: { name: "B" } }) },
    "PUT /v1/library/rows/:id/thumb": { ask: ({ row }) => ({ places: { id: row }, bytes: PHOTO }) },
    "PUT /v1/library/rows/:id/peaks": { ask: ({ row }) => ({ places: { id: row }, bytes: "loud" }) },
    "POST /v1/library/folders": {
      ask: ({ folder }) => ({ json: { name: "Inside", parent_id: folder } }),
    },
    "PATCH /v1/library/folders/:id": { ask: ({ folder }) => ({ places: { id: folder }, json: { sort: 1 } }) },
    "DELETE /v1/library/folders/:id": { ask: ({ folder }) => ({ places: { id: folder } }) },
    "DELETE /v1/library/rows/:id": { ask: ({ row }) => ({ places: { id: row } }) },
    "POST /v1/library/recycle": { ask: ({ key }) => ({ json: { paths: [key] } }), strangerGets: 200 },
    "GET /v1/library/bin": { ask: self },
    "POST /v1/library/bin/:id/restore": { ask: ({ binned }) => ({ places: { id: binned } }) },
    "DELETE /v1/library/bin/:id": { ask: ({ binned }) => ({ places: { id: binned } }) },
    "POST /v1/studio/save": { ask: save, strangerGets: 404, isEdit: true },
    "GET /v1/studio/projects": { ask: self },
    "GET /v1/studio/project": { ask: ofProject, isView: true },
    "POST /v1/studio/project": {
      ask: ({ project }) => ({ json: { id: project, name: "A" } }),
      strangerGets: 404,
      isEdit: true,
    },
    "POST /v1/studio/rename": { ask: ({ project }) => ({ json: { id: project, name: "B" } }), isEdit: true },
    "POST /v1/studio/finish-import": { ask: ({ project }) => ({ json: { id: project } }), isEdit: true },
    "POST /v1/studio/delete": { ask: ({ project }) => ({ json: { id: project } }), isEdit: true },
    "GET /v1/studio/version": {
      ask: ({ project }) => ({ query: { id: project, version: "1" } }),
      isView: true,
    },
    "GET /v1/studio/versions": { ask: ofProject, isView: true },
    "POST /v1/studio/base": {
      ask: ({ project }) => ({ json: { id: project, device: "a", version: 1 } }),
      isView: true,
    },
    "POST /v1/studio/keep-version": {
      ask: ({ project }) => ({ json: { id: project, version: 1 } }),
      isEdit: true,
    },
    "GET /v1/studio/thumb": { ask: ofProject, isView: true },
    "PUT /v1/studio/thumb": { ask: (things) => ({ ...ofProject(things), bytes: "picture" }), isEdit: true },
    "POST /v1/studio/edit-lock": { ask: ({ project }) => ({ json: { id: project, action: "acquire" } }) },
    "GET /v1/studio/share": { ask: ofProject, isView: true },
    "POST /v1/studio/share": { ask: ({ project }) => ({ json: { id: project, on: true } }), isEdit: true },
    // Whoever is in no team hears that alone.
    "POST /v1/studio/move-to-team": { ask: ({ project }) => ({ json: { id: project } }) },
    "GET /v1/studio/team": { ask: self },
    "POST /v1/studio/team/create": { ask: () => ({ json: { name: "" } }), ownerGets: 400 },
    "POST /v1/studio/team/rename": { ask: () => ({ json: { name: "North" } }) },
    // Others are in it.
    "POST /v1/studio/team/discard": { ask: self, ownerGets: 409 },
    "POST /v1/studio/team/members": {
      ask: () => ({ json: { email: `${nanoid()}@example.com`, seat: "viewer" } }),
    },
    "POST /v1/studio/team/members/resend": {
      ask: ({ invited }) => ({ json: { memberId: invited.memberId } }),
    },
    "POST /v1/studio/team/members/seat": {
      ask: ({ invited }) => ({ json: { memberId: invited.memberId, seat: "viewer" } }),
    },
    "POST /v1/studio/team/members/remove": {
      ask: ({ invited }) => ({ json: { memberId: invited.memberId } }),
    },
    "POST /v1/studio/team/join": { ask: () => ({ json: { token: "a".repeat(43) } }), ownerGets: 404 },
    "POST /backend/rpc/mark_account_notifications_read": {
      ask: () => ({ json: { p_through: "2026-01-02T10:00:00Z" } }),
    },
    "GET /v1/studio/prefs": { ask: self },
    "PUT /v1/studio/prefs": { ask: () => ({ json: {} }), strangerGets: 200 },
    "GET /orvel/api/feed": { ask: self, strangerGets: 200 },
    "GET /orvel/api/media/:id": { ask: wallPicture, strangerGets: 200 },
    "POST /orvel/api/media/:id/view": { ask: wallPicture, strangerGets: 200 },
    "GET /orvel/api/media/:id/related": { ask: wallPicture, strangerGets: 200 },
    "GET /orvel/api/media/:id/object": { ask: wallPicture, strangerGets: 200 },
  },
  open: [
    "GET /backend/outbox",
    "POST /backend/auth/sign-in",
    "POST /backend/auth/sign-up",
    "POST /backend/auth/refresh",
    "POST /backend/auth/recover",
    "POST /backend/auth/otp",
    "POST /backend/auth/link",
    "POST /backend/auth/verify",
    "POST /backend/auth/exchange",
    "GET /backend/auth/authorize",
    "GET /backend/auth/provider",
    "POST /backend/auth/provider",
    "POST /v1/studio/team/invite",
    "GET /v1/studio/shared/:token",
    "GET /v1/studio/shared/:token/doc",
    "POST /v1/studio/shared/:token/sign",
    "POST /v1/uploads/put",
    "PUT /v1/uploads/put",
    "GET /backend/photos/:person/:name",
    "GET /v1/problems/:id",
    "POST /analytics/errors",
    "GET /v1/media/*key",
    "GET /v1/file/*key",
    "GET /stock-service/pictures/:id/:file",
    "GET /v1/taste/pictures/:id/:copy",
    "GET /stock-service/download",
    "GET /stock-service/demo/list",
    "POST /orvel/api/platform/session",
    "DELETE /orvel/api/platform/session",
  ],
};

const AREAS: readonly AreaRights[] = [
  SHARED,
  ...Object.values(import.meta.glob<AreaRights>("./*/**/rights.ts", { eager: true, import: "rights" })),
];
const RULES: readonly (readonly [route: string, rule: Rule, area: AreaRights])[] = AREAS.flatMap((area) =>
  Object.entries(area.routes).map(([route, rule]) => [route, rule, area] as const),
);

let velk: TestService;
let ada: Tester;
let stranger: Tester;
let newAddress: string;
let team: Record<"editor" | "viewer", Tester>;
let onWall: string;

/** Orvel's routes know people by a cookie that their token gets them. */
async function orvelHeaders(id: string, accessToken: string): Promise<Record<string, string>> {
  const headers = { origin: velk.origin, "x-velk-orvel-session": "1" };
  const json = { userId: id, accessToken };
  const answer = await velk.ask("POST /orvel/api/platform/session", { json, headers });
  return { origin: velk.origin, cookie: answer.headers.get("set-cookie")! };
}

/** Invites an address into Ada's team; answers the invitation. */
async function inviteTo(email: string, seat: string): Promise<Things["invited"]> {
  const invited = { token: ada.token, json: { email, seat } };
  expect(await velk.askJson("POST /v1/studio/team/members", invited)).toMatchObject({ status: 200 });
  const [link] = await velk.mailedLinks(email);
  const { members } = await velk.askJson("GET /v1/studio/team", { token: ada.token });
  const { id } = members.find((member: { email: string }) => member.email === email);
  return { memberId: id, token: new URL(link!).searchParams.get("team_invite")! };
}

beforeAll(async () => {
  velk = await startTestService();
  const join = async (email: string): Promise<Tester> => {
    const { id, token } = await velk.signUp(email);
    return { id, token, orvel: await orvelHeaders(id, token) };
  };
  ada = await join("ada@example.com");
  stranger = await join("stranger@example.com");
  const json = { email: "ada@example.org", current_password: "long enough" };
  await velk.askJson("POST /backend/auth/user", { token: ada.token, json });
  const [link] = await velk.mailedLinks(json.email);
  newAddress = new URL(link!).searchParams.get("token_hash")!;
  await velk.askJson("POST /v1/studio/team/create", { token: ada.token, json: { name: "Nordlys" } });
  const wall = await velk.askJson("GET /orvel/api/feed", { headers: ada.orvel });
  onWall = wall.items[0].id;
  const joinTeam = async (seat: "editor" | "viewer") => {
    const member = await join(`${seat}@example.com`);
    const invited = await inviteTo(`${seat}@example.com`, seat);
    const joined = { token: member.token, json: { token: invited.token } };
    expect(await velk.askJson("POST /v1/studio/team/join", joined)).toMatchObject({ already: false, seat });
    return member;
  };
  team = { editor: await joinTeam("editor"), viewer: await joinTeam("viewer") };
});
afterAll(() => velk.close());

async function makeThings(token: string): Promise<Things> {
  const project = nanoid();
  const query = new URLSearchParams({
    id: project,
    baseVersion: "0",
    sha256: "a",
    format: "3",
    name: "Film",
  });
  await velk.ask(`POST /v1/studio/save?${query}`, { token, bytes: "first" });
  await velk.ask(`PUT /v1/studio/thumb?id=${project}`, { token, bytes: "picture" });
  const { putUrl, key } = await velk.askJson("POST /v1/upload-presign", { token, json: wish });
  await velk.ask(`PUT ${putUrl}`, { bytes: "x" });
  const parts = await velk.askJson("POST /v1/upload-multipart-init", { token, json: { ...wish, size: 0 } });
  const { row } = await velk.askJson("POST /v1/save-asset", {
    token,
    json: { key, name: "a", mime: "image/png" },
  });
  const bin = await velk.askJson("POST /v1/upload-presign", { token, json: wish });
  await velk.ask(`PUT ${bin.putUrl}`, { bytes: "x" });
  const binned = await velk.askJson("POST /v1/save-asset", {
    token,
    json: { key: bin.key, name: "b", mime: "image/png" },
  });
  await velk.ask(`DELETE /v1/library/rows/${binned.row.id}`, { token });
  const { folder } = await velk.askJson("POST /v1/library/folders", { token, json: { name: nanoid() } });
  const board = await velk.askJson("POST /backend/rpc/create_board", { token, json: { p_name: "A" } });
  return {
    project,
    folder: folder.id,
    key,
    row: row.id,
    binned: binned.row.id,
    address: newAddress,
    invited: await inviteTo(`${nanoid().toLowerCase()}@example.com`, "viewer"),
    board: board.data.id,
    onWall,
    parts: { key: parts.key, uploadId: parts.uploadId },
  };
}

const missing = (): Things => ({
  project: nanoid(),
  key: `users/${stranger.id}/none.png`,
  parts: { key: `users/${stranger.id}/none.png`, uploadId: "none" },
  row: randomUUID(),
  binned: randomUUID(),
  folder: randomUUID(),
  address: "none",
  invited: { memberId: randomUUID(), token: "none" },
  board: randomUUID(),
  onWall: randomUUID(),
});

/** For one request of a route, what its area's people have. */
const makeFor = async (area: AreaRights, person: Tester) => ({
  ...(await makeThings(person.token)),
  ...(await area.make?.(velk, person)),
});
const missingFor = (area: AreaRights) => ({ ...missing(), ...area.missing?.() });

async function answerTo(route: string, { query, places = {}, ...asked }: ReturnType<Ask>, person?: Tester) {
  const isOrvel = route.includes(" /orvel/");
  const named = route.replace(/:(\w+)/g, (_, place: string) => encodeURIComponent(places[place] ?? ""));
  const answer = await velk.ask(`${named}?${new URLSearchParams(query)}`, {
    ...asked,
    headers: { ...asked.headers, ...(isOrvel && (person?.orvel ?? { origin: velk.origin })) },
    token: isOrvel ? undefined : person?.token,
  });
  return `${answer.status} ${await answer.text()}`;
}

it("has a line for every route, here or beside it", () => {
  const routes = areas.flatMap((area) => area.routes);
  const names = (isOpen: boolean) =>
    routes.filter((route) => route.isOpen === isOpen).map(({ name }) => name);
  expect(RULES.map(([route]) => route).sort()).toEqual(names(false).sort());
  expect(AREAS.flatMap(({ open = [] }) => open).sort()).toEqual(names(true).sort());
});

it.each(RULES)("%s is for its owner alone", async (route, { ask, strangerGets, ownerGets }, area) => {
  const things = await makeFor(area, ada);
  expect(await answerTo(route, ask(things))).toBe('401 {"error":"unauthenticated"}');
  const strangersAnswer = await answerTo(route, ask(things), stranger);
  if (strangerGets) expect(strangersAnswer).toMatch(RegExp(`^${strangerGets}`));
  else expect(strangersAnswer).toBe(await answerTo(route, ask(missingFor(area)), stranger));
  expect(await answerTo(route, ask(things), ada)).toMatch(RegExp(`^${ownerGets ?? 200}`));
});

it.each(RULES.filter(([, { isEdit, isView }]) => isEdit || isView))(
  "%s is for a team as far as their seats go",
  async (route, { ask, isView, strangerGets }, area) => {
    const things = await makeFor(area, ada);
    const moved = await velk.askJson("POST /v1/studio/move-to-team", {
      token: ada.token,
      json: { id: things.project },
    });
    expect(moved.project.team_id).toBeTruthy();
    const strangersAnswer = await answerTo(route, ask(things), stranger);
    if (strangerGets) expect(strangersAnswer).toMatch(/^404/);
    else expect(strangersAnswer).toBe(await answerTo(route, ask(missingFor(area)), stranger));
    expect(await answerTo(route, ask(things), team.viewer)).toMatch(isView ? /^200/ : /^423.*viewer_seat/);
    expect(await answerTo(route, ask(things), team.editor)).toMatch(/^200/);
  },
);
