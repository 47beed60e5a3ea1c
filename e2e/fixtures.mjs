import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { TALK } from "./listener.mjs";

const run = promisify(execFile);
const repository = fileURLToPath(new URL("..", import.meta.url));
const folder = resolve(repository, ".cache/fixtures");

/**
 * Frames that carry their own number: sixteen upright bars, white for a set bit, the lowest bit on the left.
 * A test reads a shown frame's number from sixteen pixels, whatever codec and size it went through.
 * @param {string} size @param {number | string} fps @param {number} seconds
 */
const numbered = (size, fps, seconds) =>
  `nullsrc=s=16x2:r=${fps}:d=${seconds},format=gray,geq=lum='255*mod(floor(N/pow(2,X)),2)',scale=${size}:flags=neighbor,setsar=1,format=yuv420p`;
/** @param {string} graph */
const lavfi = (graph) => ["-f", "lavfi", "-i", graph];
/** @param {number} keyEvery @param {string[]} more */
const x264 = (keyEvery, ...more) => [
  "-c:v",
  "libx264",
  "-preset",
  "veryfast",
  "-crf",
  "28",
  "-sc_threshold",
  "0",
  "-g",
  `${keyEvery}`,
  ...more,
];
/** @param {number} keyEvery */
const vp9 = (keyEvery) => [
  "-c:v",
  "libvpx-vp9",
  "-deadline",
  "realtime",
  "-cpu-used",
  "8",
  "-crf",
  "40",
  "-b:v",
  "0",
  "-g",
  `${keyEvery}`,
];
/** @param {number} hz @param {number} seconds */
const tone = (hz, seconds) => lavfi(`sine=frequency=${hz}:sample_rate=48000:duration=${seconds}`);

/** @param {number} seconds */
const beeps = (seconds) => lavfi(`aevalsrc='0.6*sin(2*PI*1000*t)*lt(mod(t,1),0.06)':s=48000:d=${seconds}`);
const GAP = ["-bsf:a", "noise=drop='between(pts*tb,3.2,3.7)'"];

/** A red bar on clear ground that goes one step to the right at 0.1, 0.4 and 0.5 seconds. */
const STEPS = [
  ...lavfi("color=red:s=160x90:r=10:d=0.4,format=rgba,geq=r=255:g=0:b=0:a='255*between(X,40*N,40*N+39)'"),
  ...["-vf", "setpts='(N+2*gt(N,1))/10/TB'", "-fps_mode", "vfr"],
];

/**
 * What makes each file: the arguments of ffmpeg before the output name, or a function that writes it.
 * @type {Record<string, string[] | ((output: string) => Promise<unknown>)>}
 */
const recipes = {
  // 300 numbered frames at 30 a second.
  "frames.webm": [...lavfi(numbered("320:180", 30, 10)), ...vp9(60)],
  "frames.mp4": [...lavfi(numbered("320:180", 30, 10)), ...x264(90, "-bf", "3")],
  "cinema.webm": [...lavfi(numbered("320:180", "24000/1001", 10)), ...vp9(60)],
  // Three minutes, of few and small frames.
  "long.mp4": [...lavfi(numbered("160:90", 5, 180)), ...x264(50)],
  // With sound, as a camera writes it.
  "clip.mp4": [
    ...lavfi(numbered("640:360", 25, 4)),
    ...tone(440, 4),
    ...x264(50),
    "-c:a",
    "aac",
    "-shortest",
  ],
  "upright.mp4": [...lavfi("testsrc2=s=180x390:r=25:d=2"), ...x264(50)],
  // From a camera that writes what no browser plays, and where it was.
  "camera.mov": [
    ...lavfi("testsrc2=s=320x180:r=25:d=1"),
    ...tone(440, 1),
    ...["-c:v", "prores_ks", "-c:a", "pcm_s16le", "-metadata", "location=+51.5000-000.1200/"],
  ],
  // As screen recordings have it: a frame only when something changed.
  "screen.mp4": [
    ...lavfi(numbered("320:180", 60, 10)),
    "-vf",
    "select='lt(mod(n,120),20)+not(mod(n,47))'",
    "-fps_mode",
    "vfr",
    ...x264(600),
  ],
  // Held upright by the camera: to be turned a quarter clockwise. Versions of ffmpeg differ in how they are told.
  "rotated.mp4": async (output) => {
    const bytes = await readFile(await fixture("frames.mp4"));
    const matrix = bytes.indexOf("tkhd") + 44;
    const quarterTurn = [0, 0x10000, 0, -0x10000, 0, 0, 0, 0, 0x40000000];
    for (const [i, value] of quarterTurn.entries()) bytes.writeInt32BE(value, matrix + 4 * i);
    await writeFile(output, bytes);
  },
  // Left half opaque red, right half clear.
  "alpha.webm": [
    ...lavfi(
      "color=red:s=160x90:r=30:d=2,format=yuva420p,geq=lum='p(X,Y)':cb='cb(X,Y)':cr='cr(X,Y)':a='255*lt(X,W/2)'",
    ),
    "-c:v",
    "libvpx-vp9",
    "-pix_fmt",
    "yuva420p",
    "-deadline",
    "realtime",
    "-cpu-used",
    "8",
    "-auto-alt-ref",
    "0",
  ],
  // As camcorders and television have them: the latter two with a picture or sound that no browser reads.
  "camcorder.m2ts": [
    ...[...lavfi(numbered("320:180", 25, 4)), ...beeps(4), ...x264(50)],
    ...["-c:a", "aac", "-mpegts_m2ts_mode", "0"],
  ],
  "converted.m2ts": [
    ...[...lavfi(numbered("320:180", 25, 1)), ...tone(440, 1), ...x264(50)],
    ...["-c:a", "aac", "-mpegts_m2ts_mode", "1"],
  ],
  "broadcast.m2ts": [
    ...[...lavfi(numbered("320:180", 25, 1)), ...tone(440, 1)],
    ...["-c:v", "mpeg2video", "-c:a", "mp2"],
  ],
  "uncompressed.m2ts": [
    ...[...lavfi(numbered("320:180", 25, 1)), ...tone(440, 1), ...x264(50)],
    ...["-c:a", "pcm_bluray", "-ac", "2", "-mpegts_m2ts_mode", "1"],
  ],
  // A recorder left out the pictures that were the same as before, while somebody went on talking.
  "still.webm": [...lavfi(numbered("320:180", 30, 2)), ...beeps(8), ...vp9(60), "-c:a", "libopus"],
  // A download that broke off behind its index.
  "broken.mp4": async (output) => {
    const whole = ["-i", await fixture("clip.mp4"), "-c", "copy", "-movflags", "+faststart", "-f", "mp4"];
    await run("ffmpeg", ["-y", "-v", "error", ...whole, output]);
    const bytes = await readFile(output);
    await writeFile(output, bytes.subarray(0, 0.6 * bytes.length));
  },
  // Of streams that had run for a while.
  "stream.mkv": async (output) => {
    const film = ["-i", await fixture("frames.mp4"), "-c", "copy", "-output_ts_offset", "3.5"];
    await run("ffmpeg", ["-y", "-v", "error", ...film, output]);
  },
  "stream.mka": [...beeps(4), "-c:a", "libopus", "-output_ts_offset", "100"],
  // Cut without being encoded anew where no picture stands for itself.
  "middle.mkv": async (output) => {
    const open = `${output}.mp4`;
    const options = ["-x264-params", "open-gop=1:keyint=25:bframes=3:scenecut=0"];
    try {
      const film = [...lavfi("testsrc2=s=320x180:r=25:d=6"), "-c:v", "libx264", ...options];
      await run("ffmpeg", ["-y", "-v", "error", ...film, open]);
      await run("ffmpeg", ["-y", "-v", "error", "-ss", "2.2", "-i", open, "-t", "2", "-c", "copy", output]);
    } finally {
      await rm(open, { force: true });
    }
  },
  // An empty edit before the picture, as some recorders write it.
  "edited.mp4": async (output) => {
    const plain = await fixture("frames.mp4");
    await run("ffmpeg", ["-y", "-v", "error", "-itsoffset", "2", "-i", plain, "-c", "copy", output]);
  },
  // Cut without being encoded anew: at its end some frames are missing.
  "shortened.mp4": async (output) => {
    const plain = await fixture("frames.mp4");
    await run("ffmpeg", ["-y", "-v", "error", "-i", plain, "-t", "1.95", "-c", "copy", output]);
  },
  // A playlist that holds its one piece itself.
  "film.m3u8": async (output) => {
    const piece = `${output}.ts`;
    try {
      await run("ffmpeg", [
        "-y",
        "-v",
        "error",
        "-i",
        await fixture("frames.mp4"),
        "-t",
        "3",
        "-c",
        "copy",
        piece,
      ]);
      const address = `data:video/mp2t;base64,${await readFile(piece, "base64")}`;
      const head = ["#EXTM3U", "#EXT-X-VERSION:3", "#EXT-X-TARGETDURATION:4", "#EXT-X-PLAYLIST-TYPE:VOD"];
      await writeFile(output, [...head, "#EXTINF:3,", address, "#EXT-X-ENDLIST", ""].join("\n"));
    } finally {
      await rm(piece, { force: true });
    }
  },
  "tone.wav": [...tone(440, 4)],
  "tone.webm": [...tone(440, 4), "-c:a", "libopus"],
  "tone.mp3": [...tone(440, 4)],
  // A beep at each second. From 3.2 to 3.7 s the file has no sound at all, as in recordings of a busy machine.
  "gap.webm": [...beeps(8), "-c:a", "libopus", ...GAP],
  "gap.mp4": [...beeps(8), "-c:a", "aac", ...GAP],
  // The recorder's clock for sound runs apart from that for pictures: the last beep is 26 ms late, or early.
  "slow-clock.webm": [...beeps(30), "-c:a", "libopus", "-bsf:a", "setts=ts=TS*1.0009"],
  "fast-clock.mp4": [...beeps(30), "-c:a", "aac", "-bsf:a", "setts=ts=TS/1.0009"],
  // Numbered frames of a European camera, with a beep at each second.
  "marks.mp4": [...lavfi(numbered("320:180", 25, 8)), ...beeps(8), ...x264(50), "-c:a", "aac"],
  // The sound begins half a second after the picture, as screen recorders write it.
  "late.mp4": [
    ...lavfi(numbered("160:90", 10, 4)),
    "-itsoffset",
    "0.5",
    ...beeps(3),
    ...x264(50),
    "-c:a",
    "aac",
  ],
  // Half a second of sound, half a second of silence.
  "pulses.wav": lavfi("aevalsrc='0.8*sin(2*PI*220*t)*lt(mod(t,1),0.5)':s=48000:d=10"),
  // Somebody says two sentences, with silence around them.
  "talk.wav": async (output) => {
    const sentences = TALK.map(({ at, text }, index) => ({ at, text, file: `${output}-${index}.wav` }));
    try {
      for (const { text, file } of sentences) await run("espeak-ng", ["-s", "140", "-w", file, text]);
      const delayed = sentences.map(({ at }, index) => `[${index}]adelay=${at * 1000}[s${index}]`);
      const mixed = `${sentences.map((_, index) => `[s${index}]`).join("")}amix=${sentences.length}:normalize=0,apad`;
      await run("ffmpeg", [
        ...["-y", "-v", "error", ...sentences.flatMap(({ file }) => ["-i", file])],
        ...["-filter_complex", [...delayed, mixed].join(";"), "-t", "9", "-ar", "48000", "-f", "wav", output],
      ]);
    } finally {
      for (const { file } of sentences) await rm(file, { force: true });
    }
  },
  "picture.png": [...lavfi("testsrc2=s=800x600:d=1:r=1"), "-frames:v", "1"],
  "card.png": [...lavfi("color=gold:s=100x80:d=1:r=1"), "-frames:v", "1"],
  "photo.jpg": [...lavfi("testsrc2=s=1000x800:d=1:r=1"), "-frames:v", "1"],
  "huge.jpg": [
    ...lavfi("testsrc2=s=1200x800:d=1:r=1"),
    "-vf",
    "scale=12000:1500:flags=neighbor",
    "-frames:v",
    "1",
    "-q:v",
    "4",
  ],
  "moving.gif": [
    ...STEPS.slice(0, -4),
    ...["-filter_complex", `${STEPS.at(-3)},split[a][b];[a]palettegen[p];[b][p]paletteuse`],
    ...["-fps_mode", "vfr", "-final_delay", "20"],
  ],
  "moving.webp": [...STEPS, "-c:v", "libwebp_anim", "-lossless", "1"],
  "moving.apng": [...STEPS, "-final_delay", "0.2"],
  // As phones write them, with more colours than most screens have.
  "wide.heic": async (output) => {
    const picture = `${output}.png`;
    try {
      // Only who makes it needs this library.
      const { default: sharp } = await import("sharp");
      const create = { width: 64, height: 64, channels: /** @type {const} */ (3), background: "#e02020" };
      await sharp({ create }).withIccProfile("p3").png().toFile(picture);
      await run("heif-enc", [picture, "-q", "95", "-o", output]);
    } finally {
      await rm(picture, { force: true });
    }
  },
  "photo.heic": async (output) => run("heif-enc", [await fixture("photo.jpg"), "-o", output]),
  // A download that broke off.
  "cut.mp4": async (output) => {
    const whole = await readFile(await fixture("clip.mp4"));
    await writeFile(output, whole.subarray(0, whole.length / 2));
  },
  // Ten minutes of stereo with chords and noise, for measurements.
  "music.wav": [
    ...lavfi(
      "aevalsrc='0.2*sin(2*PI*220*t)+0.2*sin(2*PI*277*t)*gt(mod(t,2),1)+0.1*(random(0)-0.5)|0.2*sin(2*PI*330*t)+0.2*sin(2*PI*392*t)*lt(mod(t,3),1)+0.1*(random(1)-0.5)':s=48000:d=600",
    ),
  ],
  // Ten minutes of 1080p with sound, for trials by hand: not small, so no test asks for it.
  "film.mp4": [
    ...lavfi(numbered("1920:1080", 30, 600)),
    ...tone(440, 600),
    ...x264(250, "-preset", "ultrafast", "-bf", "2"),
    "-c:a",
    "aac",
    "-shortest",
  ],
};

/**
 * The path of a media file by its name, made on first use and kept in `.cache/fixtures`.
 * @param {string} name @returns {Promise<string>}
 */
export async function fixture(name) {
  const recipe = recipes[name];
  if (!recipe) throw new Error(`No fixture ${name}; there are ${Object.keys(recipes).join(", ")}`);
  const path = join(folder, name);
  if (existsSync(path)) return path;
  await mkdir(folder, { recursive: true });
  // Several runs may make the same file at once: each writes its own, the last name change wins.
  const draft = join(folder, `${process.pid}-${Math.random().toString(36).slice(2)}-${name}`);
  try {
    if (typeof recipe === "function") await recipe(draft);
    else await run("ffmpeg", ["-y", "-v", "error", ...recipe, draft]);
    await rename(draft, path);
  } finally {
    await rm(draft, { force: true });
  }
  return path;
}

/**
 * For tests inside a page: makes the file and answers the address at which the test server has it.
 * @param {unknown} _context @param {string} name
 */
export async function fixtureAddress(_context, name) {
  return `/${(await fixture(name)).slice(repository.length)}`;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  for (const name of process.argv.slice(2)) console.log(await fixture(name));
}
