import { expect } from "vitest";
import { road } from "./driver";

road("the application opens with a canvas, isolated from other pages", async (person) => {
  await person.open();
  await person.page.getByLabel("Canvas").waitFor();
  expect(await person.page.evaluate(() => crossOriginIsolated)).toBe(true);
});
