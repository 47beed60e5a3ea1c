/*
 * Walks through a search in Orvel with key presses once the feed has loaded: type, pick a
 * suggestion, open a result, go back and clear. It checks that the results, the focus and the
 * typed text survive the visit to a picture, and that clearing brings back the feed.
 */
import { expect, test } from "vitest";
import { signUp, withAccounts } from "./accounts";
import { lookAround } from "./driver";

const accounts = withAccounts();

test("finds a picture by the keyboard alone, with a wrong letter, and comes back to the results", async () => {
  const ines = await accounts.openBrowser();
  const { page } = ines;
  await lookAround([ines], async () => {
    await ines.open();
    await signUp(ines, "ines@example.com", "a long password");
    await page.getByRole("link", { name: "Orvel" }).first().click();
    await page.getByLabel("Media feed").locator("[data-loaded=true]").first().waitFor();
    const field = page.getByRole("combobox", { name: "Search" });
    await field.focus();
    // The `o` and `u` are swapped, yet the option `Lighthouse` must still be offered.
    await page.keyboard.type("lighthuose");
    await page.getByRole("option", { name: "Lighthouse", exact: true }).waitFor();
    await ines.keys("Enter");
    const results = page.getByLabel("Search results");
    const found = results.getByRole("link", { name: "Lighthouse on the last rock", exact: true });
    await found.waitFor();
    expect(await results.getByRole("button", { name: /^Showing results for/ }).textContent()).toContain(
      "lighthouse",
    );

    await found.focus();
    await ines.keys("Enter");
    await page.getByRole("heading", { name: "Lighthouse on the last rock" }).waitFor();
    await ines.keys("Escape");
    await found.waitFor();
    // Polled, because the link can be visible a moment before it gets the focus back.
    await expect.poll(() => found.evaluate((button) => button === document.activeElement)).toBe(true);
    // The field keeps the misspelt text, although the results are labelled with the corrected
    // word.
    expect(await field.inputValue()).toBe("lighthuose");

    // The wall is as it was.
    await page.getByRole("button", { name: "Clear search" }).press("Enter");
    await page.getByLabel("Media feed").locator("[data-media-id]").first().waitFor();
    expect(new URL(page.url()).search).toBe("");
  });
});
