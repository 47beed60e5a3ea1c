/*
 * Drives one new user through the whole life of a generated picture: the prompt is sent, the page
 * reloaded, and the picture then edited, undone and redone, stripped of its background, looked up
 * and restored. Everything happens in one page and one project, so each step builds on what the
 * step before left behind. The first picture fetched is replaced by a drawn one, which keeps the
 * background removal predictable.
 */
import sharp from "sharp";
import { expect, test } from "vitest";
import { signUp, withAccounts } from "./accounts";
import { lookAround } from "./driver";

const accounts = withAccounts();
const LEMON = `<svg xmlns="http://www.w3.org/2000/svg" width="1344" height="756">
  <rect width="1344" height="756" fill="#345"/><ellipse cx="672" cy="378" rx="260" ry="190" fill="#fd2"/></svg>`;

test("makes pictures for the canvas from a prompt, and others from them", async () => {
  const person = await accounts.openBrowser();
  const { page } = person;
  await lookAround([person], async () => {
    await person.open();
    await signUp(person, "ines@nordlys.example", "a long password");
    await person.startProject();
    await page
      .getByRole("toolbar", { name: "Tools", exact: true })
      .getByRole("button", { name: "Generate with AI" })
      .click();
    const prompt = page.getByRole("textbox", { name: "Prompt" });
    await prompt.fill("A lemon");
    // Enter chooses a word of an input method.
    await prompt.dispatchEvent("keydown", { key: "Enter", isComposing: true });
    // The text is still in the field, so the composing Enter was not taken as sending the prompt.
    expect(await prompt.inputValue()).toBe("A lemon");
    // Of the landscapes that the service draws, some have nothing that stands out from its background.
    const body = await sharp(Buffer.from(LEMON)).png().toBuffer();
    const isMade = /\/generations\/\w+\/1\.png/;
    // Only the first matching request gets the lemon; with `times: 1` used up, later ones pass
    // through.
    await page.route(isMade, (route) => route.fulfill({ body, contentType: "image/png" }), { times: 1 });
    // Waiting begins before Enter is pressed, or a quick request could be missed. The reload must
    // not come before that request has left.
    const asked = page.waitForRequest("**/v1/generate");
    await prompt.press("Enter");
    await asked;
    // It comes to its place in the page that is there by then.
    await page.reload();
    const media = page.getByRole("region", { name: "Project media" });
    await media.getByText("A lemon", { exact: true }).waitFor();

    const tools = page.getByRole("toolbar", { name: "AI tools" });
    await person.keys("Control+a");
    await tools.waitFor();
    // Undo takes the selected picture away and the tools with it; redo brings it back, to be
    // selected anew.
    await person.keys("Control+z");
    await tools.waitFor({ state: "hidden" });
    await person.keys("Control+Shift+z", "Control+a");
    // The selected picture goes along.
    await tools.getByRole("button", { name: "Edit with prompt" }).click();
    await page.getByRole("button", { name: "Remove A lemon" }).waitFor();
    await prompt.press("Escape");
    await tools.getByRole("button", { name: "Remove background" }).click();
    await media.getByText("A lemon (Background removed)").waitFor();
    await tools.getByRole("button", { name: "More" }).click();
    await page.getByRole("menuitem", { name: "Reuse" }).click();
    await expect.poll(() => prompt.inputValue()).toBe("A lemon");
    await prompt.press("Escape");

    await media.getByText("A lemon", { exact: true }).click({ button: "right" });
    await page.getByRole("menuitem", { name: "View info" }).click();
    await page
      .getByRole("definition")
      .filter({ hasText: /^A lemon$/ })
      .waitFor();
    await page.getByRole("button", { name: "Restore AI original from Studio" }).click();
    await page.getByText("AI original restored").waitFor();
  });
});
