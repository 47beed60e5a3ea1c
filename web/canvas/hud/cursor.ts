/** Pointer shapes that CSS lacks, drawn as small pictures and turned with the selection. */

const MAIN_CANVAS_ID = "engine-canvas";
const PLAIN = ["default", "pointer", "move", "grab", "grabbing", "text", "zoom-in", "zoom-out"];

/** White below black: the shape reads on any ground. */
const outlined = (path: string) =>
  `<path d="${path}" fill="white" stroke="white" stroke-width="2.4" stroke-linejoin="round"/><path d="${path}" fill="currentColor"/>`;
const lined = (path: string, width = 1.8) =>
  `<path d="${path}" stroke="white" stroke-width="${width + 2.2}" stroke-linecap="round" stroke-linejoin="round"/>` +
  `<path d="${path}" stroke="currentColor" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;

const STRAIGHT = outlined("M6 16L11 11V14.6H21V11L26 16L21 21V17.4H11V21Z");
const DIAGONAL = `<g transform="rotate(-45 16 16)">${STRAIGHT}</g>`;
const ROTATE = lined(
  "M8.5 20.5C8.5 13.5 13.5 8.5 20.5 8.5M17.3 5.4L20.8 8.5L17.3 11.7M5.4 17.3L8.5 20.8L11.7 17.3",
);
const TRIM = outlined("M17 4H19.4V20H17ZM4.5 12L10 7.2V10.8H14.5V13.2H10V16.8Z");
const TRIM_BOTH = outlined("M17 4H19.2V20H17ZM21.4 4H23.6V20H21.4ZM4.5 12L10 7.2V10.8H14.5V13.2H10V16.8Z");
/** A thin line between two heads, where the arrow for resizing is broad. */
const SCALE =
  '<g transform="rotate(-45 16 16)"><path d="M8 16H24" stroke="white" stroke-width="4"/>' +
  `${outlined("M4 16L10 10.5V21.5ZM28 16L22 10.5V21.5Z")}<path d="M8 16H24" stroke="currentColor" stroke-width="2"/></g>`;

interface BuiltCursor {
  shape: string;
  rotation: number;
  /** Whether it turns with what it acts on. */
  turns: boolean;
}
const turning = (shape: string, rotation: number): BuiltCursor => ({ shape, rotation, turns: true });
const fixed = (shape: string): BuiltCursor => ({ shape, rotation: 0, turns: false });

const BUILT: Readonly<Record<string, BuiltCursor>> = {
  "ew-resize": turning(STRAIGHT, 0),
  "ns-resize": turning(STRAIGHT, 90),
  "nesw-resize": turning(DIAGONAL, 0),
  "nwse-resize": turning(DIAGONAL, 90),
  "nwse-rotate": turning(ROTATE, 0),
  "nesw-rotate": turning(ROTATE, 90),
  "senw-rotate": turning(ROTATE, 180),
  "swne-rotate": turning(ROTATE, 270),
  "trim-left": fixed(`<g transform="translate(4.15 4)">${TRIM}</g>`),
  "trim-right": fixed(`<g transform="translate(27.85 4) scale(-1 1)">${TRIM}</g>`),
  "trim-both": fixed(`<g transform="translate(2.65 4)">${TRIM_BOTH}</g>`),
  "scale-nesw": turning(SCALE, 0),
  "scale-nwse": turning(SCALE, 90),
};

/** A CSS cursor value for a shape drawn on a 32 × 32 grid. Its shadow falls down and to the right at any angle. */
export function buildSvgCursor(
  shape: string,
  angleDegrees: number,
  baseDegrees: number,
  colour: string,
  hotX = 16,
  hotY = 16,
): string {
  const degrees = angleDegrees + baseDegrees;
  const back = (-degrees * Math.PI) / 180;
  const dx = Math.cos(back) - Math.sin(back);
  const dy = Math.sin(back) + Math.cos(back);
  const svg =
    `<svg xmlns='http://www.w3.org/2000/svg' width='32' height='32' viewBox='0 0 32 32' style='color:${colour}'>` +
    "<defs><filter id='shadow' x='-40%' y='-40%' width='180%' height='180%' color-interpolation-filters='sRGB'>" +
    `<feDropShadow dx='${dx}' dy='${dy}' stdDeviation='1.2' flood-opacity='.5'/></filter></defs>` +
    `<g fill='none' transform='rotate(${degrees} 16 16)' filter='url(#shadow)'>${shape.replaceAll('"', "'")}</g></svg>`;
  // Unescaped, "#" would end the address and "%" begin an escape.
  const escaped = svg.replaceAll("%", "%25").replaceAll("#", "%23");
  return `url("data:image/svg+xml,${escaped}") ${hotX} ${hotY}, pointer`;
}

/** The CSS value of a cursor's name; unknown names give the default arrow. */
export function cursorValue(name: string, angleRadians = 0, colour = "black"): string {
  if (PLAIN.includes(name)) return name;
  if (name === "cross") return "crosshair";
  if (!Object.hasOwn(BUILT, name)) return "default";
  const { shape, rotation, turns } = BUILT[name];
  return buildSvgCursor(shape, turns ? (angleRadians * 180) / Math.PI : 0, rotation, colour);
}

let lastCursor = "";
let lastCanvas: HTMLElement | null = null;

export function setCanvasCursor(name: string, angleRadians = 0, colour = "black"): void {
  const canvas = lastCanvas?.isConnected ? lastCanvas : document.getElementById(MAIN_CANVAS_ID);
  const key = `${name}-${angleRadians}-${colour}`;
  if (key === lastCursor && canvas === lastCanvas && canvas) return;
  if (!canvas) throw new Error("Main canvas not found");
  lastCursor = key;
  lastCanvas = canvas;
  canvas.style.cursor = "var(--velk-cursor)";
  canvas.style.setProperty("--velk-cursor", cursorValue(name, angleRadians, colour));
}

const timelineCursors = new WeakMap<HTMLElement, string>();

/** The timeline has a canvas of its own; called once a frame. */
export function setTimelineCursor(canvas: HTMLElement, name: string): void {
  if (timelineCursors.get(canvas) === name) return;
  timelineCursors.set(canvas, name);
  canvas.style.cursor = cursorValue(name);
}
