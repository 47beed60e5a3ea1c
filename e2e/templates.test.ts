/*
 * Walks through what somebody does with templates: placing, filling, changing, undoing, animating
 * and coming back, with and without a connection. Most roads start with fillCarousel, which places
 * Carousel 01 and adds pictures of one plain colour each. As each picture has its own colour, a
 * single pixel tells which one lies at a place, and shows waits until that pixel fits. The colour
 * expected after a step thus stands for the order, size or visibility of the pictures.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect } from "vitest";
import { forgetRefusals } from "./accounts";
import { Person, road } from "./driver";

const folder = mkdtempSync(join(tmpdir(), "velk-templates-"));
afterAll(() => rmSync(folder, { recursive: true }));

/** A picture of one colour. */
function picture(colour: string): string {
  // The colour is also the file's name, by which the rows in the panel are found later. Asking for
  // the same colour twice writes the same file again.
  const path = join(folder, `${colour}.svg`);
  const area = 'width="400" height="500"';
  writeFileSync(
    path,
    `<svg xmlns="http://www.w3.org/2000/svg" ${area}><rect ${area} fill="${colour}"/></svg>`,
  );
  return path;
}

/** The middle of the placed frame, and a place in its card beneath. */
const [MIDDLE, BELOW] = [
  { x: 640, y: 250 },
  { x: 640, y: 380 },
];
const [GREY, BLUE, GOLD] = ["214,214,214", "0,0,255", "255,215,0"];

async function shows(person: Person, place: { x: number; y: number }, colour: string) {
  // The fourth number, the opacity, is left out: 0, 0, 255, 255 becomes "0,0,255", the form in
  // which the colours above are written.
  const read = async () => (await person.pixel(place.x, place.y)).slice(0, 3).join();
  await expect.poll(read).toBe(colour);
}

/** Places Carousel 01 in a new project and fills it. Answers the panel of its settings. */
async function fillCarousel(person: Person, colours: string[], from: "panel" | "dashboard" = "panel") {
  const { page } = person;
  // The browser's own dialog can't be answered from here.
  await page.addInitScript(() => void Reflect.deleteProperty(window, "showOpenFilePicker"));
  await person.open("/");
  if (from === "dashboard") {
    await page.getByRole("button", { name: "Preview template Carousel 01" }).click();
    await page.getByRole("button", { name: "Use in new project" }).click();
  } else {
    await person.press(page.getByRole("button", { name: "Create a project" }));
    await page.getByRole("tab", { name: "Templates" }).click();
    await page.getByRole("button", { name: "Cards" }).click();
    await page.getByRole("button", { name: "Carousel 01" }).click();
  }
  // Grey is the template without pictures. Waiting for it makes sure that it is placed before
  // files are added.
  await shows(person, { x: 600, y: 200 }, GREY);
  const properties = page.getByRole("complementary", { name: "Properties" });
  // The wait begins before the clicks, as the event would be missed if the dialog opened first.
  const choice = page.waitForEvent("filechooser");
  await properties.getByRole("button", { name: "Add media" }).click();
  await page.getByRole("button", { name: "Import from computer" }).click();
  // The order decides what is seen: of red, blue and gold, blue comes to the middle and gold
  // beneath it.
  await (await choice).setFiles(colours.map(picture));
  return properties;
}

road(
  "someone fills a template with pictures, changes it, takes that back and finds it again",
  async (person) => {
    const { page } = person;
    const properties = await fillCarousel(person, ["red", "blue", "gold"]);
    await shows(person, MIDDLE, BLUE);
    await shows(person, BELOW, GOLD);

    // Pressing its pictures leads to the same settings.
    await person.press(MIDDLE);
    const size = properties.getByRole("textbox", { name: "Plane size" }).first();
    // At this size the blue picture also covers the place beneath, where gold was before.
    await size.fill("1300");
    await size.press("Enter");
    // The middle picture stays where it is.
    await shows(person, BELOW, BLUE);
    await page.getByRole("button", { name: "Carousel 02" }).click();
    await page.getByRole("region", { name: "Layers" }).getByText("Carousel 02").waitFor();
    await person.press({ x: 900, y: 60 });
    // This takes back the change to Carousel 02 but not the size, so blue still reaches down. The
    // next one takes back the size, and gold returns.
    await person.keys("Control+z");
    await shows(person, BELOW, BLUE);
    await person.keys("Control+z");
    await shows(person, BELOW, GOLD);

    await person.comeBack();
    await shows(person, BELOW, GOLD);
  },
);

road("what was just changed of a template is there after the page has died", async (person) => {
  const { page } = person;
  const properties = await fillCarousel(person, ["red", "blue", "gold"]);
  await shows(person, BELOW, GOLD);
  const size = properties.getByRole("textbox", { name: "Plane size" }).first();
  await size.fill("1300");
  await size.press("Enter");
  const died = page.waitForEvent("crash");
  // The page dies during this navigation, so the promise may fail and isn't awaited. The wait for
  // the crash was begun one line earlier, so it can't come too late.
  page.goto("chrome://crash").catch(() => {});
  await died;

  const again = new Person(await page.context().newPage(), person.origin);
  await again.open("/");
  // The account menu's button also begins with "Open" and is left out by the pattern, so what
  // remains is the project's card.
  await again.press(again.page.getByRole("main").getByRole("button", { name: /^Open (?!account menu)/ }));
  // Blue beneath means that the size of 1300 was kept. With the earlier size gold would be here.
  await shows(again, BELOW, BLUE);
  expect(again.errors).toEqual([]);
});

road(
  "someone chooses a template on the dashboard, and reorders, hides, replaces and fades its pictures",
  async (person) => {
    const { page } = person;
    const properties = await fillCarousel(person, ["red", "blue", "gold"], "dashboard");
    await shows(person, MIDDLE, BLUE);
    const row = (name: string) => properties.getByRole("listitem").filter({ hasText: name });
    const undoTo = async (colour: string) => {
      await person.keys("Control+z");
      await shows(person, MIDDLE, colour);
    };

    const { x = 0, y = 0, height = 0 } = (await row("gold").boundingBox()) ?? {};
    // Dropping blue at the lower edge of gold's row makes the order red, gold, blue, so gold moves
    // to the middle.
    await person.drag([row("blue"), { x: x + 150, y: y + height }]);
    await shows(person, MIDDLE, GOLD);
    // With gold hidden, red and blue are left, and the second of two lies in the middle. The two
    // steps back then return the file first and the order after it.
    await row("gold").click({ button: "right" });
    await page.getByRole("menuitem", { name: "Hide file" }).click();
    await shows(person, MIDDLE, BLUE);
    await undoTo(GOLD);
    await undoTo(BLUE);
    await row("blue").click();
    await person.keys("Backspace");
    await shows(person, MIDDLE, GOLD);
    await undoTo(BLUE);

    // Dropped onto a picture, the file takes that picture's place and isn't added to the row. The
    // colour called lime is 0, 255, 0.
    await person.dropFiles(MIDDLE, [picture("lime")], { "lime.svg": "image/svg+xml" });
    await shows(person, MIDDLE, "0,255,0");
    await undoTo(BLUE);

    await person.press(MIDDLE, { count: 2 });
    // The template's own fill has an opacity, too, which shows until then.
    await properties.getByText("Adjust file").waitFor();
    const opacity = properties.getByRole("textbox", { name: "Opacity" });
    await opacity.fill("50");
    await opacity.press("Enter");
    // Half of blue over black: 255 × 0.5 = 127.5, rounded to 128.
    await shows(person, MIDDLE, "0,0,128");
    await undoTo(BLUE);
    await properties.getByRole("button", { name: "Back to the template" }).click();
    await row("blue").waitFor();
  },
);

road("Backspace in the lists and panels around a template never deletes it", async (person) => {
  const { page } = person;
  const properties = await fillCarousel(person, ["red", "blue"]);
  await shows(person, MIDDLE, BLUE);
  await properties.getByRole("button", { name: "Clear all" }).click();
  await shows(person, { x: 600, y: 200 }, GREY);
  // The last press was on a button in the panel, so these keys must not reach the template on the
  // canvas. Grey further down shows that it is still there, though empty.
  await person.keys("Backspace", "Delete");
  await page.getByRole("textbox", { name: "Search templates" }).click();
  await person.keys("Escape", "Backspace", "Backspace", "Backspace");
  await page.getByRole("button", { name: "Picture walls" }).waitFor();
  await shows(person, { x: 600, y: 200 }, GREY);
  // A single step back returns the pictures, so none of the keys pressed since has left a step of
  // its own.
  await person.keys("Control+z");
  await shows(person, MIDDLE, BLUE);
  await properties.getByRole("textbox", { name: "Gap" }).fill("200");
  await person.keys("Enter");
  const reset = properties.getByRole("button", { name: "Reset all values" });
  await reset.click();
  // The button can't be pressed once no value differs from the template's own, which shows that
  // the gap is back.
  await expect.poll(() => reset.isDisabled()).toBe(true);
});

road(
  "someone finds a template by its name, drags it onto the canvas and animates one of its settings",
  async (person) => {
    const { page } = person;
    await person.open("/");
    await person.press(page.getByRole("button", { name: "Create a project" }));
    await page.getByRole("tab", { name: "Templates" }).click();
    const panel = page.getByRole("region", { name: "Templates", exact: true });
    await panel.waitFor();
    await person.keys("Control+k");
    // The search finds "Flicker 03" though the zero is missing.
    await person.type("flicker 3");
    await panel.getByRole("button", { name: "Flicker 03" }).hover();
    await panel.getByRole("button", { name: "Add to favourites" }).click();
    await person.keys("Escape");
    await panel.getByRole("button", { name: "Favourites" }).click();
    await person.drag([panel.getByRole("button", { name: "Flicker 03" }), MIDDLE]);

    const properties = page.getByRole("complementary", { name: "Properties" });
    const corners = properties.getByRole("textbox", { name: "Corners" });
    // The text box is only part of the slider, so this climbs to the element around it, which can
    // be dragged and also holds the keyframe button.
    const field = corners.locator("xpath=ancestor::*[@data-slot='slider-field']");
    const box = (await field.boundingBox())!;
    // The last 30 pixels of the width are left out. For a field that begins at 1000 and is 230
    // wide, a share of 0.5 gives 1000 + 0.5 × 200 = 1100.
    const at = (share: number) => ({ x: box.x + share * (box.width - 30), y: box.y + box.height / 2 });
    // The pointer goes to and fro in one drag, which must count as one step when it is taken back.
    await person.drag([at(0.1), at(0.5), at(0.3), at(0.6)]);
    const dragged = await corners.inputValue();
    await field.getByRole("button", { name: "Add keyframe" }).click();
    const layers = page.getByRole("region", { name: "Layers" });
    await layers.getByText("Corners").waitFor();
    await page.mouse.move(640, 40);
    // Three steps are taken back one by one: first the keyframe, which leaves the dragged value
    // alone, then the drag, and last the placing of the template, with which its settings vanish.
    await person.keys("Control+z");
    await expect.poll(() => layers.getByText("Corners").count()).toBe(0);
    expect(await corners.inputValue()).toBe(dragged);
    await person.keys("Control+z");
    await expect.poll(() => corners.inputValue()).not.toBe(dragged);
    await person.keys("Control+z");
    await expect.poll(() => properties.getByRole("textbox", { name: "Corners" }).count()).toBe(0);

    // In the panel the key leads back to all templates.
    await panel.getByRole("button", { name: "Flicker 03" }).focus();
    await person.keys("Backspace");
    await panel.getByRole("button", { name: "Picture walls" }).waitFor();

    // The next project opens with the same panel.
    await person.comeBack();
    await panel.getByRole("button", { name: "Picture walls" }).waitFor();
  },
);

road("someone draws a scene over to a template, which shows it live, also after a reload", async (person) => {
  const { page } = person;
  await fillCarousel(person, ["blue"]);
  await shows(person, MIDDLE, BLUE);
  await person.keys("f");
  await person.drag([
    { x: 280, y: 80 },
    { x: 400, y: 200 },
  ]);
  // The frame ends at 400 and reaches from 80 to 200, so this point lies 22 to the right of its
  // edge at half its height, (80 + 200) / 2 = 140.
  const port = { x: 422, y: 140 };
  await person.drag([port, { x: 500, y: 180 }, MIDDLE]);
  // The scene is still empty and shows black where the blue picture was, so the connection works
  // before anything is drawn.
  await shows(person, MIDDLE, "0,0,0");
  await person.keys("r");
  // This lies inside the scene's frame, not on the template. The middle turns light only because
  // the template shows the scene as it changes.
  await person.drag([
    { x: 290, y: 90 },
    { x: 390, y: 190 },
  ]);
  await shows(person, MIDDLE, "224,224,224");
  // The first takes back the rectangle and the second the connection, so the template's own
  // picture returns. Both are then done again in the same order.
  await person.keys("Control+z", "Control+z");
  await shows(person, MIDDLE, BLUE);
  await person.keys("Control+Shift+z", "Control+Shift+z");
  await shows(person, MIDDLE, "224,224,224");
  await page.reload();
  await shows(person, MIDDLE, "224,224,224");
});

road(
  "someone without a connection sees the templates and places a device that was never shown before",
  async (person) => {
    const { page } = person;
    // The last of 900 files that are fetched one by one once the editor stands.
    const all = page.waitForResponse(/velk\/templates\/wipe-04/, { timeout: 600_000 });
    await person.open("/");
    await person.press(page.getByRole("button", { name: "Create a project" }));
    // A response is there as soon as its headers are, so the body is waited for too before the
    // connection is cut.
    await (await all).finished();
    await page.context().setOffline(true);
    await page.getByRole("tab", { name: "Templates" }).click();
    await page.getByRole("textbox", { name: "Search templates" }).fill("iPhone Flat 02");
    const card = page.getByRole("button", { name: "iPhone Flat 02", exact: true });
    const picture = card.locator("img");
    // An image that hasn't loaded has a natural width of 0, so more than that proves a picture and
    // not just its element.
    await expect
      .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
      .toBeGreaterThan(0);
    await card.click();
    await shows(person, { x: 640, y: 120 }, "216,216,216");
    forgetRefusals(person);
  },
  { fetchesAhead: true },
);

road(
  "a template in space whose drawing couldn't be loaded shows once there is a connection again",
  async (person) => {
    const { page } = person;
    const context = page.context();
    await person.open("/");
    await person.press(page.getByRole("button", { name: "Create a project" }));
    await page.getByRole("tab", { name: "Templates" }).click();
    await page.getByRole("button", { name: "Orbits" }).click();
    // The connection goes at the very moment the drawing's code is asked for, so the template can
    // be placed but has nothing to draw with.
    await context.route("**/assets/view-*.js", async (route) => {
      await context.setOffline(true);
      await route.abort("internetdisconnected");
    });
    const cut = page.waitForEvent("requestfailed", (request) => request.url().includes("/view-"));
    await page.getByRole("button", { name: "Orbit 03", exact: true }).click();
    await cut;
    await shows(person, MIDDLE, "0,0,0");
    // The route has to go first, or the next attempt would cut the connection again.
    await context.unrouteAll();
    await context.setOffline(false);
    // Nothing is pressed in between, so the page has to try again by itself. Any strong red will
    // do, as black is what was there before.
    await expect.poll(async () => (await person.pixel(MIDDLE.x, MIDDLE.y))[0]).toBeGreaterThan(100);
    forgetRefusals(person);
    // Other files may have been on their way when the connection went.
    const rest = person.errors.filter(
      (text) => !text.includes("Failed to fetch dynamically imported module"),
    );
    // The list is emptied and filled again in place, so whoever holds this array sees only the
    // errors that remain.
    person.errors.splice(0, Infinity, ...rest);
  },
);
