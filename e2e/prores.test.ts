/*
 * Drops a sound on the canvas of a new desktop project, sets the length and size of the scene
 * around it, exports the scene as a MOV and reads the saved file back to see which codecs it
 * holds. The steps depend on their order: the selection has to move from the sound to the scene
 * before the fields are filled in, and MOV is chosen before the codec.
 */
import { expect } from "vitest";
import { desktopRoad } from "./desktop-driver";
import { filmsAtDesk, readFilm } from "./films";
import { fixture } from "./fixtures.mjs";

desktopRoad("someone hands a film on as ProRes, with its sound", async (person) => {
  const place = filmsAtDesk(person);
  const { page } = person.home;
  const tab = await place.enter(() => page.getByRole("button", { name: "Create a project" }).click());
  const canvas = tab.page.getByLabel("Canvas", { exact: true });
  await canvas.waitFor();
  await tab.dropFiles(canvas, [await fixture("pulses.wav")]);
  const properties = tab.page.getByRole("complementary", { name: "Properties" });
  await tab.page.getByRole("region", { name: "Layers" }).getByText("pulses.wav").waitFor();
  // From the sound to the scene around it.
  await tab.press(tab.page.getByRole("region", { name: "Layers" }).getByText("pulses.wav"));
  await tab.keys("\\");
  for (const [field, value] of Object.entries({ Length: "1", Width: "320", Height: "180" })) {
    const box = properties.getByRole("textbox", { name: field, exact: true }).first();
    await box.fill(value);
    await box.press("Enter");
  }
  await properties.getByRole("button", { name: "Export" }).click();
  const settings = tab.page.getByRole("region", { name: "Export settings" });
  await settings.getByRole("button", { name: "Format" }).click();
  await tab.page.getByRole("option", { name: "MOV" }).click();
  await settings.getByRole("button", { name: "Advanced" }).click();
  await settings.getByRole("button", { name: "Video codec" }).click();
  await tab.page.getByRole("option", { name: "ProRes 4444" }).click();
  const path = await place.save(tab, () => settings.getByRole("button", { name: "Export" }).click());
  await tab.page.getByText("Export finished").waitFor();
  expect(path).toMatch(/\.mov$/);
  // The comparison minds order, so the sound has to be listed before the picture. A film that lost
  // its sound would give one entry and fail.
  expect(readFilm(path).codecs).toEqual(["aac", "prores"]);
});
