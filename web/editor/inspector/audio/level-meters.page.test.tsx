/*
 * Checks in a laid-out page that meters and faders stand at the height of the numbers beside them.
 * Positions are taken from rendered boxes, because percentages, clip paths and transforms all have
 * a part in them.
 */
import { show } from "@ui/kit/testing";
import "@ui/theme/theme.css";
import { createSignal } from "solid-js";
import { afterEach, expect, test, vi } from "vitest";
import { StereoMeterPair } from "./level-meters";
import { FaderScale, MeterScale, VolumeFader } from "./volume-controls";

let shown: ReturnType<typeof show> | undefined;
afterEach(() => shown?.dispose());

const middle = (element: Element) => {
  const { top, height } = element.getBoundingClientRect();
  return top + height / 2;
};
/**
 * Marks must be spelt as the scale writes them, with a true minus sign, or no span is found.
 */
const heightOfMark = (mark: string) =>
  middle([...shown!.querySelectorAll("span")].find(({ textContent }) => textContent === mark)!);

test("a tone's mean level and its peak stand at the mark of its loudness", async () => {
  // At this rate a wave of 750 Hz takes 64 samples, so a block of 128 holds two.
  const context = new AudioContext({ sampleRate: 48_000 });
  await context.resume();
  // Whole waves in each measured piece.
  const tone = new OscillatorNode(context, { frequency: 750 });
  const volume = new GainNode(context);
  tone.connect(volume);
  tone.start();
  shown = show(() => (
    <div class="flex h-75">
      <StereoMeterPair node={volume} />
      <MeterScale />
    </div>
  ));
  const [bar, peak] = ["div[style]", "i"].map((part) => shown!.querySelector<HTMLElement>(part)!) as [
    HTMLElement,
    HTMLElement,
  ];
  // The bar's box always has full height; what shows begins below the clipped part. An inset of
  // 20% on a box 300 high puts the edge 60 under its top.
  const heightOfBar = () => {
    const { top, height } = bar.getBoundingClientRect();
    return top + (height * Number.parseFloat(bar.style.clipPath.slice("inset(".length))) / 100;
  };
  for (const [mark, decibels] of [
    ["−24", -24],
    ["−12", -12],
    ["0", 0],
  ] as const) {
    // For −12 dB the gain is about 0.251, which is the peak; the mean is about 0.178, and both
    // belong at the same mark.
    volume.gain.value = 10 ** (decibels / 20);
    // Levels arrive from the audio side a while after the gain is set.
    await vi.waitFor(() => {
      for (const height of [heightOfBar(), middle(peak)])
        expect(Math.abs(height - heightOfMark(mark)), mark).toBeLessThan(2);
    });
  }
  await context.close();
});

test("a fader stands at the mark of its volume", () => {
  const [volume, setVolume] = createSignal(0);
  shown = show(() => (
    <div class="flex h-75">
      <FaderScale />
      <VolumeFader label="Volume" volume={volume()} onVolumeChange={setVolume} />
    </div>
  ));
  const handle = shown.querySelector("[role=slider] i:last-child")!;
  for (const [mark, decibels] of [
    ["+60", 60],
    ["0", 0],
    ["−30", -30],
  ] as const) {
    // Solid updates the style within this call, so the handle can be measured at once.
    setVolume(decibels);
    expect(Math.abs(middle(handle) - heightOfMark(mark)), mark).toBeLessThan(1);
  }
});
