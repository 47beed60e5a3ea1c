/*
 * Checks that looks, favourites, easings and colors follow a person's account between browsers,
 * also after a stretch offline, and stay apart from those of the next person on the same device.
 * `openProject` brings a browser to a state where all of these can be reached and returns the
 * actions for them, which both tests combine. Both tests have six minutes (360,000 ms), as they go
 * through several projects and sign-ins.
 */
import { expect, test } from "vitest";
import { forgetRefusals, signIn, signUp, withAccounts } from "./accounts";
import { lookAround, type Person } from "./driver";

const accounts = withAccounts();

/** What someone does in a new project with the things that they keep for all projects. */
async function openProject(person: Person) {
  const { page } = person;
  const properties = page.getByRole("complementary", { name: "Properties" });
  const templates = page.getByRole("region", { name: "Templates", exact: true });
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  await person.startProject();
  await page.getByRole("tab", { name: "Templates" }).click();
  await templates.getByPlaceholder("Search").fill("screen rec");
  await templates.getByRole("button", { name: "Screen recording", exact: true }).click();
  await properties.getByText("Presets").waitFor();
  // Escape comes first to leave whatever is open or selected. The new square then gives the
  // properties panel something to show, so easings and colors can be opened in any order.
  const draw = async () => {
    await person.keys("Escape");
    await person.drawSquare(500, 150);
  };
  // The entries use the variables around them and not `this`, so a test may take them out one by
  // one. `look` is a locator that is looked up anew at each use, so it can be counted before any
  // look exists.
  return {
    page,
    button,
    templates,
    look: button("Apply “Look 1”"),
    saveLook: () => button("Save this look").click(),
    async openFavourites() {
      // The search field still holds what was typed last, at first `screen rec`, and would go on
      // filtering the list.
      await templates.getByPlaceholder("Search").fill("");
      await templates.getByRole("button", { name: "Favourites" }).click();
    },
    async likeTemplate(name: string) {
      await templates.getByPlaceholder("Search").fill(name);
      await templates.getByRole("button", { name, exact: true }).hover();
      await templates.getByRole("button", { name: "Add to favourites" }).click();
    },
    async openEasings() {
      await draw();
      await properties.getByRole("button", { name: "Add animation" }).click();
      await page.getByRole("menuitem", { name: "Opacity" }).click();
      await button(/^Easing: /).click();
      await button("Custom").click();
    },
    async openColors() {
      await draw();
      await properties.getByRole("button", { name: "Edit color" }).click();
    },
    async saveColor(text: string) {
      await page.getByRole("dialog").getByRole("textbox", { name: "Hex" }).fill(text);
      await person.keys("Enter");
      await button("Save current color").click();
    },
    // Takes the last six characters of each label, `Remove #AA0000` giving `AA0000`. The list is
    // sorted, so expected lists must be in sorted order, whatever order the page shows.
    savedColors: () =>
      page
        .getByRole("button", { name: /^Remove #/ })
        .evaluateAll((all) => all.map((one) => one.getAttribute("aria-label")?.slice(-6)).sort()),
    /** As when the window comes to the front. */
    comeBack: () => page.evaluate(() => dispatchEvent(new Event("focus"))),
  };
}

test("what someone saves for all projects in one browser is in the other one, and goes there, too", async () => {
  const [here, there] = [await accounts.openBrowser(), await accounts.openBrowser()];
  await lookAround([here, there], async () => {
    await here.open();
    await signUp(here, "ada@nordlys.example", "first password");
    await there.open();
    await signIn(there, "ada@nordlys.example", "first password");
    const [first, second] = [await openProject(here), await openProject(there)];
    await first.saveLook();
    await first.likeTemplate("Flicker 03");
    await first.openEasings();
    await first.button("Save custom").click();
    await first.openColors();
    await first.saveColor("AA0000");

    // Each try lets the second browser come to the front before it looks, because what the first
    // one saved may reach the account only after several tries.
    const arrives = (isThere: () => Promise<unknown>, wanted: unknown) =>
      expect.poll(() => second.comeBack().then(isThere), { interval: 200 }).toEqual(wanted);
    await arrives(() => second.look.count(), 1);
    await second.openFavourites();
    await second.templates.getByRole("button", { name: "Flicker 03" }).waitFor();
    await second.openEasings();
    await second.button("Custom 1").waitFor();
    await second.openColors();
    await arrives(second.savedColors, ["AA0000"]);

    // Both browsers know AA0000 when they go offline. One adds 00BB00, the other adds 0000CC and
    // removes AA0000. Together that leaves 0000CC and 00BB00: both additions survive, and the
    // removed color doesn't return from the browser that still had it.
    for (const { page } of [here, there]) await page.context().setOffline(true);
    await first.saveColor("00BB00");
    await second.saveColor("0000CC");
    await second.button("Remove #AA0000").click({ force: true });
    for (const { page } of [here, there]) await page.context().setOffline(false);
    // The first browser is looked at again at the end, so the result must also hold after the
    // second one has caught up.
    for (const { comeBack, savedColors } of [first, second, first]) {
      await expect.poll(() => comeBack().then(savedColors), { interval: 200 }).toEqual(["0000CC", "00BB00"]);
    }
    forgetRefusals(here);
    forgetRefusals(there);
  });
}, 360_000);

test("what someone had not sent when they left waits for them, and the next person doesn't get it", async () => {
  const person = await accounts.openBrowser();
  const { page } = person;
  const goHome = async () => {
    await page.getByRole("button", { name: "Open Studio menu" }).click();
    await page.getByRole("menuitem", { name: "Go to dashboard" }).click();
  };
  const logOut = async () => {
    await goHome();
    await page.getByRole("button", { name: "Open account menu" }).click();
    await page.getByRole("menuitem", { name: "Log out" }).click();
    // Where the last changes take long to reach the account, it asks once more.
    const signedOut = page.getByRole("button", { name: "Sign in" });
    const asked = page.getByRole("button", { name: "Log out" });
    // Waits for either outcome, since `isVisible` below answers at once and would miss a question
    // that comes late.
    await signedOut.or(asked).first().waitFor();
    if (await asked.isVisible()) await asked.click();
    await signedOut.waitFor();
  };
  await lookAround([person], async () => {
    await person.open();
    await signUp(person, "cleo@nordlys.example", "first password");
    const { button, look, saveLook, likeTemplate, openFavourites, templates } = await openProject(person);
    const favourite = templates.getByRole("button", { name: "Flicker 03" });
    // Must be in place before the look is saved, so that the change can't reach the account before
    // she logs out.
    await page.route("**/v1/studio/prefs*", (route) => route.abort());
    await saveLook();
    await look.waitFor();
    await logOut();
    await page.unroute("**/v1/studio/prefs*");

    await openProject(person);
    // With nobody signed in, the look can be saved again, so Cleo's is no longer there.
    await button("Save this look").waitFor();
    await likeTemplate("Flicker 03");
    await goHome();
    await signUp(person, "dan@nordlys.example", "first password");
    await button("Leave on this device").click();
    await openProject(person);
    await button("Save this look").waitFor();
    await openFavourites();
    // The favourite was added while nobody was signed in, and Dan, who signs up next, has it.
    // Cleo's unsent look isn't among his things.
    await favourite.waitFor();
    await logOut();

    await signIn(person, "cleo@nordlys.example", "first password");
    await button("Leave on this device").click();
    await openProject(person);
    await look.waitFor();
    // Works only while the template can still be added, so it also shows that the favourite Dan
    // got isn't one of Cleo's.
    await likeTemplate("Flicker 03");
    forgetRefusals(person);
    // Aborted requests are reported as `ERR_FAILED`. Those were caused on purpose by the blocked
    // route, so only they are taken out.
    person.errors.splice(0, Infinity, ...person.errors.filter((text) => !text.includes("ERR_FAILED")));
  });
}, 360_000);
