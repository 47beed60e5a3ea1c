/*
 * Runs the whole import against a fake service that keeps an account's templates, projects and
 * deletions in memory. Each test creates an account, runs the import once or more, and compares
 * what became of each template with the projects that the account then holds. Between runs a test
 * changes the account, and the next run sees the change because the handlers look at it on each
 * request.
 */
import { deleteProject, listRecentProjects } from "@document/store";
import { answer, fakeService, signInHere } from "@service/session/testing";
import type { CloudProject } from "@service/studio";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runV1TemplateImport } from "./run";

const ME = "0e8a4c5e-7d0b-4c1d-9a63-2f6f1f0a9b11";
const ADS = "9b1d7c42-53c5-4f0e-8f0a-6c2f0d1e2a33";
/**
 * The number ends up in the last twelve digits, so `uuid(3)` ends in 000000000003. `run` reads the
 * last three back to name the template "Ad 3".
 */
const uuid = (at: number) => `5a0b62c4-6c1e-4d0f-9a37-${String(at).padStart(12, "0")}`;
const PHOTO = { id: uuid(99), name: "photo.png", mime: "image/png", path: `users/${ME}/photo.png` };

const INLINE = "data:image/png;base64,AAAA";
/**
 * A real image of 8 by 8 pixels. `convertToBlob` makes a PNG unless told otherwise, which fits the
 * type that `PHOTO` claims.
 */
const picture = async () => {
  const canvas = new OffscreenCanvas(8, 8);
  canvas.getContext("2d");
  return new Response(await canvas.convertToBlob());
};

/** An account with saved templates, as the service keeps it. */
function createAccount(settings: readonly object[]) {
  const projects = new Map<string, CloudProject>();
  const deleted = new Set<string>();
  // Tests set `hasPhoto` and `unreadable` on this very object, so the handlers must read them from
  // it and not from copies.
  const account = { projects, deleted, hasPhoto: true, unreadable: "" };
  const rows = settings.map((one, at) => ({
    ...{ id: uuid(at), name: `Ad ${at}`, user_id: ME, created_at: `2020-01-0${at + 1}T00:00:00Z` },
    settings: { mode: "stack01", projectId: ADS, ...one },
  }));
  const tables: Record<string, readonly { id: string }[]> = {
    first_generation_templates: rows,
    first_generation_folders: [{ id: ADS, name: "Ads" } as { id: string }],
    first_generation_curves: [],
  };
  // Creates the project if the id is new, else lays the fields over what is there. A save
  // therefore leaves `provisional_since` as it was.
  const change = (id: string, fields: Partial<CloudProject>) => {
    const fresh = { id, name: "", version: 0, provisional_since: null } as CloudProject;
    const project = { ...(projects.get(id) ?? fresh), ...fields };
    projects.set(id, project);
    return { project };
  };
  // Set when a project is created and cleared by finish-import. Until then the import takes the
  // project for unfinished.
  const provisional_since = "2026-01-01T00:00:00.000Z";
  fakeService({
    "POST /backend/data": ({ json }) => {
      // A request without a filter lists a whole table; one with a filter asks for a single
      // template by its id.
      const [filter] = json.filters ?? [];
      if (!filter) return { data: tables[json.table] };
      if (filter.value === account.unreadable) return answer(500, { error: "broken" });
      return { data: rows.find(({ id }) => id === filter.value) ?? null };
    },
    "GET /v1/library": () => {
      const row = {
        ...PHOTO,
        url: "",
        thumb_url: null,
        size_bytes: null,
        folder_id: null,
        created_at: "2020-01-01",
      };
      return { rows: [row], folders: [], removed: [], total: 1, at: "1", next: null, truncated: false };
    },
    "POST /__sign": () => ({ urls: account.hasPhoto ? { [PHOTO.path]: `${location.origin}/photo` } : {} }),
    "GET /photo": picture,
    [`GET ${new URL(INLINE).pathname}`]: picture,
    "POST /v1/upload-presign": () => ({ putUrl: "/put", contentType: PHOTO.mime, key: PHOTO.path }),
    "PUT /put": () => ({}),
    "POST /v1/save-asset": () => ({ row: { id: PHOTO.id } }),
    "GET /v1/studio/projects": () => ({ projects: [...projects.values()] }),
    "GET /v1/studio/project": ({ query }) => ({ project: projects.get(query.get("id")!) ?? null }),
    "POST /v1/studio/project": ({ json: { id, name } }) =>
      deleted.has(id) ? answer(410, { error: "project_deleted" }) : change(id, { name, provisional_since }),
    "POST /v1/studio/save": ({ query }) =>
      change(query.get("id")!, {
        version: 1,
        name: query.get("name")!,
        doc_sha256: query.get("sha256"),
        source_project_id: query.get("source_project_id"),
        source_mode_key: query.get("source_mode_key"),
      }),
    "POST /v1/studio/finish-import": ({ json: { id } }) => change(id, { provisional_since: null }),
    "POST /v1/studio/delete": ({ json: { id } }) => ({ success: projects.delete(id) }),
  });
  return account;
}

const run = async () => {
  const { outcomes } = await runV1TemplateImport({ signal: new AbortController().signal });
  // A skipped template is told by its `reason`. A deferred one has `reasons`, which is another
  // key, so it shows as "deferred".
  const told = outcomes.map((one) => [one.sourceId, "reason" in one ? one.reason : one.outcome]);
  return Object.fromEntries(told.map(([id, what]) => [`Ad ${Number(id!.slice(-3))}`, what]));
};
/**
 * Keyed by name, so two projects of the same name would show as one.
 */
const held = ({ projects }: ReturnType<typeof createAccount>) =>
  Object.fromEntries([...projects.values()].map(({ name, source_mode_key: slots }) => [name, slots]));

beforeEach(() => signInHere(ME));
afterEach(async () => {
  signInHere(null);
  vi.unstubAllGlobals();
  // Projects left in the local store would reach into the next test.
  for (const { id } of await listRecentProjects(100)) await deleteProject(id);
  localStorage.removeItem("velk.pendingProjectDeletions");
});

test("a template whose file can't be had comes later, and nothing comes twice", async () => {
  const manifest = { v: 1, assets: [{ rowId: PHOTO.id }] };
  // Four rows of one folder: the second needs the photo, and the third has a mode that the import
  // defers.
  const account = createAccount([{}, { manifest }, { mode: "mosaic01" }, {}]);
  account.hasPhoto = false;
  const first = { "Ad 0": "published", "Ad 1": "failed", "Ad 2": "deferred", "Ad 3": "published" };
  expect(await run()).toEqual(first);
  // The slots are places in the folder, not a count of what was built: 1 and 2 stay free for the
  // templates that didn't make it.
  expect(held(account)).toEqual({ Ads: "slots:0,3" });

  account.hasPhoto = true;
  const known = { "Ad 0": "already-imported", "Ad 3": "already-imported", "Ad 2": "deferred" };
  expect(await run()).toEqual({ ...known, "Ad 1": "published" });
  // The late template gets a project of its own, and the finished one keeps its slots.
  expect(held(account)).toEqual({ Ads: "slots:0,3", "Ads (more)": "slots:1" });
  expect(await run()).toEqual({ ...known, "Ad 1": "already-imported" });
});

test("a logo that lies in its template needs no file of the library", async () => {
  // The first logo also names a stored file that the library doesn't have. Its inline picture must
  // be enough to keep it in the plan.
  const logos = [{ src: INLINE, storageKey: "users/gone.png" }, { src: INLINE }];
  const account = createAccount(logos.map((logo) => ({ logos: [logo] })));
  expect(await run()).toEqual({ "Ad 0": "published", "Ad 1": "published" });
  expect(held(account)).toEqual({ Ads: "slots:0,1" });
});

test("a project that the person has deleted stays away", async () => {
  const account = createAccount([{}]);
  await run();
  const [id] = [...account.projects.keys()];
  account.projects.clear();
  // From now on the service answers 410 when the import tries to create this project again.
  account.deleted.add(id!);
  expect(await run()).toEqual({ "Ad 0": "tombstoned" });
  expect(held(account)).toEqual({});
});

test("nothing is made while a template can't be read: the places of the others hang on it", async () => {
  const account = createAccount([{}, {}]);
  account.unreadable = uuid(1);
  // Only the second can't be fetched. The first could be built, but fails with it because the run
  // stops before its first chunk.
  expect(await run()).toEqual({ "Ad 0": "failed", "Ad 1": "failed" });
  expect(held(account)).toEqual({});
});
