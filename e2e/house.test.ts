/*
 * Checks two promises of the served page: it opens cross-origin isolated, and its Content Security
 * Policy refuses an inline script added at run time.
 */
import { expect } from "vitest";
import { road } from "./driver";

road("the application opens with its dashboard, isolated from other pages", async (person) => {
  await person.open();
  await person.page.getByRole("heading", { name: "Welcome to Velk" }).waitFor();
  expect(await person.page.evaluate(() => crossOriginIsolated)).toBe(true);
});

road("a page runs no script that came from elsewhere", async (person) => {
  await person.open();
  const refused = person.page.waitForEvent("console", (message) => message.type() === "error");
  const ran = await person.page.evaluate(() => {
    const script = document.createElement("script");
    script.textContent = "window.foreign = true";
    document.head.append(script);
    return "foreign" in window;
  });
  expect(ran).toBe(false);
  expect((await refused).text()).toContain("Content Security Policy");
  // This test provoked the refusal itself, so the errors noted so far are dropped.
  person.errors.length = 0;
});
