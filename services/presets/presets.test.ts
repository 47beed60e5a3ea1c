/*
 * Follows presets through a test service: drafted, published, retracted and deleted, with their
 * posters and loops. Ada is the administrator and other is not, so the same catalogue can be asked
 * for from both sides. The tests share one database, so each uses a slug of its own, and the first
 * must find the catalogue empty.
 */
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { areas } from "../areas";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
let ada: { token: string };
let other: { token: string };

beforeAll(async () => {
  velk = await startTestService({
    VELK_ADMINISTRATORS: "ada@example.com",
    VELK_REMOVED_TEMPLATES: "marquee-02, deck-01",
  });
  ada = await velk.signUp("ada@example.com");
  other = await velk.signUp("other@example.com");
  const { db } = await velk.service.awake;
  await db.query("update people set email_confirmed_at = now()");
});
afterAll(() => velk.close());

const S = "/template-service";
const entry = {
  ...{ family: "carousel01", slug: "dusk", name: "Dusk", thumb: "", thumbDur: 0, beside: "carousel-01" },
  params: { count: 3 },
};
/**
 * Asks as the administrator, unless more brings another token.
 */
const ask = (name: string, more: object = {}) => velk.askJson(name, { token: ada.token, ...more });
const save = (more: object = {}) => ask(`POST ${S}/drafts`, { json: { ...entry, ...more } });
const catalogue = (token?: string, query = "") => velk.askJson(`GET ${S}/catalog.json${query}`, { token });

it("shows everybody what was published, and drafts to administrators alone", async () => {
  expect(await catalogue()).toMatchObject({ catalog: 1, presets: [], removed: ["marquee-02", "deck-01"] });
  const first = await save();
  const second = await save({ params: { count: 5 } });
  // Newest first, and the two differ even if both saves fell into the same millisecond.
  expect(second.versions).toEqual([second.version, first.version]);
  expect((await catalogue(other.token)).presets).toEqual([]);
  for (const token of [undefined, other.token])
    expect(await catalogue(token, "?drafts=1")).toEqual({ status: 403, error: "not_admin" });
  const drafts = await catalogue(ada.token, "?drafts=1");
  // The count of 5 shows that the newest draft is taken, and isDraft is true because nothing is
  // live yet.
  expect(drafts.presets).toMatchObject([{ slug: "dusk", isDraft: true, params: { count: 5 } }]);

  const before = await catalogue();
  // Publishes the older draft on purpose: the live entry must equal the one with count 3, without
  // an isDraft field.
  expect(await ask(`POST ${S}/publish?slug=dusk&version=${first.version}`)).toMatchObject({ success: true });
  const live = await catalogue();
  expect(live.version).toBeGreaterThan(before.version);
  expect(live.presets).toEqual([entry]);
  // Refused while the preset is live. After the retraction below the same request succeeds and
  // counts both drafts.
  expect(await ask(`DELETE ${S}/drafts?slug=dusk`)).toMatchObject({ status: 409 });

  await ask(`POST ${S}/retract?slug=dusk`);
  expect((await catalogue()).presets).toEqual([]);
  expect(await ask(`DELETE ${S}/drafts?slug=dusk`)).toEqual({ status: 200, versions: 2 });
  expect((await catalogue(ada.token, "?drafts=1")).presets).toEqual([]);
});

it("sends the catalogue again only once it changed", async () => {
  const get = (tag = "") =>
    velk.ask(`GET ${S}/catalog.json`, { headers: { "If-None-Match": tag, "Cache-Control": "no-cache" } });
  // The tag holds the part, its version and the removed templates, so it stays the same until one
  // of them changes.
  const tag = (await get()).headers.get("etag")!;
  expect((await get(tag)).status).toBe(304);
  const { version } = await save({ slug: "dawn" });
  // A saved draft raises version but not live_version, from which the live tag is made. Publishing
  // then moves both, and the old tag no longer fits.
  expect((await get(tag)).status).toBe(304);
  await ask(`POST ${S}/publish?slug=dawn&version=${version}`);
  expect((await get(tag)).status).toBe(200);
});

it("gives a poster and a loop to the newest draft and to what everybody has", async () => {
  const picture = await sharp({ create: { width: 60, height: 80, channels: 3, background: "#c33" } })
    .jpeg()
    .toBuffer();
  // No preset has this slug yet, so the answer carries neither draftVersion nor overlayVersion.
  const loose = await ask(`POST ${S}/poster?slug=noon`, { bytes: new Uint8Array(picture) });
  expect(loose).toEqual({ status: 200, poster: expect.stringMatching(/^\/template-service\/media\/noon\//) });
  const { version } = await save({ slug: "noon", poster: loose.poster });
  // The four bytes with which a WebM film begins and one more, which is enough for the check in
  // saveFilm.
  const film = { bytes: new Uint8Array([0x1a, 0x45, 0xdf, 0xa3, 1]) };
  expect(await ask(`POST ${S}/thumb?slug=noon&dur=4.5`, film)).toMatchObject({ draftVersion: version });
  await ask(`POST ${S}/publish?slug=noon&version=${version}`);
  // Now there is a draft as well as a live entry, so both versions come back. The same picture
  // gets a new address, which the catalogue must show.
  const again = await ask(`POST ${S}/poster?slug=noon`, { bytes: new Uint8Array(picture) });
  expect(again).toMatchObject({ draftVersion: version, overlayVersion: expect.any(Number) });
  const { presets } = await catalogue();
  const noon = presets.find(({ slug }: { slug: string }) => slug === "noon");
  expect(noon).toMatchObject({ poster: again.poster, thumbDur: 4.5 });
  // Files of nobody go where no project needs them, but for these.
  const service = await velk.service.awake;
  for (const area of areas) await area.tidyForAll?.(service);
  const shown = await velk.ask(`GET ${noon.poster}`);
  expect([shown.status, shown.headers.get("content-type")]).toEqual([200, "image/jpeg"]);
  await ask(`POST ${S}/thumb/remove?slug=noon`);
  // The route answers with a list, which askJson returns as an object with the status beside the
  // items. The filter drops the status, a number, and leaves the one preset.
  const [{ entry: left }] = Object.values(await ask(`GET ${S}/drafts?slug=noon`)).filter(
    (value): value is { entry: object } => typeof value === "object",
  );
  expect(left).toMatchObject({ thumb: "", thumbDur: 0 });
});

// The address in the third case has the form attach gives, with 32 hex digits, so it gets as far
// as the look for the stored file and fails there with 409 instead of 400.
it.each([
  ["a name that leads elsewhere", { slug: "../a" }, 400],
  ["a poster from elsewhere", { poster: "https://example.com/a.jpg" }, 400],
  ["a poster that never came", { poster: `${S}/media/dusk/${"0".repeat(32)}.jpg` }, 409],
  ["more than a preset can need", { params: { a: "x".repeat(600_000) } }, 413],
])("refuses %s", async (_name, more, status) => {
  expect(await save(more)).toMatchObject({ status });
});
