/*
 * Drives the project routes over real requests against a service that is started once and shared
 * by all the tests. Each test takes a fresh id for its project instead of clearing data, so what
 * one leaves behind doesn't reach the next. Where requests alone would take too long to reach a
 * state, rows go straight into the service's database, and the routes are then asked what they
 * make of them.
 */
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { LIMITS } from "../server";
import { startTestService, type TestService } from "../testing";
import { projectsArea } from ".";

let velk: TestService;
let token: string;
beforeAll(async () => {
  velk = await startTestService();
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

/**
 * The sha256 is a label made from the bytes rather than a digest, so a test can write the expected
 * one by hand, such as "hash of first". What stands in `more` comes last and may add to the query
 * or replace a part of it.
 */
const save = (id: string, baseVersion: number, bytes: string, more: Record<string, string> = {}) => {
  const query = {
    id,
    baseVersion: `${baseVersion}`,
    sha256: `hash of ${bytes}`,
    format: "3",
    name: "Film",
    ...more,
  };
  return velk.askJson(`POST /v1/studio/save?${new URLSearchParams(query)}`, { token, bytes });
};
const read = async (id: string, version: number) =>
  (await velk.ask(`GET /v1/studio/version?id=${id}&version=${version}`, { token })).text();
const post = (path: string, json: unknown) => velk.askJson(`POST /v1/studio/${path}`, { token, json });

it("lets exactly one of many saves of a version win, and keeps every version's bytes", async () => {
  const id = nanoid();
  const texts = Array.from({ length: 12 }, (_, index) => `text ${index}`);
  // Base 0 has all twelve race while there is no project yet, base 1 while it stands at version 1.
  for (const base of [0, 1]) {
    const answers = await Promise.all(texts.map((text) => save(id, base, `${base} ${text}`)));
    const winner = answers.findIndex(({ status }) => status === 200);
    const { doc_sha256 } = answers[winner].project;
    expect(answers.filter(({ status }) => status === 200)).toHaveLength(1);
    for (const [index, answer] of answers.entries()) {
      if (index === winner) continue;
      // Losers learn which version won and its hash: in the first round that is version 1 with the
      // winner's hash.
      expect(answer).toMatchObject({
        status: 409,
        error: "version_conflict",
        project: { version: base + 1, doc_sha256 },
      });
    }
    expect(await read(id, base + 1)).toBe(`${base} ${texts[winner]}`);
  }
  // The second round must not have touched the bytes of the first. Only the prefix is compared,
  // since each round may have another winner.
  expect(await read(id, 1)).toMatch(/^0 text/);
  const { versions } = await velk.askJson(`GET /v1/studio/versions?id=${id}`, { token });
  expect(versions.map(({ version }: { version: number }) => version)).toEqual([2, 1]);
});

it("remembers deleted projects, and deletes an import only while it is one", async () => {
  const id = nanoid();
  const { project } = await save(id, 0, "imported", { provisional: "1", source_project_id: "old" });
  expect(project).toMatchObject({
    version: 1,
    source_project_id: "old",
    provisional_since: expect.any(String),
  });
  const listed = async (query = "") =>
    (await velk.askJson(`GET /v1/studio/projects${query}`, { token })).projects.some(
      (one: { id: string }) => one.id === id,
    );
  // An unfinished import is missing from the plain list and shows up only when asked for.
  expect([await listed(), await listed("?provisional=1")]).toEqual([false, true]);

  await post("finish-import", { id });
  expect(await listed()).toBe(true);
  // This time comes from the answer to the first save, before the import was finished. A delete
  // that carries it is meant for an import only, so it must now fail.
  const { provisional_since } = project;
  expect(await post("delete", { id, provisional_since })).toMatchObject({ error: "not_provisional" });
  // Without that time the delete applies to a finished project, and a repeated one succeeds as
  // well.
  expect(await post("delete", { id })).toEqual({ status: 200 });
  expect(await post("delete", { id })).toEqual({ status: 200 });
  for (const answer of [await save(id, 1, "late"), await post("project", { id, name: "Late" })]) {
    expect(answer).toMatchObject({ status: 410, error: "project_deleted" });
  }
  // Reading a deleted project is no error, unlike the writes above, which get 410.
  expect(await velk.askJson(`GET /v1/studio/project?id=${id}`, { token })).toEqual({
    status: 200,
    project: null,
  });
});

it("frees the id of an import that was given up", async () => {
  const id = nanoid();
  await post("project", { id, name: "Ads", provisional: true });
  const { project } = await save(id, 0, "half", { provisional: "1", source_mode_key: "slots:0" });
  expect(project).toMatchObject({ source_mode_key: "slots:0" });
  const { provisional_since } = project;
  // Here the import is still unfinished, so the same kind of delete goes through, and the id can
  // start again at version 1 instead of answering 410.
  expect(await post("delete", { id, provisional_since })).toEqual({ status: 200 });
  expect(await post("delete", { id, provisional_since })).toEqual({ status: 200 });
  expect(await save(id, 0, "whole", { provisional: "1" })).toMatchObject({
    status: 200,
    project: { version: 1 },
  });
  expect(await read(id, 1)).toBe("whole");
});

it("offers a project that it doesn't know any more for saving anew", async () => {
  const id = nanoid();
  // Base 7 is a version that the account has never heard of. The answer gives version 0, which is
  // the base that the next save has to name.
  const { project } = await save(id, 7, "ours");
  expect(project.version).toBe(0);
  expect(await save(id, project.version, "ours")).toMatchObject({ status: 200 });
});

it("tells a device whether its copy builds on what the account has", async () => {
  const id = nanoid();
  await save(id, 0, "first", { device: "desktop" });
  const base = (version: number, sha256?: string) => post("base", { id, device: "laptop", version, sha256 });
  // Both version and hash have to fit: version 1 with another hash is unknown, and so is version
  // 2, which nobody saved.
  expect(await base(1, "hash of first")).toMatchObject({ is_known: true });
  // As after a restored backup, when others went on from there.
  expect(await base(1, "hash of something lost")).toMatchObject({ is_known: false });
  expect(await base(2)).toMatchObject({ is_known: false });
});

it("tells how a copy that others changed at the same time stands to the newest version", async () => {
  const id = nanoid();
  await save(id, 0, "first");
  await save(id, 1, "second", { upTo: "150" });
  // `has_all` says whether the account has everything in the copy, `has_more` whether it has
  // something beyond it. With 150 saved, a copy at 140 gives true and true, one at 150 has nothing
  // to fetch, and one at 155 is ahead.
  const relationOf = async (upTo: number) => {
    const { has_all, has_more } = await post("base", { id, device: "laptop", version: 1, upTo });
    return [has_all, has_more];
  };
  expect(await relationOf(140)).toEqual([true, true]);
  expect(await relationOf(150)).toEqual([true, false]);
  // The copy has had more than anybody saved.
  expect(await relationOf(155)).toEqual([false, false]);
  // Somebody adds what the room never had.
  await save(id, 2, "third");
  expect(await relationOf(150)).toEqual([false, true]);
  // Of what a device sent last some has come into the account.
  const { db } = await velk.service.awake;
  for (const seq of [170, 171])
    await db.query(
      "insert into room_edits (project_id, seq, edit_id, person_id, ops) values ($1, $2, $3, $4, '[]')",
      [id, seq, `abcdef-${seq}`, "00000000-0000-0000-0000-000000000000"],
    );
  // Both edits are stored, but this version reaches only to 170, so 171 doesn't count as arrived.
  await save(id, 3, "fourth", { upTo: "170" });
  const sent = ["abcdef-170", "abcdef-171"];
  expect(await post("base", { id, device: "laptop", version: 1, upTo: 160, sent })).toMatchObject({
    arrived: ["abcdef-170"],
  });
});

it("thins out old versions, but for those that a device or a person needs", async () => {
  const service = await velk.service.awake;
  const id = nanoid();
  // One every ten minutes for a hundred days.
  const count = 100 * 24 * 6;
  await save(id, 0, "the first");
  await service.db.query(
    `insert into stored_files (name, person_id, size, is_kept)
     select $1 || at, (select person_id from projects where id = $1), 1, true from generate_series(2, $2::int) as at`,
    [id, count],
  );
  // Ages follow from the numbers: version 14400 is from now, version 14394 from an hour ago.
  await service.db.query(
    `insert into project_versions (project_id, version, file, bytes, sha256, created_at)
     select $1, at, $1 || at, 1, 'a', now() - ($2::int - at) * interval '10 minutes'
     from generate_series(2, $2::int) as at`,
    [id, count],
  );
  // Inserted rows don't move the project itself, and `thinVersions` passes over projects whose
  // version is 1.
  await service.db.query("update projects set version = $2, media_version = $2 where id = $1", [id, count]);
  // Version 5000 is about 65 days old and 6001 about 58, so without a device or a person to hold
  // them both would be likely to go.
  expect(await post("base", { id, device: "laptop", version: 5000 })).toMatchObject({ is_known: true });
  expect(await post("keep-version", { id, version: 6001 })).toEqual({ status: 200 });
  await projectsArea.tidyForAll!(service);
  const { versions } = await velk.askJson(`GET /v1/studio/versions?id=${id}`, { token });
  const left = versions.map(({ version }: { version: number }) => version);
  // Counts what is left by distance from the newest version, in steps of ten minutes, with `from`
  // included and `to` not.
  const ago = (from: number, to: number) =>
    left.filter((version: number) => count - version >= from && count - version < to).length;
  const [hour, day] = [6, 6 * 24];
  expect(left.slice(0, hour)).toEqual(Array.from({ length: hour }, (_, at) => count - at));
  // Hours and days that are cut by a border have one more.
  expect(ago(hour, day)).toBeGreaterThanOrEqual(23);
  expect(ago(hour, day)).toBeLessThanOrEqual(25);
  // Stops at 28 days because the month that thinning reckons with may be as short as that.
  expect(ago(day, 28 * day)).toBeGreaterThanOrEqual(27);
  expect(ago(day, 28 * day)).toBeLessThanOrEqual(29);
  // Beyond the month one version stays for each calendar month, and 5000 and 6001 fall into this
  // range as well.
  expect(ago(32 * day, count)).toBeLessThanOrEqual(6);
  expect(left).toContain(5000);
  expect(left).toContain(6001);
});

it("keeps the name that was given last, in whatever order devices tell of it", async () => {
  const id = nanoid();
  await save(id, 0, "first");
  const rename = (name: string, at: string) => post("rename", { id, name, at });
  await rename("Later", "2026-01-02T10:00:00Z");
  // This comes in second but carries the earlier time, so the answer still has the name from ten
  // o'clock.
  expect(await rename("Earlier", "2026-01-02T09:00:00Z")).toMatchObject({ project: { name: "Later" } });
  expect(await rename("Latest", "2026-01-02T11:00:00Z")).toMatchObject({ project: { name: "Latest" } });
});

it("lets nobody have so many projects that everybody waits for their list", async () => {
  const { id: personId, token } = await velk.signUp("bob@example.com");
  const { db } = await velk.service.awake;
  // Padding to 17 digits after "bob-" gives ids of 21 characters, as long as those of nanoid.
  await db.query(
    `insert into projects (id, person_id, name) select 'bob-' || lpad(number::text, 17, '0'), $1, 'Film'
     from generate_series(1, $2::int) as number`,
    [personId, LIMITS.projects],
  );
  const register = (id: string) =>
    velk.askJson("POST /v1/studio/project", { token, json: { id, name: "One" } });
  const one = `bob-${"1".padStart(17, "0")}`;
  expect(await register(nanoid())).toMatchObject({ status: 413, error: "quota_exceeded" });
  // A project that is already there can be registered again at the limit, since `makeOrLock` looks
  // for it before it counts.
  expect((await register(one)).status).toBe(200);
  await velk.askJson("POST /v1/studio/delete", { token, json: { id: one } });
  // Deleted projects don't count, so one place is free again.
  expect((await register(nanoid())).status).toBe(200);
});
