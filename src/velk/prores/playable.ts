import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { isAbsolute, join } from "node:path";
import type { UnfinishedFiles } from "../file-writes/unfinished-files";
import { type Owner, whenPageLeaves } from "../pages";

/** A list that calls itself a film must not make the encoder read other files, or fetch any. */
const FILMS_ONLY = [
  "-protocol_whitelist",
  "file",
  "-format_whitelist",
  "mov,matroska,avi,mxf,mpegts,mpeg,asf,ogg",
];

function run(program: string, args: string[], onStart: (end: () => void) => void = () => {}) {
  return new Promise<{ code: number; said: string }>((resolve, reject) => {
    const child = spawn(program, args, { stdio: ["ignore", "ignore", "pipe"] });
    onStart(() => child.kill("SIGKILL"));
    let said = "";
    child.stderr.setEncoding("utf8").on("data", (text: string) => (said = (said + text).slice(-8000)));
    child.on("error", reject);
    child.on("close", (code) => resolve({ code: code ?? -1, said }));
  });
}

/** H.264 has colours for whole pairs of pixels only. */
const EVEN = ["-vf", "crop=trunc(iw/2)*2:trunc(ih/2)*2:0:0"];
const SHARP = [...EVEN, "-c:v", "libx264", "-preset", "veryfast", "-crf", "16", "-pix_fmt", "yuv420p"];
/** Else the encoder would take the sound with most channels, which may be a silent one. */
const FIRST_TRACKS = ["-map", "0:V:0", "-map", "0:a:0?"];
const SOUND = ["-c:a", "aac", "-b:a", "256k", "-movflags", "+faststart"];
/** Pages can play H.264, and VP9 where parts of the picture are clear. */
const ENCODINGS = {
  mp4: [...SHARP, ...SOUND],
  webm: [
    "-c:v",
    "libvpx-vp9",
    "-pix_fmt",
    "yuva420p",
    "-crf",
    "20",
    "-b:v",
    "0",
    "-cpu-used",
    "4",
    "-c:a",
    "libopus",
  ],
};

/**
 * Makes a film that pages can't play, such as ProRes, into one that they can. The copy goes with its page, which has taken
 * it over long before. `keepsPicture` leaves a picture as it is whose sound alone can't be played.
 */
export async function makePlayable(
  owner: Owner,
  path: string,
  program: string,
  unfinished?: Pick<UnfinishedFiles, "add" | "delete">,
  keepsPicture = false,
): Promise<string> {
  if (!isAbsolute(path)) throw new Error("The film needs its whole path.");
  const input = [...FILMS_ONLY, "-i", `file:${path}`];
  const { said } = await run(program, ["-hide_banner", ...input]);
  const kind = /Video: .*\b(yuva|rgba|gbrap|argb|bgra)/.test(said) ? "webm" : "mp4";
  const copy = join(tmpdir(), `velk-playable-${randomUUID()}.${kind}`);
  unfinished?.add(copy);
  let end = () => {};
  const drop = async () => {
    end();
    await rm(copy, { force: true });
    unfinished?.delete(copy);
  };
  whenPageLeaves(owner, () => void drop());
  const encoding = keepsPicture && kind === "mp4" ? ["-c:v", "copy", ...SOUND] : ENCODINGS[kind];
  const args = ["-hide_banner", "-nostdin", "-y", ...input, ...FIRST_TRACKS, ...encoding, copy];
  const { code, said: told } = await run(program, args, (kill) => {
    end = kill;
  });
  if (code !== 0) {
    await drop();
    throw new Error(`ffmpeg failed (${code}): ${told.slice(-500)}`);
  }
  return copy;
}
