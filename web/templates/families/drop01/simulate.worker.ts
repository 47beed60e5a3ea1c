/*
 * Simulates gravity off the page's thread and transfers the frames' buffer back uncopied.
 */
import { type GravityInput, simulateGravity } from "./simulate";

self.onmessage = ({ data }: MessageEvent<GravityInput>) => {
  const recording = simulateGravity(data);
  self.postMessage(recording, { transfer: [recording.frames.buffer] });
};
