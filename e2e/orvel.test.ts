import { expect, test } from "vitest";
import { signUp, withAccounts } from "./accounts";
import { lookAround } from "./driver";

const accounts = withAccounts();

test("looks through the pictures of Orvel, until she signs out in another tab", async () => {
  const ines = await accounts.openBrowser();
  const { page } = ines;
  await lookAround([ines], async () => {
    await ines.open();
    await signUp(ines, "ines@example.com", "a long password");
    await page.getByRole("link", { name: "Orvel" }).first().click();
    const wall = page.getByLabel("Media feed");
    const first = wall.locator("[data-media-id] button").first();
    const title = (await first.getAttribute("aria-label"))!;
    await ines.press(first);
    await page.getByRole("heading", { name: title, exact: true }).waitFor();
    await page.reload();
    await page.getByRole("heading", { name: title, exact: true }).waitFor();
    await page.getByRole("main").locator("[data-loaded=true]").nth(5).waitFor();
    await page.goBack();
    await wall.locator("[data-loaded=true]").first().waitFor();
    expect(await first.getAttribute("aria-label")).toBe(title);

    const other = await page.context().newPage();
    await other.goto(ines.origin);
    await other.getByRole("button", { name: "Open account menu" }).click();
    await other.getByRole("menuitem", { name: "Log out" }).click();
    await page.getByText("Sign in to open Orvel").waitFor();
    // Pictures that were still on their way are refused.
    const rest = ines.errors.filter((text) => !/status of 401/.test(text));
    ines.errors.splice(0, Infinity, ...rest);
  });
});
