import { createChangeMarker } from "./mark-changes";
import type { DrawnFrame } from "./tv-range";
import { makePictureRoom } from "./tv-range-planes";

const scope = self as unknown as {
  onmessage: (event: MessageEvent<DrawnFrame>) => void;
  postMessage(made: VideoFrame | string, transfer: Transferable[]): void;
};
const colorSpace = { primaries: "bt709", transfer: "bt709", matrix: "bt709", fullRange: false } as const;
let [width, height] = [0, 0];
// Kept from frame to frame: fresh memory costs more than filling it.
let room = makePictureRoom(width, height);
let markChanges = () => {};
let turn = Promise.resolve();

async function convert({ drawn, marksChanges }: DrawnFrame): Promise<VideoFrame> {
  const { codedWidth, codedHeight, timestamp } = drawn;
  if (codedWidth !== width || codedHeight !== height) {
    [width, height] = [codedWidth, codedHeight];
    room = makePictureRoom(width, height);
    markChanges = marksChanges ? createChangeMarker(room, width, height) : () => {};
  }
  const { pixels, memory, layout } = room;
  // As it lies there, which is eight times as fast as with another name for what nobody reads.
  await drawn.copyTo(pixels, { format: drawn.format === "BGRA" ? "BGRA" : "BGRX" });
  room.convert();
  markChanges();
  return new VideoFrame(memory, { format: "I420", codedWidth, codedHeight, timestamp, colorSpace, layout });
}

/** Answers each frame in its turn, or says why it can't. */
scope.onmessage = ({ data }) => {
  turn = turn.then(async () => {
    try {
      const made = await convert(data);
      scope.postMessage(made, [made]);
    } catch (error) {
      scope.postMessage(String(error), []);
    } finally {
      data.drawn.close();
    }
  });
};
