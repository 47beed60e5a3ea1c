import type { Drawable } from "../draw/picture";
import { digitGlyphPath } from "../draw/placeholders";
import type { Context2D } from "../draw/shadow";
import { derive, type Step } from "../draw/slot-pictures";
import type { MockupParams } from "../families/mockup01/params";
import { channelsOf } from "../scenes/rigs/finish";
import { DIGIT_EM_HEIGHT, DIGITS } from "../slots/digits";

/** The bar at the top of a phone's screen, on a screen 402 wide. */
const SCREEN_WIDTH = 402;
const BAR_HEIGHT = 62;

export const statusBarHeight = (width: number): number => Math.round((width * BAR_HEIGHT) / SCREEN_WIDTH);

/**
 * Draws the time, the signal, the network and the battery into the top of a screen. One that is wider than a phone's,
 * in points, has them as far from its sides.
 */
export function drawStatusBar(
  context: Context2D,
  width: number,
  colour: string,
  points = SCREEN_WIDTH,
): void {
  const scale = width / points;
  context.save();
  context.scale(scale, scale);
  context.fillStyle = context.strokeStyle = colour;
  drawTime(context, 67, 31);
  context.translate(points - SCREEN_WIDTH, 0);
  drawSignal(context, 300, 37);
  drawNetwork(context, 334, 37);
  drawBattery(context, 350, 24.5);
  context.restore();
}

const TIME_HEIGHT = 12.2;
const COLON = 5.2;

function drawTime(context: Context2D, cx: number, cy: number): void {
  const scale = TIME_HEIGHT / DIGIT_EM_HEIGHT;
  const time = "9:41";
  const advanceOf = (sign: string) => (sign === ":" ? COLON : DIGITS[Number(sign)].advance * scale);
  let pen = cx - [...time].reduce((sum, sign) => sum + advanceOf(sign), 0) / 2;
  for (const sign of time) {
    if (sign === ":") {
      context.beginPath();
      for (const dot of [-2.6, 3.2]) context.roundRect(pen + COLON / 2 - 1.1, cy + dot - 1.1, 2.2, 2.2, 1.1);
      context.fill();
    } else {
      context.save();
      context.translate(pen, cy + TIME_HEIGHT / 2);
      // The outlines count upwards from the line that they stand on.
      context.scale(scale, -scale);
      context.fill(digitGlyphPath(sign));
      context.restore();
    }
    pen += advanceOf(sign);
  }
}

function drawSignal(context: Context2D, left: number, bottom: number): void {
  context.beginPath();
  for (const [index, height] of [4, 6.4, 9.2, 12].entries()) {
    context.roundRect(left + index * 4.8, bottom - height, 3.1, height, 0.9);
  }
  context.fill();
}

function drawNetwork(context: Context2D, cx: number, bottom: number): void {
  const half = Math.PI * 0.235;
  context.save();
  context.lineWidth = 2.3;
  for (const radius of [6.2, 10.2]) {
    context.beginPath();
    context.arc(cx, bottom - 0.4, radius, -Math.PI / 2 - half, -Math.PI / 2 + half);
    context.stroke();
  }
  context.beginPath();
  context.moveTo(cx, bottom - 0.2);
  context.arc(cx, bottom - 0.4, 3.2, -Math.PI / 2 - half, -Math.PI / 2 + half);
  context.closePath();
  context.fill();
  context.restore();
}

function drawBattery(context: Context2D, left: number, top: number): void {
  context.save();
  context.globalAlpha *= 0.38;
  context.lineWidth = 1;
  context.beginPath();
  context.roundRect(left + 0.5, top + 0.5, 24, 12, 3.8);
  context.stroke();
  context.beginPath();
  context.roundRect(left + 26, top + 4.4, 1.5, 4.2, 0.75);
  context.fill();
  context.restore();
  context.beginPath();
  context.roundRect(left + 2, top + 2, 21, 9, 2.4);
  context.fill();
}

/** What covers the picture under a bar, if anything does, and whether its signs are white. */
interface StatusBarDecision {
  cover: string | boolean;
  isWhite: boolean;
  at: number;
}

const AGAIN_AFTER_MS = 1000;
const MAX_HEIGHT = 2600;
const MIN_HEIGHT = 1200;

interface Band {
  mean: number;
  spread: number;
}

/** How light the rows of a picture are, and how much that varies. */
function bandOf(context: Context2D, top: number, height: number): Band | null {
  try {
    const { data } = context.getImageData(0, top, context.canvas.width, Math.max(1, height));
    let [count, sum, squares] = [0, 0, 0];
    for (let at = 0; at < data.length; at += 32) {
      const light = 0.299 * data[at] + 0.587 * data[at + 1] + 0.114 * data[at + 2];
      count++;
      sum += light;
      squares += light * light;
    }
    const mean = sum / count;
    return { mean, spread: Math.sqrt(Math.max(0, squares / count - mean * mean)) };
  } catch {
    return null;
  }
}

/** A decision holds on to itself: a film whose light is near a limit would else flicker. */
function decide(
  context: Context2D,
  bar: number,
  params: MockupParams,
  before: StatusBarDecision | null,
): StatusBarDecision {
  const { statusBarStyle: style = "auto", statusBarBg: ground = "solid" } = params;
  const isWhiteOn = (light: number, limit: number) =>
    style === "light" || (style !== "dark" && light < limit);
  if (ground === "solid") {
    const colour = typeof params.statusBarBgColor === "string" ? params.statusBarBgColor : "#000000";
    const [red, green, blue] = channelsOf(colour) ?? [0, 0, 0];
    const light = 255 * (0.299 * red + 0.587 * green + 0.114 * blue);
    return { cover: colour, isWhite: isWhiteOn(light, 128), at: performance.now() };
  }
  const below = bandOf(context, Math.round(bar * 1.02), Math.round(bar * 0.4));
  const limit = before ? (before.cover ? 13 : 7) : 10;
  const cover = ground !== "transparent" && below !== null && below.spread < limit;
  const seen = cover ? below : (bandOf(context, 0, bar) ?? below);
  const whiteLimit = before ? (before.isWhite ? 144 : 112) : 128;
  return { cover, isWhite: isWhiteOn(seen?.mean ?? 200, whiteLimit), at: performance.now() };
}

const decisions = new WeakMap<object, StatusBarDecision & { settings: string }>();

/** A picture as large as a screen needs it, with the status bar over its top. */
export function screenWithStatusBar(
  bars: Step,
  picture: Drawable,
  size: { width: number; height: number },
  aspect: number,
  params: MockupParams,
  { scale, isLive }: { scale: number; isLive: boolean },
): Drawable {
  if (params.statusBar !== "auto") return picture;
  const height = Math.round(
    Math.max(MIN_HEIGHT, Math.min(MAX_HEIGHT * Math.max(1, scale), 8192, size.height)),
  );
  const width = Math.max(1, Math.round(height * aspect));
  const settings = [params.statusBarStyle, params.statusBarBg, params.statusBarBgColor].join("|");
  return derive(bars, picture, `${width} ${height} ${settings}`, width, height, (context) => {
    const fit = Math.max(width / size.width, height / size.height);
    const [w, h] = [size.width * fit, size.height * fit];
    // As screens show them: a long picture from its top.
    context.drawImage(picture, (width - w) / 2, 0, w, h);
    const bar = statusBarHeight(width);
    const known = decisions.get(context.canvas);
    const before = known?.settings === settings ? known : null;
    // A film is drawn faster or slower than it plays.
    const isFresh = isLive && before && performance.now() - before.at < AGAIN_AFTER_MS;
    const decision = isFresh ? before : decide(context, bar, params, before);
    decisions.set(context.canvas, { ...decision, settings });
    if (typeof decision.cover === "string") {
      context.fillStyle = decision.cover;
      context.fillRect(0, 0, width, bar + 1);
    } else if (decision.cover) {
      // The colours just below it go on under the bar.
      const [from, rows] = [Math.min(height - 2, Math.round(bar * 1.02)), Math.max(1, Math.round(bar * 0.3))];
      context.drawImage(context.canvas, 0, from, width, rows, 0, 0, width, bar + 1);
    }
    drawStatusBar(context, width, decision.isWhite ? "#ffffff" : "#000000");
  });
}
