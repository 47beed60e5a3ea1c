/*
 * Checks OfflineSound's mixing on 1.25 seconds of constant levels, where each change in the output
 * marks a source starting, stopping or changing volume.
 */
import { expect, test } from "vitest";
import { OfflineSound } from ".";

test("sounds add up at their places and volumes, whatever channels they have", () => {
  const rate = 8000;
  const sound = new OfflineSound(1.25, rate, 2);
  const { context } = sound;
  const volume = context.createGain();
  volume.connect(context.destination);
  volume.gain.setValueAtTime(0.5, 0.75);
  const play = (levels: number[], from: number, seconds: number) => {
    const buffer = context.createBuffer(levels.length, seconds * rate, rate);
    for (const [channel, level] of levels.entries()) buffer.getChannelData(channel).fill(level);
    const source = context.createBufferSource();
    source.buffer = buffer;
    source.connect(volume);
    source.start(from);
  };
  play([0.25], 0.25, 0.75);
  play([0.5, 0], 0.5, 0.5);
  // At 0.4 seconds only 3200 frames are reached, short of the 4000 in a block, so nothing may come
  // out yet.
  expect([...sound.blocksUntil(0.4)]).toEqual([]);
  const heard: number[][] = [];
  for (const { samples, frames, start } of sound.blocksUntil(Infinity)) {
    for (let at = 0; at < frames; at++) {
      const sides = [samples[at]!, samples[frames + at]!];
      // Only changes are noted. From 0.5 the mono 0.25 sounds on both sides and the left gains
      // 0.5, giving 0.75 and 0.25.
      if (String(heard.at(-1)?.slice(1)) !== String(sides)) heard.push([(start + at) / rate, ...sides]);
    }
  }
  expect(heard).toEqual([
    [0, 0, 0],
    [0.25, 0.25, 0.25],
    [0.5, 0.75, 0.25],
    [0.75, 0.375, 0.125],
    [1, 0, 0],
  ]);
});
