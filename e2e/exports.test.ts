/*
 * Checks that an exported film turns up in the account's list with a copy that plays, once from a
 * browser and once from the desktop application. Both tests sign up, export through `exportFilm`
 * and end on the dashboard with `playCopy`. The `Place` they pass along hides how a file is saved
 * and how much stands above the editor.
 */
import { expect, test } from "vitest";
import { signUp, withAccounts } from "./accounts";
import { desktopRoad } from "./desktop-driver";
import { lookAround, type Person } from "./driver";
import { filmsAtDesk, filmsInBrowser, type Place, readFilm } from "./films";

const accounts = withAccounts();

/** A film of one second; answers its path once it is saved. */
async function exportFilm(person: Person, place: Place): Promise<string> {
  const { page } = person;
  // Heights count from the editor's upper edge: with a `top` of 40 the scene spans 140 to 440,
  // with 0 it spans 100 to 400.
  const { top } = place;
  await person.keys("f");
  await person.drag([
    { x: 400, y: top + 100 },
    { x: 800, y: top + 400 },
  ]);
  const length = page.getByRole("textbox", { name: "Length", exact: true }).first();
  await length.fill("1");
  await length.press("Enter");
  await person.drawSquare(500, top + 150);
  const path = await place.save(person, () => person.keys("Control+e"));
  // At the desk `save` returns as soon as a dialog shows, so this text is what marks the end of
  // the export.
  await page.getByText("Export finished").waitFor();
  return path;
}

/** Opens the list, waits for the film's copy, and plays it. */
async function playCopy({ page }: Person) {
  await page.getByRole("button", { name: "Open account menu" }).click();
  await page.getByRole("menuitem", { name: "Exports" }).click();
  const film = page.getByRole("dialog").getByRole("article");
  // The copy is made while the person does other things.
  const look = async () => {
    // Each look goes to Settings and back, so it doesn't depend on an open list changing by
    // itself. `isVisible` answers at once without waiting, which leaves the repeating to the poll.
    await page.getByRole("button", { name: "Settings", exact: true }).click();
    await page.getByRole("button", { name: "Exports", exact: true }).click();
    await film.getByText(/^MP4, /).waitFor();
    return film.getByRole("button", { name: "Play" }).isVisible();
  };
  await expect.poll(look, { interval: 250, timeout: 120_000 }).toBe(true);
  await film.getByRole("button", { name: "Play" }).click();
  // A time above zero shows that the copy really runs, not just that a player is there.
  const plays = () =>
    film.locator("video[controls]").evaluate((video: HTMLVideoElement) => video.currentTime > 0);
  await expect.poll(plays, { timeout: 30_000 }).toBe(true);
}

test("finds an exported film again in the account, with a small copy to play", async () => {
  const person = await accounts.openBrowser();
  await lookAround([person], async () => {
    const place = await filmsInBrowser(person);
    await person.open();
    await signUp(person, "ines@nordlys.example", "a long password");
    await person.startProject();
    await exportFilm(person, place);
    await place.leave(person, "");
    await playCopy(person);
  });
});

desktopRoad(
  "makes the copy of a film whose tab was closed at once",
  async (desktop) => {
    const { home } = desktop;
    const place = filmsAtDesk(desktop);
    await signUp(home, "teo@nordlys.example", "a long password");
    const begin = home.page.getByRole("button", { name: /^(Create a|New) project$/ }).first();
    // The click is handed over because `enter` must listen for the new tab before it happens.
    const tab = await place.enter(() => begin.click());
    await tab.page.getByLabel("Canvas", { exact: true }).waitFor();
    await tab.page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
    const path = await exportFilm(tab, place);
    // From here on only the dashboard is left, so the copy has to become ready without the tab
    // that exported the film.
    await desktop.closeTab(tab, () => tab.page.getByRole("button", { name: /^Close .* tab$/ }).click());
    await playCopy(home);
    expect(readFilm(path).seconds).toBeCloseTo(1, 1);
  },
  accounts.serve,
);
