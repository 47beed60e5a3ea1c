/*
 * Lets an owner share a project by link and checks what two browsers without an account can do
 * with it. The address read from the owner's Link field is what leads the desktop viewer and the
 * phone to the project. The viewer tries keys that edit, and the layer must still be there
 * afterwards. The phone has its turn before sharing stops, as the address opens nothing after
 * that.
 */
import { expect, test } from "vitest";
import { forgetRefusals, signUp, withAccounts } from "./accounts";
import { lookAround } from "./driver";

const accounts = withAccounts();

test("shows a project to somebody without an account, who can play it and change nothing, until the link is off", async () => {
  const [owner, viewer] = [await accounts.openBrowser(), await accounts.openBrowser()];
  const phone = await accounts.openBrowser({
    viewport: { width: 390, height: 780 },
    hasTouch: true,
    isMobile: true,
  });
  const [mine, theirs] = [owner.page, viewer.page];
  await lookAround([owner, phone, viewer], async () => {
    await owner.open();
    await signUp(owner, "ines@nordlys.example", "a long password");
    await owner.startProject();
    await owner.keys("f");
    await owner.drag([
      { x: 400, y: 100 },
      { x: 800, y: 400 },
    ]);
    await owner.drawSquare(500, 150);
    await mine.getByRole("button", { name: "Share", exact: true }).click();
    await mine.getByText("Anyone with the link").click();
    const link = mine.getByLabel("Link", { exact: true });
    await link.waitFor();
    const address = await link.inputValue();

    const open = async () => {
      await theirs.goto(address);
      await theirs.getByText("Shared by Ines Okafor | View only").waitFor();
      await theirs.getByRole("status", { name: "Opening shared project" }).waitFor({ state: "hidden" });
      await theirs.getByRole("button", { name: "Timeline" }).click();
    };
    // The square may have been drawn just after the last save.
    const layer = theirs.getByRole("region", { name: "Layers" }).getByText("Rectangle", { exact: true });
    const look = async () => {
      await open();
      return layer.isVisible();
    };
    // A round loads the address anew, so a later save is found even if the first load came too
    // early.
    await expect.poll(look, { interval: 500, timeout: 60_000 }).toBe(true);
    await viewer.press(theirs.getByLabel("Canvas", { exact: true }));
    await viewer.keys("Delete", "t", "Control+a", "Backspace");
    await viewer.type("words");
    // The press has begun to play the film.
    await expect.poll(() => theirs.getByLabel("Current time").innerText()).not.toMatch(/^0:00/);
    // Space stops the film, and the button is called Play again only once it stands still.
    await viewer.keys("Space");
    await theirs.getByRole("button", { name: "Play", exact: true }).waitFor();
    expect(await layer.isVisible()).toBe(true);
    await theirs.getByRole("button", { name: "Full screen" }).click();
    // Without a box the height is undefined, which meets neither bound, so the poll goes on.
    const heightOf = async () => (await theirs.getByLabel("Canvas", { exact: true }).boundingBox())?.height;
    await expect.poll(heightOf).toBeGreaterThan(799);
    await theirs.getByRole("button", { name: "Leave full screen" }).click();
    await expect.poll(heightOf).toBeLessThan(799);

    // Most such links are opened on a phone, where the film stands alone.
    const { page: hand } = phone;
    await hand.goto(address);
    await hand.getByRole("button", { name: "Play", exact: true }).tap();
    await expect.poll(() => hand.getByRole("slider", { name: "Time" }).inputValue()).not.toBe("0");
    await hand.getByRole("button", { name: "Pause", exact: true }).tap();

    await mine.getByText("Only you").click();
    await mine.getByRole("button", { name: "Stop sharing" }).click();
    await link.waitFor({ state: "hidden" });
    // The page already open was loaded while the link worked, so only a fresh load asks about it
    // again.
    await theirs.reload();
    await theirs.getByText("This link isn’t available").waitFor();
    await mine.getByText("Anyone with the link").click();
    await link.waitFor();
    // Sharing again makes another address, so the one given out before doesn't come back to life.
    expect(await link.inputValue()).not.toBe(address);
    forgetRefusals(viewer);
  });
});
