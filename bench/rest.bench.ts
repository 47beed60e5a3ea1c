import type { Comparison } from "./comparison";
import { editorWith } from "./many-layers";

const SECONDS = 12;
const FRAMES_A_SECOND = 10;

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** The frames of an editor with 20,000 layers that nobody touches, against the time in which they are due. */
export default {
  peerName: "the time that passes",
  atMost: 0.02,
  where: "page",
  rounds: 1,
  async ours() {
    const { frame } = await editorWith(20_000);
    let busyMs = 0;
    for (let i = 0; i < SECONDS * FRAMES_A_SECOND; i++) {
      await pause(1000 / FRAMES_A_SECOND);
      const from = performance.now();
      frame();
      busyMs += performance.now() - from;
    }
    return busyMs;
  },
  peer: () => SECONDS * 1000,
} satisfies Comparison;
