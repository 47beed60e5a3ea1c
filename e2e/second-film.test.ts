/*
 * Builds a small film from templates, photos, music and a video, changes it on two devices while
 * one is offline, and exports it as MP4 and GIF. One sequence serves both tests, with a Place that
 * stands for the browser or the desktop in entering a project, choosing files and saving them.
 * Each editor measures its canvas once and turns points of the film into points on the screen, so
 * drawing, comparing and exporting all refer to the same coordinates. The rectangles added on
 * either side prove the merge first on both screens and then in the exported pictures.
 */
import { expect, test } from "vitest";
import { forgetRefusals, signIn, signUp, withAccounts } from "./accounts";
import { desktopRoad } from "./desktop-driver";
import { lookAround, type Person } from "./driver";
import {
  chooseGif,
  filmsAtDesk,
  filmsInBrowser,
  LONGEST_EXPORT_MS,
  lastPicture,
  type Place,
  readFilm,
} from "./films";
import { fixture } from "./fixtures.mjs";

const accounts = withAccounts();
const PASSWORD = "a long password";
/** A busy machine without a graphics card draws a phone for many seconds. */
const SLOW_MS = 120_000;

/** Devices are slow to draw without a graphics card, so the film is small and has few pictures. */
const FILM = { width: 270, height: 360, rate: 5 };
/** What each device adds, as points of the film. */
const [ADDED_HERE, ADDED_THERE] = [
  { x: 150, y: 20, colour: "0000FF" },
  { x: 210, y: 20, colour: "FF0000" },
];
/**
 * The card is dropped here, and its colour is looked for at the same point in the exports.
 */
const CARD = { x: 60, y: 60 };
/** A flat one: without a graphics card those in space are drawn for many seconds. */
const PHONE = { name: "iPhone 17 Flat 01", x: 125, y: 170, width: 135, height: 180 };

/** What the editor's parts are called, and where they are. */
async function editorOf(person: Person) {
  const { page } = person;
  const canvas = page.getByLabel("Canvas", { exact: true });
  await canvas.waitFor();
  // Measured once, so the points below hold while the canvas keeps its place and size.
  const { x, y, width, height } = (await canvas.boundingBox())!;
  const properties = page.getByRole("complementary", { name: "Properties" });
  const middle = { x: x + width / 2, y: y + height / 2 };
  // A canvas 450 high leaves 270 for a film of 360, a scale of 0.75. One 720 high would allow 1.5,
  // but the view is not enlarged beyond 1.
  const scale = Math.min(1, (height - 180) / FILM.height);
  const dialog = page.getByRole("dialog");
  // Enter follows each value, so that one field is settled before the next is filled. Effects pass
  // their dialog as the panel, since their fields are there.
  const write = async (values: Record<string, string | number>, panel = properties) => {
    for (const [label, value] of Object.entries(values)) {
      const field = panel.getByRole("textbox", { name: label, exact: true }).first();
      await field.fill(`${value}`);
      await field.press("Enter");
    }
  };
  return {
    person,
    page,
    properties,
    dialog,
    layer: (name: string) =>
      page.getByRole("region", { name: "Layers" }).getByText(name, { exact: true }).first(),
    async media(name: string) {
      const tile = page.getByRole("region", { name: "Project media" }).getByText(name, { exact: true });
      // A drag needs a point on the screen, which a tile further down the list would not have.
      await tile.scrollIntoViewIfNeeded();
      return tile;
    },
    // Counts in screen pixels whatever the zoom, unlike `inFilm`, which scales. At scale 1 the
    // film's corner 0, 0 lies 135 left of the middle and 222 above it.
    fromMiddle: (right: number, down: number) => ({ x: middle.x + right, y: middle.y + down }),
    /** A point of the film, when the view is fitted to it. */
    inFilm: ({ x, y }: { x: number; y: number }) => ({
      x: middle.x + (x - FILM.width / 2) * scale,
      // The tools below take more room than the name above.
      y: middle.y - 42 + (y - FILM.height / 2) * scale,
    }),
    write,
    /** The tile of a template. */
    async template(folders: RegExp[], name: string) {
      await page.getByRole("tab", { name: "Templates" }).click();
      const top = page.getByRole("button", { name: "All templates" });
      // An earlier call may have left a folder open, and the path of folders starts at the top.
      if (await top.isVisible()) await top.click();
      for (const folder of folders) await page.getByRole("button", { name: folder }).first().click();
      const tile = page.getByRole("button", { name, exact: true });
      await tile.scrollIntoViewIfNeeded();
      return tile;
    },
    async addEffect(name: string, values: Record<string, number> = {}) {
      await properties.getByRole("button", { name: "Add effect" }).click();
      await dialog.getByRole("button", { name, exact: true }).click();
      await properties.getByText(name, { exact: true }).first().waitFor();
      await write(values, dialog);
      await dialog.getByRole("button", { name: "Close" }).click();
    },
  };
}
type Editor = Awaited<ReturnType<typeof editorOf>>;

async function drawFilm(editor: Editor, place: Place) {
  const { person, page, properties, dialog, layer, media, fromMiddle, inFilm } = editor;
  const { write, template, addEffect } = editor;
  // Takes the action that asks for files as a function, because the chooser has to be awaited
  // around it, and this differs between browser and desktop.
  const importFiles = async (ask: () => Promise<void>, ...names: string[]) =>
    place.chooseFiles(person, ask, await Promise.all(names.map(fixture)));
  await page.getByLabel("Project name").fill("Second film");
  await person.keys("Enter");

  // Words that move, and a template with photos, which shows the words, too.
  await (await template([/^Type/], "Make good work")).click();
  await layer("work.").waitFor();
  await person.press(fromMiddle(-350, 180));
  await (await template([/^Cards/], "Carousel 01")).click();
  await properties.getByRole("button", { name: "Add media" }).click();
  const pick = dialog.getByRole("button", { name: "Import from computer" });
  await importFiles(() => pick.click(), "photo.jpg", "picture.png");
  await properties.getByText("picture.png").waitFor();
  await properties.getByRole("button", { name: "More ways to add" }).click();
  await page.getByRole("menuitem", { name: "Use a scene" }).click();
  await page.getByRole("menuitem", { name: "Make good work" }).click();

  // Beside it the film, which takes it in. There it gets a look.
  await person.keys("f");
  await person.drag([fromMiddle(200, -100), fromMiddle(260, -20)]);
  // The length of 1 is what the exports are measured against at the end, as one second.
  await write({ Width: FILM.width, Height: FILM.height, Length: 1 });
  await properties.getByRole("button", { name: "Frame rate" }).click();
  await page.getByRole("option", { name: "Custom" }).click();
  await write({ "Frames per second": FILM.rate });
  await person.drag([fromMiddle(0, 0), fromMiddle(100, -60), fromMiddle(220, -70)]);
  await layer("Carousel 01").waitFor();
  // With the film's own size and position 0, 0 the carousel fills it as a background for what
  // follows.
  await write({ Width: FILM.width, Height: FILM.height, "Position X": 0, "Position Y": 0 });
  await addEffect("Print look");
  // Fits the view again, which the points from `inFilm` rely on.
  await person.keys("Control+1");

  // A bento grid, a tilted card and music.
  await person.drag([await template([/^Picture walls/], "Bento 01 — fade"), fromMiddle(0, 0)]);
  await layer("Bento 01 — fade").waitFor();
  // Covers the film from 10 to 120 across and from 200 down to 350, left of the phone, which
  // starts at 125. The points whose colours are compared lie higher up.
  await write({ Width: 110, Height: 150, "Position X": 10, "Position Y": 200 });
  await page.getByRole("tab", { name: "Media" }).click();
  await page.getByRole("button", { name: "Add media" }).first().click();
  const importing = page.getByRole("menuitem", { name: "Import media" });
  const files = ["card.png", "pulses.wav", "upright.mp4"];
  await importFiles(() => importing.click(), ...files);
  // Each that comes moves the others.
  for (const file of files) await media(file);
  // The card is dropped beside the film first, where it gets its tilt, and is then dragged in from
  // that same point.
  await person.drag([await media("card.png"), fromMiddle(250, 0)]);
  await addEffect("3D transform", { "Rotate Y": 30 });
  await person.drag([fromMiddle(250, 0), fromMiddle(150, 0), inFilm(CARD)]);
  await layer("card.png").waitFor();
  const timeline = (await page.getByRole("region", { name: "Timeline" }).boundingBox())!;
  await person.drag([
    await media("pulses.wav"),
    { x: timeline.x + 10, y: timeline.y + timeline.height - 20 },
  ]);
  await layer("pulses.wav").waitFor();

  // A phone that shows a video.
  await person.drag([await template([/^Devices/, /^iPhone 17 Pro/], PHONE.name), fromMiddle(0, 0)]);
  await layer(PHONE.name).waitFor();
  const { x, y, width, height } = PHONE;
  await write({ Width: width, Height: height, "Position X": x, "Position Y": y });
  await properties.getByRole("button", { name: "Replace", exact: true }).click();
  await dialog.getByText("upright.mp4").click();
  await properties.getByText("upright.mp4").waitFor();
  await person.keys("Control+1");
}

/**
 * Draws 40 by 30 points around the given one. The two rectangles reach from 130 to 170 and from
 * 190 to 230 across, so neither hides the other's middle.
 */
async function addRectangle({ person, inFilm, write }: Editor, { x, y, colour }: typeof ADDED_HERE) {
  await person.keys("r");
  await person.drag([inFilm({ x: x - 20, y: y - 15 }), inFilm({ x: x + 20, y: y + 15 })]);
  await write({ Color: colour });
  await person.keys("Escape", "Escape");
}

/** Looks at the page again, as after using another one, until it shows what was added. */
const sees = ({ person, inFilm }: Editor, { colour, ...place }: typeof ADDED_HERE) => {
  const point = inFilm(place);
  const look = async () => {
    await person.page.evaluate(() => dispatchEvent(new Event("focus")));
    // A failed reading gives an empty text, which matches no colour, so the poll goes on instead
    // of ending the test.
    const pixel = await person.pixel(point.x, point.y).catch(() => []);
    // Red, green and blue become text like that of the constants: 0, 0, 255 gives "0000FF".
    return Buffer.from(pixel.slice(0, 3)).toString("hex").toUpperCase();
  };
  return expect.poll(look, { timeout: SLOW_MS, interval: 250 }).toBe(colour);
};

/** Opens the project at another device, goes on there without a connection, and comes back. */
async function workOnBoth(here: Editor, other: Person, email: string) {
  await other.open();
  await signIn(other, email, PASSWORD);
  // The other device can open only what has reached the service, so the last save has to be
  // through.
  await here.page.getByText("Saving").waitFor({ state: "hidden" });
  const card = other.page.getByRole("button", { name: "Open Second film" });
  // Each try loads the page anew and gives the card three seconds. A timeout counts as a failed
  // try, and success gives undefined, which is what the poll waits for.
  await expect
    .poll(() => other.open().then(() => card.waitFor({ timeout: 3000 })), { timeout: SLOW_MS })
    .toBe(undefined);
  await card.click();
  const there = await editorOf(other);
  await there.layer(PHONE.name).waitFor();
  await other.keys("Control+1");
  // The film on the phone has to be there by then.
  const phone = there.inFilm({ x: PHONE.x + PHONE.width / 2, y: PHONE.y + PHONE.height / 2 });
  // The brightest channel tells a drawn picture from a black screen without depending on its exact
  // colours.
  const brightness = async () => Math.max(...(await other.pixel(phone.x, phone.y)).slice(0, 3));
  await expect.poll(brightness, { timeout: SLOW_MS, interval: 250 }).toBeGreaterThan(50);
  await other.goOffline();
  // Both add something to the same state while they cannot hear of each other. Once the connection
  // is back, both editors have to show both rectangles, so neither change may replace the other.
  await addRectangle(there, ADDED_THERE);
  await addRectangle(here, ADDED_HERE);
  await other.page.context().setOffline(false);
  for (const editor of [there, here])
    for (const added of [ADDED_HERE, ADDED_THERE]) await sees(editor, added);
  for (const person of [other, here.person]) forgetRefusals(person);
}

async function takeHome({ person, page, inFilm }: Editor, place: Place) {
  const exported = async (start: () => Promise<void>) => {
    const path = await place.save(person, start);
    // The picture is read after the last dialog has gone, which marks the end of the export.
    await expect.poll(() => page.getByRole("dialog").count(), { timeout: LONGEST_EXPORT_MS }).toBe(0);
    const picture = lastPicture(path);
    // Four bytes for each pixel, 388,800 in total. This also proves the size of the film, on which
    // the offsets below depend.
    expect(picture.length).toBe(FILM.width * FILM.height * 4);
    // The point 150, 20 starts at byte (20 * 270 + 150) * 4 = 22,200; the fourth byte is left out.
    const at = (x: number, y: number) => [...picture.subarray((y * FILM.width + x) * 4).subarray(0, 3)];
    for (const { x, y, colour } of [ADDED_HERE, ADDED_THERE, { ...CARD, colour: "FFD700" }]) {
      // Compression shifts colours, so each channel may be off by up to 39: a full blue of 255
      // passes from 216 on.
      for (const [channel, value] of Buffer.from(colour, "hex").entries())
        expect(Math.abs(at(x, y)[channel]! - value), `${colour} in ${path}`).toBeLessThan(40);
    }
    expect(Math.max(...at(PHONE.x + PHONE.width / 2, PHONE.y + PHONE.height / 2))).toBeGreaterThan(50);
    return readFilm(path);
  };
  // The name above the frame picks it.
  const corner = inFilm({ x: 0, y: 0 });
  await person.press({ x: corner.x + 34, y: corner.y - 14 });
  const mp4 = await exported(() => person.keys("Control+e"));
  expect(mp4.codecs).toEqual(["aac", "h264"]);
  // One decimal place means less than 0.05 seconds from 1.
  expect(mp4.seconds).toBeCloseTo(1, 1);

  // The choice of GIF is made first and gives back the function that starts the export, so
  // `exported` can treat both formats alike.
  const gif = await exported(await chooseGif(person));
  expect(gif.codecs).toEqual(["gif"]);
  expect(gif.seconds).toBeCloseTo(1, 1);
}

async function makeSecondFilm(home: Person, other: Person, place: Place, email: string) {
  for (const { page } of [home, other]) page.setDefaultTimeout(SLOW_MS);
  // The account has to exist before the other device signs in with the same address.
  await signUp(home, email, PASSWORD);
  const here = await editorOf(
    await place.enter(() => home.page.getByRole("button", { name: "Create a project" }).click()),
  );
  // The project may open in a page other than home's, which would not have the long timeout set
  // above.
  here.page.setDefaultTimeout(SLOW_MS);
  await drawFilm(here, place);
  await workOnBoth(here, other, email);
  await takeHome(here, place);
}

test("someone makes a film of templates in a browser, goes on offline at another device, and takes it home", async () => {
  const [person, other] = [await accounts.openBrowser(), await accounts.openBrowser()];
  await lookAround([other, person], async () => {
    const place = await filmsInBrowser(person);
    await person.open();
    await makeSecondFilm(person, other, place, "ines@nordlys.example");
  });
});

// Runs the same steps with the desktop's Place; the second device stays a browser, so the project
// has to pass between the two kinds of application.
desktopRoad(
  "the same in the desktop application, with a browser as the other device",
  async (person) => {
    const other = await accounts.openBrowser();
    await lookAround([other], () =>
      makeSecondFilm(person.home, other, filmsAtDesk(person), "teo@nordlys.example"),
    );
  },
  accounts.serve,
);
