/*
 * Paints square application tiles with rounded corners on a canvas, from a table of colours and
 * vector paths. drawAppIcon looks an id up, lets inDark recolour the entry if asked, then paints
 * the ground and lays the signs over it in the table's order. Nothing is kept or changed between
 * calls: recoloured entries are fresh objects, and both drawing functions save the context first
 * and restore it at the end. drawTilePlaceholder takes nothing from the table and draws guide
 * lines instead, with the same corner share unless told otherwise.
 */
import type { Context2D } from "../draw/shadow";
import { channelsOf } from "../scenes/rigs/finish";

/** The applications of phones and desks, each a plain sign on a ground of its own. */
interface AppIcon {
  /** From top to bottom. */
  ground: readonly [string, string];
  /** On a square of 24, drawn one over the other. */
  signs: readonly { path: string; fill?: string; line?: string; width?: number }[];
}

/**
 * inDark finds white signs by comparing with this very string, so a white written another way,
 * such as #fff, would not be recoloured there.
 */
const WHITE = "#ffffff";
const filled = (path: string, fill = WHITE) => ({ path, fill });
const drawn = (path: string, line = WHITE, width = 1.6) => ({ path, line, width });

/**
 * Order within signs matters, as later ones cover earlier ones: the wallet's third shape overlaps
 * the lower part of its second. Paths may run to the edges of the square, like the calendar's red
 * band, because the tile's clip rounds them off.
 */
const ICONS: Record<string, AppIcon | undefined> = {
  calendar: {
    ground: ["#ffffff", "#f1f1f3"],
    signs: [
      filled("M0 0H24V7H0Z", "#f0483e"),
      filled(
        "M7 10.5H9.4V12.9H7ZM10.8 10.5H13.2V12.9H10.8ZM14.6 10.5H17V12.9H14.6ZM7 14.3H9.4V16.7H7ZM10.8 14.3H13.2V16.7H10.8Z",
        "#35363a",
      ),
    ],
  },
  photos: {
    ground: ["#fdf6ec", "#f6e7d3"],
    signs: [
      filled("M3.5 18.5 9 10.5 13 16 15.5 12.8 20.5 18.5Z", "#f08a3c"),
      filled("M16 5.6A2.3 2.3 0 1 0 16 10.2 2.3 2.3 0 0 0 16 5.6Z", "#f4c13d"),
    ],
  },
  camera: {
    ground: ["#dfe1e5", "#b9bdc4"],
    signs: [
      filled(
        "M5.5 7.8H8.4L9.6 6H14.4L15.6 7.8H18.5A1.5 1.5 0 0 1 20 9.3V16.7A1.5 1.5 0 0 1 18.5 18.2H5.5A1.5 1.5 0 0 1 4 16.7V9.3A1.5 1.5 0 0 1 5.5 7.8Z",
        "#2b2d31",
      ),
      filled("M12 9.6A3.3 3.3 0 1 0 12 16.2 3.3 3.3 0 0 0 12 9.6Z", "#dfe1e5"),
    ],
  },
  maps: {
    ground: ["#dff3df", "#b7e2c4"],
    signs: [
      drawn("M2 17.5 9 11 15 15.5 22 8", "#ffffff", 3.4),
      filled(
        "M12 4.2A4.4 4.4 0 0 0 7.6 8.6C7.6 11.8 12 16 12 16S16.4 11.8 16.4 8.6A4.4 4.4 0 0 0 12 4.2Z",
        "#2f7df6",
      ),
      filled("M12 7A1.7 1.7 0 1 0 12 10.4 1.7 1.7 0 0 0 12 7Z"),
    ],
  },
  clock: {
    ground: ["#25262b", "#131417"],
    signs: [
      filled("M12 3.6A8.4 8.4 0 1 0 12 20.4 8.4 8.4 0 0 0 12 3.6Z"),
      drawn("M12 7V12L15.4 14", "#1c1d21", 1.3),
    ],
  },
  mail: {
    ground: ["#4db3fb", "#1f6ff0"],
    signs: [
      filled(
        "M5.6 7H18.4A1.6 1.6 0 0 1 20 8.6V15.6A1.6 1.6 0 0 1 18.4 17.2H5.6A1.6 1.6 0 0 1 4 15.6V8.6A1.6 1.6 0 0 1 5.6 7Z",
      ),
      drawn("M4.8 8.2 12 13.2 19.2 8.2", "#2c7ff2", 1.2),
    ],
  },
  reminders: {
    ground: ["#ffffff", "#f0f1f4"],
    signs: [
      filled("M6.4 6.2A1.4 1.4 0 1 0 6.4 9 1.4 1.4 0 0 0 6.4 6.2Z", "#2f7df6"),
      filled("M6.4 10.7A1.4 1.4 0 1 0 6.4 13.5 1.4 1.4 0 0 0 6.4 10.7Z", "#f0483e"),
      filled("M6.4 15.2A1.4 1.4 0 1 0 6.4 18 1.4 1.4 0 0 0 6.4 15.2Z", "#f39a2d"),
      drawn("M10 7.6H19M10 12.1H19M10 16.6H19", "#c6c9d0", 1.2),
    ],
  },
  tv: {
    ground: ["#2c2d33", "#101114"],
    signs: [drawn("M4.5 6.5H19.5V15.5H4.5ZM9 18.2H15", WHITE, 1.4), filled("M10.4 8.9V13.1L14 11Z")],
  },
  news: {
    ground: ["#fb5b74", "#e52f50"],
    signs: [
      drawn("M5.5 7.5H18.5M5.5 11H18.5M5.5 14.5H12M5.5 17.5H12", WHITE, 1.6),
      filled("M14.2 13.4H18.6V18.4H14.2Z"),
    ],
  },
  appstore: {
    ground: ["#35b6fb", "#1767f2"],
    signs: [drawn("M12 5V15M7.8 11.2 12 15.4 16.2 11.2M6 18.6H18", WHITE, 1.9)],
  },
  games: {
    ground: ["#a26bfa", "#6a3ce8"],
    signs: [
      filled("M8 8H16A4.6 4.6 0 0 1 16 17.2C14.4 17.2 13.8 15.6 12 15.6S9.6 17.2 8 17.2A4.6 4.6 0 0 1 8 8Z"),
      drawn("M8.2 10.6V14M6.5 12.3H9.9M15.4 11.3H15.5M17 13.3H17.1", "#7a4aee", 1.3),
    ],
  },
  health: {
    ground: ["#ffffff", "#f5f1f3"],
    signs: [
      filled(
        "M12 18.6C9.6 16.6 5 13.3 5 9.5A3.8 3.8 0 0 1 12 7.4 3.8 3.8 0 0 1 19 9.5C19 13.3 14.4 16.6 12 18.6Z",
        "#fb3f6c",
      ),
    ],
  },
  wallet: {
    ground: ["#2d2e33", "#17181b"],
    signs: [
      filled("M4.5 6.5H19.5V10H4.5Z", "#46a6f7"),
      filled("M4.5 9H19.5V12.5H4.5Z", "#f5bd41"),
      filled("M4.5 11.5H9.4A2.7 2.7 0 0 0 14.6 11.5H19.5V18H4.5Z", "#e4e5e9"),
    ],
  },
  siri: {
    ground: ["#1c1d2b", "#0c0d14"],
    signs: [
      drawn("M4.5 12C7 6.5 9 17.5 12 12S17 6.5 19.5 12", "#55e0f2", 1.7),
      drawn("M4.5 12C7 16 9 8 12 12S17 16 19.5 12", "#c56bfb", 1.7),
    ],
  },
  settings: {
    ground: ["#a4a8b0", "#6d7179"],
    signs: [
      drawn("M5 8H12M17 8H19M5 16H7M12 16H19", WHITE, 1.8),
      filled(
        "M14.5 5.8A2.2 2.2 0 1 0 14.5 10.2 2.2 2.2 0 0 0 14.5 5.8ZM9.5 13.8A2.2 2.2 0 1 0 9.5 18.2 2.2 2.2 0 0 0 9.5 13.8Z",
      ),
    ],
  },
  phone: {
    ground: ["#6be27c", "#23bd48"],
    signs: [
      filled(
        "M8.3 5.2 10.3 8.9 8.8 10.6C9.7 12.5 11.4 14.3 13.4 15.2L15.1 13.7 18.8 15.7C18.4 17.8 17 18.9 15.2 18.9 10 18.6 5.4 14 5.1 8.8 5.1 7 6.2 5.6 8.3 5.2Z",
      ),
    ],
  },
  safari: {
    ground: ["#f7f8fa", "#dfe3ea"],
    signs: [
      filled("M12 3.8A8.2 8.2 0 1 0 12 20.2 8.2 8.2 0 0 0 12 3.8Z", "#2f8cf7"),
      filled("M17.2 6.8 13.4 13.4 10.6 10.6Z", "#f0483e"),
      filled("M6.8 17.2 10.6 10.6 13.4 13.4Z"),
    ],
  },
  messages: {
    ground: ["#6be27c", "#23bd48"],
    signs: [
      filled(
        "M12 5.5C7.6 5.5 4.2 8.2 4.2 11.7 4.2 13.8 5.4 15.5 7.3 16.6L6.6 19.2 10 17.7C10.6 17.8 11.3 17.9 12 17.9 16.4 17.9 19.8 15.2 19.8 11.7S16.4 5.5 12 5.5Z",
      ),
    ],
  },
  music: {
    ground: ["#fb6a80", "#f0304f"],
    signs: [
      filled("M9.2 7.2 17.6 5.4V14.6A2.3 2.3 0 1 1 16.2 12.5V8.6L10.6 9.8V16.6A2.3 2.3 0 1 1 9.2 14.5Z"),
    ],
  },
  finder: {
    ground: ["#4fb8fb", "#1b7df0"],
    signs: [filled("M4.5 7.2H10L11.6 9H19.5V17.6H4.5Z"), drawn("M4.5 11H19.5", "#bfdcfb", 1)],
  },
  facetime: {
    ground: ["#6be27c", "#23bd48"],
    signs: [
      filled(
        "M5.8 7.8H13A1.6 1.6 0 0 1 14.6 9.4V14.6A1.6 1.6 0 0 1 13 16.2H5.8A1.6 1.6 0 0 1 4.2 14.6V9.4A1.6 1.6 0 0 1 5.8 7.8ZM15.6 11 19.8 8.2V15.8L15.6 13Z",
      ),
    ],
  },
  notes: {
    ground: ["#fffdf5", "#f7f1de"],
    signs: [filled("M0 0H24V6.4H0Z", "#f7cb45"), drawn("M5.5 11H18.5M5.5 14.5H18.5M5.5 18H13", "#cfc8b4", 1)],
  },
  weather: {
    ground: ["#58b4f8", "#2b73dd"],
    signs: [
      filled("M9.5 5.4A3.6 3.6 0 1 0 9.5 12.6 3.6 3.6 0 0 0 9.5 5.4Z", "#fbd34b"),
      filled("M9 17.6A3.2 3.2 0 0 1 9 11.2C9.9 9 13.6 8.4 15.2 11.2A3.2 3.2 0 0 1 16 17.6Z"),
    ],
  },
  bin: {
    ground: ["#e3e6eb", "#b6bbc4"],
    signs: [drawn("M6.6 8H17.4L16.3 18.6H7.7ZM5.4 8H18.6M10 8V6H14V8", "#5b6069", 1.4)],
  },
};

/** Corners of an icon, as a share of its side. */
export const HOME_ICON_CORNER = 0.2237;

const UNKNOWN: AppIcon = { ground: ["#8e8e93", "#6c6c70"], signs: [] };

/**
 * The largest channel counts, not an average, so a strong blue such as #2f7df6 is as light as its
 * f6. A colour that yields no channels counts as 0 and thus as dark.
 */
const lightOf = (colour: string) => Math.max(...(channelsOf(colour) ?? [0]));
const DARKEST = 0.42;
const DARK_GROUND = ["#36383e", "#1b1c1f"] as const;

/** The same on a dark desk: white signs take the colour that their ground has by day, and black ones are light. */
function inDark({ ground, signs }: AppIcon): AppIcon {
  // An icon whose upper ground colour is dark already comes back unchanged, so its white signs
  // stay white.
  if (lightOf(ground[0]) < DARKEST) return { ground, signs };
  // White is tested first, since it takes the ground's upper colour: the mail envelope turns
  // #4db3fb. An absent colour stays undefined, so a sign doesn't gain a fill or line it never had.
  const own = (colour: string | undefined) => {
    if (colour === WHITE) return ground[0];
    return colour !== undefined && lightOf(colour) < DARKEST ? "#d9dbe0" : colour;
  };
  // Copies each sign, so the shared table keeps its day colours for the next call; path and width
  // pass through unchanged.
  return {
    ground: DARK_GROUND,
    signs: signs.map((sign) => ({ ...sign, fill: own(sign.fill), line: own(sign.line) })),
  };
}

/** Draws the icon of an application; one that isn't known is a quiet square. */
export function drawAppIcon(
  context: Context2D,
  id: string,
  x: number,
  y: number,
  size: number,
  isDark = false,
): void {
  const known = ICONS[id] ?? UNKNOWN;
  const icon = isDark ? inDark(known) : known;
  // The clip, transform and styles set below would otherwise leak into whatever the caller draws
  // next.
  context.save();
  context.beginPath();
  context.roundRect(x, y, size, size, size * HOME_ICON_CORNER);
  context.clip();
  // Runs straight down, as both ends share the same x. It is set in the caller's coordinates, so
  // it has to be filled before the move to the square of 24 below.
  const ground = context.createLinearGradient(0, y, 0, y + size);
  ground.addColorStop(0, icon.ground[0]);
  ground.addColorStop(1, icon.ground[1]);
  context.fillStyle = ground;
  context.fillRect(x, y, size, size);
  // Moving comes before scaling, or x and y would be scaled too. At a size of 48 the factor is 2,
  // so the point 12, 12 lands 24 from the tile's left and top, and a line of 1.6 becomes 3.2 wide.
  context.translate(x, y);
  context.scale(size / 24, size / 24);
  // Round caps make dots of very short strokes, such as the 0.1 long ones among the signs of
  // games.
  context.lineCap = context.lineJoin = "round";
  for (const { path, fill, line, width = 1 } of icon.signs) {
    const shape = new Path2D(path);
    if (fill) {
      context.fillStyle = fill;
      context.fill(shape);
    }
    if (!line) continue;
    context.strokeStyle = line;
    context.lineWidth = width;
    context.stroke(shape);
  }
  context.restore();
}

/** An empty icon: the lines by which one draws one's own. */
export function drawTilePlaceholder(
  context: Context2D,
  x: number,
  y: number,
  size: number,
  isDark: boolean,
  corner = HOME_ICON_CORNER,
): void {
  context.save();
  context.beginPath();
  context.roundRect(x, y, size, size, size * corner);
  context.clip();
  const ground = context.createLinearGradient(0, y, 0, y + size);
  ground.addColorStop(0, isDark ? "#3C3F47" : "#F7F7F7");
  ground.addColorStop(1, isDark ? "#2B2D34" : "#ECECEC");
  context.fillStyle = ground;
  context.fillRect(x, y, size, size);
  // One canvas pixel, whatever the scale: the length of the transformed x axis is how many pixels
  // a unit covers, also when the context is turned. At a scale of 2 the width is 0.5. The floor of
  // 0.001 prevents a division by zero.
  context.lineWidth = 1 / Math.max(0.001, Math.hypot(context.getTransform().a, context.getTransform().b));
  context.strokeStyle = isDark ? "rgba(255, 255, 255, 0.10)" : "rgba(0, 0, 0, 0.08)";
  context.beginPath();
  // Seven lines each way, leaving out the edges: a size of 80 puts them at 10, 20 and on to 70.
  for (let line = 1; line < 8; line++) {
    const at = (size * line) / 8;
    context.moveTo(x + at, y);
    context.lineTo(x + at, y + size);
    context.moveTo(x, y + at);
    context.lineTo(x + size, y + at);
  }
  context.stroke();
  context.strokeStyle = isDark ? "rgba(255, 255, 255, 0.30)" : "rgba(0, 0, 0, 0.24)";
  // A new path, or the faint grid would be stroked again in the stronger colour.
  context.beginPath();
  const [cx, cy] = [x + size / 2, y + size / 2];
  for (const [fromX, fromY, toX, toY] of [
    [cx, y, cx, y + size],
    [x, cy, x + size, cy],
    [x, y, x + size, y + size],
    [x + size, y, x, y + size],
  ]) {
    context.moveTo(fromX, fromY);
    context.lineTo(toX, toY);
  }
  for (const radius of [0.44, 0.28, 0.08]) {
    // Moves to the circle's rightmost point, where the arc begins; without this a straight line
    // would join it to the shape before.
    context.moveTo(cx + radius * size, cy);
    context.arc(cx, cy, radius * size, 0, 2 * Math.PI);
  }
  context.stroke();
  context.restore();
}
