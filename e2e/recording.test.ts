/*
 * Puts an imported film into the screen recording template, adds a zoom, cuts the recording in two
 * and deletes a piece, then checks undo and a reload. The number of recording pieces and the
 * presence of the zoom layer serve as the state that is compared after each step.
 */
import { expect } from "vitest";
import { type Person, road } from "./driver";
import { fixture } from "./fixtures.mjs";

const film = fixture("frames.mp4");

const frameLength = (person: Person) =>
  person.page.getByRole("region", { name: "Layers" }).getByText("Screen recording");

road(
  "someone puts a screen recording before a background, zooms in, cuts it and finds it again",
  async (person) => {
    const { page } = person;
    // Without this function the page has to use a plain file input, whose "filechooser" event the
    // test can answer. An init script works on later page loads, so it comes before the page is
    // opened.
    await page.addInitScript(() => void Reflect.deleteProperty(window, "showOpenFilePicker"));
    await person.open("/");
    await person.press(page.getByRole("button", { name: "Create a project" }));
    await page.getByRole("tab", { name: "Templates" }).click();
    await page.getByPlaceholder("Search").first().fill("screen rec");
    await page.getByRole("button", { name: "Screen recording", exact: true }).click();
    await frameLength(person).waitFor();
    const properties = page.getByRole("complementary", { name: "Properties" });
    // Listening starts before the clicks and is awaited after them; awaiting it here would block
    // the clicks that cause the event.
    const choice = page.waitForEvent("filechooser");
    await properties.getByRole("button", { name: "Add media" }).click();
    await page.getByRole("button", { name: "Import from computer" }).click();
    await (await choice).setFiles(await film);
    const pieces = page.locator("[data-recording-piece]");
    await pieces.waitFor();
    await pieces.first().click({ button: "right" });
    await page.getByRole("menuitem", { name: "Replace media" }).click();
    await page
      .getByRole("dialog", { name: "Replace file" })
      .getByRole("button", { name: /frames/ })
      .click();
    await properties.getByRole("button", { name: "Add zoom" }).click();
    const zooms = page.getByRole("region", { name: "Layers" }).getByText("Zooms");
    await zooms.waitFor();

    // The zoom is no layer that lies over the recording.
    await person.press({ x: 640, y: 250 });
    await properties.getByRole("button", { name: "Add zoom" }).waitFor();
    const timeline = (await page.locator("#timeline-canvas").boundingBox())!;
    // Half the width puts the time in the middle of the recording, so the cut leaves a piece on
    // both sides.
    await person.press({ x: timeline.x + timeline.width / 2, y: timeline.y + 18 });
    await person.frame();
    await person.keys("Control+b");
    await expect.poll(() => pieces.count()).toBe(2);
    await pieces.first().click();
    await person.keys("Delete");
    await expect.poll(() => pieces.count()).toBe(1);
    // The zoom goes with the piece it lay on, and one undo has to bring both back.
    await zooms.waitFor({ state: "detached" });
    await person.keys("Control+z");
    await expect.poll(() => pieces.count()).toBe(2);
    await zooms.waitFor();
    await page.reload();
    await expect.poll(() => pieces.count()).toBe(2);
    await zooms.waitFor();
  },
);
