/*
 * Tests changes to the media of projects that are not open. The first test goes through the
 * service with a signed-up account, including a save that collides with another; the others give
 * small documents straight to the functions that decide what is in use and what a deletion takes
 * along.
 */
import { fixtureFile } from "@picture/media/testing/fixtures";
import { signOutLocally } from "@service/session";
import { signUpWithService } from "@service/session/testing";
import { decodeDocumentBody, fetchCloudHead, fetchVersionBody } from "@service/studio";
import { afterEach, expect, test, vi } from "vitest";
import { saveOtherProject } from "../testing";
import {
  buildCanvasUseCheck,
  deleteFromOtherProject,
  planOtherProjectDelete,
  renameInOtherProject,
  reorderOtherProjectFolders,
} from "./other-projects";

afterEach(() => vi.unstubAllGlobals());

test("media of a saved project is renamed, put in order and deleted, but for what its canvas uses", async () => {
  /** What somebody else does just before the next save. */
  let meanwhile: (() => Promise<unknown>) | null = null;
  await signUpWithService(async (address) => {
    const other = address.includes("/v1/studio/save") ? meanwhile : null;
    if (!other) return;
    // Cleared before it runs, since the other change saves too and would otherwise start itself
    // again.
    meanwhile = null;
    await other();
  });
  const picture = await fixtureFile("picture.png", "image/png");
  const pictures = { "sea.png": { isUsed: true }, "lake.png": { isUsed: false } };
  const { id, paths } = await saveOtherProject("Film", picture, pictures);
  const [sea, lake] = paths;

  // The reordering lands between the rename's read and its save, so the rename meets a conflict
  // and is made again on the newer document.
  meanwhile = () => reorderOtherProjectFolders(id, ["B", "A"]);
  await renameInOtherProject(id, lake!, "Tarn");
  // The name is already there, so nothing is saved and the version stays.
  expect(await renameInOtherProject(id, lake!, "Tarn")).toBe(null);
  expect(await deleteFromOtherProject(id, new Set(paths))).toMatchObject({
    removed: [{ path: lake, name: "Tarn" }],
    inUse: [{ path: sea, name: "sea.png" }],
  });
  const head = await fetchCloudHead(id);
  // Three saves raise the version: the reordering, the rename and the deletion.
  expect(head).toMatchObject({ version: 4, name: "Film" });
  const { assets, folders } = JSON.parse(await decodeDocumentBody(await fetchVersionBody(id, 4)));
  expect(assets).toMatchObject([{ record: { name: "sea.png" } }]);
  expect(folders).toMatchObject([
    { id: "A", velkOrder: 1 },
    { id: "B", velkOrder: 0 },
  ]);
  await signOutLocally();
}, 180_000);

test("what a template's program names counts as used, and without the program nothing can be told", () => {
  const program = (text?: string) => ({
    entities: [{ id: "1", eid: 1, MountScript: { mountId: "m", scriptAssetId: "program" } }],
    assets: [{ record: { id: "program" } as never, ...(text && { inline: { text } }) }],
  });
  // "lake" is found inside the program's text, "program" through the entity's MountScript, and
  // "sea" in neither.
  const isUsed = buildCanvasUseCheck(program('images: ["lake"]'));
  expect([isUsed("lake"), isUsed("program"), isUsed("sea")]).toEqual([true, true, false]);
  expect(() => buildCanvasUseCheck(program())).toThrow("unreadable program");
});

test("the film of a camera goes with that of its screen, unless the project uses it", () => {
  const film = (id: string, part?: string) => ({
    record: { id, name: `${id}.mp4`, ...(part && { velkRecording: { id: "recording", part, take: "" } }) },
    remote: { url: "", key: `path of ${id}` },
  });
  const assets = [film("screen", "screen"), film("camera", "camera"), film("other")] as never;
  // Only the screen's path is asked for, so a camera film in the result was added by the plan
  // itself.
  const removedFrom = (used: string) =>
    planOtherProjectDelete(
      { entities: [{ id: "1", eid: 1, AssetId: used }], assets },
      new Set(["path of screen"]),
    ).removed.map(({ name }) => name);
  expect(removedFrom("other")).toEqual(["screen.mp4", "camera.mp4"]);
  expect(removedFrom("camera")).toEqual(["screen.mp4"]);
  // A screen in use stays, and its camera is then not considered at all.
  expect(removedFrom("screen")).toEqual([]);
});
