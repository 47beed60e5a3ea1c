/*
 * Runs whole project documents through mergeProjectDocuments and checks what comes out for clips
 * in a sequence, the order of frames, layers freed from a group, template settings, and media in
 * folders. Each case builds a base, theirs and ours from short row literals, which documentOf
 * turns into full documents. The same eid gives the same durable id in each version, so the merge
 * can match the rows. Results are looked up by that id, as a merge may give a row another local
 * number.
 */
import type { DocumentAsset, ProjectDocument } from "@document/store";
import { bindDurableEntityIds } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { generateTemplateProgram, parseTemplateHeader } from "@templates/programs/text";
import { expect, it } from "vitest";
import { mergeProjectDocuments } from "./documents";

const PROJECT = "P".repeat(21);
/**
 * Pads to 21 characters, so eid 3 becomes twenty zeros and a 3.
 */
const idOf = (eid: number) => String(eid).padStart(21, "0");

async function documentOf(
  rows: (Omit<EntityRow, "id"> & { eid: number })[],
  assets: DocumentAsset[] = [],
  folders: object[] = [],
): Promise<ProjectDocument> {
  const named = rows.map((row) => ({ ...row, id: String(row.eid), velkEntityId: idOf(row.eid) }));
  const { entities, index } = await bindDurableEntityIds(PROJECT, named);
  return {
    format: 1,
    projectId: PROJECT,
    idbVersion: 8,
    entities,
    entityIdentity: index,
    world: { camera: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, background: 0 },
    folders: folders as never,
    fonts: [],
    assets,
  };
}

/**
 * Ours is preferred here, so a case that has to try both preferences calls mergeProjectDocuments
 * itself.
 */
async function merge(base: ProjectDocument, theirs: ProjectDocument, ours: ProjectDocument) {
  const { document, news } = await mergeProjectDocuments(base, theirs, ours, { prefer: "ours" });
  return {
    document,
    news,
    // Searches by durable id because eids are given out anew to rows that ours lacks: with 1, 2, 3
    // and 5 in ours, the row with the id of 4 gets eid 6. Despite the assertion this is undefined
    // for a row that is gone, which one case below relies on.
    at: (eid: number) => document.entities.find((row) => row.velkEntityId === idOf(eid))!,
  };
}

const scene = { eid: 1, Geometry: 0, Scene: {}, Size: { width: 1920, height: 1080 } };
/**
 * The trim makes each clip 50 long, so the next free place in a sequence is its delay plus 50.
 */
const clip = (eid: number, parent: number, delay: number) => ({
  eid,
  Geometry: 0,
  ItemIndex: eid,
  ChildOf: parent,
  Delay: delay,
  Trim: { start: 0, end: 50 },
});

it("plays clips one after another that two devices put at the end of a sequence", async () => {
  const before = [scene, { eid: 2, Group: {}, Sequential: {}, ChildOf: 1 }, clip(3, 2, 0)];
  const { at } = await merge(
    await documentOf(before),
    await documentOf([...before, clip(4, 2, 50)]),
    await documentOf([...before, clip(5, 2, 50)]),
  );
  // Both new clips were put at 50, right behind clip 3. The one from theirs keeps that place, and
  // ours moves on to 50 + 50 = 100.
  expect([3, 4, 5].map((eid) => at(eid).Delay)).toEqual([0, 50, 100]);
});

it.each(["theirs", "ours"] as const)(
  "keeps the order that others gave to frames on the canvas (prefer %s)",
  async (prefer) => {
    const frames = [1, 2, 3].map((eid) => ({ ...scene, eid }));
    // Frames 1, 2 and 3 get the indexes 1, 2 and 0. The base has none, so this counts as a change
    // by theirs alone and has to hold whichever side is preferred.
    const arranged = frames.map((frame, at) => ({ ...frame, ItemIndex: [1, 2, 0][at] }));
    const documents = await Promise.all(
      [frames, arranged, [...frames, { ...scene, eid: 4 }]].map((rows) => documentOf(rows)),
    );
    const { document } = await mergeProjectDocuments(documents[0]!, documents[1]!, documents[2]!, { prefer });
    // The merged rows are sorted by eid, so the last value belongs to frame 4, which ours added
    // without an index.
    expect(document.entities.map(({ ItemIndex }) => ItemIndex)).toEqual([1, 2, 0, undefined]);
  },
);

it("leaves a layer its look and time when the group that it was put into is gone", async () => {
  const group = { eid: 2, Group: {}, ChildOf: 1, ItemIndex: 0, Position: { x: 100, y: 20 }, Delay: 30 };
  const inside = { ...clip(3, 2, 0), Position: { x: 1, y: 1 } };
  const added = { ...clip(4, 2, 10), Position: { x: 5, y: 5 } };
  // Clip 3 after ungrouping, with the place and delay of the group added: 1 + 100, 1 + 20 and 0 +
  // 30.
  const free = { ...clip(3, 1, 30), Position: { x: 101, y: 21 } };
  const { at, news } = await merge(
    await documentOf([scene, group, inside]),
    await documentOf([scene, group, inside, added]),
    await documentOf([scene, free]),
  );
  // The added layer gets the same treatment: 5 + 100, 5 + 20 and a delay of 10 + 30. ChildOf holds
  // a local number, so the scene's eid is read from the merged document.
  expect(at(4)).toMatchObject({ ChildOf: at(1).eid, Position: { x: 105, y: 25 }, Delay: 40 });
  // Theirs left the group itself unchanged, so its deletion holds and nothing is reported as
  // returned.
  expect([at(2), news.returned]).toEqual([undefined, []]);
});

it.each([
  ["programs", undefined, 16],
  // Its program follows a moment later.
  ["layers", { family: "carousel01", name: "Carousel", images: [], params: { gap: 20, count: 18 } }, 18],
])("merges the settings of a template, also where they stand in their %s", async (_where, own, count) => {
  const program = (id: string, params: object): DocumentAsset => {
    const header = {
      template: "carousel01",
      name: "Carousel",
      images: [],
      width: 100,
      height: 100,
      host: "layer" as const,
    };
    const text = generateTemplateProgram({ ...header, params: { ...params } }, { key: "k", loopSec: 3 });
    return {
      record: { id, hash: `script:${id}`, type: "SCRIPT", folderId: null } as never,
      inline: { text },
    };
  };
  const layer = (id: string) => [
    { eid: 1, Geometry: 0, Key: "k", MountScript: { mountId: "k", scriptAssetId: id } },
  ];
  // From a gap of 20 and a count of 6, theirs changes only the gap to 26 and ours only the count.
  // In the second row of the table the layer's own count of 18 holds over the 16 in its program.
  const { at, document } = await merge(
    await documentOf(layer("a"), [program("a", { gap: 20, count: 6 })]),
    await documentOf(layer("b"), [program("b", { gap: 26, count: 6 })]),
    await documentOf(
      layer("c").map((row) => ({ ...row, ...(own && { Template: { ...own, program: "c" } }) })),
      [program("c", { gap: 20, count: 16 })],
    ),
  );
  const { scriptAssetId } = at(1).MountScript as { scriptAssetId: string };
  // The script is found through the merged layer, since the merge may write a program under an id
  // that none of the versions had.
  const saved = document.assets.find(({ record }) => record.id === scriptAssetId);
  expect(parseTemplateHeader(saved?.inline?.text ?? "")?.params).toMatchObject({ gap: 26, count });
  if (own) expect(at(1).Template).toMatchObject({ params: { gap: 26, count }, program: scriptAssetId });
});

it("keeps media that one device renamed and the other put into a folder, which a third had removed", async () => {
  const asset = (change: object) =>
    [{ record: { id: "a", name: "a", hash: "1", folderId: null, ...change } as never }] as DocumentAsset[];
  const folder = { id: "f", name: "Photos", parentId: null };
  const base = await documentOf([], asset({}), [folder]);
  const { document } = await merge(
    base,
    await documentOf([], asset({ folderId: "f" }), [folder]),
    await documentOf([], asset({ name: "Beach" }), []),
  );
  // The new name comes from ours and the folder from theirs. Ours removed that folder and theirs
  // didn't change it, so it goes, and the asset moves to the nearest folder still standing, here
  // none.
  expect(document.assets[0]!.record).toMatchObject({ name: "Beach", folderId: null });
  const emptied = await merge(
    base,
    await documentOf([], asset({ name: "Beach" }), [folder]),
    await documentOf([], [], []),
  );
  // Ours removed the asset, but the rename by theirs makes its record differ from the base, so it
  // stays.
  expect(emptied.document.assets.map(({ record }) => record.name)).toEqual(["Beach"]);
});
