import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
let token: string;
beforeAll(async () => {
  velk = await startTestService();
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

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
  for (const base of [0, 1]) {
    const answers = await Promise.all(texts.map((text) => save(id, base, `${base} ${text}`)));
    const winner = answers.findIndex(({ status }) => status === 200);
    const { doc_sha256 } = answers[winner].project;
    expect(answers.filter(({ status }) => status === 200)).toHaveLength(1);
    for (const [index, answer] of answers.entries()) {
      if (index === winner) continue;
      expect(answer).toMatchObject({
        status: 409,
        error: "version_conflict",
        project: { version: base + 1, doc_sha256 },
      });
    }
    expect(await read(id, base + 1)).toBe(`${base} ${texts[winner]}`);
  }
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
  expect([await listed(), await listed("?provisional=1")]).toEqual([false, true]);

  await post("finish-import", { id });
  expect(await listed()).toBe(true);
  const { provisional_since } = project;
  expect(await post("delete", { id, provisional_since })).toMatchObject({ error: "not_provisional" });
  expect(await post("delete", { id })).toEqual({ status: 200 });
  expect(await post("delete", { id })).toEqual({ status: 200 });
  for (const answer of [await save(id, 1, "late"), await post("project", { id, name: "Late" })]) {
    expect(answer).toMatchObject({ status: 410, error: "project_deleted" });
  }
  expect(await velk.askJson(`GET /v1/studio/project?id=${id}`, { token })).toEqual({
    status: 200,
    project: null,
  });
});

it("offers a project that it doesn't know any more for saving anew", async () => {
  const id = nanoid();
  const { project } = await save(id, 7, "ours");
  expect(project.version).toBe(0);
  expect(await save(id, project.version, "ours")).toMatchObject({ status: 200 });
});

it("tells a device whether its copy builds on what the account has", async () => {
  const id = nanoid();
  await save(id, 0, "first", { device: "desktop" });
  const base = (version: number, sha256?: string) => post("base", { id, device: "laptop", version, sha256 });
  expect(await base(1, "hash of first")).toMatchObject({ is_known: true });
  // As after a restored backup, when others went on from there.
  expect(await base(1, "hash of something lost")).toMatchObject({ is_known: false });
  expect(await base(2)).toMatchObject({ is_known: false });
});
