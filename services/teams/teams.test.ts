/*
 * Tries teams from the outside, through HTTP requests to one running service: inviting and
 * joining, shared projects and their films, edit locks, share links and limits. The helpers at the
 * top sign people up, build a team and send the usual requests; each test then makes its own
 * people and projects. Where a state can't be reached by requests in reasonable time, such as an
 * expired lock or a full team, the test writes it straight into the database.
 */
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { areas } from "../areas";
import { LIMITS } from "../server";
import { startTestService, type TestService } from "../testing";

/**
 * Shared by all tests along with its database, so what one test leaves behind is there for the
 * next. Queries therefore have to be narrowed to a test's own addresses or ids.
 */
let velk: TestService;
beforeAll(async () => {
  velk = await startTestService();
});
afterAll(() => velk.close());

/**
 * The answer holds the HTTP status next to the fields of the JSON body, so one object can be
 * matched for both, as in { status: 423, error: "team_ended" }.
 */
const post = (path: string, token: string, json: unknown = {}) =>
  velk.askJson(`POST ${path}`, { token, json });
const signUp = async (name: string) => {
  // The random part lets several tests sign up an "owner" or a "ben" without meeting each other's
  // accounts.
  const email = `${name}-${nanoid(6).toLowerCase()}@example.com`;
  return { email, token: (await velk.signUp(email)).token };
};

/**
 * Resolves to the token that was mailed, not to the answer of the request. The check inside makes
 * a refused invitation fail here, and not later as a missing link.
 */
async function inviteTo(owner: string, email: string, seat = "editor"): Promise<string> {
  expect(await post("/v1/studio/team/members", owner, { email, seat })).toMatchObject({ status: 200 });
  return lastToken(email);
}
/**
 * Takes the last link mailed to the address, so after a resend it gives the new token.
 */
const lastToken = async (email: string) =>
  new URL((await velk.mailedLinks(email)).at(-1)!).searchParams.get("team_invite")!;
const join = (token: string, invitation: string) =>
  post("/v1/studio/team/join", token, { token: invitation });

/** An owner with a team, and others in it. */
async function makeTeam(...others: string[]) {
  // The owner comes first in the result and the others follow in the order of their names. They
  // join one after the other, each with the default seat "editor"; a viewer has to be invited
  // separately.
  const owner = await signUp("owner");
  await post("/v1/studio/team/create", owner.token, { name: "Nordlys" });
  const members = [];
  for (const name of others) {
    const member = await signUp(name);
    expect(await join(member.token, await inviteTo(owner.token, member.email))).toMatchObject({
      status: 200,
    });
    members.push(member);
  }
  return [owner, ...members] as const;
}

async function upload(token: string): Promise<string> {
  // The size is that of the four bytes "film" sent below, which readFilm later expects back.
  const wish = { filename: "film.mp4", contentType: "video/mp4", size: 4, assetType: "assets" };
  const { putUrl, key } = await post("/v1/upload-presign", token, wish);
  await velk.ask(`PUT ${putUrl}`, { bytes: "film" });
  return key;
}
/**
 * `baseVersion` is the version that the save builds on: 0 creates the project and leaves it at
 * version 1, the next save passes 1, and so on. The body is the list of keys as JSON, which is how
 * a project comes to name its films. `more` is spread last, so it can replace the defaults.
 */
const save = (token: string, id: string, baseVersion: number, keys: string[] = [], more = {}) => {
  const query = { id, baseVersion: `${baseVersion}`, sha256: "a", format: "1", name: "Film", ...more };
  const bytes = JSON.stringify(keys);
  return velk.askJson(`POST /v1/studio/save?${new URLSearchParams(query)}`, { token, bytes });
};
/**
 * Null means that no address was signed for this person, which is how the tests see that somebody
 * may not read a key.
 */
async function readFilm(token: string, key: string) {
  const { urls } = await post("/__sign", token, { keys: [key] });
  return urls[key] ? (await velk.ask(`GET ${urls[key]}`)).text() : null;
}
const leaveVelk = (token: string) =>
  post("/backend/functions/v1/delete-account", token, { password: "long enough" });
const acquire = (token: string, id: string) => post("/v1/studio/edit-lock", token, { id, action: "acquire" });

/**
 * Runs the cleanup of the areas that have one, in turn, so that a check made after it sees the
 * final state without waiting for a schedule.
 */
async function tidy() {
  const service = await velk.service.awake;
  for (const area of areas) await area.tidyForAll?.(service);
}

it("keeps a team's projects and their films when those go who made them", async () => {
  const [ada, ben, cleo] = await makeTeam("ben", "cleo");
  // Ben uploads both files, but his project names only `film`. `secret` stays his alone, to show
  // the difference once he is gone.
  const [film, secret, id, copy] = [await upload(ben!.token), await upload(ben!.token), nanoid(), nanoid()];
  await save(ben!.token, id, 0, [film]);
  // Before the move the project is Ben's own, so even the owner of his team can't read its film.
  expect(await readFilm(ada.token, film)).toBe(null);
  await post("/v1/studio/move-to-team", ben!.token, { id });
  expect(await readFilm(ada.token, film)).toBe("film");
  // Naming what one can't read gives no right to it.
  await save(ada.token, id, 1, [film, secret]);
  expect(await readFilm(ada.token, secret)).toBe(null);

  expect(await leaveVelk(ben!.token)).toEqual({ status: 200 });
  await tidy();
  expect(await readFilm(cleo!.token, film)).toBe("film");
  // The row of `secret` is gone although version 2 of the project names it, since Ada had no right
  // to it when she saved. `film` outlives Ben's account because the project is the team's by then.
  const { db } = await velk.service.awake;
  expect(await db.query("select from objects where key = $1", [secret])).toEqual([]);

  // With the owner gone the team remains but is no longer active: Cleo can read its projects,
  // while locks and saves are refused.
  expect(await leaveVelk(ada.token)).toEqual({ status: 200 });
  await tidy();
  expect(await velk.askJson("GET /v1/studio/team", { token: cleo!.token })).toMatchObject({
    team: { active: false },
  });
  // Version 1 was Ben's save and version 2 Ada's, so this reads back what somebody else made and
  // left.
  const version = await velk.ask(`GET /v1/studio/version?id=${id}&version=2`, { token: cleo!.token });
  expect(await version.json()).toContain(film);
  expect(await acquire(cleo!.token, id)).toMatchObject({ held: false, readOnly: true, reason: "team_ended" });
  // Base version 2 is the current one, so the refusal comes from the ended team and not from a
  // conflict of versions.
  expect(await save(cleo!.token, id, 2)).toMatchObject({ status: 423, error: "team_ended" });

  // Her copy rests on nothing but itself, though the team goes a moment later.
  expect(await save(cleo!.token, copy, 0, [film])).toMatchObject({ status: 200 });
  // The accounts of the other two are deleted, so the first member listed is Cleo herself.
  // Removing her empties the team, and tidying then takes its project; the film stays because her
  // copy names it.
  const { members } = await velk.askJson("GET /v1/studio/team", { token: cleo!.token });
  expect(await post("/v1/studio/team/members/remove", cleo!.token, { memberId: members[0].id })).toEqual({
    status: 200,
  });
  await tidy();
  expect(await db.query("select from projects where id = $1", [id])).toEqual([]);
  expect(await readFilm(cleo!.token, film)).toBe("film");
  // Now no project names the film any more, so its row has to go as well.
  await leaveVelk(cleo!.token);
  await tidy();
  expect(await db.query("select from objects where key = $1", [film])).toEqual([]);
});

it.each(["together with its original", "alone"])(
  "lets a copy that is read %s keep the film that its original got a moment before",
  async (how) => {
    const [ada, ben] = await makeTeam("ben");
    const [film, id, copy] = [await upload(ben!.token), nanoid(), nanoid()];
    await save(ben!.token, id, 0);
    await post("/v1/studio/move-to-team", ben!.token, { id });
    await save(ben!.token, id, 1, [film]);
    await save(ada.token, copy, 0, [film]);
    const { db } = await velk.service.awake;
    // Which files a project names is noted some time after the save. This waits until
    // media_version has caught up with version for the given projects, for a minute at most. The
    // ids travel as one JSON text and are unpacked in the query.
    const noted = (...ids: string[]) =>
      vi.waitFor(async () => {
        const list = JSON.stringify(ids);
        const unread = `select id from projects where media_version < version
        and id in (select jsonb_array_elements_text($1::text::jsonb))`;
        expect(await db.query(unread, [list])).toEqual([]);
      }, 60_000);
    await noted(id, copy);
    // As if the program had ended before anybody read what the two name.
    await db.query("delete from project_media where key = $1", [film]);
    // At 0 both projects count as unread again, and the deleted rows are what reading them would
    // have to bring back.
    await db.query("update projects set media_version = 0 where id in ($1, $2)", [id, copy]);
    // In the case "alone" a new save has the copy read while its original still waits at 0. In the
    // other case both are still unread when the original is deleted.
    if (how === "alone") {
      await save(ada.token, copy, 1);
      await noted(copy);
    }
    // Ben uploaded the film and deletes the project that had it first, so Ada can go on reading it
    // only by way of her copy.
    await post("/v1/studio/delete", ben!.token, { id });
    expect(await readFilm(ada.token, film)).toBe("film");
  },
);

it("tells a used, replaced, cancelled and old invitation apart, and slows down who guesses", async () => {
  const [ada, ben] = await makeTeam("ben");
  const [cleo, dora] = [await signUp("cleo"), await signUp("dora")];
  const first = await inviteTo(ada.token, "guest@example.com", "viewer");
  // Ben is in the team already, so he is told so, and the invitation isn't used up by his trying
  // it.
  expect(await join(ben!.token, first)).toMatchObject({ already: true, teamName: "Nordlys" });
  const { members } = await velk.askJson("GET /v1/studio/team", { token: ada.token });
  const memberId = members.find(({ email }: { email: string }) => email === "guest@example.com").id;
  // Resending replaces the token, so the first one is now unknown and not merely used.
  await post("/v1/studio/team/members/resend", ada.token, { memberId });
  expect(await join(cleo.token, first)).toMatchObject({ error: "invalid_invite" });

  const second = await lastToken("guest@example.com");
  // Both send the same token at once and just one may get in. Sorting puts undefined last, so the
  // winner, who has no error, comes second whoever it is.
  const answers = await Promise.all([join(cleo.token, second), join(dora.token, second)]);
  expect(answers.map(({ error }) => error).sort()).toEqual(["invite_used", undefined]);

  const old = await inviteTo(ada.token, "old@example.com");
  const { db } = await velk.service.awake;
  // Moves the end back by 31 days, which has to be longer than an invitation lasts for it to lie
  // in the past.
  await db.query("update team_members set expires_at = expires_at - interval '31 days' where email = $1", [
    "old@example.com",
  ]);
  // Whoever lost the race is still in no team. The winner would be refused for being in one, and
  // the expiry would go untested.
  const late = answers[0].error ? cleo : dora;
  expect(await join(late.token, old)).toMatchObject({ error: "invite_expired" });
  expect(await velk.askJson("POST /v1/studio/team/invite", { json: { token: old } })).toMatchObject({
    expired: true,
    joined: false,
  });
  // Each run of line breaks has to become a single space, so that the name stays on one line.
  await post("/v1/studio/team/rename", ada.token, { name: "Nord\r\nBcc: all@example.com\n\nlys" });
  const { team } = await velk.askJson("GET /v1/studio/team", { token: ada.token });
  expect(team.name).toBe("Nord Bcc: all@example.com lys");
  const [other] = await makeTeam();
  const ours = await inviteTo(ada.token, "third@example.com");
  // `other` owns a team of her own, so a good invitation to another one is refused, and same_team
  // tells the two cases apart.
  expect(await join(other.token, ours)).toMatchObject({ error: "in_another_team", same_team: false });

  const guess = () => velk.askJson("POST /v1/studio/team/invite", { json: { token: nanoid(43) } });
  // A set keeps the order in which values were first added. The comparison thus also shows that
  // guesses are first answered as invalid, are slowed down within 310 tries, and get no third
  // answer.
  const codes = new Set<string>();
  for (let at = 0; at < 310; at++) codes.add((await guess()).error);
  expect([...codes]).toEqual(["invalid_invite", "too_many_attempts"]);
});

it("gives exactly one of two members a project, and refuses the other's saves but the last after leaving it", async () => {
  const [ada, ben] = await makeTeam("ben");
  const id = nanoid();
  await save(ada.token, id, 0);
  await post("/v1/studio/move-to-team", ada.token, { id });
  const people = [ada.token, ben!.token];
  // Follows the project's version: 1 after the first save, then two more each round, one by the
  // winner and one by the other's last save.
  let version = 1;
  for (let round = 0; round < 10; round++) {
    const answers = await Promise.all(people.map((token) => acquire(token, id)));
    // Booleans sort as text, so false comes before true whichever of the two won.
    expect(answers.map(({ held }) => held).sort()).toEqual([false, true]);
    // An index into `people`, which makes 1 - winner the index of the other.
    const winner = answers[0].held ? 0 : 1;
    expect(answers[1 - winner]).toMatchObject({
      readOnly: false,
      editor: { email: [ada, ben!][winner]!.email },
    });
    // Both build on the same version, but the one without the lock gets 423 and not 409: the lock
    // is what decides, even if that save arrives first.
    const saves = await Promise.all(people.map((token) => save(token, id, version)));
    expect(saves[winner]).toMatchObject({ status: 200 });
    expect(saves[1 - winner]).toMatchObject({ status: 423, error: "editing_elsewhere" });
    version++;
    // With `left` set a save passes without the lock, but still has to build on the current
    // version. The second call sends the same base version as the first, as `version` is raised
    // only afterwards, and so gets 409.
    const left = () => save(people[1 - winner]!, id, version, [], { left: "1" });
    expect([(await left()).status, (await left()).status]).toEqual([200, 409]);
    version++;
    // Without the release the winner would still hold the lock, and the next round would be
    // decided before it began.
    await post("/v1/studio/edit-lock", people[winner]!, { id, action: "release" });
  }
  await acquire(ada.token, id);
  const { db } = await velk.service.awake;
  // Ada hasn't released her lock, but once its time is over Ben may take it. No where clause: all
  // locks in the database run out.
  await db.query("update edit_locks set until = now() - interval '1 second'");
  expect(await acquire(ben!.token, id)).toMatchObject({ held: true });

  // Whoever can only look from now on keeps nobody from editing.
  const { members } = await velk.askJson("GET /v1/studio/team", { token: ada.token });
  const memberId = members.find(({ email }: { email: string }) => email === ben!.email).id;
  await post("/v1/studio/team/members/seat", ada.token, { memberId, seat: "viewer" });
  // Ben's lock had not run out. It stops counting once his seat is "viewer", so Ada needn't wait
  // for its end.
  expect(await acquire(ada.token, id)).toMatchObject({ held: true });
});

it("says who may change a team's project, who saved it, and whether it is new", async () => {
  const [ada, ben] = await makeTeam("ben");
  const viewer = await signUp("cleo");
  await join(viewer.token, await inviteTo(ada.token, viewer.email, "viewer"));
  // `started` is created but never saved, while `moved` has a saved version before it goes to the
  // team. The titles checked at the end differ for that reason.
  const [started, moved] = [nanoid(), nanoid()];
  await post("/v1/studio/project", ben!.token, { id: started, name: "New" });
  await save(ben!.token, moved, 0);
  for (const id of [started, moved]) await post("/v1/studio/move-to-team", ben!.token, { id });
  await save(ada.token, moved, 1);

  const rightsOf = async (token: string) => {
    const { projects } = await velk.askJson("GET /v1/studio/projects", { token });
    return projects.map(({ may_edit }: { may_edit: boolean }) => may_edit);
  };
  expect([await rightsOf(ada.token), await rightsOf(viewer.token)]).toEqual([
    [true, true],
    [false, false],
  ]);
  const { versions } = await velk.askJson(`GET /v1/studio/versions?id=${moved}`, { token: ada.token });
  // The newest version comes first. Ada asks and saved version 2 herself, which is told as null;
  // version 1 carries Ben's address.
  expect(versions.map(({ saved_by }: { saved_by: string | null }) => saved_by)).toEqual([null, ben!.email]);
  const { db } = await velk.service.awake;
  // Distinct, because the same title may have gone to more than one person.
  const told = await db.query<{ title: string }>(
    "select distinct title from account_notifications where title like '%Nordlys' and link like any (array[$1, $2])",
    [`%${started}`, `%${moved}`],
  );
  expect(told.map(({ title }) => title).sort()).toEqual([
    "moved “Film” to Nordlys",
    "started “New” in Nordlys",
  ]);
});

it("mails strangers no address that somebody is called, and only so many invitations", async () => {
  const owner = await signUp("owner");
  // Both the owner's name and the team's name hold something that reads like a web address. The
  // subject checked below has to do without either and fall back on the owner's email and "a
  // team".
  const data = { full_name: "Your bank, https://bank.example.net" };
  await post("/backend/auth/user", owner.token, { data });
  await post("/v1/studio/team/create", owner.token, { name: "URGENT evil.example/pay" });
  const invite = (count: number) =>
    post("/v1/studio/team/members", owner.token, { email: `stranger${count}@example.com` });
  const codes = [];
  // Sent one after another, so the limit is met in order: of 22 requests, exactly two get 429.
  for (let count = 0; count < 22; count++) codes.push((await invite(count)).status);
  expect(codes.filter((code) => code === 429)).toHaveLength(2);
  const { db } = await velk.service.awake;
  const [mail] = await db.query("select subject from mails where recipient = 'stranger0@example.com'");
  expect(mail).toEqual({ subject: `${owner.email} invited you to a team on Velk` });
});

it.each(["are removed", "delete their account"])(
  "ends somebody's links to a team's projects when they %s, and tells the owner",
  async (how) => {
    const [ada, ben] = await makeTeam("ben");
    const id = nanoid();
    await save(ben!.token, id, 0);
    await post("/v1/studio/move-to-team", ben!.token, { id });
    const { link } = await post("/v1/studio/share", ben!.token, { id, on: true });
    // Cuts "/view/" off the path of the link, which leaves the part that the route expects. The
    // request is sent without a token, as by anybody who has the link.
    const shared = `GET /v1/studio/shared/${new URL(link.url).pathname.slice("/view/".length)}`;
    expect((await velk.ask(shared)).status).toBe(200);
    if (how === "are removed") {
      const { members } = await velk.askJson("GET /v1/studio/team", { token: ada.token });
      const { id: memberId } = members.find(({ email }: { email: string }) => email === ben!.email);
      await post("/v1/studio/team/members/remove", ada.token, { memberId });
    } else await leaveVelk(ben!.token);
    // The project stays with the team; only the link that Ben made stops working.
    expect((await velk.ask(shared)).status).toBe(404);
    const { db } = await velk.service.awake;
    const news = await db.query<{ title: string }>(
      "select title from account_notifications join people on people.id = user_id where email = $1 and kind = 'unshared'",
      [ada.email],
    );
    // Exactly one notice, so the owner isn't told twice. Only the end of its title is compared,
    // since the start depends on who shared it.
    expect(news).toEqual([{ title: expect.stringMatching(/no longer shares “Film”$/) }]);
  },
);

it("takes no more projects into a team than can be listed at once", async () => {
  const [ada] = await makeTeam();
  const id = nanoid();
  await save(ada.token, id, 0);
  const { db } = await velk.service.awake;
  // Fills the team up to its limit in one statement. An id is "team" and 17 digits, 21 characters
  // like those of nanoid; number 1 becomes the id that is deleted further down.
  await db.query(
    `insert into projects (id, team_id, name) select 'team' || lpad(number::text, 17, '0'), team_id, 'Film'
     from generate_series(1, $2::int) as number, team_members join people on people.id = person_id
     where people.email = $1`,
    [ada.email, LIMITS.projects],
  );
  const move = () => post("/v1/studio/move-to-team", ada.token, { id });
  expect(await move()).toMatchObject({ status: 409, error: "too_many_projects" });
  // Everybody in it can still make some of their own.
  expect(await post("/v1/studio/project", ada.token, { id: nanoid(), name: "Own" })).toMatchObject({
    status: 200,
  });
  // One project fewer leaves one place, and the same move now passes. The limit itself can thus be
  // reached but not exceeded.
  await db.query("delete from projects where id = 'team00000000000000001'");
  expect(await move()).toMatchObject({ status: 200 });
});
