import { hslToRgb, type Rgb, rgbToColorInt } from "./convert";
import { NAMED_COLORS } from "./names";

const HEX = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i;
const FUNCTION = /^(rgb|hsl)a?\(([^()]*)\)$/i;
const NUMBER = /^([+-]?(?:\d+\.?\d*|\.\d+))(%|deg)?$/i;

function readHex(text: string): Rgb {
  const digits = text.slice(1);
  const short = digits.length < 6;
  const [r, g, b] = [0, 1, 2].map((i) =>
    Number.parseInt(short ? digits[i].repeat(2) : digits.slice(i * 2, i * 2 + 2), 16),
  );
  return { r, g, b };
}

function readFunction(name: string, values: string): Rgb | null {
  const parts = values.split(/[\s,/]+/).filter(Boolean);
  if (parts.length !== 3 && parts.length !== 4) return null;
  const numbers = parts.map((part) => NUMBER.exec(part));
  if (numbers.some((number) => !number)) return null;
  const [first, second, third] = numbers.map((number) => ({ value: Number(number![1]), unit: number![2] }));
  if (name.toLowerCase() === "hsl") {
    const percent = (value: number) => Math.min(Math.max(value, 0), 100);
    return hslToRgb(((first.value % 360) + 360) % 360, percent(second.value), percent(third.value));
  }
  const [r, g, b] = [first, second, third].map(({ value, unit }) => (unit === "%" ? value * 2.55 : value));
  return { r, g, b };
}

let probe: OffscreenCanvasRenderingContext2D | null | undefined;

/** Leaves every other notation (further names, other colour spaces) to the browser, where there is one. */
function readWithCanvas(text: string): Rgb | null {
  if (typeof OffscreenCanvas === "undefined") return null;
  probe ??= new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  if (!probe) return null;
  // An invalid text leaves the style as it was, whatever that was.
  const understood = ["#000000", "#ffffff"].map((before) => {
    probe!.fillStyle = before;
    probe!.fillStyle = text;
    return probe!.fillStyle;
  });
  if (understood[0] !== understood[1]) return null;
  probe.clearRect(0, 0, 1, 1);
  probe.fillRect(0, 0, 1, 1);
  const [r, g, b] = probe.getImageData(0, 0, 1, 1).data;
  return { r, g, b };
}

/** Any colour that CSS knows, without its alpha; null for other text. */
export function parseCssColor(text: string): number | null {
  const call = FUNCTION.exec(text);
  const rgb = HEX.test(text)
    ? readHex(text)
    : ((call && readFunction(call[1], call[2])) ?? readWithCanvas(text));
  return rgb && rgbToColorInt(rgb.r, rgb.g, rgb.b);
}

/** Fills up what a person left out of the six digits. */
function widenHex(digits: string): string {
  if (digits.length === 1) return digits.repeat(6);
  if (digits.length === 2) return digits.repeat(3);
  if (digits.length === 3) return digits.replace(/./g, "$&$&");
  return digits.padEnd(6, "0").slice(0, 6);
}

/** Reads what a person typed or pasted: a name, any CSS colour, or hexadecimal digits in any company. */
export function parseColorValue(text: string): number | null {
  const trimmed = text.trim();
  if (!trimmed) return null;
  const name = trimmed.toLowerCase();
  if (Object.hasOwn(NAMED_COLORS, name)) return Number.parseInt(NAMED_COLORS[name], 16);
  const color = parseCssColor(trimmed);
  if (color !== null) return color;
  const digits = trimmed.replace(/[^\da-f]/gi, "");
  return digits ? Number.parseInt(widenHex(digits), 16) : null;
}
