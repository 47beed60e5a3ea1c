/*
 * Checks how a project gets back asset files that are damaged or gone, and how it drops programs
 * that are no longer in use. Each test works on a fresh project of a signed-in user. It spoils
 * files while their records stay as they were, runs the repair and then reads the stored files
 * again. Programs and transcripts come back from the texts in saved documents, images from a faked
 * account service.
 */
import "@canvas/run/parts";
import { sweepOrphanScripts } from "@cloud/upkeep/programs";
import { type AssetRecord, readAssetFile } from "@document/sources";
import {
  createProject,
  deleteProject,
  listMediaOfProject,
  openProjectDatabase,
  type ProjectDocument,
  putRemoteMapping,
} from "@document/store";
import { createEditorWorld, type EditorWorld } from "@document/world/core";
import { saveScriptAsset, scriptsInUse } from "@picture/media/import";
import { storeAssetFile, writeFile } from "@picture/media/import/files";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fillFiles, findDamagedFiles } from "../sync/files";
import { restoreTemplatePrograms } from "./programs";

let world: EditorWorld;
beforeEach(async () => {
  signInHere("ada");
  world = createEditorWorld((await createProject()).id, null as never);
});
afterEach(async () => {
  await deleteProject(world.projectId);
  signInHere(null);
  vi.unstubAllGlobals();
});

/**
 * Changes only the file behind the handle: the record keeps its old hash and size, and that
 * mismatch is what the repair has to notice.
 */
const overwrite = ({ handle }: AssetRecord, text: string) =>
  writeFile(handle as FileSystemFileHandle, new Blob([text]));

it("brings a damaged program back from the newest saved copy that is right", async () => {
  const whole = await saveScriptAsset(world, "whole");
  const program = await saveScriptAsset(world, "// a program");
  await overwrite(program, "// A program");
  let read = 0;
  async function* savedDocuments() {
    // The first text differs from the program only in the case of one letter, so its length can't
    // give it away. The second matches the hash and empties the list of broken programs, so the
    // loop ends with `read` at 2 and the third is never asked for.
    for (const text of ["// A program", "// a program", "never read"]) {
      read++;
      yield { assets: [{ record: program, inline: { text } }] } as unknown as ProjectDocument;
    }
  }
  await restoreTemplatePrograms(world.projectId, savedDocuments());
  const stored = await listMediaOfProject(world.projectId);
  const texts = [whole, program].map(async ({ id }) => (await readAssetFile(stored.get(id)!)).text());
  expect([read, await Promise.all(texts)]).toEqual([2, ["whole", "// a program"]]);
});

it("brings a lost transcript back as it was last corrected", async () => {
  const { handle, discard } = await storeAssetFile(world.projectId, "words", "text/vtt", new Blob(["Hello"]));
  const facts = { id: "words", name: "Words", type: "TRANSCRIPT", mimeType: "text/vtt", hash: "corrected" };
  const words = { ...facts, handle } as unknown as AssetRecord;
  await (await openProjectDatabase(world.projectId)).put("assets", words);
  // The record is in the database by now and still holds the handle, so the project knows a
  // transcript whose file is missing.
  await discard();
  async function* savedDocuments() {
    // Both copies carry the same id, so the hash decides: "first" is not the "corrected" of the
    // stored record, and "Hallo" is passed over.
    for (const [hash, text] of Object.entries({ first: "Hallo", corrected: "Hello" }))
      yield { assets: [{ record: { ...words, hash }, inline: { text } }] } as unknown as ProjectDocument;
  }
  await restoreTemplatePrograms(world.projectId, savedDocuments());
  const restored = (await listMediaOfProject(world.projectId)).get("words")!;
  expect(await (await readAssetFile(restored)).text()).toBe("Hello");
});

it("loads damaged and lost media again from the account", async () => {
  const files = new Map<string, string>([
    ["whole", "one"],
    ["short", "two"],
    ["lost", "three"],
  ]);
  for (const [id, text] of files) {
    const { handle, discard } = await storeAssetFile(world.projectId, id, "image/png", new Blob([text]));
    const facts = { name: id, hash: id, type: "IMAGE", mimeType: "image/png", size: text.length };
    const record = { id, ...facts, handle } as unknown as AssetRecord;
    world.assets.set(id, record);
    const place = { key: id, url: "", sourceHash: id, bytes: text.length, sourceModified: 1 };
    await putRemoteMapping({ projectId: world.projectId, assetId: id, ...place });
    // One byte is left where the record says three.
    if (id === "short") await overwrite(record, "t");
    if (id === "lost") await discard();
  }
  const asked = fakeService({
    "POST /__sign": ({ json }) => ({
      urls: Object.fromEntries(json.keys.map((key: string) => [key, `/${key}`])),
    }),
    "GET /short": () => new Response("two"),
    "GET /lost": () => new Response("three"),
  });
  const damaged = await findDamagedFiles(world);
  expect([...damaged].sort()).toEqual(["lost", "short"]);
  await fillFiles(world, damaged, new Map(), () => {}, new AbortController().signal);
  for (const [id, text] of files)
    expect(await (await readAssetFile(world.assets.get(id)!)).text()).toBe(text);
  // One request signs both keys, "whole" is never fetched, and `fillFiles` has taken each id it
  // brought back out of the set it was given.
  expect([damaged.size, asked]).toEqual([0, ["POST /__sign", "GET /short", "GET /lost"]]);
});

it("removes programs that nothing needs, once they are a minute old", async () => {
  const [used, former] = [await saveScriptAsset(world, "used"), await saveScriptAsset(world, "former")];
  // A program just saved counts as in use; without this neither sweep would remove it.
  scriptsInUse(world).delete(former.id);
  // The second argument stands for the present time, so the test needn't wait: at 59 seconds both
  // stay, at 61 only the used one.
  sweepOrphanScripts(world, Date.parse(former.createdAt) + 59_000);
  expect(world.assets.size).toBe(2);
  sweepOrphanScripts(world, Date.parse(former.createdAt) + 61_000);
  expect([...world.assets.keys()]).toEqual([used.id]);
  // The removal reaches the database through the queue, so that has to run empty before the list
  // is read.
  await world.store.queue.drain();
  expect([...(await listMediaOfProject(world.projectId)).keys()]).toEqual([used.id]);
});
