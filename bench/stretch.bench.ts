/*
 * Compares the application's time stretcher with an ffmpeg filter on the same WAV file. `ours`
 * reads the samples first and returns the time of the stretching alone, while `peer` runs a whole
 * ffmpeg process on one thread.
 */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { TimeStretcher } from "@picture/media/audio/stretcher";
import { fixture } from "../e2e/fixtures.mjs";
import type { Comparison } from "./comparison";

const PLAYBACK_RATE = 1.5;
const PIECE = 1024;
const WAVE_HEADER = 44;

const file = await fixture("music.wav");

function readStereo(): [Float32Array, Float32Array] {
  const bytes = readFileSync(file).subarray(WAVE_HEADER);
  // A view on the file's bytes, whose offset must be even. A stereo pair takes 4 bytes and an
  // incomplete one is dropped: 10 bytes give 4 samples.
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, Math.floor(bytes.length / 4) * 2);
  const left = new Float32Array(samples.length / 2);
  const right = new Float32Array(samples.length / 2);
  for (let i = 0; i < left.length; i++) {
    left[i] = samples[2 * i]! / 32768;
    right[i] = samples[2 * i + 1]! / 32768;
  }
  return [left, right];
}

/** Ten minutes of stereo played at one and a half times its speed. */
export default {
  peerName: "ffmpeg's atempo",
  atMost: 4,
  where: "node",
  rounds: 3,
  ours() {
    const [left, right] = readStereo();
    const from = performance.now();
    const stretcher = new TimeStretcher(2, 48_000, 1 / PLAYBACK_RATE);
    for (let at = 0; at < left.length; at += PIECE) {
      // `subarray` copies nothing and stops at the end, so the last piece may be shorter.
      stretcher.append([left.subarray(at, at + PIECE), right.subarray(at, at + PIECE)]);
    }
    stretcher.finalize();
    return performance.now() - from;
  },
  peer() {
    // The null format discards the result, so nothing is written to disk.
    const filter = ["-af", `atempo=${PLAYBACK_RATE}`, "-f", "null", "-"];
    execFileSync("ffmpeg", ["-v", "error", "-threads", "1", "-i", file, ...filter]);
  },
} satisfies Comparison;
