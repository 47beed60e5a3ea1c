import { createMediaFolder, importMediaAsset, placeAsset } from "@engine/media/import";
import { fixtureFile } from "@engine/media/testing/fixtures";
import {
  closeProjectDatabase,
  createProject,
  deleteProject,
  listMediaOfProject,
  openProjectDatabase,
  projectTabLock,
  saveProjectNow,
} from "@engine/store";
import { createEditorWorld } from "@engine/world/core";
import { expect, test } from "vitest";
import {
  buildCanvasUseCheck,
  deleteFromOtherProject,
  renameInOtherProject,
  reorderOtherProjectFolders,
} from "./other-projects";

test("a closed project's media is renamed, put in order and deleted, but for what its canvas uses", async () => {
  const { id } = await createProject("Other");
  const world = createEditorWorld(id, new AudioContext());
  const used = await importMediaAsset(world, await fixtureFile("picture.png", "image/png"));
  const spare = await importMediaAsset(world, await fixtureFile("photo.jpg", "image/jpeg"));
  await placeAsset(world, used, { x: 0, y: 0 });
  const folders = [await createMediaFolder(world, "A", null), await createMediaFolder(world, "B", null)];
  await saveProjectNow(world);
  await closeProjectDatabase(id);

  await navigator.locks.request(projectTabLock(id), async () => {
    await expect(renameInOtherProject(id, spare.id, "Sea")).rejects.toThrow("open in another tab");
  });
  await renameInOtherProject(id, spare.id, " Sea ");
  expect((await listMediaOfProject(id)).get(spare.id)).toMatchObject({ name: "Sea", size: spare.size });

  await reorderOtherProjectFolders(id, [folders[1]!.id, folders[0]!.id]);
  const stored = await (await openProjectDatabase(id)).getAll("folders");
  expect(stored.sort((a, b) => a.velkOrder! - b.velkOrder!).map(({ name }) => name)).toEqual(["B", "A"]);

  expect(await deleteFromOtherProject(id, new Set([used.id, spare.id]))).toEqual({
    removed: [{ path: spare.id, name: "Sea" }],
    inUse: [{ path: used.id, name: "picture.png" }],
  });
  expect([...(await listMediaOfProject(id)).keys()]).toEqual([used.id]);
  await deleteProject(id);
});

test("what a template's program names counts as used, and without the program nothing can be told", () => {
  const program = (text?: string) => ({
    entities: [{ id: "1", eid: 1, MountScript: { mountId: "m", scriptAssetId: "program" } }],
    assets: [{ record: { id: "program" } as never, ...(text && { inline: { text } }) }],
  });
  const isUsed = buildCanvasUseCheck(program('images: ["lake"]'));
  expect([isUsed("lake"), isUsed("program"), isUsed("sea")]).toEqual([true, true, false]);
  expect(() => buildCanvasUseCheck(program())).toThrow("unreadable program");
});
