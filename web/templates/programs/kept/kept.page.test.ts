/*
 * Writes each JSON project that lies beside this test into a fresh database, opens it as a world
 * and compares it with what the same JSON recorded. Entity rows, template settings and coarse
 * pictures are checked in turn. The engine parts are loaded before all else, and the templates are
 * realized before anything is read back.
 */
import { loadEngineParts } from "@canvas/run";
import { createProject, deleteProject, openProjectDatabase, restoreWorld } from "@document/store";
import { createEditorWorld } from "@document/world/core";
import { templates } from "@document/world/templates";
import { storeAssetFile } from "@picture/media/import/files";
import { fixtureFile } from "@picture/media/testing/fixtures";
import { expect, test } from "vitest";
import { type KeptAsset, type KeptProject, readPictures, readRows, readSettings } from "./testing";

// Projects that the application stored on 1 and 3 January 2027. Whatever a later version makes of them, they open as they were.

const projects = import.meta.glob<KeptProject>("./*.json", { import: "default" });

async function fileOf({ record, text, base64, fixture }: KeptAsset): Promise<Blob> {
  if (fixture) return fixtureFile(fixture, record.mimeType);
  const bytes = base64 && Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
  return new Blob([bytes ?? text ?? ""], { type: record.mimeType });
}

/**
 * The file goes in before its row, because the row needs the handle that storing returns.
 */
async function store({ name, entities, assets, folders, fonts }: KeptProject): Promise<string> {
  const { id } = await createProject(name);
  const database = await openProjectDatabase(id);
  for (const row of entities) await database.put("entities", row);
  for (const folder of folders) await database.put("folders", folder as never);
  for (const font of fonts) await database.put("fonts", font as never);
  for (const asset of assets) {
    const { record } = asset;
    const { handle } = await storeAssetFile(id, record.id, record.mimeType, await fileOf(asset));
    await database.put("assets", { ...record, handle } as never);
  }
  return id;
}

test.each(Object.entries(projects))("%s opens as it was", async (_file, load) => {
  await loadEngineParts();
  const project = await load();
  const id = await store(project);
  const world = createEditorWorld(id, new AudioContext());
  await restoreWorld(world);
  await templates.realizeMounts(world);
  const rows = new Map(readRows(world).map((row) => [row.eid, row]));
  // Both id lists are sorted alike, so only a lost or an added entity fails here, not another
  // order.
  expect([...rows.keys()].sort()).toEqual(project.entities.map(({ eid }) => eid).sort());
  // Fields that a row has gained since are accepted; the recorded ones must match.
  for (const row of project.entities) expect(rows.get(row.eid)).toMatchObject(row);
  expect(readSettings(world)).toEqual(project.settings);
  const pictures = await readPictures(world);
  for (const [place, colours] of Object.entries(project.pictures)) {
    // The worst single channel decides: a recorded 200 may come back as 211, but not as 212.
    const furthest = Math.max(...colours.map((level, at) => Math.abs(level - pictures[place]![at]!)));
    expect(furthest, place).toBeLessThan(12);
  }
  await deleteProject(id);
});
