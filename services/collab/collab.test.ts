/*
 * Runs live rooms end to end: a service is started, accounts and projects are made over its HTTP
 * routes, and visitors then talk to a room over sockets while the tests compare the frames they
 * get. Most tests share one service, so they keep apart by making fresh accounts and projects. A
 * visitor is expected to wait for `welcome` and then ask for a sync before it counts on hearing
 * edits. Where the rules lie in the tables, such as age, versions and used room, a test writes to
 * the database directly.
 */
import { ROOM_CLOSE, ROOM_PROTOCOL } from "@contracts/live-room";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";
import { forgetOldEdits } from "./edits";
import { type Visitor, visitRoom } from "./testing";

let velk: TestService;
beforeAll(async () => {
  velk = await startTestService();
});
afterAll(() => velk.close());

const post = (path: string, token: string, json: unknown = {}) =>
  velk.askJson(`POST ${path}`, { token, json });

/**
 * Random letters keep accounts apart in the shared service. They are in lower case because the
 * first test finds a member by comparing this address exactly.
 */
const signUp = async () => {
  const email = `somebody-${nanoid(6).toLowerCase()}@example.com`;
  return { email, ...(await velk.signUp(email)) };
};

/**
 * The caller picks the project's id, and a save on base version 0 makes version 1, which the tests
 * on syncing build on.
 */
async function makeProject(token: string): Promise<string> {
  const query = { id: nanoid(), baseVersion: "0", sha256: "a", format: "1", name: "Film" };
  await velk.ask(`POST /v1/studio/save?${new URLSearchParams(query)}`, { token, bytes: "film" });
  return query.id;
}

/** A project of a team, with two who edit and one who looks. */
async function makeTeam() {
  const [owner, editor, viewer] = [await signUp(), await signUp(), await signUp()];
  await post("/v1/studio/team/create", owner.token, { name: "Nordlys" });
  // The order counts: the invitation has to be sent before its link can be read from the mail, and
  // each member joins with their own token, not the owner's.
  for (const [member, seat] of [[editor, "editor"] as const, [viewer, "viewer"] as const]) {
    await post("/v1/studio/team/members", owner.token, { email: member.email, seat });
    const [link] = await velk.mailedLinks(member.email);
    await post("/v1/studio/team/join", member.token, {
      token: new URL(link!).searchParams.get("team_invite"),
    });
  }
  const id = await makeProject(owner.token);
  await post("/v1/studio/move-to-team", owner.token, { id });
  return { id, owner, editor, viewer };
}

const entity = nanoid();
/**
 * The part before the dash names a page and the number after it counts that page's edits. `forget`
 * splits the id there, so keep this form. The room tells edits apart by id alone: the same `count`
 * is the same edit, even with other operations.
 */
const edit = (count: number, op: object = { k: "del", e: entity }) => ({
  t: "edit",
  id: `abcdef-${count}`,
  ops: [op],
});

/** From now on the page hears of all edits. */
async function comeIn({ say, next }: Visitor) {
  say({ t: "sync-ask", from: 0 });
  await next("sync-none");
}

it("puts everybody's edits in one order, and those of people who only look nowhere", async () => {
  const { id, owner, editor, viewer } = await makeTeam();
  const ada = visitRoom(velk.origin, owner.token, id);
  expect(ada.socket.protocol).toBe("");
  const first = await ada.next("welcome");
  expect(ada.socket.protocol).toBe(ROOM_PROTOCOL);
  expect(first).toMatchObject({ you: { userId: owner.id }, peers: [], edits: true, canEdit: true });
  ada.say({ t: "select", ids: [entity] });
  // Frames of one socket arrive in order, so the pong shows that the selection was taken in.
  // Without this wait, ben's welcome might still lack it.
  ada.say({ t: "ping" });
  await ada.next("pong");
  const ben = visitRoom(velk.origin, editor.token, id);
  expect((await ben.next("welcome")).peers).toMatchObject([{ userId: owner.id, selection: [entity] }]);
  const cleo = visitRoom(velk.origin, viewer.token, id);
  expect(await cleo.next("welcome")).toMatchObject({ canEdit: false, peers: { length: 2 } });

  for (const visitor of [ada, ben, cleo]) await comeIn(visitor);
  // The viewer's edit goes out before the cursor on the same socket, so by the time ada hears the
  // cursor the edit has reached the service too.
  cleo.say(edit(1));
  cleo.say({ t: "cursor", cursor: { x: 1, y: 2 } });
  await ada.next("cursor");
  // Odd counts go to ada and even ones to ben, 2 to 39, which makes 38 edits, 19 from each. Nobody
  // waits between them, so the two streams really compete for their places.
  for (let count = 2; count < 40; count++) (count % 2 ? ada : ben).say(edit(count));
  const seen = [];
  for (const visitor of [ada, ben, cleo]) {
    const edits = [];
    while (edits.length < 38) edits.push(await visitor.next("edit"));
    seen.push(edits);
  }
  expect(seen[1]).toEqual(seen[0]);
  expect(seen[2]).toEqual(seen[0]);
  const numbers = seen[0]!.map(({ seq }) => seq);
  // The comparison by number is needed: a plain sort compares as text and would put 10 before 9.
  expect(numbers).toEqual([...numbers].sort((a, b) => a - b));

  // Whoever loses a seat or a sign-in loses the room.
  await post("/v1/studio/team/members/seat", owner.token, {
    memberId: (await velk.askJson("GET /v1/studio/team", { token: owner.token })).members.find(
      ({ email }: { email: string }) => email === editor.email,
    ).id,
    seat: "viewer",
  });
  await post("/backend/auth/sign-out", viewer.token, { scope: "local" });
  // Ben may still come in as a viewer, so his page is told something other than cleo's, whose
  // sign-in is gone.
  expect(await ben.closed).toBe(ROOM_CLOSE.again);
  expect(await cleo.closed).toBe(ROOM_CLOSE.signedOut);
  ada.socket.close();
});

it("gives whoever comes in all edits that they lack, or the version from which they can go on", async () => {
  const person = await signUp();
  const id = await makeProject(person.token);
  const enter = async () => {
    const visitor = visitRoom(velk.origin, person.token, id);
    await visitor.next("welcome");
    return visitor;
  };
  const ask = async ({ say, frames, next }: Visitor, has: { from?: number; version?: number }) => {
    say({ t: "sync-ask", ...has });
    const { seq } = await next("sync-none");
    return { seq, before: frames.length };
  };
  // `version` is the one that this save makes, so its base is one less. `upTo` names the newest
  // edit that the saved film contains, which `findBeginning` later looks up as `room_seq`.
  // Spreading `false` adds nothing, so without it the parameter is left out instead of being sent
  // as "undefined".
  const save = (version: number, upTo?: number) =>
    velk.ask(
      `POST /v1/studio/save?${new URLSearchParams({
        ...{ id, baseVersion: `${version - 1}`, sha256: `${version}`, format: "1", name: "" },
        ...(upTo !== undefined && { upTo: `${upTo}` }),
      })}`,
      { token: person.token, bytes: "film" },
    );
  const ada = await enter();
  // This has to come before the edits: if version 1 has no place in the room yet, `findBeginning`
  // gives it one here, after edit number 0. Only so can cleo later go on from version 1.
  const { seq } = await ask(ada, { version: 1 });
  const numbers = [];
  for (const count of [1, 2, 3]) {
    ada.say(edit(count));
    numbers.push((await ada.next("edit")).seq);
  }
  const ben = await enter();
  ben.say({ t: "sync-ask", from: numbers[0] });
  const missed = [await ben.next("edit"), await ben.next("edit")];
  expect(missed.map((one) => one.id)).toEqual(["abcdef-2", "abcdef-3"]);
  expect(missed[0]!.ago).toBeGreaterThanOrEqual(0);
  expect(await ben.next("sync-none")).toEqual({ t: "sync-none", seq: numbers[2] });
  // Whoever sends an edit once more hears what it was, and nobody else does.
  ben.say({ ...edit(1), ops: [{ k: "bg", v: 1 }] });
  // The id is already taken, so nothing is inserted and `tellAgain` answers with the operations
  // that were kept first, not with the `bg` sent now. The repeat still uses up a number, so
  // numbers rise but may have gaps.
  expect(await ben.next("edit")).toMatchObject({ seq: numbers[0], ops: edit(1).ops });

  await save(2, numbers[1]);
  // Somebody saved this one without the room.
  await save(3);
  const cleo = await enter();
  cleo.say({ t: "sync-ask", version: 1 });
  expect([(await cleo.next("edit")).seq > seq, (await cleo.next("edit")).id]).toEqual([true, "abcdef-2"]);
  await cleo.next("sync-none");
  // Version 3 has no place in the room, so the page is sent back to version 2, which holds the
  // first two edits, and gets the third after it. As its own copy is newer than version 2, it also
  // learns that copy's age.
  cleo.say({ t: "sync-ask", version: 3 });
  expect(await cleo.next("sync-from")).toMatchObject({
    version: 2,
    seq: numbers[1],
    age: expect.any(Number),
  });
  expect((await cleo.next("edit")).id).toBe("abcdef-3");
  await cleo.next("sync-none");
  // A copy from another time, as after a restored backup.
  cleo.say({ t: "sync-ask", from: 1e9 });
  // A number beyond the newest edit can't be gone on from, so the answer is again version 2. No
  // `version` was asked about, hence no `age`, which the exact comparison checks.
  expect(await cleo.next("sync-from")).toEqual({ t: "sync-from", version: 2, seq: numbers[1] });
  await cleo.next("sync-none");
  ada.say(edit(4));
  for (const one of [ben, cleo]) expect((await one.next("edit")).id).toBe("abcdef-4");
  for (const { socket } of [ada, ben, cleo]) socket.close();
});

it("keeps each edit once and in its place, also when the program ends, and forgets it in time", async () => {
  // Has a service of its own, under the same name as the shared one, because it is ended and
  // started again halfway.
  let velk = await startTestService();
  const { token } = await velk.signUp("ada@example.com");
  const query = { id: nanoid(), baseVersion: "0", sha256: "a", format: "1", name: "Film" };
  await velk.ask(`POST /v1/studio/save?${new URLSearchParams(query)}`, { token, bytes: "film" });
  const { db, settings } = await velk.service.wake();
  const enter = async () => {
    const visitor = visitRoom(velk.origin, token, query.id);
    await visitor.next("welcome");
    await comeIn(visitor);
    return visitor;
  };
  // Sends an edit and answers its number. For an edit that was sent before, this works as a lookup
  // of what the room remembers.
  const numberOf = async ({ say, next }: Visitor, count: number) => {
    say(edit(count));
    const { id, seq } = await next("edit");
    expect(id).toBe(edit(count).id);
    return seq;
  };
  const ada = await enter();
  const [first, second] = [await numberOf(ada, 1), await numberOf(ada, 2)];
  expect(second).toBeGreaterThan(first);
  expect(await numberOf(ada, 1)).toBe(first);
  // Whoever ends at once leaves it to the others.
  ada.say(edit(3));
  ada.socket.close();
  await ada.closed;
  const { folder } = velk;
  // At 31 days the edit is past the 30 that are kept, yet it has to stay while no version contains
  // it. That is why cleo still gets its old number.
  await db.run("update room_edits set at = now() - interval '31 days' where edit_id = 'abcdef-1'");
  await forgetOldEdits(db);
  const cleo = await enter();
  expect(await numberOf(cleo, 1)).toBe(first);
  cleo.socket.close();
  await cleo.closed;
  // Only now it is in a version.
  await db.run(`update project_versions set room_seq = ${second}`);
  await forgetOldEdits(db);
  // Ends only the service, since the next one opens the same data folder.
  await velk.service.close();

  velk = await startTestService({
    VELK_SERVICE_DATA: folder,
    ...(settings.database && { VELK_DATABASE: settings.database }),
  });
  const ben = await enter();
  // Edit 1 is gone, but `room_pages` remembers that its page got as far as 1, so it isn't written
  // anew and comes back with number 0. Edit 2 was too young to be forgotten and keeps its number.
  expect([await numberOf(ben, 1), await numberOf(ben, 2)]).toEqual([0, second]);
  // Edit 4 is sent first, then 3. So 4 can have the greater number only if edit 3 was kept back
  // when its sender left at once.
  expect(await numberOf(ben, 4)).toBeGreaterThan(await numberOf(ben, 3));
  ben.socket.close();
  await velk.close();
});

it("counts what people did in a project for whoever it belongs to", async () => {
  const { db } = await velk.service.awake;
  const { token, id: personId } = await signUp();
  const id = await makeProject(token);
  const usedNow = async () =>
    (await db.query<{ used: number }>("select used from rooms where person_id = $1", [personId]))[0]!.used;
  // Read after the project was saved, so that only the edits count in the difference.
  const before = await usedNow();
  const ada = visitRoom(velk.origin, token, id);
  await ada.next("welcome");
  await comeIn(ada);
  const write = async (from: number, to: number) => {
    for (let count = from; count < to; count++) {
      ada.say(edit(count, { k: "put", e: entity, s: { Chars: "a".repeat(300_000) } }));
      await ada.next("edit");
    }
  };
  await write(0, 7);
  // Seven edits of a little over 300,000 characters make about 2.1 million, and room is counted in
  // whole steps of a million, so 2 million are taken. It is booked before an edit is told, so no
  // further wait is needed.
  expect((await usedNow()) - before).toBe(2e6);
  // Where there is no room for more, the older half goes that is in a version.
  await db.run(`update project_versions set room_seq = 6 where project_id = '${id}'`);
  await db.query("update rooms set used = 1e15 where person_id = $1", [personId]);
  // The tenth edit brings the total past 3 million, and the full account refuses the next step.
  // The oldest five then go, which is allowed as they are among the six in a version. With the
  // eleventh, six remain.
  await write(7, 11);
  const [kept] = await db.query<{ count: number }>("select count(*) from room_edits where project_id = $1", [
    id,
  ]);
  expect(kept!.count).toBeLessThan(8);
  ada.socket.close();
  await ada.closed;
  await db.query("delete from projects where id = $1", [id]);
  expect(1e15 - (await usedNow())).toBeGreaterThan(0);
});

it("lets nobody in who may not open the project", async () => {
  const [owner, stranger] = [await signUp(), await signUp()];
  const id = await makeProject(owner.token);
  // The stranger is signed in, only not allowed here, and so gets another code than a token that
  // doesn't hold.
  expect(await visitRoom(velk.origin, stranger.token, id).closed).toBe(ROOM_CLOSE.later);
  expect(await visitRoom(velk.origin, `${owner.token}x`, id).closed).toBe(ROOM_CLOSE.signedOut);
  expect(await visitRoom(velk.origin, "", id).closed).toBe(ROOM_CLOSE.signedOut);
});

it("lets one person's pages hear ten times what they say, and no more", async () => {
  const { token } = await signUp();
  const id = await makeProject(token);
  const pages = Array.from({ length: 10 }, () => visitRoom(velk.origin, token, id));
  for (const page of pages) await page.next("welcome");
  expect(await visitRoom(velk.origin, token, id).closed).toBe(ROOM_CLOSE.later);
  pages[0]!.socket.close();
  // The room has to have noticed that a page left before the next one tries, or it would still
  // count ten.
  await pages[1]!.next("leave");
  await visitRoom(velk.origin, token, id).next("welcome");
});

it("goes on while somebody sends what makes no sense, too much or too often", async () => {
  const { token } = await signUp();
  const id = await makeProject(token);
  const [ada, ben] = [visitRoom(velk.origin, token, id), visitRoom(velk.origin, token, id)];
  for (const person of [ada, ben]) {
    await person.next("welcome");
    await comeIn(person);
  }
  const put = (fields: object) => edit(1, { k: "put", e: entity, ...fields });
  const asset = (v: object) => edit(1, { k: "asset", a: "picture", v });
  // The frames with `__proto__` are written as text because in an object literal that key sets the
  // prototype, and `JSON.stringify` would leave it out.
  for (const frame of [
    "import('node:fs')",
    `{"t":"edit","id":"abcdef-1","ops":[{"k":"put","e":"${entity}","s":{"__proto__":{"a":1}}}]}`,
    `{"t":"edit","id":"abcdef-1","ops":[{"k":"put","e":"${entity}","s":{"Name":{"__proto__":{"a":1}}}}]}`,
    `{"t":"edit","id":"abcdef-1","ops":[{"k":"put","e":"${entity}","s":{"Name":${"[".repeat(1000)}${"]".repeat(1000)}}}]}`,
    ...[
      put({ s: { constructor: { prototype: {} } } }),
      asset({
        record: { id: "picture", type: "IMAGE" },
        remote: { url: "file:///etc/passwd", key: "a/b", bytes: 1 },
      }),
      asset({
        record: { id: "picture", type: "IMAGE" },
        remote: { url: "https://a.b", key: "../../etc/passwd", bytes: 1 },
      }),
      { t: "welcome", canEdit: true },
      { t: "leave", sid: "everybody" },
    ].map((frame) => JSON.stringify(frame)),
  ]) {
    ada.socket.send(frame);
  }
  ada.socket.send(Buffer.from(JSON.stringify(edit(2))));
  ada.say(edit(3));
  // Ben's first edit being number 3 shows that none of the frames before it, the binary one with
  // edit 2 included, was passed on as an edit.
  expect(await ben.next("edit")).toMatchObject({ id: "abcdef-3" });

  ada.socket.send("a".repeat(100 * 2 ** 20), () => {});
  // 1009 is the WebSocket code for a message that is too big.
  expect(await ada.closed).toBe(1009);
  const cleo = visitRoom(velk.origin, token, id);
  await cleo.next("welcome");
  // What is too much comes later. Somebody else isn't held up by it.
  const other = await signUp();
  const dora = visitRoom(velk.origin, other.token, await makeProject(other.token));
  await dora.next("welcome");
  await comeIn(dora);
  for (let count = 0; count < 20_000; count++) cleo.say(edit(count));
  dora.say(edit(4));
  await dora.next("edit");
  // Cleo's flood is taken in at a limited pace, so ben can't have heard it whole by the time dora,
  // in another project, has her answer.
  expect(ben.frames.length).toBeLessThan(20_000);
  for (let count = 0; count < 100; count++) ben.say({ t: "sync-ask", from: 0 });
  expect(await ben.closed).toBe(ROOM_CLOSE.later);
  for (const { socket } of [cleo, dora]) socket.close();
});

it.runIf(process.env.VELK_TEST_DATABASE)(
  "lets people meet who reach different copies of the program",
  async () => {
    const { token } = await signUp();
    const id = await makeProject(token);
    const { settings } = await velk.service.awake;
    const startCopy = () => startTestService({ VELK_DATABASE: settings.database! });
    const [second, third] = [await startCopy(), await startCopy()];
    // Ada comes first, through the second copy, so `findHome` puts the room there. Ben and cleo
    // reach it from the other two copies, and the end of this test relies on that.
    const ada = visitRoom(second.origin, token, id);
    await ada.next("welcome");
    const ben = visitRoom(velk.origin, token, id);
    expect((await ben.next("welcome")).peers).toHaveLength(1);
    const cleo = visitRoom(third.origin, token, id);
    expect((await cleo.next("welcome")).peers).toHaveLength(2);
    // Escaped to plain letters, one repeat takes 46 characters, so 5000 make some 230,000. At 7900
    // per notice that is about 30 parts, which have to be joined again in order.
    const word = "Łódź 日本 🎬 ".repeat(5000);
    const ops = [{ k: "put", e: entity, n: 1, s: { Chars: word } }];
    ada.say({ t: "edit", id: "ghijkl-1", ops });
    for (const one of [ada, ben, cleo]) one.say({ t: "sync-ask", from: 0 });
    for (const one of [ada, ben, cleo]) {
      expect((await one.next("edit")).ops).toEqual(ops);
      await one.next("sync-none");
    }
    for (let count = 0; count < 100; count++) [ada, ben, cleo][count % 3]!.say(edit(count));
    const seen = [];
    for (const visitor of [ada, ben, cleo]) {
      const ids = [];
      while (ids.length < 100) ids.push((await visitor.next("edit")).id);
      seen.push(ids);
    }
    expect(seen[1]).toEqual(seen[0]);
    expect(seen[2]).toEqual(seen[0]);

    // The room was in the one that ends now.
    await second.close();
    expect(await ben.closed).toBe(ROOM_CLOSE.again);
    expect(await cleo.closed).toBe(ROOM_CLOSE.again);
    const again = [visitRoom(velk.origin, token, id), visitRoom(third.origin, token, id)];
    const peers = await Promise.all(again.map(async (one) => (await one.next("welcome")).peers.length));
    // Both come in at once, so either may be first: that one meets nobody, the other meets one.
    // Two separate rooms would give 0 and 0.
    expect(peers.sort()).toEqual([0, 1]);
    for (const { socket } of again) socket.close();
    await third.close();
  },
);
