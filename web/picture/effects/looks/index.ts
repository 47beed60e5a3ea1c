import type { EffectDefinition } from "../registry/definition";
import { dither } from "./dither";
import { bloom } from "./film/bloom";
import { grain } from "./film/grain";
import { rgbSplit } from "./film/rgb-split";
import { scanlines } from "./film/scanlines";
import { lines } from "./lines";
import { mosaic } from "./mosaic";
import { pack } from "./pack";
import { printLook } from "./print-look";
import { sample } from "./sample";
import { track } from "./track";

/** The looks. A new one is its file or folder and a line here. */
export const LOOK_EFFECTS: readonly EffectDefinition[] = [
  dither,
  mosaic,
  sample,
  lines,
  pack,
  printLook,
  track,
  rgbSplit,
  bloom,
  scanlines,
  grain,
];
