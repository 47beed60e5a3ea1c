/*
 * Sends odd values to the routes described in the rights files, as a stranger, and checks that
 * none answers with 500 or more and that nothing of Ada's changes. Each rule makes one proper
 * request, oddVersions varies it, and numbers picks a repeatable share of the variants. All
 * requests are built before the first is sent, because building them writes rows for Ada.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import type { AreaRights, Rule, Things } from "../rights";
import { type Asked, startTestService, type TestService } from "../testing";
import { enterOrvel, type OrvelPerson, uploadFor } from "./testing";

let velk: TestService;
let ada: OrvelPerson;
let stranger: OrvelPerson;
beforeAll(async () => {
  velk = await startTestService();
  ada = await enterOrvel(velk, "ada@example.com");
  stranger = await enterOrvel(velk, "stranger@example.com");
  await ada.ask("GET feed?limit=1");
});
afterAll(() => velk.close());

const ODD: readonly unknown[] = [
  ...[
    "",
    " ",
    "constructor",
    "__proto__",
    "toString",
    "null",
    "\0",
    "'; --",
    "%",
    "\\",
    "a:* & !",
    "💥",
    "../..",
    "-1",
  ],
  ...["9".repeat(30), "NaN", "Infinity", "0_0", "a".repeat(3000)],
  ...[null, true, -1, 0.5, 1e308, 2 ** 53, [], [[]], {}, { constructor: 1 }],
];

type Request = ReturnType<Rule["ask"]>;

/** The request once for each odd value in each of its fields. */
function* oddVersions(asked: Request): Generator<Request> {
  // Without a json body the spreads below give no field names, so such a request is varied only in
  // its query and places.
  const { json, query = {}, places = {} } = asked;
  for (const value of ODD) {
    for (const name of Object.keys({ ...(json as object) })) {
      yield { ...asked, json: { ...(json as object), [name]: value } };
    }
    // The body as a whole is also replaced, so a route meets null, a list or a bare number where
    // it expects an object.
    if (json !== undefined) yield { ...asked, json: value };
    // Queries and paths carry only text, so the other kinds of value stop here.
    if (typeof value !== "string") continue;
    for (const name of [...Object.keys(query), "cursor", "limit"])
      yield { ...asked, query: { ...query, [name]: value } };
    // An empty place would leave an empty path segment and might reach another route, so a space
    // stands in for it.
    for (const name of Object.keys(places)) yield { ...asked, places: { ...places, [name]: value || " " } };
  }
}

/** Numbers that look random, and are the same each time. */
function* numbers(): Generator<number> {
  // Each seed follows from the one before: 7, then 337897, then 1278240558, which yield about
  // 0.000000003, 0.00016 and 0.6. The product stays below 2 ** 53, so no digits are lost.
  for (let seed = 7; ; seed = (seed * 48_271) % 2_147_483_647) yield seed / 2_147_483_647;
}

/**
 * The pattern takes in every rights.ts at any depth below this folder, so an area joins the test
 * by having one.
 */
const RULES = Object.values(
  import.meta.glob<AreaRights>("./**/rights.ts", { eager: true, import: "rights" }),
).flatMap((area) => Object.entries(area.routes).map(([route, rule]) => ({ route, rule, area })));
/** Of the odd requests; all of them take minutes. */
const SHARE = Number(process.env.VELK_TEST_ODD ?? 0.05);

/** Everything that says whose it is and is Ada's. */
async function readOwn() {
  const { db } = await velk.service.awake;
  // Viewing a picture rightly raises view_count, so it is left out. The fixed order lets two
  // readings be compared row by row. Table and owner go into the SQL as they are and come only
  // from the list below.
  const rowsOf = (table: string, owner: string) =>
    db.query(
      `select to_jsonb(t) - 'view_count' as row from ${table} t where ${owner} = $1 order by t::text`,
      [ada.id],
    );
  return Promise.all([
    rowsOf("people", "id"),
    rowsOf("account_handles", "user_id"),
    rowsOf("account_public_details", "user_id"),
    rowsOf("orvel_boards", "owner_id"),
    rowsOf("orvel_media", "owner_id"),
    rowsOf("orvel_saves", "saver_id"),
    rowsOf("orvel_uploads", "person_id"),
    rowsOf("orvel_likes", "person_id"),
  ]);
}

it("answers whatever a stranger sends, and changes nothing of others", async () => {
  const random = numbers();
  const requests: (readonly [string, Request])[] = [];
  const onWall = await uploadFor(velk, ada.id);
  for (const { route, rule, area } of RULES) {
    const person = { ...ada, orvel: ada.headers };
    // What make returns is spread last, so it wins over onWall if it has a field of that name.
    const things = { onWall, ...(await area.make?.(velk, person)) } as unknown as Things;
    const asked = rule.ask(things);
    // As it stands, for what is somebody else's.
    requests.push([route, asked]);
    // With a share of 0.05 about one variant in twenty is sent; with 1 all are, as the numbers
    // stay below 1.
    for (const odd of oddVersions(asked)) if (random.next().value < SHARE) requests.push([route, odd]);
  }
  // Read only now, when each area's make has run; otherwise its own writes for Ada would look like
  // damage.
  const before = await readOwn();
  const failed: unknown[] = [];
  for (const [route, { query, places = {}, ...asked }] of requests) {
    // Encoding keeps an odd value within its segment: "../.." becomes "..%2F..".
    const path = route.replace(/:(\w+)/g, (_, place: string) => encodeURIComponent(places[place] ?? ""));
    // Orvel's routes know the stranger by the session headers, the others by the token; each
    // request gets just one of the two.
    const headers = route.includes(" /orvel/") ? stranger.headers : {};
    const token = route.includes(" /orvel/") ? {} : { token: stranger.token };
    const answer = await velk.ask(`${path}?${new URLSearchParams(query)}`, {
      ...(asked as Asked),
      ...token,
      headers: { ...asked.headers, ...headers },
    });
    // Reading to the end brings out a failure that comes only while the body is sent.
    await answer.arrayBuffer();
    // Refusals such as 400 or 404 are fine. Failures are gathered, so one run shows them all.
    if (answer.status >= 500) failed.push([answer.status, path, query, asked]);
  }
  expect(failed).toEqual([]);
  expect(await readOwn()).toEqual(before);
});
