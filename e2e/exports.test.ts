import { expect, test } from "vitest";
import { signUp, withAccounts } from "./accounts";
import { lookAround } from "./driver";
import { filmsInBrowser } from "./films";

const accounts = withAccounts();

test("finds an exported film again in the account, with a small copy to play", async () => {
  const person = await accounts.openBrowser();
  const { page } = person;
  await lookAround([person], async () => {
    const place = await filmsInBrowser(person);
    await person.open();
    await signUp(person, "ines@nordlys.example", "a long password");
    await person.startProject();
    await person.keys("f");
    await person.drag([
      { x: 400, y: 100 },
      { x: 800, y: 400 },
    ]);
    const length = page.getByRole("textbox", { name: "Length", exact: true }).first();
    await length.fill("1");
    await length.press("Enter");
    await person.drawSquare(500, 150);
    await place.save(person, () => person.keys("Control+e"));
    await place.leave(person, "");

    await page.getByRole("button", { name: "Open account menu" }).click();
    await page.getByRole("menuitem", { name: "Exports" }).click();
    const film = page.getByRole("dialog").getByRole("article");
    await film.getByText(/^MP4, /).waitFor();
    // The copy is made while the person does other things.
    const look = async () => {
      await page.getByRole("button", { name: "Settings", exact: true }).click();
      await page.getByRole("button", { name: "Exports", exact: true }).click();
      await film.getByText(/^MP4, /).waitFor();
      return film.getByRole("button", { name: "Play" }).isVisible();
    };
    await expect.poll(look, { interval: 1000, timeout: 120_000 }).toBe(true);
    await film.getByRole("button", { name: "Play" }).click();
    const plays = () =>
      film.locator("video[controls]").evaluate((video: HTMLVideoElement) => video.currentTime > 0);
    await expect.poll(plays, { timeout: 30_000 }).toBe(true);
  });
});
