/*
 * Follows the library listing through real calls to the service, from upload to bin and back, and
 * then across a change of account. `mount` starts the store and returns what ends it. The listing
 * catches up some time after a call has resolved, so the tests poll for it.
 */
import { newProjectId } from "@document/store";
import { onAuthEvent, signOutLocally, signUp } from "@service/session";
import { signUpWithService } from "@service/session/testing";
import { uploadAssetFile } from "@service/studio";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  createLibraryFolder,
  fetchBinListing,
  fileLibraryRowInFolder,
  isNameTaken,
  libraryListingStore,
  recycleLibraryFile,
  renameLibraryRow,
  restoreBinFile,
} from ".";

const asked: string[] = [];
beforeEach(
  () => signUpWithService((address) => void asked.push(address.replace(location.origin, ""))),
  120_000,
);
afterEach(async () => {
  await signOutLocally();
  vi.unstubAllGlobals();
});

const upload = (name: string) => uploadAssetFile({ file: new Blob([name]), name, mimeType: "image/png" });
const { mount, listing, error } = libraryListingStore;
/**
 * Undefined while there is no listing, unlike the empty array of a library without files. Sorted,
 * so that the order of the rows doesn't matter.
 */
const names = () =>
  listing()
    ?.rows.map(({ name }) => name)
    .sort();

it("shows what was done here and elsewhere, and asks only for news", async () => {
  await Promise.all(["sea", "lake", "alps"].map(upload));
  let leave = mount();
  await expect.poll(names).toEqual(["alps", "lake", "sea"]);
  // The rows may come in any order, so what follows goes by their ids and names, not by "sea" or
  // "lake".
  const [first, second, third] = listing()!.rows;
  const folder = await createLibraryFolder("Trips", null);
  // The same name in other letter case is taken, too.
  await expect(createLibraryFolder("trips", null)).rejects.toSatisfy(isNameTaken);
  await fileLibraryRowInFolder(first!.id, folder.id);
  await renameLibraryRow(second!.id, "valley");
  await recycleLibraryFile(third!.id);
  await expect.poll(() => listing()!.rows.find(({ id }) => id === first!.id)?.folder_id).toBe(folder.id);
  await expect.poll(names).toEqual([first!.name, "valley"].sort());
  expect((await fetchBinListing()).rows.map(({ id }) => id)).toEqual([third!.id]);
  leave();

  // A page that is opened later begins with what this device has.
  await restoreBinFile(third!.id);
  // Emptied after the restoring, so that only what the second mount asks for is judged.
  asked.length = 0;
  leave = mount();
  await expect.poll(names).toEqual([first!.name, "valley", third!.name].sort());
  expect(asked.filter((address) => !address.includes("since="))).toEqual([]);
  leave();
});

it("never shows one person's files to another", async () => {
  await upload("secret");
  const leave = mount();
  await expect.poll(names).toEqual(["secret"]);
  const seen: unknown[] = [];
  // Notes what the listing shows at the very moment of each auth event, which polling could miss.
  const stop = onAuthEvent(() => seen.push(names()));
  await signOutLocally();
  await expect.poll(error).toBe("signed-out");
  expect(listing()).toBe(null);
  await signUp(`${newProjectId()}@example.com`, "long enough", "/");
  await expect.poll(names).toEqual([]);
  // One entry for signing out and one for signing up: the listing was already gone both times.
  expect(seen).toEqual([undefined, undefined]);
  stop();
  leave();
});
