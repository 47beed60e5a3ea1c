/*
 * Follows one account on two devices through making, saving and deleting creations. Requests are
 * disturbed on purpose, by a lost answer and by reloads, and the number of tiles shows that each
 * was carried out once. The second browser has its own profile, so what it shows after signing in
 * comes from the service.
 */
import { expect, test } from "vitest";
import { forgetRefusals, signIn, signUp, withAccounts } from "./accounts";
import { lookAround } from "./driver";

const accounts = withAccounts();

test("makes pictures and a film of one of them, each once, and has them on both devices until they are deleted", async () => {
  const [ines, tablet] = [await accounts.openBrowser(), await accounts.openBrowser()];
  const { page } = ines;
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  const tiles = (device = ines) => device.page.locator("[data-creation]");
  await lookAround([ines, tablet], async () => {
    await ines.open();
    await signUp(ines, "ines@nordlys.example", "a long password");
    await page
      .getByRole("link", { name: /^Image\b/ })
      .first()
      .click();
    await page.getByLabel("Prompt", { exact: true }).fill("A fox in the snow");
    await page.reload();
    expect(await page.getByLabel("Prompt", { exact: true }).inputValue()).toBe("A fox in the snow");
    // Three presses lead from one variant to four.
    for (let count = 1; count < 4; count++) await button("More variants").click();
    // The service has the request, and nobody hears of it.
    await page.route(
      "**/v1/generate",
      async (route) => {
        // The request reaches the service, but the page sees a lost connection. This happens once,
        // so later requests pass normally.
        await route.fetch();
        await route.abort("internetdisconnected");
      },
      { times: 1 },
    );
    await button("Generate").click();
    await button("Open image 4").waitFor();
    await page.reload();
    await button("Open image 4").waitFor();
    // A request carried out twice would show eight.
    expect(await tiles().count()).toBe(4);

    await button("Open image 2").click();
    await button("Create video").click();
    await page.getByLabel("Prompt", { exact: true }).fill("It turns its head");
    await button("Generate").click();
    await page.getByRole("status").getByText("Creating").waitFor();
    // Reloading in the middle of the work must neither lose the film nor start another.
    await page.reload();
    await button("Open video 1").waitFor();

    await tablet.open();
    await signIn(tablet, "ines@nordlys.example", "a long password");
    await tablet.open("/production");
    // Four pictures and the film.
    await expect.poll(() => tiles(tablet).count()).toBe(5);

    await button("Open image 3").click();
    await button("Save to library").click();
    await button("Save").click();
    await button("Saved to library").waitFor();
    await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
    await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
    // Deleting from one picture takes all four of its request, and five tiles become one.
    await expect.poll(() => tiles().count()).toBe(1);
    await tablet.page.reload();
    await expect.poll(() => tiles(tablet).count()).toBe(1);
    await tablet.page.getByRole("button", { name: "Add references" }).click();
    // The picture saved to the library outlives the deleted creation.
    await tablet.page.getByTitle(/^A fox in the snow/).waitFor();
    // The aborted request left an error in the page, which is expected here.
    forgetRefusals(ines);
  });
});
