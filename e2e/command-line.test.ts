/*
 * Runs the command line against a Velk that it starts itself, with home, data, cache and temporary
 * files in a new folder. A shell script makes a film, which is rendered again and compared frame
 * by frame. After that, small programs are inserted and their pixels checked, and refused commands
 * must leave the node tree as it was. The commands share one running application and build on its
 * open project, so their order matters.
 */
import { execFile, spawn } from "node:child_process";
import { copyFileSync, mkdirSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import sharp from "sharp";
import { expect, test } from "vitest";
import { removeFolder } from "../src/ground/testing";
import { fixture } from "./fixtures.mjs";

const run = promisify(execFile);

test("a shell script makes a film in a Velk that runs for development, twice the same", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velk-shell-"));
  const place = (name: string) => join(folder, name);
  for (const name of ["home", "clips"]) mkdirSync(place(name));
  const env = {
    ...process.env,
    DISPLAY: "",
    WAYLAND_DISPLAY: "",
    TMPDIR: folder,
    HOME: place("home"),
    VELK_DATA: place("data"),
    VELK_CACHE: place("cache"),
    VELK_PORT: "0",
  };
  const velk = async (...words: string[]) =>
    (await run("node", ["cli/velk.mjs", ...words], { env })).stdout.trim();
  // Gives the error output of a command that fails. If it succeeds, its normal output comes back
  // instead and the expectation on the message fails.
  const refusal = (...words: string[]) => velk(...words).catch((error) => error.stderr.trim() as string);
  expect(await refusal("ping")).toContain("No Velk runs for development");

  const application = spawn("node", ["cli/velk.mjs", "start"], { env, stdio: ["ignore", "pipe", "inherit"] });
  // Listening from the start means that the exit can't be missed, however early it comes.
  const ended = new Promise((done) => application.once("exit", done));
  try {
    await new Promise<void>((runs) =>
      application.stdout.on("data", (told) => String(told).includes("Velk runs.") && runs()),
    );
    expect(await refusal("asset.list")).toContain("No project is open");
    for (const name of ["clip.mp4", "frames.webm", "tone.wav"])
      copyFileSync(await fixture(name), place(`clips/${name}`));
    const films = [place("one.mp4"), place("two.mp4")];
    const script = await run("cli/examples/teaser.sh", [place("clips"), films[0]!], { env });
    expect(script.stdout.trim()).toBe(films[0]);
    await velk("node.render", "--output", films[1]!, "--config", '{"video": {"resolution": 360}}');
    // The framemd5 format writes a checksum for each decoded frame, so the pictures are compared
    // and not the bytes of the files. The line count keeps two empty lists from passing as equal.
    const [first, second] = await Promise.all(
      films.map((film) => run("ffmpeg", ["-v", "error", "-i", film, "-f", "framemd5", "-"])),
    );
    expect(first!.stdout.split("\n").length).toBeGreaterThan(30);
    expect(second!.stdout).toBe(first!.stdout);

    // A table of the page, written as a small program, shows in a copy as well.
    const frame = await velk("tool.create_frame", "--width", "800", "--height", "400", "--get", "frame_id");
    await velk("node.insert", "--parentId", frame, "--code", "cli/examples/table.jsx");
    expect(await velk("node.duplicate", "--ids", frame, "--get", "type")).toBe("scene");
    // Duplicating leaves the copy selected, which is how its id is found.
    const copy = (await velk("selection.list", "--get", "id")).trim();
    expect(copy).not.toBe(frame);
    await velk("node.capture", "--id", copy, "--combine=false", "--save", place("table"));
    const { data, info } = await sharp(place("table.png"))
      .removeAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true });
    // Offset of the middle pixel in rows of raw bytes. For 800 by 400 with three channels it is 3
    // × (200 × 800 + 400) = 481200.
    const middle = info.channels * (Math.floor(info.height / 2) * info.width + Math.floor(info.width / 2));
    expect([...data.subarray(middle, middle + 3)]).toEqual([0xd6, 0xec, 0xf5]);

    // A scene that goes on counting.
    await velk("mount", "--code", "cli/examples/clock.jsx");
    const clock = await velk("context", "--get", "activeSceneId");
    const times = ["--frames", "0", "60", "--combine=false", "--save", place("clock")];
    await velk("node.capture", "--id", clock, ...times);
    const [begin, later] = await Promise.all(
      ["clock.png", "clock-2.png"].map((name) => sharp(place(name)).removeAlpha().raw().toBuffer()),
    );
    // The last row begins 1280 × 3 = 3840 bytes before the end, which holds for a picture 1280
    // wide without alpha.
    const bottomLeft = begin!.length - 1280 * 3;
    expect([...begin!.subarray(bottomLeft, bottomLeft + 3)]).toEqual([0x0b, 0x1d, 0x2a]);
    expect([...later!.subarray(bottomLeft, bottomLeft + 3)]).toEqual([0xff, 0x63, 0x47]);

    // Bad input changes nothing.
    const takes = await velk("folder.create", "--name", "Takes", "--get", "id");
    // Taken after the folder is made, so that only the refused commands lie between the two trees.
    const before = await velk("node.tree");
    const [media] = (await velk("asset.list", "--get", "id")).split("\n");
    expect(await refusal("node.render", "--output", films[0]!)).toContain("Refusing to overwrite");
    // One id exists and the other doesn't; the answer names the missing one.
    expect(await refusal("asset.delete", "--ids", media!, "none")).toBe("No such asset: none");
    expect(await refusal("folder.move", "--ids", takes, "--to", takes)).toContain("into itself");
    const made = `import { Image, generate } from "velk-host:@velk/jsx";
      export default () => Image({ src: generate.image({ prompt: "A lemon" }) });`;
    expect(await refusal("node.insert", "--parentId", frame, "--code", made)).toContain("Sign in to Velk");
    expect(await refusal("node.capture", '{"id": 1')).toContain("This is no JSON");
    // Every plain JavaScript object inherits this name, so a careless lookup would find something
    // under it.
    expect(await refusal("constructor")).toContain("There is no procedure");
    expect(await velk("node.tree")).toBe(before);
  } finally {
    application.kill();
    // The folder can go only when the application has ended, as it keeps its data there.
    await ended;
    await removeFolder(folder);
  }
});
