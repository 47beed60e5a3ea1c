/*
 * Drives real pages through the life of an account: signing up, a forgotten password, one project
 * in two browsers, the profile, feedback and deletion, and then the way to a new password in the
 * desktop application. The tests share one set of accounts and must run in this order, because the
 * second signs in with the password that the first has chosen. haveAnAccount is the part that
 * browser and desktop have in common; for the desktop, the links in mails open in a separate
 * browser.
 */
import { expect, test } from "vitest";
import { Life } from "../src/ground/life";
import { until } from "../src/ground/testing";
import { forgetListOfEndedSignIn, forgetRefusals, signIn, signUp, withAccounts } from "./accounts";
import { desktopRoad } from "./desktop-driver";
import { lookAround, Person } from "./driver";

const accounts = withAccounts();

async function findMailedLink(to: string): Promise<string> {
  // Looks every 50 milliseconds and has no end of its own: if no mail comes, the test's time limit
  // stops it.
  for (;;) {
    const link = accounts.mailedLink(to);
    if (link) return link;
    await new Promise((wait) => setTimeout(wait, 50));
  }
}

/** From a first visit to a forgotten password. `mailReader` is where links in mails open. */
async function haveAnAccount(person: Person, email: string, mailReader: Person) {
  await signUp(person, email, "first password");
  const { page } = person;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await button("Open account menu").click();
  await page.getByRole("menuitem", { name: "Log out" }).click();
  await button("Sign in").click();
  await page.getByLabel("Email").fill(email);
  await page.getByLabel("Password", { exact: true }).fill("not my password");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Forgot password?" }).click();
  await page.keyboard.press("Enter");
  await page.getByText(`If ${email} has an account`).waitFor();

  const reader = mailReader.page;
  // Taken from the mail and not from the page, so the reader may be another browser than the one
  // that asked. In the first test they are the same.
  await reader.goto(await findMailedLink(email));
  await reader.getByLabel("New password").fill("second password");
  await reader.getByLabel("Confirm password").fill("second password");
  await reader.keyboard.press("Enter");
  await reader.getByText("Password updated").waitFor();
  // The greeting shows that the new password has also signed the reader in; the person who asked
  // may still be signed out.
  await reader.getByText("Welcome, Ines").waitFor();
}

test("signs up in a browser, comes back, and chooses a new password by the link in the mail", async () => {
  const person = await accounts.openBrowser();
  await lookAround([person], async () => {
    await person.open();
    await person.page.getByRole("button", { name: "Settings" }).click();
    await person.page.getByRole("dialog").getByText("Fill new templates with my media").waitFor();
    await person.keys("Escape");
    await haveAnAccount(person, "ines@nordlys.example", person);
    // Another tab knows at once who is here, and hears when they go.
    const other = new Person(await person.page.context().newPage(), person.origin);
    await other.open("/projects");
    await other.page.getByRole("button", { name: "Open account menu" }).click();
    await other.page.getByRole("menuitem", { name: "Log out" }).click();
    // Nothing is pressed on this page after the other tab has logged out, so the button has to
    // come by the news of it.
    await person.page.getByRole("button", { name: "Sign in" }).waitFor();
    forgetRefusals(person);
    forgetListOfEndedSignIn(person);
  });
});

test("opens her project in another browser, draws in both, and takes back only what she drew there", async () => {
  const [here, there] = [await accounts.openBrowser(), await accounts.openBrowser()];
  const draw = async (person: Person, x: number) => {
    // Drawing starts once the project is open. The square begins at x, 150, and sees looks 50
    // further right and down: for 350 at the point 400, 200. It wants a red value above 100 there,
    // and counts a pixel that can't be read as nothing.
    await person.page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
    await person.drawSquare(x, 150);
    await person.keys("Escape");
  };
  /** Waits until the rectangle is there, or gone. */
  const sees = (person: Person, x: number, isThere = true) =>
    expect
      .poll(async () => ((await person.pixel(x + 50, 200).catch(() => [0]))[0] ?? 0) > 100, { interval: 200 })
      .toBe(isThere);
  await lookAround([here, there], async () => {
    for (const person of [here, there]) {
      await person.open();
      await signIn(person, "ines@nordlys.example", "second password");
    }
    await here.startProject();
    await draw(here, 350);
    await here.scrollALittle();
    const name = await here.page.getByLabel("Project name").inputValue();
    const card = there.page.getByRole("button", { name: `Open ${name}` });
    // Opens the page anew on each try until the card is there. waitFor gives undefined when it
    // succeeds and throws after two seconds, which makes poll try again.
    await expect.poll(() => there.open().then(() => card.waitFor({ timeout: 2000 }))).toBe(undefined);
    await there.press(card);
    await there.page.getByLabel("Canvas").waitFor();
    await sees(there, 350);
    await draw(there, 500);
    await draw(here, 650);
    for (const person of [here, there]) for (const x of [350, 500, 650]) await sees(person, x);
    // What came meanwhile neither ends the way back nor goes with it.
    await there.keys("Control+z");
    // Undo takes back 500, the square drawn there, although 650 came from the other browser later.
    // Both browsers have to show that.
    for (const person of [there, here]) {
      await sees(person, 500, false);
      await sees(person, 650);
      forgetRefusals(person);
    }
  });
});

test("fills in her profile by keyboard, tells how she gets on, and deletes her account with all that was in it", async () => {
  const person = await accounts.openBrowser();
  const { page } = person;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await lookAround([person], async () => {
    await person.open();
    await signUp(person, "lea@nordlys.example", "first password");
    await person.startProject();
    await person.drawSquare(400, 150);
    await expect.poll(async () => (await person.pixel(450, 200))[0]).toBeGreaterThan(100);
    await page.goBack();
    // The pattern leaves out the button "Open account menu", so that it finds the card of a
    // project.
    await page.getByRole("button", { name: /^Open (?!account)/ }).waitFor();
    await person.open();

    await button("Open account menu").press("Enter");
    const account = page.getByRole("menuitem", { name: "Account" });
    await expect.poll(() => account.evaluate((it) => it === document.activeElement)).toBe(true);
    await person.keys("Enter");
    const dialog = page.getByRole("dialog", { name: "Account settings" });
    // The opened dialog takes the focus itself.
    await expect.poll(() => dialog.evaluate((it) => it === document.activeElement)).toBe(true);
    await dialog.getByLabel("Company").focus();
    await page.keyboard.type("Nordlys");
    const website = dialog.getByLabel("Website");
    // Goes by Tab as a keyboard user would, so a field that can't be reached this way keeps the
    // loop going until the test's time limit.
    while (!(await website.evaluate((it) => it === document.activeElement))) await person.keys("Tab");
    await page.keyboard.type("Nordlys.example/");
    await person.keys("Enter");
    await dialog.getByText("Changes saved.").waitFor();
    // What was typed as Nordlys.example/ is kept with a scheme, in small letters and without the
    // closing slash.
    expect(await website.inputValue()).toBe("https://nordlys.example");
    await person.keys("Escape");
    await dialog.waitFor({ state: "hidden" });
    await expect
      .poll(() => button("Open account menu").evaluate((it) => it === document.activeElement))
      .toBe(true);

    const feedback = page.getByRole("dialog", { name: "Send feedback" });
    // Works only while the focus is on the account button, since Enter opens the menu there. Both
    // calls come after a check of that.
    const openFeedback = async () => {
      await person.keys("Enter");
      await page.getByRole("menuitem", { name: "Send feedback" }).press("Enter");
      // The dialog takes the focus in a moment of its own.
      await page.locator("[role=dialog] :focus").waitFor();
    };
    await openFeedback();
    await page.getByLabel("Your message").fill("More lanterns, please.");
    await person.keys("Escape");
    await feedback.waitFor({ state: "hidden" });
    await expect
      .poll(() => button("Open account menu").evaluate((it) => it === document.activeElement))
      .toBe(true);
    // The message isn't typed again: that the mail below holds it shows that a draft outlives the
    // closed dialog.
    await openFeedback();
    await page.getByRole("radio", { name: "Happy", exact: true }).press("Space");
    await person.keys("Tab", "Enter");
    await page.getByRole("option", { name: "Studio" }).press("Enter");
    // Somebody signs out in another tab meanwhile.
    const session = await page.evaluate(() => localStorage.getItem("velk.session")!);
    const other = new Person(await page.context().newPage(), person.origin);
    await other.open();
    // A storage event reaches other tabs and not the one that made the change, so the session has
    // to be removed and put back from here.
    await other.page.evaluate(() => localStorage.removeItem("velk.session"));
    await button("Send").click();
    await page.getByText("Please sign in again to send feedback.").waitFor();
    await other.page.evaluate((text) => localStorage.setItem("velk.session", text), session);
    await button("Send").click();
    await page.getByText(/nobody else reads it/).waitFor();
    expect(accounts.mails().filter((mail) => mail.includes("More lanterns, please."))).toHaveLength(1);
    await person.keys("Escape");

    await person.open("/?dashboard=account");
    await button("Delete account").click();
    // "Cancel" gets the keyboard a moment after the question is there.
    await page.getByRole("alertdialog").locator("button:focus").waitFor();
    const password = page.getByRole("alertdialog").getByLabel("Password", { exact: true });
    await password.fill("not my password");
    await password.press("Enter");
    await page.getByText("Wrong password.").waitFor();
    await password.fill("first password");
    await button("Yes, delete my account").click();
    await page.getByText("Your account has been deleted.").waitFor();
    await button("Sign in").waitFor();
    await button("Create a project").waitFor();
    // Deletion also has to reach this browser's own storage: no database with "project" in its
    // name may be left.
    const databases = await page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));
    expect(databases.filter((name) => name?.includes("project"))).toEqual([]);
    forgetListOfEndedSignIn(person);
    forgetRefusals(person);
  });
});

/**
 * The second callback of desktopRoad sets it, which has to happen before the road reads it through
 * the function given to Life.
 */
let dataFolder: string;
desktopRoad(
  "the same in the desktop application, whose links open in the browser",
  async ({ home, desk }) => {
    const reader = await accounts.openBrowser();
    // Without a window the engine draws other pages than the one in front only now and then.
    await home.page.bringToFront();
    await haveAnAccount(home, "teo@nordlys.example", reader);
    const { page } = home;
    // The password was changed in the browser, so the application still stands where it asked for
    // the mail and has to sign in itself.
    await page.getByRole("button", { name: "Back to sign in" }).click();
    await page.getByLabel("Password", { exact: true }).fill("second password");
    await page.keyboard.press("Enter");
    await page.getByText("Welcome, Ines").waitFor();

    // Another service that knows the person is asked in the browser, too, and a link brings the answer home.
    await page.getByRole("button", { name: "Open account menu" }).click();
    await page.getByRole("menuitem", { name: "Log out" }).click();
    await page.getByRole("button", { name: "Sign in" }).click();
    await page.getByRole("button", { name: "Continue with Google" }).click();
    await page.getByText("Go on with Google in your browser").waitFor();
    await until(() => desk.state().opened.length > 0);
    // The last address that the application has asked to open is visited by the reader in its
    // place.
    await reader.page.goto(desk.state().opened.at(-1)!);
    await reader.page.getByLabel("Email").fill("gina@nordlys.example");
    await reader.page.getByLabel("Name").fill("Gina Lopez");
    await reader.page.keyboard.press("Enter");
    const link = await reader.page.getByRole("link", { name: "Open the app" }).getAttribute("href");
    const launchedAgain = new Life(
      () => dataFolder,
      async () => {},
      () => {},
    );
    // A second start over the same data folder finds the place taken, so it gets false, and its
    // link goes to the running application: the last name appears there.
    expect(await launchedAgain.claimPlace([link!])).toBe(false);
    await expect.poll(() => page.getByLabel("Last name").inputValue()).toBe("Lopez");
    forgetRefusals(home);
  },
  (ground) => {
    dataFolder = ground.facts.dataFolder;
    accounts.serve(ground);
  },
);
