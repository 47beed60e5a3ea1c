/*
 * Gives the parts of Kobalte's slider the kit's look.
 */
import * as Kobalte from "@kobalte/core/slider";
import { part } from "./part";

export const Slider = part(
  Kobalte.Root,
  "slider",
  "relative flex w-full touch-none select-none flex-col items-center data-[disabled]:opacity-50",
);
export const SliderTrack = part(
  Kobalte.Track,
  "slider-track",
  "relative h-1 w-full rounded-full bg-input-fill",
);
export const SliderFill = part(Kobalte.Fill, "slider-fill", "absolute h-full rounded-full bg-primary");
/**
 * Centred on the track: a 12px thumb raised by 4px spans -4 to 8, whose middle, 2, is that of the
 * 4px track.
 */
export const SliderThumb = part(
  Kobalte.Thumb,
  "slider-thumb",
  "-top-1 block size-3 rounded-full bg-white shadow-lift light:ring light:ring-border-input",
);
export const SliderInput = Kobalte.Input;
