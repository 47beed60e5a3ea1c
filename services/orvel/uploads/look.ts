import { samplePicture } from "../../pictures";
import { encodeBlurhash } from "../media/blurhash";
import { linearOf } from "../search/colors";

const SAMPLE_SIDE = 64;
const MOST_COLORS = 5;
/** Of all pixels: round corners alone are clear, too. */
const CLEAR_SHARE = 0.05;
const LIGHT = "#ffffff";
const DARK = "#1c1c1c";
/** How much light comes from what is drawn, from 0 to 1: only what is nearly white is lost on white. */
const IS_LIGHT = 0.5;

/** What a picture with clear parts, such as a logo, is best seen on; null for one that fills its place. */
function groundOf(pixels: Uint8Array): string | null {
  let [clear, drawn, light] = [0, 0, 0];
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! <= 127) {
      clear++;
      continue;
    }
    const [red, green, blue] = [0, 1, 2].map((channel) => linearOf(pixels[at + channel]! / 255));
    drawn++;
    light += 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
  }
  if (drawn === 0 || clear < CLEAR_SHARE * (clear + drawn)) return null;
  return light / drawn > IS_LIGHT ? DARK : LIGHT;
}

function layOn(ground: string, pixels: Uint8Array): void {
  const below = [1, 3, 5].map((at) => Number.parseInt(ground.slice(at, at + 2), 16));
  for (let at = 0; at < pixels.length; at += 4) {
    const share = pixels[at + 3]! / 255;
    for (const [channel, value] of below.entries())
      pixels[at + channel] = Math.round(pixels[at + channel]! * share + value * (1 - share));
  }
}

/**
 * How a picture looks from afar. Pages show pictures on the first of their colours: where one has clear parts, that is a
 * ground on which the rest is seen.
 */
export async function readLook(
  picture: Uint8Array,
  colors: readonly string[] = [],
): Promise<{ colors: string[]; blurhash: string }> {
  const { pixels, width, height } = await samplePicture(picture, SAMPLE_SIDE);
  const ground = groundOf(pixels);
  if (ground) layOn(ground, pixels);
  const seen = ground ? [...new Set([ground, ...colors])].slice(0, MOST_COLORS) : [...colors];
  return { colors: seen, blurhash: encodeBlurhash(pixels, width, height) };
}
