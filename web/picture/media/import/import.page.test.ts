/*
 * Runs imports in a browser page: files, folders and addresses go in, and the tests look at the
 * assets, layers, stored files, undo steps and notices that come of them. Before each test a new
 * world and audio context are made and the list of notices is emptied. The browser's storage is
 * shared by all tests, so stored files are told apart by the project id that begins their names.
 * Tests that put folders or files of their own into the storage's root remove them at their end.
 */
import { loadTranscriptWords } from "@document/clips";
import { listFramePictures, loadPrimaryVideoTrack } from "@document/sources";
import { getMediaRootDirectory } from "@document/store";
import {
  appendChild,
  attachComponent,
  ChildOf,
  createEditorWorld,
  createEntity,
  createInertStore,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  type MediaFolder,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { CanvasSink } from "mediabunny";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { commands } from "vitest/browser";
import { CaptionStyle } from "../captions";
import { fixtureFile, pixelAt } from "../testing/fixtures";
import {
  createFolderTree,
  importMediaAsset,
  importMediaFiles,
  insertAssetIntoScene,
  layoutGridAround,
  openMediaFolder,
  placeAsset,
  readSvgSize,
  removeMediaAssets,
  replaceMediaFile,
  saveScriptAsset,
  updateAssetRecords,
  writeRestoredMediaFile,
} from ".";
import { storeAssetFile, writeFile } from "./files";
import { createAssetLayer } from "./insert";

let world: EditorWorld;
let audio: AudioContext;
/**
 * Titles of notices in the order in which they came. It is emptied in place, by its length,
 * because `tell` keeps pushing into this same array.
 */
const told: string[] = [];
const tell = (title: string) => told.push(title);
// All four kinds end in one list, so expecting an empty list means that nothing was said at all.
// Only the title is kept: the lines that importMediaFiles gives as a second argument are dropped
// here.
lendSlots(notices, { success: tell, info: tell, warning: tell, error: tell });

async function storedFiles(): Promise<string[]> {
  // The same folder into which storeAssetFile writes. Its names begin with the project id and a
  // hyphen, which is what the filter below relies on; another way of naming files there would make
  // this list empty, and tests that expect no files would pass without proving anything.
  const folder = await (await getMediaRootDirectory()).getDirectoryHandle("assets", { create: true });
  const names: string[] = [];
  for await (const name of folder.keys()) if (name.startsWith(`${world.projectId}-`)) names.push(name);
  return names;
}

/**
 * A small picture whose size of 40 by 30 differs from that of the fixture, so a test can tell by
 * the width which of the two an asset shows.
 */
function drawn(type: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(40, 30);
  canvas.getContext("2d")!.fillRect(0, 0, 40, 30);
  return canvas.convertToBlob({ type });
}

beforeEach(() => {
  told.length = 0;
  audio = new AudioContext();
  // The random id is what keeps files of earlier tests, which stay in storage, out of storedFiles.
  world = createEditorWorld(crypto.randomUUID(), audio, createInertStore());
});
// Closing gives the system's audio resources back; otherwise contexts would pile up with every
// test.
afterEach(() => audio.close());

describe("a file that is imported", () => {
  test("twice at once becomes one asset with one file", async () => {
    const file = await fixtureFile("picture.png", "image/png");
    // The second call starts before the first can have added its asset, so looking through the
    // assets that are already there wouldn't be enough to find the duplicate. `toBe` asks for the
    // very same record, not for an equal one.
    const [first, second] = await Promise.all([importMediaAsset(world, file), importMediaAsset(world, file)]);
    expect(second).toBe(first);
    expect(await importMediaAsset(world, file)).toBe(first);
    expect(first).toMatchObject({
      type: "IMAGE",
      width: 800,
      height: 600,
      hash: `picture.png-${file.size}-${file.lastModified}`,
    });
    expect([...world.assets.values()]).toEqual([first]);
    // One file only: the second call has left no copy of the bytes behind either.
    expect(await storedFiles()).toEqual([first.handle.name]);
  });

  test("isn't taken for another one with its name, size and time", async () => {
    // Every colour has seven characters, so the drawings agree in byte length as well as in name
    // and time. A hash made of just these three, as the picture in the test above has, would be
    // the same for all of them; only the content tells them apart.
    const logo = (colour: string) =>
      new File(
        [`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" fill="${colour}"/>`],
        "logo.svg",
        {
          type: "image/svg+xml",
          lastModified: 1_700_000_000_000,
        },
      );
    // The second and the fourth are equal, so four imports side by side must give three assets.
    const colours = ["#000000", "#ffffff", "#ff0000", "#ffffff"];
    const assets = await Promise.all(colours.map((colour) => importMediaAsset(world, logo(colour))));
    expect(assets[3]).toBe(assets[1]);
    expect(new Set(assets.map(({ hash }) => hash)).size).toBe(3);
    expect(world.assets.size).toBe(3);
    for (const [at, colour] of colours.entries()) {
      expect(await (await assets[at]!.handle.getFile()).text()).toContain(colour);
      // Coming again, each drawing has to find its own asset among three that share name, size and
      // time.
      expect(await importMediaAsset(world, logo(colour))).toBe(assets[at]);
    }
  });

  // A row names only the facts that matter for it, since toMatchObject lets the others be. `name2`
  // is the name that the asset bears when it isn't the file's own: the HEIC photo is kept as a
  // JPEG, and its ending follows.
  test.each([
    { name: "frames.mp4", type: "VIDEO", width: 320, height: 180, frameRate: 30, duration: 10 },
    { name: "rotated.mp4", type: "VIDEO", width: 180, height: 320, frameRate: 30, duration: 10 },
    { name: "screen.mp4", type: "VIDEO", frameRate: 60 },
    { name: "clip.mp4", type: "VIDEO", frameRate: 25, sampleRate: 48000, channels: 1 },
    { name: "tone.mp3", type: "AUDIO", sampleRate: 48000, channels: 1 },
    {
      name: "photo.heic",
      type: "IMAGE",
      width: 1000,
      height: 800,
      mimeType: "image/jpeg",
      name2: "photo.jpg",
    },
    { name: "huge.jpg", type: "IMAGE", width: 12000, height: 1500, mimeType: "image/jpeg" },
  ])("as $name has the facts of its content", async ({ name, name2, ...facts }) => {
    // The HEIC photo comes without a type, so the import has to find out by itself what it is.
    const types: Record<string, string> = {
      mp4: "video/mp4",
      mp3: "audio/mpeg",
      heic: "",
      jpg: "image/jpeg",
    };
    const asset = await importMediaAsset(world, await fixtureFile(name, types[name.split(".")[1]!]));
    // A measured rate needn't be a whole number: 29.97 would count as 30. Without a rate, as for
    // pictures and sound, the value stays undefined and isn't rounded to NaN.
    const rounded = { ...asset, frameRate: asset.frameRate && Math.round(asset.frameRate) };
    expect(rounded).toMatchObject({ ...facts, name: name2 ?? name });
  });

  // Neither name nor type helps here: the first row has no ending and no type, the second claims
  // to be a JPEG while its bytes are HEIC. The expected widths are those of the fixtures, 800 and
  // 1000.
  test.each([
    ["picture.png", "scan", "", { mimeType: "image/png", name: "scan", width: 800 }],
    ["photo.heic", "IMG_1.JPG", "image/jpeg", { mimeType: "image/jpeg", name: "IMG_1.jpg", width: 1000 }],
  ])("like %s, but called %s, is known by its bytes", async (fixture, name, type, facts) => {
    const file = new File([await fixtureFile(fixture)], name, { type });
    expect(await importMediaAsset(world, file)).toMatchObject({ type: "IMAGE", ...facts });
  });

  test.each([
    ["Latin letters", [], (letter: number) => [letter]],
    ["UTF-16", [0xff, 0xfe], (letter: number) => [letter, 0]],
  ])("with subtitles in %s keeps their accents", async (_name, mark, write) => {
    const text = "00:01.0 --> 00:02.0\nDéjà vu";
    // In Latin letters é is the single byte 233, which isn't valid UTF-8 before a j; in UTF-16 it
    // is 233 and 0, behind the mark 255, 254. Reading either file as UTF-8 would lose the accents.
    const bytes = [...mark, ...[...text].flatMap((letter) => write(letter.charCodeAt(0)))];
    const asset = await importMediaAsset(world, new File([new Uint8Array(bytes)], "talk.srt"));
    expect((await loadTranscriptWords(asset))[0]?.text).toBe("Déjà vu");
  });

  test("is a sound, however short it is beside its cover", async () => {
    const size = 120_000;
    const tag = new Uint8Array(10 + size);
    // An ID3 tag writes its length in four bytes of seven bits each. 120,000 becomes 0, 7, 41 and
    // 64, as 7 × 16,384 + 41 × 128 + 64. With the ten bytes of its head, the tag is as long as the
    // array.
    tag.set([...new TextEncoder().encode("ID3"), 3, 0, 0, 0, size >> 14, (size >> 7) & 127, size & 127]);
    // Only 1,500 bytes of sound, and they begin after 120,010 bytes of tag. Whoever looks at the
    // beginning of the file alone finds no sound in it.
    const click = (await fixtureFile("tone.mp3")).slice(0, 1500);
    const asset = await importMediaAsset(world, new File([tag, click], "click.mp3", { type: "audio/mpeg" }));
    expect(asset.type).toBe("AUDIO");
  });

  test("after it was cut without being encoded anew keeps its rate", async () => {
    const asset = await importMediaAsset(world, await fixtureFile("shortened.mp4", "video/mp4"));
    // Exactly 30, without the rounding of the table above: a rate that is slightly off fails here.
    expect(asset.frameRate).toBe(30);
  });

  // Each row has the file, the ending that its name gets, and facts of the film made from it. The
  // last row expects no sample rate, because its sound can't be kept.
  test.each([
    ["moving.gif", "webm", { type: "VIDEO", width: 160, frameRate: 10, duration: 0.7 }],
    ["moving.apng", "webm", { type: "VIDEO", width: 160, frameRate: 10, duration: 0.7 }],
    ["moving.webp", "webm", { type: "VIDEO", width: 160, frameRate: 50, duration: 0.66 }],
    ["camcorder.m2ts", "mp4", { type: "VIDEO", duration: 4, sampleRate: 48000 }],
    ["converted.m2ts", "mp4", { type: "VIDEO", duration: 1, sampleRate: 48000 }],
    ["uncompressed.m2ts", "mp4", { type: "VIDEO", duration: 1 }],
  ])("as %s comes as a film that the browser's own player shows", async (name, ending, facts) => {
    const file = await fixtureFile(name);
    const asset = await importMediaAsset(world, file);
    expect(asset).toMatchObject({ ...facts, name: name.replace(/\w+$/, ending) });
    // Only uncompressed.m2ts begins with "un"; the other files must come in without a word.
    expect(told).toEqual(name.startsWith("un") ? ["The sound of a file can’t be played here"] : []);
    const player = document.createElement("video");
    player.src = URL.createObjectURL(await asset.handle.getFile());
    // Resolves when the first frame can be shown and rejects when the player refuses the file, so
    // a film that only our own reader understands fails the test.
    await new Promise((shown, failed) => Object.assign(player, { onloadeddata: shown, onerror: failed }));
    expect(player.duration).toBeCloseTo(facts.duration, 1);
    // It is known when it comes again.
    expect(await importMediaAsset(world, file)).toBe(asset);
  });

  // The last column holds the notices that are due. An empty list matters as much as a full one:
  // still.webm and stream.mka must not be reported as damaged.
  test.each([
    ["still.webm", { type: "VIDEO", duration: 8 }, []],
    ["broken.mp4", { type: "VIDEO", duration: 2.4 }, ["broken.mp4 isn’t whole"]],
    ["stream.mka", { type: "AUDIO", duration: 4 }, []],
    // No browser can begin in the middle.
    ["middle.mkv", { type: "VIDEO", duration: 2.3 }, ["The picture of a file can’t be played here"]],
  ])("as %s is as long as players play it", async (name, { type, duration }, notes) => {
    const asset = await importMediaAsset(world, await fixtureFile(name));
    expect(asset.type).toBe(type);
    // Lengths may differ by up to 0.3 seconds from what is written in the table.
    expect(Math.abs(asset.duration! - duration)).toBeLessThan(0.3);
    expect(told).toEqual(notes);
  });

  test("as a phone's photo keeps its colours", async () => {
    const asset = await importMediaAsset(world, await fixtureFile("wide.heic"));
    const [red, green, blue] = pixelAt(await createImageBitmap(await asset.handle.getFile()), 0.5, 0.5);
    const distance = Math.hypot(red! - 224, green! - 32, blue! - 32);
    // Only the distance decides: less than 6 from the colour 224, 32, 32. The channels are
    // compared with themselves, which can't fail, but makes a failed test print the colour that
    // was found.
    expect([distance < 6, red, green, blue]).toEqual([true, red, green, blue]);
  });

  test("as a picture that moves keeps its delays and clear parts, and stands still where only a picture will do", async () => {
    const file = await fixtureFile("moving.gif", "image/gif");
    const film = await importMediaAsset(world, file);
    const sink = new CanvasSink((await loadPrimaryVideoTrack(film))!, { alpha: true });
    const barAt = async (seconds: number) => {
      const { canvas } = (await sink.getCanvas(seconds))!;
      // Looks at the middle of four bars side by side, at 0.125, 0.375, 0.625 and 0.875 of the
      // width. A bar counts as there when it is more than half opaque, so clear parts that were
      // filled in would show as additional bars.
      return [0, 1, 2, 3].map((bar) => pixelAt(canvas, (bar + 0.5) / 4, 0.5)[3]! > 127);
    };
    // At each of these times exactly one bar is there, the first at 0.05 seconds and the last at
    // 0.65. The steps between them are uneven, 0.3, 0.1 and 0.2 seconds, so that pictures shown at
    // the wrong moment are noticed.
    for (const [bar, seconds] of [0.05, 0.35, 0.45, 0.65].entries())
      expect(await barAt(seconds)).toEqual([0, 1, 2, 3].map((at) => at === bar));
    // The same file once more, but as a still: the film that is already there must not be given
    // back for it.
    expect(await importMediaAsset(world, file, { isStill: true })).toMatchObject({
      type: "IMAGE",
      width: 160,
    });
    expect(told).toEqual(["Only the first picture of a file is shown"]);
    const address = new URL(await commands.fixtureAddress("moving.gif"), location.href).href;
    expect(await importMediaAsset(world, address)).toMatchObject({ type: "VIDEO", name: "moving.gif" });
    expect(await importMediaAsset(world, address)).toMatchObject({ type: "VIDEO" });
    // Four imports, three assets: the film, the still and the one from the address. That one is
    // kept apart from the film though its content is the same, but the second import of the
    // address finds it again.
    expect(world.assets.size).toBe(3);
  });

  test("with an empty edit before its picture is encoded anew", async () => {
    const asset = await importMediaAsset(world, await fixtureFile("edited.mp4", "video/mp4"));
    expect(told).toEqual(["Fixed a timing issue in a video"]);
    expect(asset.duration).toBeCloseTo(10, 1);
  });
});

describe("an import that fails", () => {
  // What is imported, how it is made, and a part of the expected message. The sources are
  // functions, so fixtures are loaded only when their test runs. Some of these messages stand word
  // for word in UNUSABLE in import-files.ts, which compares them whole: whoever rewords one has to
  // change it there too, or people get another explanation.
  const failing: [string, () => Promise<File | string>, string][] = [
    [
      "an address that answers with an error",
      async () => `${location.origin}/nowhere/clip.json`,
      "could not be downloaded",
    ],
    ["no address at all", async () => "clip.mp4", "Invalid URL"],
    ["a cut-off film", () => fixtureFile("cut.mp4", "video/mp4"), "Could not detect MIME type"],
    [
      "a text that is called a film",
      async () => new File(["hello"], "film.mp4", { type: "video/mp4" }),
      "Could not detect MIME type",
    ],
    [
      "a DVD's film",
      async () => new File([new Uint8Array([0, 0, 1, 0xba]), await fixtureFile("tone.mp3")], "film.mpg"),
      "Could not detect MIME type",
    ],
    ["a broadcast in MPEG-2", () => fixtureFile("broadcast.m2ts"), "Video track not found"],
    [
      "a film of a free encyclopedia",
      async () =>
        new File(
          [`OggS${"\0".repeat(24)}\x80theora`].map((text) => Uint8Array.from(text, (c) => c.charCodeAt(0))),
          "film.ogv",
        ),
      "Could not detect MIME type",
    ],
    [
      "a file of which some bytes look like sound",
      async () =>
        new File([(await fixtureFile("tone.mp3")).slice(1500, 2500), new Uint8Array(100_000)], "notes.psd"),
      "Unsupported file type",
    ],
    [
      "an animation in JSON",
      async () => new File([`{"v":"5.7.4","layers":[]}`], "logo.json", { type: "application/json" }),
      "Unsupported file type",
    ],
    ["a page", async () => new File(["<p>"], "page.html", { type: "text/html" }), "Unsupported file type"],
    [
      "a torn drawing",
      async () => new File(["<svg><g"], "torn.svg", { type: "image/svg+xml" }),
      "This picture is damaged",
    ],
    [
      "a drawing of too many shapes",
      async () => new File([`<svg>${"<g/>".repeat(50_000)}</svg>`], "map.svg", { type: "image/svg+xml" }),
      "more than 50,000 shapes",
    ],
    [
      "subtitles without end",
      async () => new File(["1\n00:01.0 --> 00:02.0\nhi\n\n".repeat(400_000)], "words.srt"),
      "larger than 10 MB",
    ],
    [
      "a broken photo",
      async () => new File(["no"], "photo.heic"),
      "This HEIC photo can’t be read in your browser",
    ],
  ];
  test.each(failing)("as with %s tells why and leaves nothing behind", async (_name, source, reason) => {
    // With a string, toThrow is content when the message contains it, so the rows needn't give
    // whole sentences.
    await expect(importMediaAsset(world, await source())).rejects.toThrow(reason);
    expect(world.assets.size).toBe(0);
    // A world without the asset isn't enough: a file that stayed in storage would belong to
    // nothing and take up room unseen.
    expect(await storedFiles()).toEqual([]);
  });
});

test("damaged files become assets or leave nothing", async () => {
  // A fixed start makes the same damage in every run, so a failure can be repeated. The sequence
  // goes on from file to file, which is why a fixture that is listed twice is damaged differently
  // the second time.
  let seed = 11;
  const random = () => {
    // The product is cut to 32 bits, and the shift makes it unsigned; divided by 2 ** 32 it lies
    // from 0 up to, but not at, 1. A negative number would give places outside the array below.
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0;
    return seed / 2 ** 32;
  };
  for (const [i, name] of [
    "frames.webm",
    "clip.mp4",
    "tone.webm",
    "photo.jpg",
    "frames.webm",
    "clip.mp4",
  ].entries()) {
    const damaged = new Uint8Array(await (await fixtureFile(name)).arrayBuffer());
    for (let k = 0; k < 20; k++) damaged[Math.floor(random() * damaged.length)] = random() * 256;
    // Files 0, 2 and 4 also lose their end at a random place; 1, 3 and 5 keep their length and
    // have only the damaged bytes.
    const cut = damaged.subarray(0, Math.ceil((i % 2 ? 1 : random()) * damaged.length));
    const type = name.endsWith("jpg") ? "image/jpeg" : "";
    await importMediaAsset(world, new File([cut], `${i}-${name}`, { type })).catch((error) => {
      // Refusing is allowed, but in a sentence that begins with a capital letter.
      expect(error.message).toMatch(/^[A-Z]/);
    });
  }
  // Holds however many of the six were refused: there is one file for each asset and none besides.
  expect(await storedFiles()).toHaveLength(world.assets.size);
});

test("a drawing without any size is scaled like others", async () => {
  // The square takes 150 of the 300 units that a drawing without a size is wide by default, thus
  // its left half.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><path d="M0 0h150v150h-150z"/></svg>`;
  const asset = await importMediaAsset(world, new File([drawing], "plain.svg", { type: "image/svg+xml" }));
  const image = new Image();
  image.src = `data:image/svg+xml,${encodeURIComponent(await (await asset.handle.getFile()).text())}`;
  await image.decode();
  const context = new OffscreenCanvas(30, 15).getContext("2d")!;
  context.drawImage(image, 0, 0, 30, 15);
  const alphaAt = (x: number) => context.getImageData(x, 7, 1, 1).data[3];
  // Scaled to 30 pixels, the square ends at 15: the pixel at 12 is opaque and the one at 18 clear.
  // Were the drawing cut off instead of scaled, the square would cover the whole canvas and both
  // would be opaque.
  expect([alphaAt(12), alphaAt(18)]).toEqual([255, 0]);
});

test("drawings and subtitles come in as other programs show them, or are refused in a sentence", async () => {
  const importText = async (content: BlobPart, name: string) => {
    const asset = await importMediaAsset(world, new File([content], name));
    return (await asset.handle.getFile()).text();
  };
  // One byte for each letter, so ö is 246 and ß is 223. That agrees with the encoding that the
  // drawing declares, but isn't valid UTF-8.
  const latin = (text: string) => new Uint8Array([...text].map((letter) => letter.charCodeAt(0)));
  const size = `width="9" height="9"`;
  const old = `<?xml version="1.0" encoding="ISO-8859-1"?><svg xmlns="http://www.w3.org/2000/svg" ${size}><text>Größe</text></svg>`;
  expect(await importText(latin(old), "old.svg")).toContain("Größe");
  // As it is copied out of a page's source.
  const icon = await importText(`<svg ${size}><use xlink:href="#a"/></svg>`, "icon.svg");
  // Inside a page neither namespace has to be declared, but a file of its own can't be shown
  // without the first, nor be parsed as XML while `xlink` is unknown.
  expect(icon).toMatch(/xmlns="http:\/\/www.w3.org\/2000\/svg".*xmlns:xlink=/);
  const linked = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><image href="photo.jpg"/><rect/></svg>`;
  expect(await importText(linked, "linked.svg")).not.toContain("photo.jpg");
  // The drawing is still imported; the person is told that the photo it links to is missing from
  // it.
  expect(told.join()).toContain("linked.svg links to pictures that aren’t in it");

  // Unlike the UTF-16 subtitles further up, these have no mark at their beginning. Only the zero
  // in every second byte shows what they are.
  const utf16 = new Uint8Array(
    new Uint16Array([..."00:01.0 --> 00:02.0\nHello"].map((c) => c.charCodeAt(0))).buffer,
  );
  expect(await importText(utf16, "plain.srt")).toContain("Hello");
  await expect(importText("\n\n", "empty.srt")).rejects.toThrow("There are no subtitles in this file");
});

test("a drawing may use names that are declared before it", async () => {
  // The namespace is given by an entity, so it is known only after the document type has been
  // read. The `>` within `data-a` is a trap for code that takes the first `>` as the end of the
  // opening tag.
  const names = `<!DOCTYPE svg [<!ENTITY space "http://www.w3.org/2000/svg">]>`;
  const drawing = new File(
    [`<?xml version="1.0"?>${names}<s:svg xmlns:s="&space;" data-a="a>b"><s:g/></s:svg>`],
    "a.svg",
  );
  const asset = await importMediaAsset(world, new File([drawing], "a.svg", { type: "image/svg+xml" }));
  expect(asset).toMatchObject({ type: "IMAGE", width: 300, height: 150 });
});

test("a drawing's size comes from its attributes or its view box", async () => {
  // The sides are found separately: a width of 100 beside a view box of 400 by 300 gives 100 by
  // 300, without keeping the proportions. `em` and `%` depend on surroundings that a file doesn't
  // have, so the view box counts instead. Absolute units become pixels at 96 to the inch: 36pt is
  // 48. With nothing to go by it is 300 by 150.
  const sizes: [string, { width: number; height: number }][] = [
    [`width="100" viewBox="0 0 400 300"`, { width: 100, height: 300 }],
    [`width="12px" height="7.5"`, { width: 12, height: 7.5 }],
    [`width="1em" height="1em" viewBox="0 0 24 24"`, { width: 24, height: 24 }],
    [`width="100%" height="100%" viewBox="0 0 200 100"`, { width: 200, height: 100 }],
    [`width="1in" height="36pt" viewBox="0 0 2 1"`, { width: 96, height: 48 }],
    ["", { width: 300, height: 150 }],
  ];
  for (const [attributes, size] of sizes) {
    expect(await readSvgSize(new Blob([`<svg xmlns="http://www.w3.org/2000/svg" ${attributes}/>`]))).toEqual(
      size,
    );
  }
});

test("a file that arrives during another edit has an undo step of its own", async () => {
  const asset = await importMediaAsset(world, await fixtureFile("picture.png", "image/png"));
  const { undoCount } = world.history;
  world.history.startTransaction("Edit label");
  // Not awaited on purpose: the placing has to be under way while the other edit is open and is
  // then rolled back.
  const placing = placeAsset(world, asset, { x: 0, y: 0 });
  await new Promise((resolve) => setTimeout(resolve, 10));
  world.history.rollbackTransaction();
  expect(hasComponent(world, await placing, world.components.Geometry)).toBe(true);
  // One step more than before: the placing neither vanished with the edit that was rolled back nor
  // joined it.
  expect(world.history.undoCount).toBe(undoCount + 1);
});

test("a file begins at the playhead of its frame, and one that is inserted stands in the middle", async () => {
  const { Computed, Delay, Geometry, Playback, Position, Size } = world.components;
  const scene = createEntity(world);
  setComponent(world, scene, Geometry, GeometryKind.RECT);
  setComponent(world, scene, Size, { width: 1920, height: 1080 });
  attachComponent(world, scene, Playback);
  // Sets the scene's playhead by hand to frame 75, the delay that both ways of adding the film
  // must give its layer.
  Computed.localTime[scene] = 75;
  const film = await importMediaAsset(world, await fixtureFile("clip.mp4", "video/mp4"));
  expect(Delay[await placeAsset(world, film, { x: 0, y: 0 }, scene)]).toBe(75);
  world.selection.scene = scene;
  const inserted = (await insertAssetIntoScene(world, film))!;
  // Twice the left edge plus the width is 1920 exactly when the space on both sides is equal,
  // whatever width the film gets.
  expect([Delay[inserted], 2 * Position.x[inserted] + Computed.width[inserted]]).toEqual([75, 1920]);
});

test("a file whose frame was taken back while it was read lies on the canvas", async () => {
  const asset = await importMediaAsset(world, await fixtureFile("picture.png", "image/png"));
  const { Geometry, Position } = world.components;
  const scene = world.history.transaction("Create scene", () => {
    const made = createEntity(world);
    setComponent(world, made, Geometry, GeometryKind.RECT);
    setComponent(world, made, Position, { x: 1000, y: 0 });
    return made;
  });
  // The scene still exists when the placing starts and is gone before it ends. A scene that was
  // checked only at the start would leave the layer with a parent that nobody sees.
  const placing = placeAsset(world, asset, { x: 1100, y: 50 }, scene);
  world.history.undo();
  const layer = await placing;
  expect(parentOf(world, layer)).toBe(null);
  // The place names the picture's middle: 1100 less half of 800 is 700. It is counted from the
  // canvas, so the 1000 at which the scene stood isn't taken off.
  expect(Position.x[layer]).toBe(1100 - 800 / 2);
});

test("folders are listed in their order, and parents in a circle end the way to one", () => {
  const add = (id: string, parentId: string | null, velkOrder?: number) =>
    world.folders.set(id, { id, name: id, parentId, velkOrder } as MediaFolder);
  add("a", null);
  add("later", null, 2);
  add("sooner", null, 1);
  // These two are each other's parent. Both parents exist, so neither folder counts as lying at
  // the top level.
  add("one", "other");
  add("other", "one");
  const tree = createFolderTree(world);
  // Folders with a `velkOrder` come first, by its value; the one without follows.
  expect(tree.childrenOf(null).map(({ id }) => id)).toEqual(["sooner", "later", "a"]);
  openMediaFolder(world, "one");
  // Going up from "one" leads to "other" and then to "one" again, where the walk has to stop.
  // Without that check it would never end.
  expect(tree.path().map(({ id }) => id)).toEqual(["other", "one"]);
  openMediaFolder(world, "gone");
  // An open folder that doesn't exist counts as the top level, so views aren't stuck in a place
  // that is gone.
  expect([tree.currentId(), tree.path()]).toEqual([null, []]);
});

test("five pictures spread in rows of three and two that begin at one edge", () => {
  const sizes = [100, 200, 100, 100, 100].map((width) => ({ width, height: 50 }));
  const places = layoutGridAround(sizes, { x: 0, y: 0 });
  // The places are middles: rows of height 50 with a gap of 40 lie 90 apart, at -45 and 45.
  expect(places.map(({ y }) => y)).toEqual([-45, -45, -45, 45, 45]);
  // The first row is 100 + 40 + 200 + 40 + 100 = 480 wide and begins at -240, so its middles are
  // -190, 0 and 190. The second row begins at the same edge instead of being centred, which gives
  // -190 and -50.
  expect(places.map(({ x }) => x)).toEqual([-190, 0, 190, -190, -50]);
  expect(layoutGridAround(sizes.slice(0, 1), { x: 7, y: 8 })).toEqual([{ x: 7, y: 8 }]);
});

test("subtitles dropped beside the frames can be seen where they were dropped", async () => {
  const { Computed, Paint, Position } = world.components;
  const srt = new File(["1\n00:00:04,000 --> 00:00:05,000\nhello\n"], "words.srt");
  const caption = await placeAsset(world, await importMediaAsset(world, srt), { x: 700, y: 300 });
  // Without a paint the caption would be in the world but not to be seen.
  expect(queryEntities(world, [Paint, ChildOf(caption)])).toHaveLength(1);
  expect(Position.x[caption]! + Computed.width[caption]! / 2).toBe(700);
  expect(Position.y[caption]! + Computed.height[caption]! / 2).toBe(300);
  const captions = new CaptionStyle(0, world.assets.get(world.components.AssetId[caption]!)!);
  // Seeking needs the words, which are loaded only when this has resolved.
  await captions.initialized;
  captions.seekTo(world, caption, 0);
  // At time 0 the word is already there, although its cue begins at four seconds: the caption
  // doesn't start with an empty stretch.
  expect(Computed.chars[caption]).toBe("hello");
});

test("a film replaced by a silent one loses its sound and what was said in it", async () => {
  const imported = await importMediaAsset(world, await fixtureFile("clip.mp4", "video/mp4"));
  // Puts a transcript into the record by hand, so that there is something to lose when the film
  // changes.
  const film = { ...imported, transcript: [{ text: "Hello", start: 0, end: 1 }] };
  world.assets.set(film.id, film);
  const silent = await fixtureFile("frames.mp4", "video/mp4");
  expect(await replaceMediaFile(world, film, { pick: async () => [silent] })).toBe(true);
  const replaced = world.assets.get(film.id)!;
  // The id stays, and with it the link of all layers that show this asset; name and facts are
  // those of the new file.
  expect(replaced).toMatchObject({ id: film.id, name: "frames.mp4", width: 320, duration: 10 });
  const { sampleRate, channels, transcript } = replaced;
  // Leaving these out of the new record by oversight would let the old values shine through, and a
  // silent film would claim to have sound and words.
  expect([sampleRate, channels, transcript]).toEqual([undefined, undefined, undefined]);
});

test("clips are as long as the film that takes the place of theirs and bear its name, and cut ones go on playing", async () => {
  const { Computed, Delay, Name, Trim } = world.components;
  const film = await importMediaAsset(world, await fixtureFile("frames.mp4", "video/mp4"));
  const [whole, cut] = [createAssetLayer(world, film, null), createAssetLayer(world, film, null)];
  setComponent(world, cut, Name, "The best part");
  setComponent(world, cut, Delay, 30);
  setComponent(world, cut, Trim, { start: 240, end: 300 });
  // At 30 frames a second, ten seconds end at 300. A cut clip starts where its first kept frame
  // falls: delay 30 plus 240 is 270.
  expect([Computed.end[whole], Computed.start[cut]]).toEqual([300, 270]);
  const short = await fixtureFile("clip.mp4", "video/mp4");
  await replaceMediaFile(world, film, { pick: async () => [short] });
  const frames = Math.round(world.assets.get(film.id)!.duration! * world.frameRate);
  // Makes sure that the test is worth something: the new film must end before the cut clip's first
  // kept frame, so that nothing of the old cut can be kept.
  expect(frames).toBeLessThan(240);
  // The end of the cut moves to the end of the new film, while the clip goes on starting at 270 in
  // the timeline.
  expect([Computed.end[whole], Trim.end[cut], Computed.start[cut]]).toEqual([frames, frames, 270]);
  // A name that was only taken from the file follows the file; one that somebody has given stays.
  expect([Name[whole], Name[cut]]).toEqual(["clip.mp4", "The best part"]);
});

test("a longer film grows into free room only: the next clip of its sequence stays", async () => {
  const { Computed, Delay, Group, Sequential } = world.components;
  const film = await importMediaAsset(world, await fixtureFile("clip.mp4", "video/mp4"));
  const row = createEntity(world);
  const [free, first, last] = [0, 0, 0].map(() => createAssetLayer(world, film, null)) as [
    number,
    number,
    number,
  ];
  world.history.untrack(() => {
    for (const kind of [Group, Sequential]) attachComponent(world, row, kind);
    for (const clip of [first, last]) appendChild(world, clip, row);
    // In the row the last clip waits until 150, though the first one ends at 120: a gap of 30
    // frames lies between them.
    setComponent(world, last, Delay, 150);
  });
  const spans = () => [free, first, last].map((clip) => [Computed.start[clip], Computed.end[clip]]);
  expect(spans()).toEqual([
    [0, 120],
    [0, 120],
    [150, 270],
  ]);
  const { Trim } = world.components;
  setComponent(world, first, Trim, { start: 0, end: 100 });
  const long = await fixtureFile("frames.mp4", "video/mp4");
  await replaceMediaFile(world, film, { pick: async () => [long] });
  // The clips that aren't cut grow to the film's 300 frames, so the last one reaches from 150 to
  // 450. The first keeps its cut at 100, and its neighbour therefore doesn't have to move.
  expect(spans()).toEqual([
    [0, 300],
    [0, 100],
    [150, 450],
  ]);
  // It isn't cut any more, and the film in it is another one.
  world.history.undo();
  // The undo takes back the cut, not the new file: the first clip now has all 300 frames. That is
  // more than the room up to 150, so the last clip is pushed to 300.
  expect(spans().slice(1)).toEqual([
    [0, 300],
    [300, 600],
  ]);
});

test("a picture takes the place of one of another type, and keeps the name that somebody gives it meanwhile", async () => {
  const asset = await importMediaAsset(world, await fixtureFile("picture.png", "image/png"));
  const photo = new File([await drawn("image/jpeg")], "IMG_1.jpg", { type: "image/jpeg" });
  const replacing = replaceMediaFile(world, asset, {
    pick: async () => {
      // Changes the record while the file is still being chosen. A replacement that went on with
      // the record it was called with would overwrite both the name and the folder.
      await updateAssetRecords(world, [{ id: asset.id, name: "Logo.png", folderId: "logos" }]);
      return [photo];
    },
  });
  expect(await replacing).toBe(true);
  const replaced = world.assets.get(asset.id)!;
  // The given name stays, but its ending turns from .png to .jpg, to agree with the new content.
  expect(replaced).toMatchObject({ name: "Logo.jpg", folderId: "logos", mimeType: "image/jpeg", width: 40 });
  const sound = new File([await (await fixtureFile("clip.mp4")).arrayBuffer()], "a.mp4", {
    type: "video/mp4",
  });
  // Another format of picture may take a picture's place, a film may not. False says that nothing
  // was replaced.
  expect(await replaceMediaFile(world, replaced, { pick: async () => [sound] })).toBe(false);
  expect(told).toEqual(["This file is a different type"]);
});

test("a picture that is removed while its successor is chosen stays away until that is undone", async () => {
  const asset = await importMediaAsset(world, await fixtureFile("picture.png", "image/png"));
  const files = await storedFiles();
  const photo = new File([await drawn("image/jpeg")], "IMG_1.jpg", { type: "image/jpeg" });
  const pick = async () => {
    await removeMediaAssets(world, asset.id);
    return [photo];
  };
  expect(await replaceMediaFile(world, asset, { pick })).toBe(false);
  // The files are the same as before: the removed picture's file is still there, since undo needs
  // it, and the chosen photo has left none.
  expect([world.assets.has(asset.id), await storedFiles()]).toEqual([false, files]);
  world.history.undo();
  expect(world.assets.get(asset.id)).toEqual(asset);
});

test("a missing file comes back with its original, and keeps the name that it got meanwhile", async () => {
  const file = await fixtureFile("picture.png", "image/png");
  const asset = await importMediaAsset(world, file);
  // An empty file under the asset's id, as a place for content that is yet to come. storeAssetFile
  // creates it without writing anything.
  const empty = await storeAssetFile(world.projectId, asset.id, "image/png", new Blob([]));
  world.assets.set(asset.id, { ...asset, handle: empty.handle, velkGap: { reason: "pending" } });
  // Not awaited yet, so that the new name arrives while the file is on its way back.
  const coming = importMediaAsset(world, file);
  await updateAssetRecords(world, [{ id: asset.id, name: "Cover" }]);
  const here = await coming;
  // The old record is filled again instead of a second one being made, and only its gap is closed;
  // the name in between survives.
  expect([here.id, here.name, here.velkGap]).toEqual([asset.id, "Cover", undefined]);
  expect((await here.handle.getFile()).size).toBe(file.size);
});

test("of many large photos only a few are held in memory at once", async () => {
  const canvas = new OffscreenCanvas(4200, 10);
  canvas.getContext("2d")!.fillRect(0, 0, 4200, 10);
  const photo = await canvas.convertToBlob({ type: "image/jpeg" });
  // Keeps the real function: once the global is replaced, calling it by its name would lead back
  // into the counting one without end.
  const decode = createImageBitmap;
  let [open, most] = [0, 0];
  vi.stubGlobal("createImageBitmap", async (file: Blob) => {
    const bitmap = await decode(file);
    // Counts the pictures that are decoded and not yet closed, and remembers the highest number. A
    // picture that is never closed stays in the count, so forgetting to close them fails the test
    // as well.
    most = Math.max(most, ++open);
    const close = bitmap.close.bind(bitmap);
    bitmap.close = () => {
      open--;
      close();
    };
    return bitmap;
  });
  // The bytes are the same in all thirty, but the names differ, which makes them separate assets.
  const photos = Array.from({ length: 30 }, (_, at) => new File([photo], `${at}.jpg`, { type: photo.type }));
  const assets = await importMediaFiles(world, photos);
  vi.unstubAllGlobals();
  expect(assets.map(({ name }) => name)).toEqual(photos.map(({ name }) => name));
  // importMediaFiles lets eight files be worked on at a time. Without that limit, up to thirty
  // pictures could be open together.
  expect(most).toBeLessThan(10);
});

test("a folder is told apart from what its pictures make", async () => {
  const root = await navigator.storage.getDirectory();
  const folder = async (name: string, ...files: File[]) => {
    const handle = await root.getDirectoryHandle(name, { create: true });
    for (const file of files) {
      const writable = await (await handle.getFileHandle(file.name, { create: true })).createWritable();
      await writable.write(file);
      await writable.close();
    }
    return handle;
  };
  const picture = await fixtureFile("picture.png", "image/png");
  // The same picture twice, under names that differ only in their number: this is what makes a
  // folder a film.
  const frames = ["take 1.png", "take 2.png"].map((name) => new File([picture], name));
  const words = new File(["00:01.0 --> 00:02.0\nHello"], "talk.srt");
  const notes = new File(["1"], "notes.txt");
  const folders = [
    folder("frames", ...frames),
    folder("shoot", picture, words, notes),
    folder("notes", notes),
  ];
  // What lies in a folder is nobody's choice.
  await (await folders[1]!).getDirectoryHandle("drafts", { create: true });
  // Three folders, three outcomes: "frames" becomes one sequence, "shoot" a media folder with its
  // picture and its subtitles, and "notes" nothing, so its media folder is taken away again. The
  // same happens to the empty "drafts" within "shoot".
  const assets = await importMediaFiles(world, await Promise.all(folders));
  expect(assets.map(({ name, type }) => [name, type])).toEqual([
    ["frames", "SEQUENCE"],
    ["picture.png", "IMAGE"],
    ["talk.srt", "TRANSCRIPT"],
  ]);
  // Pictures of a shoot are single ones, in a folder of its name.
  const [shoot, ...others] = world.folders.values();
  expect([shoot?.name, others, assets.map(({ folderId }) => folderId)]).toEqual([
    "shoot",
    [],
    [null, shoot?.id, shoot?.id],
  ]);
  // One notice, for "notes" alone. The text file and the empty folder within "shoot" are passed
  // over in silence, because the person chose only the folder around them.
  expect(told).toEqual(["Couldn’t import media"]);
  // Once more it brings nothing new, not even a folder.
  expect(await importMediaFiles(world, [await folders[1]!])).toEqual(assets.slice(1));
  expect([...world.folders.values()]).toEqual([shoot]);
  // Finding media that are already there counts as success, so "shoot" isn't reported as a folder
  // without media.
  expect(told).toHaveLength(1);
  // Lists show the newest first; what came together is in order by name.
  expect(assets[0]!.createdAt).toBe(assets[1]!.createdAt);
  for (const name of ["frames", "shoot", "notes"]) await root.removeEntry(name, { recursive: true });
});

test("an image sequence comes back with its folder, wherever that lies now", async () => {
  const root = await navigator.storage.getDirectory();
  const picture = await fixtureFile("picture.png", "image/png");
  const [shot, away] = await Promise.all(
    ["shot", "away"].map((name) => root.getDirectoryHandle(name, { create: true })),
  );
  for (const name of ["take 1.png", "take 2.png"]) {
    await writeFile(await shot!.getFileHandle(name, { create: true }), picture);
  }
  const sequence = await importMediaAsset(world, shot!);
  for await (const frame of shot!.values()) {
    // Moves the frames themselves to the other folder, so the handle that the asset was made with
    // no longer leads to them. The cast is there because the type at hand doesn't declare `move`.
    await (frame as unknown as { move(to: FileSystemDirectoryHandle): Promise<void> }).move(away!);
  }
  // Without `recursive` this works only for an empty folder, so it also proves that both frames
  // have left.
  await root.removeEntry("shot");
  const found = await importMediaAsset(world, away!);
  expect([found.id, world.assets.size]).toEqual([sequence.id, 1]);
  expect(await listFramePictures(found.directoryHandle!)).toHaveLength(2);
  await root.removeEntry("away", { recursive: true });
});

test("an image sequence keeps its folder when someone wants to replace it", async () => {
  const picture = await fixtureFile("picture.png", "image/png");
  // A picture's record that only calls itself a sequence is enough, because the type alone has to
  // lead to the refusal.
  const sequence = { ...(await importMediaAsset(world, picture)), type: "SEQUENCE" as const };
  world.assets.set(sequence.id, sequence);
  expect(await replaceMediaFile(world, sequence, { pick: async () => [picture] })).toBe(false);
  expect(world.assets.get(sequence.id)).toBe(sequence);
  expect(told).toEqual(["An image sequence can’t be replaced"]);
});

test("removing media takes the layers that show nothing else, and one undo brings all back", async () => {
  const { Scene, Geometry, AssetId, Deleted, Paint, Stroke } = world.components;
  const scene = createEntity(world);
  setComponent(world, scene, Geometry, 0);
  world.history.push({ label: "scene", execute: () => {}, reverse: () => {} });
  attachComponent(world, scene, Scene);
  world.selection.scene = scene;
  const asset = await importMediaAsset(world, await fixtureFile("picture.png", "image/png"));
  await insertAssetIntoScene(world, asset);
  await insertAssetIntoScene(world, asset);
  // Removed layers stay in the world with a mark, so the query has to leave out those that are
  // `Deleted`.
  const layers = () => queryEntities(world, [Geometry, noneOf(Deleted), ChildOf(scene)]);
  const [plain, outlined] = layers();
  const stroke = createEntity(world);
  attachComponent(world, stroke, Stroke);
  // The stroke gives this layer something to show besides the picture. The plain one has only the
  // picture, and this difference decides what happens to them.
  appendChild(world, stroke, outlined!);
  expect(world.components.Computed.width[plain!]).toBe(800);
  const fills = () =>
    queryEntities(world, [Paint, AssetId, noneOf(Deleted)]).filter((e) => Paint[e] === PaintKind.IMAGE);

  await removeMediaAssets(world, asset.id);
  // The outlined layer stays with its stroke and loses only its picture.
  expect(layers()).toEqual([outlined]);
  expect(fills()).toEqual([]);
  expect(world.assets.size).toBe(0);
  world.history.undo();
  // The order matters too: a layer that came back behind its neighbour would change what covers
  // what.
  expect(layers()).toEqual([plain, outlined]);
  expect(fills()).toHaveLength(2);
  expect(world.assets.get(asset.id)).toBe(asset);
  world.history.redo();
  expect(world.assets.size).toBe(0);
  // The entity still exists after the redo and only bears the mark again, which is how an undo can
  // bring it back.
  expect(hasComponent(world, plain!, Deleted)).toBe(true);
});

test("a masked photo and captions go with their files, and a layer with another one in it stays", async () => {
  const { Caption, Deleted, Geometry, IsMask } = world.components;
  const photo = await importMediaAsset(world, await fixtureFile("picture.png", "image/png"));
  const srt = new File(["1\n00:00:04,000 --> 00:00:05,000\nhello\n"], "words.srt");
  const words = await importMediaAsset(world, srt);
  const [masked, holding] = [createAssetLayer(world, photo, null), createAssetLayer(world, photo, null)];
  for (const parent of [masked, holding]) {
    const inside = createEntity(world);
    setComponent(world, inside, Geometry, 0);
    // Both layers get a shape inside, but a mask only cuts the photo and shows nothing without it.
    // So the masked layer goes with its file, while the other one still has something to show.
    if (parent === masked) attachComponent(world, inside, IsMask);
    appendChild(world, inside, parent);
  }
  const caption = await placeAsset(world, words, { x: 0, y: 0 });
  expect(hasComponent(world, caption, Caption)).toBe(true);
  await removeMediaAssets(world, photo.id, words.id);
  expect([masked, caption, holding].map((eid) => hasComponent(world, eid, Deleted))).toEqual([
    true,
    true,
    false,
  ]);
});

test("a program's text is kept once", async () => {
  const first = await saveScriptAsset(world, "export default 1");
  // Same text, same record; the three saves leave two files.
  expect(await saveScriptAsset(world, "export default 1")).toBe(first);
  expect(await saveScriptAsset(world, "export default 2")).not.toBe(first);
  expect(await storedFiles()).toHaveLength(2);
});

test("recovered bytes never reach a file of the person's own", async () => {
  const file = await fixtureFile("picture.png", "image/png");
  const asset = await importMediaAsset(world, file);
  const root = await navigator.storage.getDirectory();
  // Lies in the storage's root and not in its "assets" folder, so isOwnFile says no to it, as to a
  // file on the person's disk.
  const own = await root.getFileHandle("own.png", { create: true });
  const linked = { ...asset, handle: own, velkGap: { reason: "missing" } };
  await writeRestoredMediaFile(world, linked, file);
  // Still as empty as it was created: the bytes went to another file, to which the asset now
  // points.
  expect((await own.getFile()).size).toBe(0);
  const restored = world.assets.get(asset.id)!;
  expect(restored.velkGap).toBeUndefined();
  expect((await restored.handle.getFile()).size).toBe(file.size);
  await root.removeEntry("own.png");
});

vi.setConfig({ testTimeout: 30_000 });
