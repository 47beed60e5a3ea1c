import type { AssetRecord } from "@document/sources";
import {
  claimProjectForAccount,
  createProject,
  listLocalBackups,
  openProjectDatabase,
  updateSyncState,
} from "@document/store";
import { storeAssetFile } from "@picture/media/import/files";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, it, vi } from "vitest";
import { backUpLocalCopy, copiesOfProject } from "./device";
import { restoreProjectVersion } from "./restore";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

it("puts the oldest copy of this device back without the account, and loses none for that", async () => {
  signInHere("ada");
  fakeService({
    "GET /v1/studio/project": () => {
      throw new TypeError("Failed to fetch");
    },
  });
  const { id } = await createProject("Film");
  await claimProjectForAccount(id, "ada");
  await updateSyncState(id, { syncedVersion: 3, syncedHash: "a" });
  const copies = copiesOfProject(id, "ada");
  const namesOf = async () => (await copies.readLocal()).document.assets.map(({ record }) => record.name);
  const database = await openProjectDatabase(id);
  const { handle } = await storeAssetFile(id, "song", "audio/mpeg", new Blob(["song"]));
  for (const name of ["One", "Two", "Three", "Four", "Five", "Six"]) {
    const facts = { id: "song", name, hash: "song", type: "AUDIO", mimeType: "audio/mpeg", size: 4 };
    const record = { ...facts, lastModified: 0, createdAt: new Date(0).toISOString(), handle };
    await database.put("assets", record as unknown as AssetRecord);
    if (name !== "Six") await backUpLocalCopy(await copies.readLocal(), "merge");
    // Copies are told apart by their time.
    await new Promise((later) => setTimeout(later, 5));
  }
  const oldest = (await listLocalBackups(id)).at(-1)!;
  await restoreProjectVersion(id, "ada", { kind: "local-backup", backupId: oldest.id });
  expect(await namesOf()).toEqual(["One"]);
  expect(await listLocalBackups(id)).toHaveLength(6);

  // What lies in the account alone can't be had, and nothing changes.
  const request = { kind: "cloud-version", version: 2 } as const;
  await expect(restoreProjectVersion(id, "ada", request)).rejects.toThrow();
  expect(await namesOf()).toEqual(["One"]);
  expect(await listLocalBackups(id)).toHaveLength(6);
});
