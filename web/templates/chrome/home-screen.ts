/*
 * Paints a home screen onto a canvas: wallpaper, icons, search pill, dock and status bar, with the
 * person's own icon being installed or opened. drawHome turns settings and time into one
 * HomeChrome record, which the other drawing functions read. It then works in fixed home-screen
 * units, scaled and centred on the canvas, and answers where the icons lie in canvas pixels so
 * that they can be dragged. Later drawing covers earlier, so the order of calls decides what lies
 * on top. A held icon leaves a gap in the layout and stops the opening.
 */
import { type Box, clamp } from "@ground/basics";
import { type SlotPicture, sizeOfSlotPicture } from "../draw/paint";
import type { HeldPart, Placed } from "../draw/painter";
import type { Context2D } from "../draw/shadow";
import type { MockupParams } from "../families/mockup01/params";
import { type FillKeys, readFill } from "../registry/fills";
import { HOME_ICON_CORNER } from "./app-icons";
import { clipRounded, drawPicture, type FindPicture, fitText, gradientFill, setFont } from "./brush";
import {
  findHomeIcon,
  HOME_DOCK_BOX,
  HOME_DOCK_CAPACITY,
  HOME_ICON_LABELS,
  HOME_ICON_SIZE,
  HOME_SCREEN_HEIGHT,
  HOME_SCREEN_WIDTH,
  HOME_SEARCH_PILL,
  type HomeLayout,
  homeDockIconRect,
  homeGridIconRect,
  homeScreenDropTarget,
  resolveHomeScreenLayout,
} from "./home-layout";
import { drawHeldIcon, drawIconPicture, type IconSet } from "./icon-set";
import { homeAnimOf } from "./screens";
import { drawStatusBar } from "./status-bar";
import { textOf } from "./texts";

/** A phone's home screen with the person's application among its icons. */

export const WALLPAPER_KEYS: FillKeys = {
  modeKey: "homeWallpaperMode",
  colorKey: "homeWallpaperColor",
  color2Key: "homeWallpaperColor2",
  gradientKey: "homeWallpaperGradient",
  assetKey: "homeWallpaper",
};

/**
 * Quick at first, then settling: a share of 0.5 already gives 0.875.
 */
const easeOut = (share: number) => 1 - (1 - share) ** 3;
const easeInOut = (share: number) => (share < 0.5 ? 2 * share * share : 1 - (-2 * share + 2) ** 2 / 2);
/** Goes a little too far and comes back. */
const easeBack = (share: number) => 1 + 2.3 * (share - 1) ** 3 + 1.3 * (share - 1) ** 2;
/**
 * Cuts one step out of a longer progress: stage(0.85, 0.78, 0.14) is 0.5. Before the step it holds
 * at 0, after it at 1.
 */
const stage = (progress: number, from: number, length: number) => clamp((progress - from) / length, 0, 1);

/** How far an icon is installed or an application opened. Without keyframes it goes by itself. */
function progressOf(params: MockupParams, time: number): number {
  // A number here is a percentage and overrules the clock: 50 holds the animation halfway.
  if (typeof params.homeProgress === "number") return clamp(params.homeProgress / 100, 0, 1);
  // A missing, zero or unreadable duration counts as 10 seconds. The lower limit keeps the
  // remainder below from dividing by zero.
  const loop = Math.max(0.5, Number(params.duration) || 10);
  // The second remainder brings negative times into the loop as well: -1 in a loop of 10 becomes
  // 9.
  const now = ((time % loop) + loop) % loop;
  const animation = homeAnimOf(params);
  if (animation === "install") return clamp((now - 0.4) / 3, 0, 1);
  if (animation === "still") return 0;
  if (now < 1.1) return now / 1.1;
  // Stays open, then runs back to 0 in the last 0.9 seconds, so that the end of the loop meets its
  // start. In a loop of 10 it is 0.5 at 9.55.
  return now < loop - 1.1 ? 1 : clamp((loop - now) / 0.9, 0, 1);
}

/**
 * What the drawing functions share for one frame. drawHome may still set press and zoom back to 0
 * after it is made.
 */
interface HomeChrome {
  context: Context2D;
  params: MockupParams;
  find: FindPicture;
  icons: IconSet;
  isDark: boolean;
  progress: number;
  /** The application that opens; null for one that stays shut. */
  press: number;
  /**
   * 0 while the application is shut, 1 once it fills the screen. Above 0, drawIcon leaves the
   * person's icon to drawOpening.
   */
  zoom: number;
}

function resolveHomeChrome(
  context: Context2D,
  params: MockupParams,
  time: number,
  find: FindPicture,
  isHeld: boolean,
): HomeChrome {
  const isDark = params.homeTheme !== "light";
  const progress = progressOf(params, time);
  const opens = homeAnimOf(params) === "open" && !isHeld;
  // Pressing takes the progress from 0 to 0.12 and growing takes it from there to 0.62, so the one
  // is complete before the other begins.
  return {
    context,
    params,
    find,
    icons: { params, find, isDark, kind: "home", corner: HOME_ICON_CORNER },
    isDark,
    progress,
    press: opens ? easeInOut(stage(progress, 0, 0.12)) : 0,
    zoom: opens ? easeOut(stage(progress, 0.12, 0.5)) : 0,
  };
}

export function drawHome(
  context: Context2D,
  width: number,
  height: number,
  screen: SlotPicture | null,
  params: MockupParams,
  time: number,
  find: FindPicture,
  held: HeldPart | null = null,
): Placed[] {
  const home = resolveHomeChrome(context, params, time, find, held !== null);
  context.save();
  // Drawn before the scaling, in canvas pixels, so that the wallpaper also fills the margins
  // beside a screen of another shape.
  drawWallpaper(home, { x: 0, y: 0, width, height });
  const scale = Math.min(width / HOME_SCREEN_WIDTH, height / HOME_SCREEN_HEIGHT);
  context.translate((width - HOME_SCREEN_WIDTH * scale) / 2, (height - HOME_SCREEN_HEIGHT * scale) / 2);
  context.scale(scale, scale);

  const layout = resolveHomeScreenLayout(params);
  // The same shift as above, kept as numbers: the pointer comes in canvas pixels and the answered
  // places go out in them.
  const inset = { x: (width - HOME_SCREEN_WIDTH * scale) / 2, y: (height - HOME_SCREEN_HEIGHT * scale) / 2 };
  const pointer = held && { x: (held.x - inset.x) / scale, y: (held.y - inset.y) / scale };
  const shown = held && pointer ? withGap(layout, held, pointer) : layout;
  const { grid, dock } = shown;
  // Looked up in the layout with the gap, so that the index fits the place where the icon is drawn
  // in this frame.
  const own = findHomeIcon("user", shown);
  const cell =
    own &&
    (own.container === "grid" ? homeGridIconRect(own.index) : homeDockIconRect(own.index, dock.length));
  // The person's icon may be missing from the layout. Then nothing opens and the other icons keep
  // their size.
  if (!cell) home.zoom = home.press = 0;
  const placed: Placed[] = [];
  const draw = (id: string | null, place: { x: number; y: number }, hasLabel: boolean) => {
    // null is the gap that withGap put in: it takes up an index but shows nothing.
    if (id === null) return;
    if (!drawIcon(home, id, place, hasLabel)) return;
    const size = HOME_ICON_SIZE * scale;
    const [cx, cy] = [inset.x + place.x * scale + size / 2, inset.y + place.y * scale + size / 2];
    placed.push({ slot: null, part: id, cx, cy, width: size, height: size });
  };
  context.save();
  // While the application opens, the icons spread to as much as 1.18 times their size about the
  // centre of its icon. The answered places do not follow this.
  if (home.zoom > 0 && cell) {
    const [cx, cy] = [cell.x + HOME_ICON_SIZE / 2, cell.y + HOME_ICON_SIZE / 2];
    context.translate(cx, cy);
    context.scale(1 + 0.18 * home.zoom, 1 + 0.18 * home.zoom);
    context.translate(-cx, -cy);
  }
  for (const [index, id] of grid.entries()) draw(id, homeGridIconRect(index), true);
  drawSearch(home);
  drawGlass(home, HOME_DOCK_BOX, 38);
  for (const [index, id] of dock.entries()) draw(id, homeDockIconRect(index, dock.length), false);
  context.restore();
  // Comes after the icons, which it darkens and covers, and before the status bar, which stays on
  // top of the opened application.
  if (home.zoom > 0 && cell) drawOpening(home, cell, screen);
  drawStatusBar(context, HOME_SCREEN_WIDTH, home.isDark ? "#ffffff" : "#000000");
  if (held && pointer) {
    const size = HOME_ICON_SIZE * 1.15;
    drawHeldIcon(context, home.icons, held, pointer.x - size / 2, pointer.y - size / 2, size);
  }
  context.restore();
  return placed;
}

/** The others make room where a dragged icon would come to lie. */
function withGap(layout: HomeLayout, { part, isRemoved }: HeldPart, { x, y }: { x: number; y: number }) {
  // The held icon is taken out first, so that target indexes count the others alone. dropIcon
  // builds its lists the same way; if the two differed, the gap would show another place than the
  // one where the icon lands.
  const rest = {
    grid: layout.grid.filter((id) => id !== part),
    dock: layout.dock.filter((id) => id !== part),
  };
  const shown: Record<"grid" | "dock", (string | null)[]> = { grid: [...rest.grid], dock: [...rest.dock] };
  const to = isRemoved ? null : homeScreenDropTarget(x, y, rest);
  // A full dock gets no gap, while the grid has no such limit here. With a, b, c in the grid and b
  // held over index 2, the result is a, c, null.
  if (to && (to.container === "grid" || rest.dock.length < HOME_DOCK_CAPACITY)) {
    shown[to.container].splice(to.index, 0, null);
  }
  return shown;
}

function drawWallpaper({ context, params, find, isDark }: HomeChrome, box: Box): void {
  const { mode, color, color2, gradient, assetId } = readFill(WALLPAPER_KEYS, params);
  // A picture that is not found leaves null, and the theme's own colours below take its place.
  const picture = mode === "image" ? find(assetId) : null;
  if (picture) {
    drawPicture(context, picture, box);
    return;
  }
  const ground = context.createLinearGradient(0, 0, 0, box.height);
  const [top, bottom] =
    mode === "gradient" ? [color, color2] : isDark ? ["#191516", "#191516"] : ["#F4F4F8", "#D6D6DE"];
  ground.addColorStop(0, top);
  ground.addColorStop(1, bottom);
  context.fillStyle = ground;
  // These replace the two-colour gradient prepared above: first for a plain colour, then for a
  // gradient that has a full description.
  if (mode === "color") context.fillStyle = color;
  if (mode === "gradient" && gradient) {
    context.fillStyle = gradientFill(context, gradient, box, Math.hypot(box.width, box.height) / 2);
  }
  context.fillRect(0, 0, box.width, box.height);
}

/** Answers whether there is something to see: an app that is being installed comes after a while. */
function drawIcon(
  home: HomeChrome,
  id: string,
  { x, y }: { x: number; y: number },
  hasLabel: boolean,
): boolean {
  const { context, params, icons, progress, press, zoom } = home;
  if (id !== "user") {
    drawIconPicture(context, icons, id, x, y, HOME_ICON_SIZE);
    if (hasLabel) drawLabel(home, HOME_ICON_LABELS[id] ?? id, x, y, 1, false);
    return true;
  }
  const name = textOf(params, "homeName");
  if (homeAnimOf(params) === "install") {
    if (progress < 0.08) return false;
    // The placeholder fades in from 0.08 to 0.18, its ring fills until 0.78, and the finished icon
    // takes over until 0.92. At 0.85 shown is 0.5: the placeholder is half faded, and the icon is
    // fully opaque and slightly too large, at about 1.015.
    const [seen, shown] = [stage(progress, 0.08, 0.1), stage(progress, 0.78, 0.14)];
    if (shown < 1) drawDownload(home, x, y, seen * (1 - shown), stage(progress, 0.18, 0.6));
    if (shown > 0) drawSized(home, x, y, 0.6 + 0.4 * easeBack(shown), clamp(2 * shown, 0, 1));
    if (!hasLabel) return true;
    // The captions change places in the middle of the last step; the name then fades in during its
    // second half.
    if (shown > 0.5) drawLabel(home, name, x, y, (shown - 0.5) * 2, false);
    else drawLabel(home, "Loading…", x, y, seen, true);
    return true;
  }
  // What opens is drawn over everything.
  if (zoom <= 0) drawSized(home, x, y, 1 - 0.1 * press, 1);
  if (hasLabel) drawLabel(home, name, x, y, 1, false);
  return true;
}

function drawSized(home: HomeChrome, x: number, y: number, share: number, opacity: number): void {
  const size = HOME_ICON_SIZE * share;
  // Keeps the centre in place: a share of 0.9 moves the corner inwards by 0.05 of the side.
  const inset = (HOME_ICON_SIZE - size) / 2;
  const { context, icons } = home;
  context.save();
  // Multiplied rather than set, so that an opacity already in force still counts.
  context.globalAlpha *= opacity;
  drawIconPicture(context, icons, "user", x + inset, y + inset, size);
  context.restore();
}

const LABEL_WIDTH = 86.667;
const HOME_LABEL_SIZE = 12;
const HOME_LABEL_GAP = 5;

function drawLabel(
  { context, isDark }: HomeChrome,
  text: string,
  x: number,
  y: number,
  opacity: number,
  isDimmed: boolean,
): void {
  context.save();
  setFont(context, 500, HOME_LABEL_SIZE);
  context.textAlign = "center";
  context.textBaseline = "top";
  context.globalAlpha *= opacity * (isDimmed ? 0.55 : 1);
  context.fillStyle = isDark ? "#ffffff" : "#000000";
  if (isDark) {
    context.shadowColor = "rgba(0, 0, 0, 0.45)";
    // Canvas shadows ignore the current scale, so blur and offset are multiplied by it; otherwise
    // they would look smaller the larger the screen is drawn.
    context.shadowBlur = 6 * Math.abs(context.getTransform().a);
    context.shadowOffsetY = Math.abs(context.getTransform().d);
  }
  context.fillText(
    fitText(context, text, LABEL_WIDTH),
    x + HOME_ICON_SIZE / 2,
    y + HOME_ICON_SIZE + HOME_LABEL_GAP,
  );
  context.restore();
}

function drawGlass({ context, isDark }: HomeChrome, { x, y, width, height }: Box, radius: number): void {
  context.fillStyle = isDark ? "rgba(153, 153, 153, 0.33)" : "rgba(255, 255, 255, 0.55)";
  context.beginPath();
  context.roundRect(x, y, width, height, radius);
  context.fill();
  // One canvas pixel at the current scale, such as a third of a unit at scale 3. Moving the
  // outline in by half of it keeps the line inside the pane.
  const line = 1 / Math.max(0.001, Math.abs(context.getTransform().a));
  context.lineWidth = line;
  context.strokeStyle = isDark ? "rgba(255, 255, 255, 0.16)" : "rgba(0, 0, 0, 0.10)";
  context.beginPath();
  context.roundRect(x + line / 2, y + line / 2, width - line, height - line, radius - line / 2);
  context.stroke();
}

function drawSearch(home: HomeChrome): void {
  const { context, isDark } = home;
  drawGlass(home, HOME_SEARCH_PILL, HOME_SEARCH_PILL.height / 2);
  context.fillStyle = context.strokeStyle = isDark ? "#ffffff" : "#1C1C1E";
  context.lineWidth = 1.6;
  context.lineCap = "round";
  context.beginPath();
  // Lens, handle and word have fixed positions and do not follow HOME_SEARCH_PILL when it is
  // moved.
  context.arc(179, 718.5, 3.6, 0, 2 * Math.PI);
  context.moveTo(181.7, 721.2);
  context.lineTo(184.1, 723.6);
  context.stroke();
  setFont(context, 600, 11.5);
  context.textAlign = "left";
  context.textBaseline = "middle";
  context.fillText("Search", 187.5, 719.5);
}

function drawDownload(
  { context, isDark }: HomeChrome,
  x: number,
  y: number,
  opacity: number,
  share: number,
): void {
  const size = HOME_ICON_SIZE;
  const [cx, cy] = [x + size / 2, y + size / 2];
  context.save();
  context.globalAlpha *= opacity;
  context.fillStyle = isDark ? "rgba(255, 255, 255, 0.16)" : "rgba(0, 0, 0, 0.10)";
  context.beginPath();
  context.roundRect(x, y, size, size, size * HOME_ICON_CORNER);
  context.fill();
  context.lineWidth = 0.045 * size;
  context.lineCap = "round";
  const ink = isDark ? "#ffffff" : "#1C1C1E";
  // A faint full ring first, then the finished share over it, clockwise from the top: 0.25 ends at
  // three o'clock.
  for (const [colour, part] of [
    [isDark ? "rgba(255, 255, 255, 0.28)" : "rgba(0, 0, 0, 0.18)", 1],
    [ink, share],
  ] as const) {
    context.strokeStyle = colour;
    context.beginPath();
    context.arc(cx, cy, 0.31 * size, -Math.PI / 2, -Math.PI / 2 + part * 2 * Math.PI);
    if (part > 0) context.stroke();
  }
  const stop = 0.14 * size;
  context.fillStyle = ink;
  context.beginPath();
  context.roundRect(cx - stop / 2, cy - stop / 2, stop, stop, stop * 0.2);
  context.fill();
  context.restore();
}

/** The application grows out of its icon until it fills the screen. */
function drawOpening(home: HomeChrome, cell: { x: number; y: number }, screen: SlotPicture | null): void {
  const { context, icons, zoom, isDark } = home;
  const [width, height] = [HOME_SCREEN_WIDTH, HOME_SCREEN_HEIGHT];
  context.fillStyle = `rgba(0, 0, 0, ${0.55 * zoom})`;
  // Three screens wide and high, so that the margins beside a centred screen darken too.
  context.fillRect(-width, -height, 3 * width, 3 * height);
  // At zoom 0 the box is the icon itself and at 1 the whole screen; the corners change along with
  // it.
  const between = (from: number, to: number) => from + (to - from) * zoom;
  const box = {
    x: between(cell.x, 0),
    y: between(cell.y, 0),
    width: between(HOME_ICON_SIZE, width),
    height: between(HOME_ICON_SIZE, height),
  };
  context.save();
  clipRounded(context, box, between(HOME_ICON_SIZE * HOME_ICON_CORNER, 55));
  // In a box 50 wide, a picture of 100 by 400 becomes 200 high, and the clip cuts off what hangs
  // below the box.
  const size = screen && sizeOfSlotPicture(screen);
  // A long one from its top.
  if (size)
    drawPicture(context, screen, {
      ...box,
      height: Math.max(box.height, (box.width * size.height) / size.width),
    });
  else {
    context.fillStyle = isDark ? "#000000" : "#FFFFFF";
    context.fillRect(box.x, box.y, box.width, box.height);
    const size = 0.28 * Math.min(box.width, box.height);
    drawIconPicture(
      context,
      icons,
      "user",
      box.x + (box.width - size) / 2,
      box.y + (box.height - size) / 2,
      size,
    );
  }
  // The icon lies over the growing box at first, so that the start looks like the icon itself. It
  // is gone at a zoom of about 0.56.
  const left = 1 - clamp(1.8 * zoom, 0, 1);
  if (left > 0) {
    context.globalAlpha *= left;
    drawIconPicture(context, icons, "user", box.x, box.y, Math.max(box.width, box.height));
  }
  context.restore();
}
