/** Times are sums of rounded ones, and files round those of their pictures. */
const TOLERANCE_SECONDS = 0.0005;

/**
 * Which picture of footage plays at a second of it: the last that has begun by then. The first is 0. Whoever shows
 * footage asks here, so that the canvas, films, stills and templates have the same picture at the same moment.
 */
export const pictureAt = (seconds: number, frameRate: number): number =>
  Math.floor((seconds + TOLERANCE_SECONDS) * frameRate);

/** When a film's frames are shown, in seconds of its file. */
export class FrameTimes {
  /** Some files begin to count later than at 0. */
  firstPacketTimestamp = 0;

  constructor(readonly frameRate: number) {}

  framesToSeconds(frame: number): number {
    return Math.max(this.firstPacketTimestamp, frame / this.frameRate + this.firstPacketTimestamp);
  }

  secondsToFrames(seconds: number): number {
    return Math.max(0, Math.round((seconds - this.firstPacketTimestamp) * this.frameRate));
  }

  /** Frames rarely lie exactly on the grid: the lookup reaches all that round to this one. */
  lookupSeconds(frame: number): number {
    return this.framesToSeconds(frame) + 0.49 / this.frameRate;
  }
}
