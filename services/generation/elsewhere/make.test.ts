import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RemoteMaker, readMaker } from "../../server";
import { ask } from "./ask";
import { listen } from "./listen";
import { type Diary, makeFilm, makePictures, speakText } from "./make";
import { describeMakers, nameOf } from "./maker";
import { type StandIn, startStandIn } from "./stand-in-maker.testing";

let server: StandIn;
let maker: RemoteMaker;
beforeAll(async () => {
  server = await startStandIn();
  // The tests below lean on this one model name and these three sizes.
  maker = readMaker(
    "VELK_PICTURE_MAKER",
    `${server.address}?flux-2-turbo=flux.2-dev&sizes=1024x1024,1536x1024,1024x1536`,
  )!;
});
afterAll(() => server.close());

/**
 * The parameter itself is the storage: a new diary is a new generation, and one that is passed
 * twice stands for a program that was started again.
 */
const diary = (entry: string | null = null): Diary => ({
  read: async () => entry,
  write: async (text) => void (entry = text),
});
const order = { id: "g1", model: "flux-2-turbo", size: { width: 1344, height: 756 } };
/**
 * A JPEG, so that the change to PNG before sending shows.
 */
const photo = () =>
  sharp({ create: { width: 90, height: 60, channels: 3, background: "#b03020" } })
    .jpeg()
    .toBuffer();
const paidFor = (prompt: string) => server.paid.filter((one) => one === prompt).length;

// The order is 16:9, about 1.78, and 1536 by 1024 is 1.5. Shape counts ten times as much as the
// number of pixels, so this size beats the square one, though the square has nearly the pixels
// wanted.
test("makes several pictures by the maker's own name for the model, in its nearest size", async () => {
  const made = await makePictures(maker, { ...order, diary: diary(), prompt: "A fox", count: 2 });
  expect(made.map(({ type, width, height }) => [type, width, height])).toEqual(
    Array(2).fill(["image/png", 1536, 1024]),
  );
  const [first, second] = server.asked.slice(-2);
  expect(first!.fields.model).toBe("flux.2-dev");
  // The keys differ by the number of the picture, or a maker could answer the second request with
  // the first picture.
  expect(first!.idempotencyKey).not.toBe(second!.idempotencyKey);
});

test("offers only the models that the maker has, and has one of them do what tools do", () => {
  const others = { films: null, speech: null, listening: null };
  expect(describeMakers({ pictures: maker, ...others }).pictures).toEqual({ models: ["flux-2-turbo"] });
  // The maker has no name for this tool, so the name of a model that takes pictures is used.
  expect(nameOf(maker, "relight")).toBe("flux.2-dev");
});

test("sends references along, and fetches a result that lies elsewhere", async () => {
  const images = [await photo(), await photo()];
  const [made] = await makePictures(maker, { ...order, diary: diary(), prompt: "address", images });
  // No size of this maker is 640 wide: the width is read from the picture that came back.
  expect(made!.width).toBe(640);
  const asked = server.asked.findLast(({ path }) => path === "POST /images/edits")!;
  expect(asked.files.map(({ name, type }) => `${name} ${type}`)).toEqual([
    "image[] image/png",
    "image[] image/png",
  ]);
});

test("never pays twice", async () => {
  await makePictures(maker, { ...order, diary: diary(), prompt: "busy" });
  expect(paidFor("busy")).toBe(1);
  const kept = diary();
  const broken = { ...order, diary: kept, prompt: "broken" };
  await expect(makePictures(maker, broken)).rejects.toMatchObject({ code: "interrupted" });
  // The first try left "sent" in the diary, so this one ends before anything is sent.
  await expect(makePictures(maker, broken)).rejects.toMatchObject({ code: "interrupted" });
  expect(paidFor("broken")).toBe(1);
});

test("waits only so long for a maker that says nothing, and doesn't pay it again", async () => {
  const body = () => JSON.stringify({ prompt: "silent" });
  const asked = ask(maker, "/images/generations", { body, longestMs: 300 });
  await expect(asked).rejects.toMatchObject({ message: expect.stringContaining("hasn’t answered") });
  expect(paidFor("silent")).toBe(1);
});

test("tells the person why", async () => {
  const forbidden = makePictures(maker, { ...order, diary: diary(), prompt: "forbidden" });
  await expect(forbidden).rejects.toMatchObject({
    code: "refused",
    message: "The maker won’t make this: This goes against the rules.",
  });
  const stranger = { ...maker, key: "wrong" };
  await expect(makePictures(stranger, { ...order, diary: diary(), prompt: "A fox" })).rejects.toMatchObject({
    code: "no_access",
  });
});

test("waits for a film, also for one that was begun before the program ended", async () => {
  const film = {
    ...order,
    prompt: "Pan",
    size: { width: 1280, height: 720 },
    seconds: 8,
    startFrame: await photo(),
  };
  const kept = diary();
  // Without a list of sizes the wanted one is kept; otherwise the film would become 1536 by 1024.
  const anySize = { ...maker, sizes: [] };
  expect((await makeFilm(anySize, { ...film, diary: kept }, 1)).bytes.toString()).toBe("a film");
  const { files, fields } = server.asked.findLast(({ path }) => path === "POST /videos")!;
  // The photo is 90 wide and was drawn up to the size of the film.
  expect((await sharp(files[0]!.bytes).metadata()).width).toBe(1280);
  expect(fields.seconds).toBe("8");
  // The diary now holds the film's number, so this call skips the order and goes straight to
  // asking how far it is.
  await makeFilm(anySize, { ...film, diary: kept }, 1);
  expect(paidFor("Pan")).toBe(1);
  await expect(makeFilm(anySize, { ...film, diary: diary(), prompt: "forbidden" }, 1)).rejects.toMatchObject({
    code: "refused",
  });
});

test("speaks, and listens with the time of each word", async () => {
  const { bytes } = await speakText(maker, { ...order, diary: diary(), text: "Hello there", voice: "otto" });
  expect(bytes.toString("latin1", 0, 4)).toBe("RIFF");
  const [sentence] = await listen(maker, bytes, "audio/wav");
  expect(sentence!.words[3]).toEqual({ text: "test.", start: 1.5, end: 1.9 });
});
