/*
 * Plays through the main uses of Orvel with real browser pages: looking at pictures, sharing a
 * board, reading the feed, following a copied link and uploading, the last both on the web and in
 * the desktop setup. Each road signs up its own people, and browsers meet only through the
 * accounts that one `withAccounts` call serves to the whole file. Most steps wait for a visible
 * result before the next one, because later locators and counts depend on it.
 */
import { expect, test } from "vitest";
import { until } from "../src/ground/testing";
import { signUp, withAccounts } from "./accounts";
import { desktopRoad } from "./desktop-driver";
import { lookAround, PATIENCE_MS } from "./driver";
import { fixture } from "./fixtures.mjs";

const accounts = withAccounts();

test("looks through the pictures of Orvel, until she signs out in another tab", async () => {
  const ines = await accounts.openBrowser();
  const { page } = ines;
  await lookAround([ines], async () => {
    await ines.open();
    await signUp(ines, "ines@example.com", "a long password");
    await page.getByRole("link", { name: "Orvel" }).first().click();
    const wall = page.getByLabel("Media feed");
    const first = wall.locator("[data-media-link]").first();
    // Read before the picture is opened, because this name is the yardstick for the heading, for
    // the page after a reload and for the wall after going back.
    const title = (await first.getAttribute("aria-label"))!;
    await ines.press(first);
    await page.getByRole("heading", { name: title, exact: true }).waitFor();
    await page.reload();
    await page.getByRole("heading", { name: title, exact: true }).waitFor();
    // `nth` counts from zero, so this waits until six loaded elements stand in the main region.
    await page.getByRole("main").locator("[data-loaded=true]").nth(5).waitFor();
    // A reload adds no entry to the history, so a single step back leads from the picture to the
    // wall.
    await page.goBack();
    await wall.locator("[data-loaded=true]").first().waitFor();
    expect(await first.getAttribute("aria-label")).toBe(title);

    await page.getByRole("link", { name: "Space" }).first().click();
    // A picture stands in the middle of the plane.
    await page.getByLabel("Zoomable media grid").hover();
    const marked = page.locator(".space-mark");
    const { x, y } = (await marked.boundingBox())!;
    // Presses a point counted from the top left corner of the mark, 60 pixels to the right and 8
    // down. A mark at (600, 300) would be pressed at (660, 308).
    await ines.press({ x: x + 60, y: y + 8 });
    await page.getByText("Showing similar").waitFor();
    await ines.press(marked.getByText("Open"));
    await page.getByRole("main", { name: "Expanded media view" }).waitFor();
    await page.goBack();
    // Going back from the expanded view must bring back the plane with its similar pictures still
    // chosen, not a fresh one.
    await page.getByText("Showing similar").waitFor();

    // A page of the same context shares cookies and storage with the first one, so it is signed in
    // without a form and its sign-out concerns both.
    const other = await page.context().newPage();
    await other.goto(ines.origin);
    await other.getByRole("button", { name: "Open account menu" }).click();
    await other.getByRole("menuitem", { name: "Log out" }).click();
    await page.getByText("Sign in to open Orvel").waitFor();
    // Pictures that were still on their way are refused.
    const rest = ines.errors.filter((text) => !/status of 401/.test(text));
    // Empties the array and refills it in place, so that whoever holds a reference to it sees the
    // shortened list. Errors other than a 401 stay in it.
    ines.errors.splice(0, Infinity, ...rest);
  });
});

test("keeps pictures on a board together with somebody else, who then leaves it", async () => {
  const [maya, bo] = [await accounts.openBrowser(), await accounts.openBrowser()];
  await lookAround([maya, bo], async () => {
    // One person after the other, each as far as a loaded picture, because the steps below reach
    // for tiles in both feeds straight away.
    for (const [person, email] of [
      [bo, "bruno@example.com"],
      [maya, "maya@example.com"],
    ] as const) {
      await person.open();
      await signUp(person, email, "a long password");
      await person.page.getByRole("link", { name: "Orvel" }).first().click();
      await person.page.getByLabel("Media feed").locator("[data-loaded=true]").first().waitFor();
    }
    const tile = (page: typeof maya.page, at: number) =>
      page.getByLabel("Media feed").locator("[data-media-id]").nth(at);
    // Hovers over the tile first, then presses its board button. The returned dialog is only a
    // locator: nothing has waited for it yet, and the caller's first action on it does.
    const openPicker = async ({ page }: typeof maya, at: number) => {
      await tile(page, at).hover();
      await tile(page, at)
        .getByRole("button", { name: /to board$/ })
        .click();
      return page.getByRole("dialog", { name: /to board$/ });
    };
    const goToBoards = ({ page }: typeof maya) =>
      page.getByRole("link", { name: "Profile and saved boards" }).first().click();
    const boards = ({ page }: typeof maya) => page.getByLabel("Your boards");

    // The keyboard alone makes the board, and invites.
    const picker = await openPicker(maya, 1);
    // `press` on a locator focuses the element and sends the key to it, so no pointer takes part
    // from here until the board exists.
    await picker.getByRole("button", { name: "New board" }).press("Enter");
    await picker.getByLabel("Board name").fill("Warm rooms");
    await picker.getByRole("button", { name: "People who can add to it" }).press("Enter");
    await picker.getByLabel("Search people").fill("@bru");
    await picker.getByRole("button", { name: /@bruno/ }).press("Enter");
    await picker.getByRole("button", { name: "Create board" }).press("Enter");
    // The pressed state shows that the new board already holds the picture it was made from,
    // without another choice in the picker.
    await picker.getByRole("button", { name: /^Warm rooms/, pressed: true }).waitFor();
    await maya.keys("Escape");
    // After Escape the focus must be back on a button of the same tile. Its label ended in `to
    // board` before and begins with `Change boards for` now that the picture is on a board.
    expect(await tile(maya.page, 1).locator("button:focus").getAttribute("aria-label")).toMatch(
      /^Change boards for /,
    );

    // Nobody has others' boards among their own before they have looked at them.
    await bo.page.getByRole("button", { name: /^Notifications/ }).click();
    await bo.page.getByRole("button", { name: /^Personal/ }).click();
    await bo.page.getByRole("button", { name: /invited you to add to the board “Warm rooms”/ }).click();
    await boards(bo)
      .getByRole("button", { name: /^Warm rooms/ })
      .waitFor();
    await bo.page.getByRole("link", { name: "Grid" }).first().click();
    // Index 4 is used here and index 1 above, because the board is expected to count 2 saves,
    // which takes two different pictures.
    await (await openPicker(bo, 4)).getByRole("button", { name: /^Warm rooms/ }).click();
    // The picker is closed only after the board shows as pressed, so that Maya isn't sent to look
    // for a save that hasn't been taken up.
    await bo.page.getByRole("button", { name: /^Warm rooms/, pressed: true }).waitFor();
    await bo.keys("Escape");
    await goToBoards(maya);
    await boards(maya)
      .getByRole("button", { name: /^Warm rooms 2 saves/ })
      .click();
    // Index 1 is the second tile, so both pictures must be shown on the opened board, not just
    // counted on its card.
    await maya.page.locator("[data-media-id]").nth(1).waitFor();

    await goToBoards(bo);
    await boards(bo).getByRole("button", { name: "Board options for Warm rooms" }).click();
    await bo.page.getByRole("button", { name: "Leave board" }).press("Enter");
    // Names match as substrings unless `exact` is set, so without it `Leave` would also fit the
    // `Leave board` button of the step before.
    await bo.page.getByRole("button", { name: "Leave", exact: true }).press("Enter");
    await boards(bo).getByText("Warm rooms").waitFor({ state: "detached" });
  });
});

test("learns in the feed what she likes, and comes back to where she was", async () => {
  const lea = await accounts.openBrowser();
  const { page } = lea;
  await lookAround([lea], async () => {
    await lea.open();
    await signUp(lea, "lea@example.com", "a long password");
    await page.getByRole("link", { name: "Orvel" }).first().click();
    await page.getByRole("link", { name: "Feed" }).first().click();
    const cards = page.getByRole("article");
    await cards.locator("[data-loaded=true]").first().waitFor();
    await cards.first().getByRole("button", { name: "Like", exact: true }).press("Enter");
    // The same button changes its name from Like to Unlike and shows the count, here 1 for her own
    // like.
    await cards.first().getByRole("button", { name: "Unlike" }).getByText("1").waitFor();
    await cards.first().getByRole("button", { name: "More options" }).click();
    await page.getByRole("menuitem", { name: "More like this" }).click();
    await cards.first().getByText("Showing more references like this").waitFor();
    const person = page.getByLabel("Suggested people").getByRole("button", { name: "Follow" }).first();
    await person.press("Enter");
    await page.getByRole("button", { name: "Following" }).waitFor();

    // A page that comes from now on is ranked anew. The second one may have come before, while pictures had no height.
    const later = cards.filter({ hasText: "suggested for you" }).first();
    // Each call scrolls to the card that is last at that moment, which makes the feed fetch more.
    // Because `later` ends in `first()`, its count is 0 or 1 however many cards match.
    const readOn = async () => {
      await cards.last().scrollIntoViewIfNeeded();
      return later.count();
    };
    await expect.poll(readOn, { timeout: PATIENCE_MS }).toBe(1);
    await later.scrollIntoViewIfNeeded();
    const picture = later.locator("[data-media-link]");
    await picture.press("Enter");
    // The address carries `feed=1` while a picture is opened from the feed. The pattern below ends
    // in `$`, so after Escape the feed's address must end without any query.
    await page.waitForURL(/\/orvel\/media\/.*feed=1/);
    await page.keyboard.press("Escape");
    await page.waitForURL(/\/orvel\/feed$/);
    // Matches only if the link of this very picture has the focus, which shows that she is back at
    // her place and not at the top.
    await picture.and(page.locator(":focus")).waitFor();
  });
});

test("follows a link to a picture through the sign-in, and likes it, too", async () => {
  // Three browsers for two people: Daniel signs up in `dan`, and `laptop` is a second browser in
  // which he isn't signed in yet.
  const [cleo, dan, laptop] = [
    await accounts.openBrowser(),
    await accounts.openBrowser(),
    await accounts.openBrowser(),
  ];
  await lookAround([cleo, dan, laptop], async () => {
    await dan.open();
    await signUp(dan, "daniel@example.com", "a long password");
    // Granted before anything is copied, because the test later reads the clipboard from within
    // Cleo's page.
    await cleo.page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
    await cleo.open();
    await signUp(cleo, "cleo@example.com", "a long password");
    await cleo.page.getByRole("link", { name: "Orvel" }).first().click();
    await cleo.press(cleo.page.getByLabel("Media feed").locator("[data-media-link]").first());
    const title = cleo.page.getByLabel("Media information").getByRole("heading", { level: 1 });
    // Kept as the expected heading for the other browser, which has to end up at the same picture.
    const name = (await title.textContent())!;
    await cleo.page.getByRole("button", { name: /^Like \(/ }).click();
    await cleo.page.getByRole("button", { name: "Unlike (1 likes)" }).waitFor();
    await cleo.page.getByRole("button", { name: "More", exact: true }).click();
    await cleo.page.getByRole("menuitem", { name: "Copy link" }).click();
    await cleo.page.getByText("Link copied.").waitFor();

    const { page } = laptop;
    // The link passes from Cleo's clipboard to the laptop through the test. Nobody is signed in
    // there, so a sign-in stands between the link and the picture.
    await page.goto(await cleo.page.evaluate(() => navigator.clipboard.readText()));
    await page.getByRole("button", { name: "Sign in" }).click();
    await page.getByLabel("Email").fill("daniel@example.com");
    await page.getByLabel("Password", { exact: true }).fill("a long password");
    await page.keyboard.press("Enter");
    await page.getByRole("heading", { name, exact: true }).waitFor();
    // The 1 is Cleo's like, seen from Daniel's account. His own makes it 2, so the count is shared
    // while Like or Unlike depends on who looks.
    await page.getByRole("button", { name: "Like (1 likes)" }).click();
    await page.getByRole("button", { name: "Unlike (2 likes)" }).waitFor();
  });
});

test("adds pictures of her own to a board, and says which one is none", async () => {
  const nora = await accounts.openBrowser();
  const { page } = nora;
  await lookAround([nora], async () => {
    await nora.open();
    await signUp(nora, "nora@example.com", "a long password");
    await page.getByRole("link", { name: "Orvel" }).first().click();
    await page.getByRole("button", { name: "Upload", exact: true }).click();
    const dialog = page.getByRole("dialog", { name: "Upload" });
    const files = await Promise.all(["photo.heic", "card.png", "frames.webm"].map(fixture));
    // Relative paths are taken from the working directory, so `package.json` is the one in the
    // folder the run starts in. It serves as the file that is neither an image nor a video.
    await dialog.getByLabel("Choose images or videos").setInputFiles([...files, "package.json"]);
    await dialog.getByText("Choose an image or a video.").first().waitFor();
    await dialog.getByRole("button", { name: /^Board:/ }).click();
    await dialog.getByRole("button", { name: "New board" }).click();
    await dialog.getByLabel("Board name").fill("Own finds");
    await dialog.getByRole("button", { name: "Create board" }).click();
    // A board made inside the dialog becomes the chosen one at once, so the files go there without
    // another choice.
    await dialog.getByRole("button", { name: "Board: Own finds" }).waitFor();
    // Four files were chosen and one was turned down, so the button offers 3.
    await dialog.getByRole("button", { name: "Upload 3 files" }).click();
    await page.getByText("3 files uploaded to your library.").waitFor();
    // The refused file is still listed after the upload and has its own button to remove it.
    await dialog.getByRole("button", { name: "Remove package.json" }).click();
    await dialog.getByRole("button", { name: "Done" }).click();
    await dialog.waitFor({ state: "detached" });

    await page.getByRole("link", { name: "Profile and saved boards" }).first().click();
    await page
      .getByLabel("Your boards")
      .getByRole("button", { name: /^Own finds 3 saves/ })
      .click();
    // The picture from `card.png` is called `card`, the file name without its ending. `exact`
    // keeps longer names that contain the word out.
    await page.getByRole("main").getByRole("link", { name: "card", exact: true }).click();
    await page.getByRole("heading", { name: "card", exact: true }).waitFor();
  });
});

desktopRoad(
  "adds pictures to Orvel from the media library of the desktop application",
  async ({ home, openTab, desk }) => {
    await signUp(home, "ida@example.com", "a long password");
    const { page } = await openTab(() => home.page.getByRole("button", { name: "Orvel" }).click());
    const orvel = page.frameLocator("iframe[title=Orvel]");
    await orvel.getByLabel("Media feed").locator("[data-loaded=true]").first().waitFor();
    await orvel.getByRole("button", { name: "Upload", exact: true }).click();
    const library = page.getByRole("dialog", { name: "Media library" });
    const choose = orvel.getByRole("button", { name: "Media library", exact: true });
    await choose.click();
    await library.waitFor();
    // The keyboard goes back to where it came from.
    await page.keyboard.press("Escape");
    await library.waitFor({ state: "detached" });
    await expect.poll(() => choose.evaluate((button) => button.matches(":focus"))).toBe(true);
    // Goes to whatever has the focus, so it opens the library again only because the focus has
    // just returned to its button.
    await page.keyboard.press("Enter");
    await library.getByRole("button", { name: "Import from computer" }).click();
    // The desktop side asks for files a moment after the press. Answering is possible only once
    // its question is open.
    await until(() => desk.openQuestions.length > 0);
    // None that somebody has added above: Orvel keeps each picture once.
    desk.answer(await Promise.all(["photo.jpg", "clip.mp4"].map(fixture)));
    await orvel.getByRole("button", { name: "Upload 2 files" }).click();
    await orvel.getByText("2 files uploaded to your library.").waitFor();
    await orvel.getByRole("link", { name: "photo", exact: true }).first().waitFor();

    // Another name is shown there, too, though its page stays.
    await expect.poll(() => orvel.getByRole("img", { name: "Ines Okafor" }).count()).toBeGreaterThan(0);
    await home.page.bringToFront();
    await home.page.getByRole("button", { name: "Open account menu" }).click();
    await home.page.getByRole("menuitem", { name: "Account" }).click();
    // Only the first name is replaced, so `Ines Okafor` turns into `Ida Okafor`.
    await home.page.getByLabel("First name").fill("Ida");
    await home.page.getByRole("button", { name: "Save changes" }).click();
    await page.bringToFront();
    await orvel.getByRole("img", { name: "Ida Okafor" }).first().waitFor();
  },
  accounts.serve,
);
