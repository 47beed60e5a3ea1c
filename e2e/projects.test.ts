/*
 * Takes a project through its life on the dashboard and in the editor, once mainly with the
 * pointer and once with keys alone, and checks that a project survives a page that ends early.
 * Drawings are judged by brightness, read from the canvas or from the card's picture, and controls
 * by the names in the accessibility tree. `editorIsReady` stands between opening a project and
 * working in it.
 */
import { expect } from "vitest";
import { type Person, road } from "./driver";

/** Pixels of a picture on the page, shrunk to one line of brightness values. */
const brightness = (person: Person, selector: string) =>
  person.page.evaluate(async (selector) => {
    const picture = document.querySelector<HTMLImageElement>(selector)!;
    // Drawing a picture that isn't decoded yet could leave the canvas empty.
    await picture.decode();
    const canvas = new OffscreenCanvas(16, 9);
    const context = canvas.getContext("2d")!;
    context.drawImage(picture, 0, 0, 16, 9);
    // Each pixel has four bytes, red first. Keeping every fourth one leaves 144 red values for 16
    // by 9 pixels, row by row, which is enough to tell bright from dark.
    return [...context.getImageData(0, 0, 16, 9).data].filter((_, at) => at % 4 === 0);
  }, selector);

/**
 * Waits for the canvas first, because `hidden` also holds for a status that hasn't appeared at
 * all.
 */
const editorIsReady = async ({ page }: Person) => {
  await page.getByLabel("Canvas").waitFor();
  await page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
};

/** The bright rectangle that was drawn in the middle of the canvas. */
const showsRectangle = (person: Person) =>
  expect.poll(async () => (await person.pixel(650, 280))[0]).toBeGreaterThan(150);

/** Roles that people act on. The accessibility tree must have words for each of them. */
const ACTED_ON = new Set([
  ...[
    "button",
    "link",
    "textbox",
    "searchbox",
    "combobox",
    "listbox",
    "checkbox",
    "radio",
    "switch",
    "slider",
  ],
  ...[
    "menuitem",
    "menuitemcheckbox",
    "menuitemradio",
    "tab",
    "option",
    "spinbutton",
    "dialog",
    "alertdialog",
  ],
]);

async function controlsWithoutName({ page }: Person): Promise<string[]> {
  // Reads the tree through the DevTools protocol, so this works in Chromium only.
  const session = await page.context().newCDPSession(page);
  const { nodes } = await session.send("Accessibility.getFullAXTree");
  const nameless = nodes.filter(
    ({ ignored, role, name }) => !ignored && ACTED_ON.has(role?.value) && !String(name?.value ?? "").trim(),
  );
  const described = nameless.map(async ({ backendDOMNodeId }) => {
    const { outerHTML } = await session.send("DOM.getOuterHTML", { backendNodeId: backendDOMNodeId });
    // Cut short, so that a failing comparison shows which element it is without printing its whole
    // content.
    return outerHTML.slice(0, 200);
  });
  return Promise.all(described);
}

road("a new person makes a project, finds it again, copies it and deletes it", async (person) => {
  const { page } = person;
  await person.open();
  expect(await controlsWithoutName(person)).toEqual([]);
  await person.press(page.getByRole("button", { name: "Create a project" }));
  await editorIsReady(person);
  expect(await controlsWithoutName(person)).toEqual([]);

  await person.press(page.getByLabel("Project name"));
  await person.type("Harbour lights");
  await person.keys("Enter", "r");
  await person.drag([
    { x: 500, y: 180 },
    { x: 800, y: 380 },
  ]);
  await showsRectangle(person);

  // The card shows the film, even when its person looked elsewhere last.
  await person.wheel({ x: 650, y: 280 }, 0, 2000);
  await person.press(page.getByRole("button", { name: "Open Studio menu" }));
  await page.getByRole("menuitem", { name: "Go to dashboard" }).click();
  // `exact` is needed once the copy exists: `Open Harbour lights` is also the beginning of the
  // copy's name, and a locator that fits two elements fails when it is pressed.
  const card = page.getByRole("button", { name: "Open Harbour lights", exact: true });
  await card.locator("img").waitFor();
  // The bright rectangle stands in the middle of the dark canvas.
  const contrast = async () => {
    const picture = await brightness(person, "img");
    // Row 4, column 8 is index 72, the middle of the 16 by 9 picture. Index 0 is its top left
    // corner, where only the canvas shows.
    return picture[4 * 16 + 8]! - picture[0]!;
  };
  await expect.poll(contrast).toBeGreaterThan(100);

  await person.press(card, { button: "right" });
  await page.getByRole("menuitem", { name: "Duplicate" }).click();
  const copy = page.getByRole("button", { name: "Open Harbour lights (Copy)" });
  await copy.waitFor();
  await person.press(card, { button: "right" });
  await page.getByRole("menuitem", { name: "Delete" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
  await card.waitFor({ state: "detached" });

  // The copy must come back from what was stored, and on its own, as the original is already
  // deleted.
  await page.reload();
  await person.press(copy);
  await editorIsReady(person);
  expect(await page.getByLabel("Project name").inputValue()).toBe("Harbour lights (Copy)");
  await person.keys("Control+1");
  await showsRectangle(person);
});

road("the same by keyboard alone", async (person) => {
  const { page } = person;
  /** Walks on with Tab until something of that name has the focus. */
  const reach = async (name: RegExp) => {
    // The limit turns a control that can't be reached into an error that names it, instead of
    // endless tabbing.
    for (let step = 0; step < 150; step++) {
      await page.keyboard.press("Tab");
      const focused = await page.evaluate(() => {
        const element = document.activeElement;
        // An empty label falls through to the text. With nothing focused, the active element is
        // the body with the text of the whole page, so the patterns are anchored at both ends to
        // match one control only.
        return element?.ariaLabel || element?.textContent || "";
      });
      if (name.test(focused)) return;
    }
    throw new Error(`No way to ${name} with the Tab key`);
  };
  await person.open();
  await page.getByText("Create a project").waitFor();
  await reach(/^Create a project$/);
  await person.keys("Enter");
  await editorIsReady(person);
  await reach(/^Project name$/);
  await person.type("By hand");
  await person.keys("Enter");
  await reach(/^Create the first scene$/);
  await person.keys("Enter");
  await page.getByRole("button", { name: "Create the first scene" }).waitFor({ state: "detached" });
  await reach(/^Open Studio menu$/);
  await person.keys("Enter");
  await page.getByRole("menuitem", { name: "Go to dashboard" }).waitFor();
  // Enter goes out without an arrow key, so `Go to dashboard` must be the focused item when the
  // menu opens.
  await person.keys("Enter");

  await page.getByRole("button", { name: "Open By hand" }).waitFor();
  const choose = async (action: string) => {
    await reach(/^Actions for By hand$/);
    await person.keys("Enter");
    const item = page.getByRole("menuitem", { name: action });
    await item.waitFor();
    // Looks before each step, so an item that has the focus from the start takes no arrow key.
    while (!(await item.evaluate((element) => element === document.activeElement)))
      await person.keys("ArrowDown");
    await person.keys("Enter");
  };
  await choose("Rename");
  await page.getByLabel("Project name").waitFor();
  // Keys go to whatever has the focus, so typing has to wait until the field has it, not just
  // until it is visible.
  await page.waitForFunction(() => document.activeElement?.ariaLabel === "Project name");
  await person.type("Still by hand");
  // Escape gives up the new name. The card must still be called `By hand`, which the next `choose`
  // also relies on.
  await person.keys("Escape");
  await page.getByRole("button", { name: "Open By hand" }).waitFor();
  await choose("Delete");
  await page.getByRole("alertdialog").waitFor();
  await reach(/^Delete$/);
  await person.keys("Enter");
  await page.getByText("Create a project").waitFor();
});

road("a project is in the list though its page ended with the first shape", async (person) => {
  await person.open();
  await person.startProject();
  await person.drawSquare(400, 200);
  // Follows the first shape directly, with no wait for a sign that it was saved.
  await person.open();
  await person.page.getByRole("button", { name: /^Open / }).waitFor();
});
