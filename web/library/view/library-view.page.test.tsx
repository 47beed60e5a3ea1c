/*
 * Drives the library in a real browser against a running service: with a project open, on the page
 * of all projects and as a file picker for a form. `beforeEach` builds a fresh stage, and a test
 * then joins an account if it needs one, uploads or adds files and shows a view. Network trouble
 * is played through `unreachable` and `giveVersion`, which the requests of a signed-up account
 * consult. `keysLeft` collects keys that reach the window, to prove that the library kept its own.
 */
import type { EditorEngine } from "@canvas/run";
import { type CanvasTest, createCanvasTest } from "@canvas/testing";
import { type AssetRecord, markAssetsChanged } from "@document/sources";
import { createMediaFolder } from "@picture/media/import";
import { fixtureAsset, fixtureFile } from "@picture/media/testing/fixtures";
import { signOutLocally } from "@service/session";
import { signUpWithService } from "@service/session/testing";
import { DocumentContext, EngineContext } from "@ui/controls";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { commands, page, userEvent } from "vitest/browser";
import { libraryListingStore, uploadToLibrary } from "../account";
import { type LibraryRouteTarget, libraryPickerRequest } from "../picker";
import { saveOtherProject } from "../testing";
import { LibraryFilePicker, LibraryView } from ".";
import "@ui/theme/theme.css";

/**
 * `stage` is new for each test; `shown` is the view that `afterEach` takes down.
 */
let stage: CanvasTest;
let shown: ReturnType<typeof show> | undefined;
/** Keys that the library left to the editor. */
let keysLeft: string[];
const noteKey = ({ key }: KeyboardEvent) => keysLeft.push(key);
/**
 * Answers true, which the handover takes as applied, so it goes on to close the library.
 */
const commit = vi.fn((_action: string, _ids: readonly string[]) => true);
const close = vi.fn();

// The service has to be built first.
beforeAll(async () => void (await commands.serviceAddress()), 180_000);
beforeEach(async () => {
  localStorage.removeItem("velk.mediaView");
  // A fixed size keeps the layout of the tiles the same, on which the steps with the arrow keys
  // depend.
  await page.viewport(1280, 800);
  stage = await createCanvasTest(400, 300);
  keysLeft = [];
  window.addEventListener("keydown", noteKey);
});
// The view goes before the stage whose world it shows. Stubbed globals and `unreachable` are reset
// before signing out, so that no staged trouble gets in the way.
afterEach(async () => {
  window.removeEventListener("keydown", noteKey);
  shown?.dispose();
  stage.dispose();
  libraryPickerRequest.set(null);
  vi.clearAllMocks();
  vi.unstubAllGlobals();
  unreachable = "";
  await signOutLocally();
});

/** Part of the addresses that can't be reached just now. */
let unreachable = "";
/** Settles once the account gives what is saved of a project. */
const giveVersion = vi.fn(async () => {});

/**
 * The callback reads `unreachable` and calls `giveVersion` anew for each address, so a test can
 * cut or restore the connection long after joining.
 */
const joinAccount = () =>
  signUpWithService(async (address) => {
    // A TypeError is also what `fetch` rejects with when the network fails.
    if (unreachable && address.includes(unreachable)) throw new TypeError("Failed to fetch");
    if (address.includes("/v1/studio/version")) await giveVersion();
  });

/**
 * Asks for files for the project, the kind of request that carries on after the library is closed.
 * The engine is a stub with just a world and a flag.
 */
function openLibrary(target: LibraryRouteTarget = { kind: "all" }) {
  libraryPickerRequest.set({ target: { kind: "project-media" }, commit });
  const engine = { world: stage.world, initialized: true } as unknown as EditorEngine;
  shown = show(() => (
    <EngineContext.Provider value={engine}>
      <DocumentContext.Provider value={() => stage.world}>
        <LibraryView target={() => target} onClose={close} />
        <ThemePreferenceProvider>
          <Toaster />
        </ThemePreferenceProvider>
      </DocumentContext.Provider>
    </EngineContext.Provider>
  ));
}

async function addPictures(count: number, fields: (at: number) => Partial<AssetRecord>) {
  const { assets } = stage.world;
  const one = await fixtureAsset("picture.png", { type: "IMAGE", mimeType: "image/png" });
  for (let at = 0; at < count; at++) {
    // Gives each picture an earlier second than the one before: of 130, the first gets second 130
    // and the last second 1. Newest first is therefore the order of their numbers.
    const createdAt = new Date(Date.UTC(2026, 0, 1, 0, 0, count - at)).toISOString();
    const asset = { ...one, id: `a${at}`, hash: `a${at}`, createdAt, ...fields(at) };
    assets.set(asset.id, asset);
  }
  // The records went straight into the map, so the change has to be announced.
  markAssetsChanged(stage.world);
}

const tiles = () => document.querySelectorAll("[data-tile-id]").length;
const names = () => [...document.querySelectorAll("[data-tile-id]")].map((tile) => tile.textContent);
const tile = (name: string) => page.getByTitle(name, { exact: true });
const button = (name: string | RegExp) => page.getByRole("button", { name });

// 130 pictures, of which 129 lie outside any folder and "Black cat.png" lies in "Pets".
test("a long list comes into the page piece by piece, and a search finds files in every folder", async () => {
  const folder = await createMediaFolder(stage.world, "Pets", null);
  await addPictures(130, (at) => ({
    name: at === 129 ? "Black cat.png" : `photo ${at}.png`,
    folderId: at === 129 ? folder.id : null,
  }));
  openLibrary();
  await page.getByRole("navigation").getByRole("button").first().click();
  await expect.poll(tiles).toBe(60);
  const wall = document.querySelector("[data-library-grid]")!.parentElement!;
  // Each try scrolls to the bottom again, since new tiles make the wall longer, until 129 are
  // there.
  await vi.waitFor(() => {
    wall.scrollTo(0, wall.scrollHeight);
    expect(tiles()).toBe(129);
  });
  await userEvent.click(button(/^Sort/));
  await page.getByRole("option", { name: "Name" }).click();
  // Another order starts again with the first 60 tiles.
  await expect.poll(tiles).toBe(60);

  // Typing goes to the search, from wherever the keyboard stands.
  await userEvent.click(tile("photo 1.png"));
  // The cat turns up although its folder is not the one being shown.
  await userEvent.keyboard("cat");
  await expect.poll(names).toEqual(["Black cat.png"]);
  // The first Escape clears the search and leaves the cursor in its field; the second gives the
  // keyboard back to the files.
  await userEvent.keyboard("{Escape}");
  await expect.poll(tiles).toBe(60);
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("region", { name: "Files" })).toHaveFocus();
  // The space at the end opens the preview of the tile that the arrows reached.
  await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowDown} ");
  await expect.element(page.getByRole("dialog", { name: "photo 6.png" })).toHaveFocus();
  // Inside the preview the arrow goes on to the next file. The space closes it, and the selection
  // has followed to "photo 7.png".
  await userEvent.keyboard("{ArrowRight} ");
  await expect.element(page.getByRole("region", { name: "Files" })).toHaveFocus();
  expect(document.querySelector("[data-selected]")?.textContent).toBe("photo 7.png");
  expect(close).not.toHaveBeenCalled();
  // The "c" that began the search is left out of the check; no other key may have reached the
  // window.
  expect(keysLeft.filter((key) => key !== "c")).toEqual([]);
});

test("deleted files lie in the bin, from where they come back into the project", async () => {
  await joinAccount();
  for (const name of ["sea.png", "lake.png", "alps.png"]) {
    await uploadToLibrary(await fixtureFile("picture.png", "image/png"), { name });
  }
  // The test mounts the listing itself to learn the row's id, and lets go only after the library
  // is open.
  const leave = libraryListingStore.mount();
  const lake = () => libraryListingStore.listing()?.rows.find(({ name }) => name === "lake.png")?.id;
  await expect.poll(lake).toBeTruthy();
  openLibrary({ kind: "reveal", rowId: lake()! });
  leave();
  // Opening with "reveal" selects the file; tiles of account files carry "lib:" before the row's
  // id.
  await expect
    .poll(() => document.querySelector("[data-selected]")?.getAttribute("data-tile-id"))
    .toBe(`lib:${lake()}`);
  // A plain click drops the revealed "lake.png" from the selection and takes "sea.png"; the click
  // with Control adds the lake again, which makes 2.
  await userEvent.click(tile("sea.png"));
  await userEvent.click(tile("lake.png"), { modifiers: ["Control"] });
  await button("Delete 2 from library…").click();
  await page.getByRole("button", { name: "Delete", exact: true }).click();
  await expect.element(page.getByText("Moved 2 files to Recently deleted")).toBeVisible();
  await expect.poll(names).toEqual(["alps.png"]);

  await button(/^Recently deleted/).click();
  const today = page.getByRole("region", { name: "Today" });
  await expect.element(today.getByText("2 files")).toBeVisible();
  // Restoring one of the two files leaves 1 in the bin and puts one asset into the project, which
  // had none.
  await userEvent.keyboard("{ArrowRight}{Enter}");
  await expect.element(page.getByText("Restored to this project")).toBeVisible();
  await expect.element(today.getByText("1 file")).toBeVisible();
  expect(stage.world.assets.size).toBe(1);

  await button("Filter assets").click();
  // Neither file is a video, so the filter empties the bin's view without emptying the bin.
  await page.getByRole("menuitemcheckbox", { name: "Video" }).click();
  await expect.element(page.getByText("No matching files")).toBeVisible();
  await button("Show all kinds").click();
  await expect.element(today.getByText("1 file")).toBeVisible();
  // The last click was on a button, so the files need the focus again before the keys can act on
  // them.
  await page.getByRole("region", { name: "Files" }).element().focus();
  await userEvent.keyboard("{ArrowRight}{Delete}");
  await button("Delete permanently").last().click();
  await expect.element(page.getByText("Nothing recently deleted")).toBeVisible();
  // Control was held for the second click and may reach the window; the arrows, Enter and Delete
  // may not.
  expect(keysLeft.filter((key) => key !== "Control")).toEqual([]);
});

test("files of another project are renamed and deleted there, but for those that it uses", async () => {
  await joinAccount();
  await saveOtherProject("Film", await fixtureFile("picture.png", "image/png"), {
    "sea.png": { isUsed: true },
    "lake.png": { isUsed: false },
  });
  // Blocks what is saved of the project, so opening it fails first and "Try again" can be shown to
  // work.
  unreachable = "/v1/studio/version";
  openLibrary();
  await button(/^Film/).click();
  await expect.element(page.getByText("Could not open this project")).toBeVisible();
  unreachable = "";
  await button("Try again").click();
  // Picks an item from the context menu of a tile; the exact name keeps "Delete" apart from
  // "Delete 2 files".
  const choose = async (name: string, item: string) => {
    await tile(name).click({ button: "right" });
    await page.getByRole("menuitem", { name: item, exact: true }).click();
  };
  await choose("lake.png", "Rename");
  await expect.element(page.getByRole("textbox", { name: "File name" })).toHaveFocus();
  await userEvent.keyboard("{Control>}a{/Control}Tarn{Enter}");
  await expect.poll(names).toEqual(["sea.png", "Tarn"]);
  await userEvent.click(tile("sea.png"));
  await userEvent.click(tile("Tarn"), { modifiers: ["Control"] });
  // Both files are selected, but the project uses "sea.png", so only "Tarn" goes.
  await choose("Tarn", "Delete 2 files");
  await expect.element(page.getByText(/“sea.png” stays, because that project uses it/)).toBeVisible();
  await page.getByRole("button", { name: "Delete", exact: true }).click();
  await expect.element(page.getByText("Deleted from Film")).toBeVisible();
  await expect.poll(names).toEqual(["sea.png"]);
  await choose("sea.png", "Delete");
  await expect.element(page.getByText("“sea.png” can’t be deleted from here")).toBeVisible();
  await button("Cancel").click();

  // Nobody is asked the next time what would have been asked before the library was closed.
  let give = () => {};
  // Holds the next answer back until `give` is called. The Promise runs its function at once, so
  // `give` is already the real one here.
  giveVersion.mockClear().mockReturnValueOnce(new Promise((done) => (give = done)));
  await choose("sea.png", "Delete");
  // Waits until the request is on its way, so that the library closes in the middle of it.
  await vi.waitFor(() => expect(giveVersion).toHaveBeenCalled());
  shown?.dispose();
  give();

  // Without a connection the project is still listed, and what was missing comes by itself afterwards.
  unreachable = "/v1/";
  openLibrary({ kind: "bin" });
  await expect.element(button(/^Film/)).toBeVisible();
  await expect.element(page.getByText("Couldn’t load recently deleted files")).toBeVisible();
  unreachable = "";
  // Repeats the event, because a single one could come before the view is ready to try again.
  const tellOnline = setInterval(() => dispatchEvent(new Event("online")), 500);
  await expect.element(page.getByText("Nothing recently deleted")).toBeVisible();
  await expect.poll(() => document.body.textContent).not.toContain("Try again");
  clearInterval(tellOnline);
  // Checked last, so that a late question from the closed library would have had time to appear.
  expect(page.getByRole("alertdialog").elements()).toEqual([]);
});

// Holds the files back on their way, renames one of them, closes the library and then lets them
// go.
test("files that were chosen all come, though the library is closed, and names are changed meanwhile", async () => {
  await joinAccount();
  for (const name of ["picture.png", "photo.jpg"]) await uploadToLibrary(await fixtureFile(name), { name });
  await libraryListingStore.refresh();
  openLibrary();
  await expect.poll(tiles).toBe(2);
  let go = () => {};
  const held = new Promise<void>((resolve) => (go = resolve));
  // Kept before the stub takes its place, so that the stub can pass requests on.
  const fetchNow = window.fetch;
  vi.stubGlobal("fetch", async (...asked: Parameters<typeof fetch>) => {
    const address = String(asked[0] instanceof Request ? asked[0].url : asked[0]);
    // Requests for signing wait for `go`; others, such as the one for the new name, pass.
    if (/media-sign|sign/.test(address)) await held;
    return fetchNow(...asked);
  });
  await userEvent.click(tile("picture.png"));
  await userEvent.keyboard("{Control>}a{/Control}");
  await userEvent.click(button("Add 2 to project"));
  await userEvent.click(tile("photo.jpg"));
  await tile("photo.jpg").click({ button: "right" });
  // The rename has to work while both files are still held, since `runBusy` does not wait for a
  // handover.
  await page.getByRole("menuitem", { name: "Rename" }).click({ timeout: 10_000 });
  await expect.element(page.getByRole("textbox", { name: "File name" })).toHaveFocus();
  await userEvent.keyboard("{Control>}a{/Control}Sunset{Enter}");
  await expect.poll(() => names().join()).toContain("Sunset");
  // Closing aborts the view's signal, yet a request for "project-media" goes on, so both files
  // arrive.
  shown!.dispose();
  go();
  await expect.poll(() => stage.world.assets.size).toBe(2);
});

test("the page of all projects leads whoever has files but no project to their files", async () => {
  await joinAccount();
  const showSaved = vi.fn();
  shown = show(() => <LibraryView page onClose={close} onShowSaved={showSaved} />);
  await expect.element(page.getByText("No projects yet")).toBeVisible();
  // The upload comes while the page is open, so the text has to change without opening it again.
  await uploadToLibrary(await fixtureFile("picture.png", "image/png"), { name: "dog.png" });
  await libraryListingStore.refresh();
  await expect.element(page.getByText("Your files aren’t in a project yet")).toBeVisible();
  await button("Show your files").click();
  expect(showSaved).toHaveBeenCalledOnce();
});

test("files on the page of all projects can be downloaded, and opened with their project", async () => {
  await joinAccount();
  const picture = await fixtureFile("picture.png", "image/png");
  await saveOtherProject("Film", picture, { "sea.png": { isUsed: true } });
  const openProject = vi.fn();
  shown = show(() => <LibraryView page onClose={close} onOpenProject={openProject} />);
  // Keeps the browser from really saving a file; the spy still records each link that was clicked.
  const downloads = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => {});
  onTestFinished(() => downloads.mockRestore());
  await tile("sea.png").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Download" }).click();
  // `contexts` holds the `this` of each call, here the link, whose `download` is the file's name.
  await expect
    .poll(() => downloads.mock.contexts.map((link) => (link as HTMLAnchorElement).download))
    .toEqual(["sea.png"]);
  await button("Open in Studio").last().click();
  expect(openProject).toHaveBeenCalledOnce();
});

test("a form gets the chosen files one by one, and no more than it takes", async () => {
  await joinAccount();
  for (const name of ["a.png", "b.png", "c.png"]) {
    await uploadToLibrary(await fixtureFile("picture.png", "image/png"), { name });
  }
  const picked: string[] = [];
  shown = show(() => (
    <LibraryFilePicker
      label="reference"
      max={2.7}
      onPick={(file) => void picked.push(`${file.name} ${file.type} ${file.size > 0}`)}
      onClose={close}
    />
  ));
  await userEvent.click(tile("a.png"));
  await userEvent.keyboard("{Control>}a{/Control}");
  await expect.element(button("Use 3 as reference")).toBeDisabled();
  await userEvent.click(tile("b.png"));
  // "b.png" is chosen first and "a.png" added, and the form gets them in that order, not in the
  // order of their names.
  await userEvent.click(tile("a.png"), { modifiers: ["Control"] });
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(close).toHaveBeenCalledTimes(1));
  // The last part of each text shows that the file came with its content.
  expect(picked).toEqual(["b.png image/png true", "a.png image/png true"]);
});
