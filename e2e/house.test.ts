import { expect } from "vitest";
import { road } from "./driver";

road("the application opens with its dashboard, isolated from other pages", async (person) => {
  await person.open();
  await person.page.getByRole("heading", { name: "Welcome back" }).waitFor();
  expect(await person.page.evaluate(() => crossOriginIsolated)).toBe(true);
});
