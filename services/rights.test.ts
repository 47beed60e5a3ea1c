/*
 * Tries the routes of all areas as nobody, as a stranger, as the owner and by seat in a team, and
 * compares the answers. The rules come from the areas' own rights files; makeFor creates what a
 * rule's request names, and answerTo sends it and gives back status and body as one string. The
 * service and its people are set up once and shared, so what one test makes is there for the next.
 * The test that deletes the stranger's account has to stay last.
 */
import { randomUUID } from "node:crypto";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { areas } from "./areas";
import { WISH } from "./objects/rights.testing";
import { orvelHeaders } from "./orvel/testing";
import type { AreaRights, Ask, Rule, Tester, Things } from "./rights.testing";
import { startTestService, type TestService } from "./testing";

/**
 * The pattern asks for at least one folder, so the file of the same name beside this one, which
 * holds the types, isn't loaded as an area.
 */
const AREAS = Object.values(
  import.meta.glob<AreaRights>("./*/**/rights.testing.ts", { eager: true, import: "rights" }),
);
/**
 * Each rule keeps its area at hand, because the tests need that area's make and missing to fill in
 * the request.
 */
const RULES: readonly (readonly [route: string, rule: Rule, area: AreaRights])[] = AREAS.flatMap((area) =>
  Object.entries(area.routes).map(([route, rule]) => [route, rule, area] as const),
);

let velk: TestService;
let ada: Tester;
let stranger: Tester;
let newAddress: string;
let team: Record<"editor" | "viewer", Tester>;
let onWall: string;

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
    return { id, token, orvel: await orvelHeaders(velk, { id, token }) };
  };
  ada = await join("ada@example.com");
  stranger = await join("stranger@example.com");
  // Asking for a new address mails a link there. Its token is kept unused, as the thing called
  // address.
  const json = { email: "ada@example.org", current_password: "long enough" };
  await velk.askJson("POST /backend/auth/user", { token: ada.token, json });
  const [link] = await velk.mailedLinks(json.email);
  newAddress = new URL(link!).searchParams.get("token_hash")!;
  await velk.askJson("POST /v1/studio/team/create", { token: ada.token, json: { name: "Nordlys" } });
  const wall = await velk.askJson("GET /orvel/api/feed", { headers: ada.orvel });
  onWall = wall.items[0].id;
  // The member signs up first and then joins by the token from the mail. The two seats are filled
  // one after the other.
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

async function upload(token: string): Promise<string> {
  const { putUrl, key } = await velk.askJson("POST /v1/upload-presign", { token, json: WISH });
  await velk.ask(`PUT ${putUrl}`, { bytes: "x" });
  return key;
}

async function addToLibrary(token: string): Promise<string> {
  const json = { key: await upload(token), name: "a", mime: "image/png" };
  return (await velk.askJson("POST /v1/save-asset", { token, json })).row.id;
}

/**
 * The mapped type demands a maker for each field of Things, so a field added there doesn't compile
 * until it has one here.
 */
const makers: { readonly [Name in keyof Things]: (token: string) => Promise<Things[Name]> } = {
  async project(token) {
    const query = { id: nanoid(), baseVersion: "0", sha256: "a", format: "3", name: "Film" };
    await velk.ask(`POST /v1/studio/save?${new URLSearchParams(query)}`, { token, bytes: "first" });
    await velk.ask(`PUT /v1/studio/thumb?id=${query.id}`, { token, bytes: "picture" });
    return query.id;
  },
  key: upload,
  async parts(token) {
    const json = { ...WISH, size: 0 };
    const { key, uploadId } = await velk.askJson("POST /v1/upload-multipart-init", { token, json });
    return { key, uploadId };
  },
  row: addToLibrary,
  // Has to exist before it can be deleted, so this makes a library row of its own and never
  // touches the one from row.
  async binned(token) {
    const id = await addToLibrary(token);
    await velk.ask(`DELETE /v1/library/rows/${id}`, { token });
    return id;
  },
  async folder(token) {
    const { folder } = await velk.askJson("POST /v1/library/folders", { token, json: { name: nanoid() } });
    return folder.id;
  },
  address: async () => newAddress,
  // A new address each time, so that invitations don't collide. It is in lower case because
  // inviteTo finds the member by comparing the address exactly.
  invited: () => inviteTo(`${nanoid().toLowerCase()}@example.com`, "viewer"),
  async board(token) {
    const { data } = await velk.askJson("POST /backend/rpc/create_board", { token, json: { p_name: "A" } });
    return data.id;
  },
  onWall: async () => onWall,
};

/**
 * Well-formed names of things that don't exist. The keys lie under the stranger's own id, so that
 * the stranger is told about a missing thing and not about somebody else's folder. An area's own
 * names come last and win over these.
 */
const missingFor = (area: AreaRights) => ({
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
  ...area.missing?.(),
});

/** What a request names, belonging to a person; nothing else is made, since that takes long. */
async function makeFor(area: AreaRights, ask: Ask, person: Tester): Promise<Things> {
  const things: Record<string, unknown> = missingFor(area);
  const named = new Set<string>();
  const noteName = (from: typeof things, name: string) => {
    named.add(name);
    return from[name];
  };
  // A trial call whose request is thrown away: the proxy notes which things the rule reads. If it
  // reads project and folder, those two are made and the others go on naming nothing. The proxy
  // hands out the missing values, so a rule can also read inside one, such as the key in parts.
  ask(new Proxy(things, { get: noteName }) as unknown as Things);
  // Deleting a name tells whether it was asked for and also strikes it off. What is left
  // afterwards has no maker here and must come from the area.
  for (const [name, make] of Object.entries(makers))
    if (named.delete(name)) things[name] = await make(person.token);
  // The rest is the area's own.
  if (named.size > 0) Object.assign(things, await area.make?.(velk, person));
  return things as unknown as Things;
}

/**
 * Orvel's routes are told who asks by headers, the others by token. Without a person, an Orvel
 * request still carries the service's origin, so that it is refused for the missing sign-in and
 * not for where it comes from.
 */
async function answerTo(route: string, { query, places = {}, ...asked }: ReturnType<Ask>, person?: Tester) {
  const isOrvel = route.includes(" /orvel/");
  // A route "GET /v1/problems/:id" with the place id "a/b" becomes "GET /v1/problems/a%2Fb". A
  // place that isn't given becomes empty.
  const named = route.replace(/:(\w+)/g, (_, place: string) => encodeURIComponent(places[place] ?? ""));
  const answer = await velk.ask(`${named}?${new URLSearchParams(query)}`, {
    ...asked,
    headers: { ...asked.headers, ...(isOrvel && (person?.orvel ?? { origin: velk.origin })) },
    token: isOrvel ? undefined : person?.token,
  });
  return `${answer.status} ${await answer.text()}`;
}

it("has a line in a rights.testing.ts for every route", () => {
  const routes = areas.flatMap((area) => area.routes);
  const names = (isOpen: boolean) =>
    routes.filter((route) => route.isOpen === isOpen).map(({ name }) => name);
  // Both lists are sorted and compared whole, so this fails for a route without a rule, a rule
  // without a route, and a rule given twice.
  expect(RULES.map(([route]) => route).sort()).toEqual(names(false).sort());
  expect(AREAS.flatMap(({ open = [] }) => open).sort()).toEqual(names(true).sort());
});

it.each(RULES)("%s is for its owner alone", async (route, { ask, strangerGets, ownerGets }, area) => {
  // Made once for all the requests below. The owner asks last, since that request may use the
  // thing up; its success also shows that the refused ones before it left the thing usable.
  const things = await makeFor(area, ask, ada);
  expect(await answerTo(route, ask(things))).toBe('401 {"error":"unauthenticated"}');
  const strangersAnswer = await answerTo(route, ask(things), stranger);
  if (strangerGets) expect(strangersAnswer).toMatch(RegExp(`^${strangerGets}`));
  else {
    // Status and body have to be the same as for a thing that doesn't exist, or else the
    // difference would tell the stranger that it does.
    const toNobody = await answerTo(route, ask(missingFor(area)), stranger);
    expect(strangersAnswer, "tells strangers what exists; what they may have, `strangerGets` says").toBe(
      toNobody,
    );
  }
  expect(await answerTo(route, ask(things), ada)).toMatch(RegExp(`^${ownerGets ?? 200}`));
});

it.each(RULES.filter(([, { isEdit, isView }]) => isEdit || isView))(
  "%s is for a team as far as their seats go",
  async (route, { ask, isView, strangerGets }, area) => {
    const things = await makeFor(area, ask, ada);
    const moved = await velk.askJson("POST /v1/studio/move-to-team", {
      token: ada.token,
      json: { id: things.project },
    });
    expect(moved.project.team_id).toBeTruthy();
    const strangersAnswer = await answerTo(route, ask(things), stranger);
    // With the project in a team, such a route has to answer 404, whatever number its rule gives
    // for strangers.
    if (strangerGets) expect(strangersAnswer).toMatch(/^404/);
    else expect(strangersAnswer).toBe(await answerTo(route, ask(missingFor(area)), stranger));
    // Whoever has a viewer's seat may look, but gets 423 with viewer_seat in the body for an edit.
    // The viewer asks before the editor, whose request may change the project.
    expect(await answerTo(route, ask(things), team.viewer)).toMatch(isView ? /^200/ : /^423.*viewer_seat/);
    expect(await answerTo(route, ask(things), team.editor)).toMatch(/^200/);
  },
);

it("tells nobody of what others have", async () => {
  const routes = RULES.filter(([route, { strangerGets }]) => route.startsWith("GET ") && !strangerGets);
  const shared: string[] = [];
  for (const [route, { ask }, area] of routes) {
    // The random ids are new at each call, so one that a route merely repeats from the request
    // differs between the two people and isn't taken for shared. An answer without ids gives null,
    // hence the question marks below.
    const idsFor = async (person: Tester) =>
      (await answerTo(route, ask(missingFor(area)), person)).match(/[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/g);
    const own = await idsFor(ada);
    if ((await idsFor(stranger))?.some((id) => own?.includes(id))) shared.push(route);
  }
  expect(shared).toEqual([]);
});

/** What no page sends. */
const ODD: readonly unknown[] = [
  ...[
    "",
    "\0",
    "%",
    "'",
    "../../etc/passwd",
    "__proto__",
    "constructor",
    "NaN",
    "-1",
    "1e999",
    "😀".repeat(700),
  ],
  ...["9".repeat(40), "2027-13-45", "https://[::1", null, true, -1, 1.5, 1e300, [], {}, [null], { a: 1 }],
];

/** All rows that name a person, whatever their tables are. */
async function rowsOf({ id }: Tester): Promise<string[]> {
  const { db } = await velk.service.awake;
  const tables = await db.query<{ name: string }>(
    `select table_name as name from information_schema.tables
     where table_schema = 'public' and table_type = 'BASE TABLE'`,
  );
  const rows = [];
  for (const { name } of tables) {
    // Casting the whole row to text finds the id in whatever column it stands, even inside JSON.
    // Table names can't be parameters; these come from the database's own catalogue.
    const found = await db.query(`select row::text from ${name} as row where row::text like $1`, [`%${id}%`]);
    rows.push(...found.map(({ row }) => `${name} ${row}`));
  }
  return rows;
}

it("answers odd requests with a reason, and lets strangers change nothing by them", async () => {
  // A fixed seed makes the choices repeatable, so a fault can be found again. From 5 the first
  // step gives 5 * 48271 = 241355, which picks index 1 in a list of two. The products stay below
  // 2^53 and are therefore exact.
  let seed = 5;
  const pick = <T>(list: readonly T[]): T => {
    seed = (seed * 48271) % 0x7fffffff;
    return list[seed % list.length]!;
  };
  // Signing out would end the test.
  const rules = RULES.filter(([route]) => !/sign-out|delete-account/.test(route));
  // Everything is made before the rows are first read, so that making it doesn't show up as a
  // change.
  const things = new Map<string, Things>();
  for (const [route, { ask }, area] of rules) things.set(route, await makeFor(area, ask, ada));
  const faults: string[] = [];
  const askOddly = async (person: Tester) => {
    // The list goes round twice, so each route gets two odd requests from each person. The request
    // is built anew each time, because the lines below write into it.
    for (const [route, { ask }] of [...rules, ...rules]) {
      const asked = ask(things.get(route)!);
      const parts = [asked.query, asked.places, asked.json].filter(
        (part) => part && typeof part === "object",
      );
      // Undefined when the request has no query, places or JSON object: the remainder by zero is
      // NaN, and the list has nothing there.
      const part = pick(parts) as Record<string, unknown> | undefined;
      const odd = pick(ODD);
      const name = part && pick(Object.keys(part));
      // In JSON the odd value keeps its type, while query and path can carry only text, so -1 goes
      // there as "-1". Without a field to replace, the whole body is replaced if there is one.
      if (name) part[name] = part === asked.json ? odd : String(odd);
      else if (asked.json !== undefined) asked.json = odd;
      const told = await answerTo(route, asked, person);
      // Only 500 counts as a fault. Other refusals are reasons, and an odd value may also be
      // accepted.
      if (told.startsWith("500")) faults.push(`${route} ${name} ${JSON.stringify(odd)}: ${told}`);
    }
  };
  const { db } = await velk.service.awake;
  // What the service still does by itself.
  const isBusy = `select id::text from generations where status = 'pending'
    union all select id from projects where deleted_at is null and media_version < version`;
  // Work still going on in the background would change Ada's rows between the two readings and
  // look like the stranger's doing.
  await vi.waitFor(async () => expect(await db.query(isBusy)).toEqual([]), { timeout: 60_000 });
  const before = await rowsOf(ada);
  await askOddly(stranger);
  const after = await rowsOf(ada);
  // A row that was changed has a different text and so counts as gone, just like a deleted one.
  // Added rows aren't looked at.
  expect(before.filter((row) => !after.includes(row))).toEqual([]);
  // Ada may change what is hers, so her turn comes after the comparison. The check for faults then
  // covers both people.
  await askOddly(ada);
  expect(faults).toEqual([]);
});

// By now the stranger has sent requests to nearly every route, so traces may lie in many tables.
// Each row whose text still holds the id makes this fail.
it("leaves nothing of somebody who has asked for all there is and deletes their account", async () => {
  const asked = { token: stranger.token, json: { password: "long enough" } };
  expect(await velk.askJson("POST /backend/functions/v1/delete-account", asked)).toEqual({ status: 200 });
  expect(await rowsOf(stranger)).toEqual([]);
});
