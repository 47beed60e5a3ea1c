/*
 * Plays one long story through the desktop application and three browsers, each step resting on
 * what the one before left behind. A project recorded at the desk is moved to a team, gains a
 * stock picture and a generated one in a member's browser, is shown to a visitor by link, and goes
 * back to the desk to be exported. The last callback fills `ground` and hands it to `accounts`, so
 * it has to run before the scenario uses either. Most waits look for text or buttons that prove a
 * change has arrived before the next participant relies on it.
 */
import { resolve } from "node:path";
import { expect, vi } from "vitest";
import type { Ground } from "../src/ground";
import { createAccount, forgetRefusals, signIn, signUp, withAccounts } from "./accounts";
import { desktopRoad, pressOverScreen } from "./desktop-driver";
import { lookAround } from "./driver";
import { filmsAtDesk, LONGEST_EXPORT_MS, readFilm } from "./films";

const accounts = withAccounts();
const PASSWORD = "a long password";
let ground: Ground;

desktopRoad(
  "two people make a film from a recorded screen, a template, stock and a generated picture, and take it everywhere",
  async (desk) => {
    const ines = desk.home;
    const [mira, passerBy, laptop] = [
      await accounts.openBrowser(),
      await accounts.openBrowser(),
      await accounts.openBrowser(),
    ];
    // The share link is read back through `navigator.clipboard.readText` further down, which the
    // browser refuses without this permission.
    await mira.page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
    await lookAround([passerBy, mira, laptop], async () => {
      await signUp(ines, "ines@nordlys.example", PASSWORD);
      await ines.page.getByRole("button", { name: "Open account menu" }).click();
      await ines.page.getByRole("menuitem", { name: "Team" }).click();
      const account = ines.page.getByRole("dialog");
      await account.getByLabel("Team name").fill("Nordlys");
      await account.getByRole("button", { name: "Start team" }).click();
      await account.getByLabel("Add someone by email").fill("mira@nordlys.example");
      await account.getByRole("button", { name: "Add Editor" }).click();
      await account.getByText("Not joined yet").waitFor();
      await ines.keys("Escape");

      // The match is a path without a host, such as "/?team_invite=ab-1", and the first one in all
      // mails joined together. Without such a mail `exec` gives null and the destructuring throws
      // here.
      const [link] = /\/\?team_invite=[\w-]+/.exec(accounts.mails().join())!;
      await mira.open(link);
      await createAccount(mira, "mira@nordlys.example", PASSWORD);
      await mira.page.getByRole("button", { name: "Join Nordlys" }).click();
      await mira.page.getByText("You joined Nordlys").waitFor();
      await mira.keys("Escape");

      await ines.press(ines.page.getByRole("button", { name: "Recorder" }));
      const film = await desk.openTab(async () => {
        await pressOverScreen(ground, "record");
        // The clock is compared as text: "0:01" is less than "0:02", while "0:10" and "1:00" are
        // greater. Where there is no clock yet, undefined compares as false.
        await pressOverScreen(ground, "stop", `document.getElementById("clock")?.textContent >= "0:02"`);
      });
      await film.page.getByText("Recording added to this project").waitFor();
      await film.page.getByLabel("Project name").fill("Harbour");
      await film.keys("Enter");
      await film.page.getByRole("tab", { name: "Chat" }).click();
      const words = ['/call place_typography {"slug": "typography-kerb"}', "/say Here is your title."];
      await film.page.getByLabel("Message your AI").fill(words.join("\n"));
      await film.page.getByRole("button", { name: "Send" }).click();
      // `exact` matters because the message just sent holds the same sentence after "/say", and a
      // loose match could be met by that before any answer came.
      await film.page.getByText("Here is your title.", { exact: true }).waitFor();
      await desk.closeTab(film, () => film.page.getByRole("button", { name: "Close Harbour tab" }).click());
      await ines.press(ines.page.getByRole("button", { name: "Open Harbour" }), { button: "right" });
      await ines.page.getByRole("menuitem", { name: "Move to Nordlys" }).click();
      // The member's page is opened next and looks for the same button in the same region, so the
      // move has to have arrived first.
      await ines.page
        .getByRole("region", { name: "Nordlys" })
        .getByRole("button", { name: "Open Harbour" })
        .waitFor();

      await mira.open();
      await mira.page
        .getByRole("region", { name: "Nordlys" })
        .getByRole("button", { name: "Open Harbour" })
        .waitFor();
      await mira.page.getByRole("link", { name: "Stock", exact: true }).first().click();
      await mira.page.waitForURL("**/stock");
      const picture = mira.page.locator("button[aria-label]:has(img)").first();
      // Taken before the click and looked for in the project's media afterwards, so the test
      // doesn't depend on which picture the stock page lists first. The selector asks for an
      // `aria-label`, hence no null.
      const title = (await picture.getAttribute("aria-label"))!;
      await picture.click();
      await mira.page.getByRole("button", { name: "Add to project" }).click();
      await mira.page.getByRole("menuitem", { name: "Harbour" }).click();
      const media = mira.page.getByRole("region", { name: "Project media" });
      await media.getByText(title).waitFor();
      await mira.page.getByRole("button", { name: "Generate with AI" }).click();
      const prompt = mira.page.getByRole("textbox", { name: "Prompt" });
      await prompt.fill("A lighthouse");
      await prompt.press("Enter");
      await media.getByText("A lighthouse").waitFor();
      await prompt.press("Escape");
      await mira.page.getByRole("button", { name: "Share", exact: true }).click();
      await mira.page.getByText("Anyone with the link").click();
      // The clipboard is read right after this; without the wait it could still hold something
      // else.
      await mira.page.getByText("Link copied").waitFor();
      await mira.keys("Escape");
      await passerBy.page.goto(await mira.page.evaluate(() => navigator.clipboard.readText()));
      await passerBy.page.getByText("Shared by Ines Okafor").waitFor();

      await mira.page.getByRole("link", { name: "Orvel" }).first().click();
      const tile = mira.page.getByLabel("Media feed").locator("[data-media-id]").first();
      await tile.hover();
      await tile.getByRole("button", { name: /to board$/ }).click();
      await mira.page
        .getByRole("dialog", { name: /to board$/ })
        .getByRole("button", { name: /^All saves/ })
        .click();
      // The same button again, now asked for in its pressed state: the click alone doesn't show
      // that the save was taken.
      await mira.page
        .getByRole("dialog")
        .getByRole("button", { name: /^All saves/, pressed: true })
        .waitFor();

      // The owner's account in a second browser: the picture that the member generated has to show
      // up here too.
      await laptop.open();
      await signIn(laptop, "ines@nordlys.example", PASSWORD);
      await laptop.page.getByRole("button", { name: "Open Harbour" }).click();
      await laptop.page.getByRole("region", { name: "Project media" }).getByText("A lighthouse").waitFor();

      const place = filmsAtDesk(desk);
      const again = await desk.openTab(() => ines.page.getByRole("button", { name: "Open Harbour" }).click());
      await again.page.getByRole("region", { name: "Project media" }).getByText("A lighthouse").waitFor();
      const path = await place.save(again, () => again.keys("Control+e"));
      // `save` gives the path while the export's dialog may still be open. The file is read once
      // no dialog is left, as it could be incomplete before.
      await expect.poll(() => again.page.getByRole("dialog").count(), { timeout: LONGEST_EXPORT_MS }).toBe(0);
      expect(readFilm(path).codecs).toContain("h264");
      for (const person of [ines, film, again, mira, laptop]) forgetRefusals(person);
    });
  },
  (made) => {
    ground = made;
    accounts.serve(ground);
    // On POSIX systems `homedir()` follows HOME, so code that looks up the home folder from here
    // on finds the one that belongs to `ground`.
    vi.stubEnv("HOME", ground.facts.homeFolder);
    // `resolve` starts from the working directory, so the tests have to be started in the folder
    // that holds `tools`.
    vi.stubEnv("VELK_AGENT_PATH_PREFIX", resolve("tools/stand-in-agents"));
  },
  [{ id: "1", name: "Screen", primary: true, scale: 1, bounds: { x: 0, y: 0, width: 640, height: 360 } }],
);
