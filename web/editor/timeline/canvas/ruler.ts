/*
 * Draws the time ruler, the washes outside the scene and the work area band, and turns drags on
 * them into playhead or work area changes. Each draw function switches to header coordinates, then
 * registers regions whose answers say whether to act at once or to hand a gesture to
 * surface.begin. Work area gestures share one path: workAreaStep wraps them in an undo step, and
 * setArea clamps and writes the range. Scrubbing opens no undo step.
 */
import { beginGestureStep } from "@canvas/gestures";
import {
  setTimelinePlayhead,
  TIMELINE_METRICS,
  timelinePixelsToFrames,
  timelineSceneEnd,
  timelineTrimStart,
} from "@document/clips";
import { workAreaOf } from "@document/world/animation";
import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  resolveExportRange,
  setComponent,
} from "@document/world/core";
import { DIGIT_WIDTH, formatRulerLabel, LABEL_SPACING, rulerInterval } from "./ruler-scale";
import type { TimelineGesture, TimelineSurface } from "./surface";

const HEIGHT = TIMELINE_METRICS.rulerHeight;
const LABEL_FONT = '400 10px "JetBrains Mono"';

/**
 * Where the text of a label stands: the line at an end of the scene would cross it out, so there it makes room, to the side
 * of its own time.
 */
function labelMiddle({ world, x }: TimelineSurface, frame: number, text: string): number {
  // Half the text's width and 4 pixels of air: "00:10" has 5 figures, so 5 * 6 / 2 + 4 = 19.
  const room = (text.length * DIGIT_WIDTH) / 2 + 4;
  const ends = [
    { end: timelineTrimStart(world), inwards: 1 },
    { end: timelineSceneEnd(world), inwards: -1 },
  ];
  for (const { end, inwards } of ends) {
    if (end === null || Math.abs(x(frame) - x(end)) >= room) continue;
    // The sign keeps the label on the side its frame is already on. Exactly at the end the sign is
    // 0, and inwards pushes the text into the scene: right of the start, left of the end.
    return x(end) + room * (Math.sign(frame - end) || inwards);
  }
  return x(frame) + 0.5;
}

export function drawRuler(surface: TimelineSurface): void {
  const { ctx, world, colors, from, to, width, resolution } = surface;
  surface.enterHeader();
  const { clicked, dragging } = surface.region("ruler", from, 0, width, HEIGHT);
  if (clicked) scrub(surface);
  if (dragging) {
    // Shift is read when the drag begins; pressing or releasing it later doesn't change the kind
    // of gesture.
    surface.begin(() => (surface.pointer.shift ? drawWorkArea(surface) : { move: scrub, end() {} }));
  }

  const { frames, parts } = rulerInterval(world.frameRate, resolution);
  const step = Math.max(1, Math.round(frames / parts));
  ctx.font = LABEL_FONT;
  ctx.textAlign = "center";
  ctx.textBaseline = "middle";
  // Rounded down to a whole step so that ticks stay on the same frames while scrolling. Scrolled
  // to 1000 pixels at 4 pixels a frame with steps of 6, frame 250 gives 41 * 6 = 246.
  const first = Math.max(0, Math.floor(from / resolution / step) * step);
  // Goes on past the right edge, because a label centred beyond it can still reach into view.
  for (let frame = first; frame * resolution < to + LABEL_SPACING; frame += step) {
    const x = surface.x(frame);
    const labelled = frame % frames === 0;
    ctx.fillStyle = colors.rulerTick;
    ctx.fillRect(x, labelled ? HEIGHT - 9 : HEIGHT - 3, 1, labelled ? 9 : 3);
    if (!labelled) continue;
    ctx.fillStyle = colors.rulerText;
    const text = formatRulerLabel(frame, world.frameRate);
    ctx.fillText(text, labelMiddle(surface, frame, text), 18);
  }
  ctx.textAlign = "left";
}

function scrub({ world, pointerFrame }: TimelineSurface): void {
  const { scene } = world.selection;
  if (scene === null) return;
  const { Playback } = world.components;
  // Playback is stopped before the playhead is set, so that the film doesn't run on from under the
  // pointer.
  if (hasComponent(world, scene, Playback) && Playback.playing[scene]) {
    setComponent(world, scene, Playback, { playing: 0 }, false);
  }
  setTimelinePlayhead(world, pointerFrame());
}

function workAreaStep(
  world: EditorWorld,
  label: string,
  move: TimelineGesture["move"],
): TimelineGesture | null {
  // A refused step gives null, which surface.begin replaces with an idle gesture, so the same drag
  // doesn't try again.
  if (!beginGestureStep(world, label)) return null;
  return { move, end: () => world.history.commitTransaction() };
}

function drawWorkArea({ world, pointer, from }: TimelineSurface): TimelineGesture | null {
  const { scene } = world.selection;
  if (scene === null) return null;
  // Fixed as a frame when the gesture starts, so this end of the area holds still while the other
  // follows the pointer.
  const pressed = Math.max(0, timelinePixelsToFrames(world, pointer.start.x + from));
  return workAreaStep(world, "Set work area", (surface) => {
    const current = Math.max(0, surface.pointerFrame());
    setArea(world, scene, pressed, current);
    setTimelinePlayhead(world, Math.max(pressed, current));
  });
}

/** Behind the end nothing plays: the area stops there. */
function setArea(world: EditorWorld, scene: number, from: number, to: number): void {
  const { Workarea } = world.components;
  const limit = timelineSceneEnd(world) ?? Number.POSITIVE_INFINITY;
  // From may be the greater one after a drag to the left; nothing here sorts the two before
  // resolveExportRange gets them.
  const [start, end] = [Math.min(from, limit), Math.min(to, limit)];
  // Drawn wholly behind the end, the area would shrink to nothing there, so the old one is left
  // alone. With the end at 300, a drag from 350 to 400 changes nothing.
  if (start === limit && end === limit) return;
  const area = resolveExportRange({}, { start, end });
  if (Workarea.start[scene] === area.start && Workarea.end[scene] === area.end) return;
  setComponent(world, scene, Workarea, area);
}

/** Darkens what lies outside the scene. */
export function drawWashes(surface: TimelineSurface): void {
  const { ctx, world, colors, from, to, height } = surface;
  surface.enterHeader();
  const wash = (left: number, right: number, boundary: number) => {
    // Clamping to the view turns a wash that is out of sight into an empty or negative width, and
    // its edge line is skipped with it.
    if (right <= left) return;
    ctx.fillStyle = colors.wash;
    ctx.fillRect(left, 0, right - left, height);
    ctx.fillStyle = colors.washEdge;
    ctx.fillRect(boundary, 0, 1, height);
  };
  const end = timelineSceneEnd(world);
  if (end !== null) wash(Math.max(surface.x(end), from), to, surface.x(end));
  const start = timelineTrimStart(world);
  if (start !== null) wash(from, Math.min(surface.x(start), to), surface.x(start));
}

const AREA_HEIGHT = 10;
const HANDLE_WIDTH = 5;
const HANDLE = new Path2D("M5 0H3a3 3 0 0 0-3 3v4a3 3 0 0 0 3 3h2z");

/** The part that plays in a loop, with a handle at each end. */
export function drawWorkAreaBand(surface: TimelineSurface): void {
  const { ctx, world, colors } = surface;
  const { scene } = world.selection;
  const { Workarea } = world.components;
  const played = scene === null ? null : workAreaOf(world, scene);
  if (scene === null || played === null) return;
  surface.enterHeader();
  const area: [number, number] = [played.start, played.end];
  const [left, right] = area.map(surface.x);
  const top = HEIGHT - AREA_HEIGHT;

  const band = surface.region("workarea", left, top, right - left, AREA_HEIGHT);
  if (band.doubleClicked) {
    world.history.transaction("Remove work area", () => detachComponent(world, scene, Workarea));
    // The area read above is gone now, so nothing more of the band is drawn or made draggable in
    // this frame.
    return;
  }
  // Blending by difference shifts the colours below instead of covering them, so ticks and labels
  // stay readable through the band.
  ctx.globalCompositeOperation = "difference";
  ctx.fillStyle = "rgb(100 100 100)";
  ctx.fillRect(left, top, right - left, AREA_HEIGHT);
  ctx.globalCompositeOperation = "source-over";

  const handle = (edge: "start" | "end") => {
    const x = edge === "start" ? left - HANDLE_WIDTH : right;
    ctx.save();
    // The path has its flat side at x = 5. Mirrored for the end, it starts from the outer edge, so
    // that both flat sides touch the band. The handles' regions lie just outside the band's.
    ctx.translate(edge === "start" ? x : x + HANDLE_WIDTH, top);
    if (edge === "end") ctx.scale(-1, 1);
    ctx.fillStyle = colors.ring;
    ctx.strokeStyle = colors.edge;
    ctx.lineWidth = 1;
    ctx.fill(HANDLE);
    ctx.stroke(HANDLE);
    ctx.restore();
    return surface.region(`workarea/${edge}`, x, top, HANDLE_WIDTH, AREA_HEIGHT);
  };
  const start = handle("start");
  const end = handle("end");
  if (start.hovering || end.hovering) surface.cursor = "ew-resize";
  // The area handed over is the one from the frame in which the drag begins. Later frames read a
  // changed area, but surface.begin doesn't call its argument again while a gesture is going on.
  if (start.dragging) surface.begin(() => adjustWorkArea(world, scene, area, true, false));
  else if (end.dragging) surface.begin(() => adjustWorkArea(world, scene, area, false, true));
  else if (band.dragging) surface.begin(() => adjustWorkArea(world, scene, area, true, true));
}

function adjustWorkArea(
  world: EditorWorld,
  scene: number,
  [start, end]: [number, number],
  movesStart: boolean,
  movesEnd: boolean,
): TimelineGesture | null {
  return workAreaStep(world, "Adjust work area", (surface) => {
    // Moved as a whole, it keeps its length at frame 0.
    const limit = timelineSceneEnd(world) ?? Number.POSITIVE_INFINITY;
    const most = movesEnd ? limit - end : Number.POSITIVE_INFINITY;
    // For an area of 100 to 200 in a scene ending at 300, moving the whole allows -100 to 100. The
    // end alone goes back by at most 99, to 101, which leaves one frame.
    const by = Math.min(most, Math.max(surface.draggedFrames(), movesStart ? -start : start + 1 - end));
    // The start alone has no upper bound in the shift, so it is held at one frame before the end
    // here.
    if (movesStart && movesEnd) setArea(world, scene, start + by, end + by);
    else if (movesStart) setArea(world, scene, Math.min(start + by, end - 1), end);
    else setArea(world, scene, start, end + by);
  });
}
