/*
 * Brings files of a signed-up account into editor worlds: each test uploads a fixture, waits until
 * the mounted listing shows its row, and then pulls it by that row or by its `lib:` id. The
 * listing and the folder drop finish in their own time, so their results are polled for.
 */
import "@canvas/run/parts";
import { createProject, listRemoteMappings } from "@document/store";
import { createEditorWorld } from "@document/world/core";
import { createMediaFolder, replaceMediaFile } from "@picture/media/import";
import { fixtureFile } from "@picture/media/testing/fixtures";
import { signOutLocally } from "@service/session";
import { signUpWithService } from "@service/session/testing";
import { uploadAssetFile, uploadProjectAsset } from "@service/studio";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { renameProjectAsset } from "../assets/asset-actions";
import { ASSET_DRAG_TYPE, dropIntoFolder } from "../tiles/drag";
import { libraryListingStore, offerLibraryFiles, pullLibraryAsset, resolveProjectAsset } from ".";

beforeEach(() => signUpWithService(), 120_000);
afterEach(async () => {
  await signOutLocally();
  vi.unstubAllGlobals();
});

it("brings a file of the account into a project once, and doesn't upload it again", async () => {
  const file = await fixtureFile("photo.jpg", "image/jpeg");
  const { key, url } = await uploadAssetFile({ file, name: "Lake.jpg", mimeType: file.type });
  const leave = libraryListingStore.mount();
  await expect.poll(() => libraryListingStore.listing()?.rows.length).toBe(1);
  const row = libraryListingStore.listing()!.rows[0]!;
  const { id } = await createProject("Film");
  const world = createEditorWorld(id, new AudioContext());

  // The second call finds the row in the listing, as nothing was offered yet, and gets the promise
  // that the first one has pending under the same path.
  const [asset, same] = await Promise.all([
    pullLibraryAsset(world, row),
    resolveProjectAsset(world, `lib:${row.id}`),
  ]);
  expect(asset).toMatchObject({ name: "Lake.jpg", type: "IMAGE", width: 1000, height: 800 });
  // The later pull finds no pending promise and must recognise the asset in the project. `toEqual`
  // compares contents only, so it takes the size below to show that no second one was made.
  expect([same, await pullLibraryAsset(world, row)]).toEqual([asset, asset]);
  expect(world.assets.size).toBe(1);
  expect((await listRemoteMappings(id)).get(asset.id)).toMatchObject({ key, url });
  expect(await uploadProjectAsset(id, asset)).toMatchObject({ ok: true, remote: { key } });
  // Nor when another project gets it from this device.
  const other = await createProject("Another film");
  expect(await uploadProjectAsset(other.id, asset)).toMatchObject({ ok: true, remote: { key } });
  // Another file with its name, size and time is uploaded all the same.
  const bytes = new Uint8Array(await file.arrayBuffer());
  // One flipped bit keeps the length, so that only the content can tell the twin from the
  // original.
  bytes[bytes.length - 1]! ^= 1;
  const { lastModified, name } = await asset.handle.getFile();
  const twin = new File([bytes], name, { type: file.type, lastModified });
  const handle = { kind: "file" as const, name, getFile: async () => twin };
  const sent = await uploadProjectAsset(other.id, { ...asset, id: "twin", handle });
  expect(sent.ok && sent.remote.key).not.toBe(key);

  // What "Replace" took away is still had from the account.
  const successor = await fixtureFile("picture.png", "image/png");
  // The replaced asset must no longer match the row by its upload or hash, or the pull would
  // return the new picture. Hence two assets below.
  await replaceMediaFile(world, asset, { pick: async () => [successor] });
  expect(await pullLibraryAsset(world, row)).toMatchObject({ name: "Lake.jpg", width: 1000 });
  expect(world.assets.size).toBe(2);

  // As another project's list names it, which the account knows no more.
  const gone = { ...row, id: "project-a-b", name: "Gone.jpg", path: "users/nobody/gone.jpg" };
  // No address can be signed for this path, which rejects. The unknown id further down has no row
  // at all and gives null.
  offerLibraryFiles([["lib:project-a-b", gone]]);
  await expect(resolveProjectAsset(world, "lib:project-a-b")).rejects.toThrow("no longer in your account");
  expect(await resolveProjectAsset(world, "lib:unknown")).toBe(null);
  // The last view to leave closes the listing service; its interval and listeners would otherwise
  // run on into the next test.
  leave();
});

it("takes a file of the account that is dropped on a folder, and names it alike in both", async () => {
  const file = await fixtureFile("photo.jpg", "image/jpeg");
  await uploadAssetFile({ file, name: "Lake.jpg", mimeType: file.type });
  const leave = libraryListingStore.mount();
  const row = () => libraryListingStore.listing()?.rows[0];
  await expect.poll(row).toBeTruthy();
  const world = createEditorWorld((await createProject("Film")).id, new AudioContext());
  const folder = await createMediaFolder(world, "Trips", null);

  const dataTransfer = new DataTransfer();
  const id = `lib:${row()!.id}`;
  // The drag carries only an id; the row behind it is looked up among the offered files first.
  offerLibraryFiles([[id, row()!]]);
  dataTransfer.setData(ASSET_DRAG_TYPE, id);
  // The drop answers before the import is done, so the folder is polled for.
  expect(dropIntoFolder(world, new DragEvent("drop", { dataTransfer }), folder.id)).toBe(true);
  const asset = () => [...world.assets.values()][0];
  await expect.poll(() => asset()?.folderId).toBe(folder.id);

  await renameProjectAsset(world, asset()!, " Tarn ");
  await renameProjectAsset(world, asset()!, "Pond");
  await expect.poll(() => row()?.name).toBe("Pond");
  leave();
});
