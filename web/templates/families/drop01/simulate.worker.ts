import { type Fall, simulateFall } from "./simulate";

self.onmessage = ({ data }: MessageEvent<Fall>) => {
  const recording = simulateFall(data);
  self.postMessage(recording, { transfer: [recording.frames.buffer] });
};
