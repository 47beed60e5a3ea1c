/*
 * Follows a project template from an administrator, who publishes a project under a title, to
 * another person, who starts a project from it. The administrator is named by an environment
 * variable and must confirm the address by mail before publishing, which `confirmAddress` does
 * without the forms.
 */
import { test, vi } from "vitest";
import { forgetListOfEndedSignIn, signIn, signUp, withAccounts } from "./accounts";
import { lookAround, type Person } from "./driver";

const administrator = "ines@nordlys.example";
// Stubbed before `withAccounts` is called, so that the address is already set for anything started
// from there.
vi.stubEnv("VELK_ADMINISTRATORS", administrator);
const accounts = withAccounts();

/** Chooses another password by a mailed link, which confirms the address. */
async function confirmAddress({ page }: Person) {
  // Sends from the test process and not from the page, so the answers don't touch the session in
  // the browser.
  const ask = (path: string, body: object) =>
    fetch(new URL(path, page.url()), {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
    });
  await ask("/backend/auth/recover", { email: administrator });
  const token_hash = new URL(accounts.mailedLink(administrator)!).searchParams.get("token_hash");
  await ask("/backend/auth/verify", { token_hash, password: "another password" });
  // Drops the session from before the new password. After the reload the person is signed out and
  // has to sign in again.
  await page.evaluate(() => localStorage.removeItem("velk.session"));
  await page.reload();
}

test("an administrator makes a template of a project, and somebody else begins with it", async () => {
  const [author, other] = [await accounts.openBrowser(), await accounts.openBrowser()];
  const { page } = author;
  await lookAround([author, other], async () => {
    await author.open();
    await signUp(author, administrator, "a long password");
    await confirmAddress(author);
    await signIn(author, administrator, "another password");
    forgetListOfEndedSignIn(author);
    await author.startProject();
    await author.keys("f");
    // The drag spans 400 by 225 pixels, which is 16:9.
    await author.drag([
      { x: 400, y: 100 },
      { x: 800, y: 325 },
    ]);
    await author.keys("Control+s");
    await page.getByText("Saved", { exact: true }).waitFor();
    // What was done last belongs to it, too.
    await author.drawSquare(500, 150);
    await page.getByRole("button", { name: "Open Studio menu" }).click();
    await page.getByRole("menuitem", { name: "File" }).hover();
    await page.getByRole("menuitem", { name: "Publish as project template…" }).click();
    await page.getByText("All fonts will load for people using this template.").waitFor();
    await page.getByLabel("Title").fill("Launch kit");
    await page.getByRole("button", { name: "Publish", exact: true }).click();
    await page.getByText("“Launch kit” is live on the dashboard").waitFor();

    await other.open();
    await signUp(other, "teo@nordlys.example", "a long password");
    await other.page.getByRole("button", { name: "Open template Launch kit" }).click();
    await other.page.getByRole("button", { name: "Use template" }).click();
    // The rectangle was drawn after the project last reported `Saved`, so finding it here proves
    // that publishing took the newest state.
    await other.page.getByRole("region", { name: "Layers" }).getByText("Rectangle").waitFor();
  });
});
