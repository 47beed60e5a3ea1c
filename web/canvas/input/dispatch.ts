import { isPanMode } from "@document/camera";
import {
  addTagRaw,
  detachEverywhere,
  type EditorTool,
  type EditorWorld,
  entityExists,
  type HitRegion,
  removeTagRaw,
} from "@document/world/core";
import { type CanvasInputEvent, type GestureType, isBeyondSlop } from "./events";
import { findTopHitRegion } from "./hit-regions";
import { listenToCanvas, type QueuedInput } from "./listeners";

/**
 * Browser events are queued where they arrive and reach the document here, once a frame, so that gestures
 * never run between two systems. One canvas of the page takes input: the one bound last.
 */

let binding: { world: EditorWorld; canvas: HTMLCanvasElement; projectId: string; stop: () => void } | null =
  null;
let queue: QueuedInput[] = [];
/** The tool for which the regions were drawn that inputs now meet. */
let drawnTool: EditorTool | null = null;
let hovered: HitRegion | null = null;
/** The region that was pressed, and the last event it heard of: its drag ends whatever happens. */
let drag: HeldDrag | null = null;
/** What was pressed last: the browser calls it a click wherever a press on the canvas ends. */
let pressedId: HitRegion["target"]["id"] | null = null;
interface HeldDrag {
  world: EditorWorld;
  region: HitRegion;
  last: CanvasInputEvent;
  /** The view of the last frame. */
  view: string;
  /** In how many frames it is still to hear of another view. */
  due: number;
}
const viewOf = ({ camera }: EditorWorld) => Object.values(camera).join(" ");

const pickRules = new Set<(world: EditorWorld) => void>();
/** Called in every frame before its regions are drawn: time to say which layers can be picked. */
export function registerPickRules(update: (world: EditorWorld) => void): void {
  pickRules.add(update);
}

export function bindCanvasInput(world: EditorWorld): void {
  const { canvas, projectId } = world;
  if (!canvas) return;
  if (binding?.world === world && binding.canvas === canvas && binding.projectId === projectId) return;
  if (!(canvas instanceof HTMLCanvasElement)) throw new Error("Canvas must be an HTMLCanvasElement");
  unbind();
  binding = { world, canvas, projectId, stop: listenToCanvas(world, canvas, (input) => queue.push(input)) };
}

/** Ends a running gesture and stops listening, when the world's canvas goes away. */
export function releaseCanvasInput(world: EditorWorld): void {
  if (binding?.world === world) unbind();
}

function unbind(): void {
  binding?.stop();
  binding = null;
  queue = [];
  drawnTool = null;
  hovered = null;
  endDrag();
}

const deliver = (world: EditorWorld, region: HitRegion, event: CanvasInputEvent, type: GestureType) =>
  region.callback(world, { ...event, type, target: region.target });

function mark(world: EditorWorld, region: HitRegion, tag: "Hovering" | "Dragging", on: boolean): void {
  const { target } = region;
  if (target.kind !== "entity" || !entityExists(world, target.id)) return;
  (on ? addTagRaw : removeTagRaw)(world, target.id, world.components[tag]);
}

function startDrag(world: EditorWorld, region: HitRegion, event: CanvasInputEvent): void {
  drag = { world, region, last: event, view: viewOf(world), due: 0 };
  mark(world, region, "Dragging", true);
  deliver(world, region, event, "dragstart");
}

function endDrag(event?: CanvasInputEvent): void {
  if (!drag) return;
  const { world, region, last } = drag;
  drag = null;
  world.pointer.state = "lifted";
  mark(world, region, "Dragging", false);
  deliver(world, region, event ?? last, "dragend");
}

function hover(world: EditorWorld, region: HitRegion | null, event: CanvasInputEvent): void {
  const left = hovered;
  hovered = region;
  if (left?.target.id === region?.target.id) return;
  if (left) {
    mark(world, left, "Hovering", false);
    deliver(world, left, event, "pointerleave");
  }
  if (region) {
    mark(world, region, "Hovering", true);
    deliver(world, region, event, "pointerenter");
  }
}

function follow(world: EditorWorld, event: CanvasInputEvent): void {
  const { pointer } = world;
  pointer.clientX = event.clientX;
  pointer.clientY = event.clientY;
  pointer.button = event.button;
  if (event.type === "pointerdown") {
    pointer.state = "pressed";
    pointer.dragStartX = event.clientX;
    pointer.dragStartY = event.clientY;
  } else if (event.type === "pointerup") {
    pointer.state = "lifted";
  }
}

function dispatch(world: EditorWorld, input: QueuedInput): void {
  if (input.type === "cancel") {
    world.pointer.state = "lifted";
    endDrag();
    return;
  }
  // A second press would strand the gesture of the first.
  if (input.type === "pointerdown") endDrag();
  follow(world, input);
  if (input.pans) {
    endDrag();
    return;
  }

  const region = input.leaves ? null : findTopHitRegion(world, input);
  if (input.type === "pointermove") {
    hover(world, region, input);
    if (drag) {
      drag.last = input;
      deliver(world, drag.region, input, "drag");
    }
  } else if (input.type === "pointerdown" && region) {
    startDrag(world, region, input);
  } else if (input.type === "pointerup") {
    endDrag(input);
  }
  if (input.type === "pointerdown") pressedId = region?.target.id ?? null;
  if (region && !isLetGoOver(world, region, input)) deliver(world, region, input, input.type);
}

/** Whether a click is only the end of a drag that began on something else. */
const isLetGoOver = (world: EditorWorld, region: HitRegion, input: CanvasInputEvent) =>
  (input.type === "click" || input.type === "dblclick") &&
  region.target.id !== pressedId &&
  isBeyondSlop(world, input);

/** When the canvas is scrolled under a resting pointer, what it drags goes along with the pointer. */
function dragThroughView(world: EditorWorld): void {
  if (drag?.world !== world) return;
  const view = viewOf(world);
  // What lies under the pointer then is known one frame later.
  if (drag.view !== view) drag.due = 2;
  drag.view = view;
  if (!drag.due) return;
  drag.due--;
  deliver(world, drag.region, drag.last, "drag");
}

/** Runs steps that must all be taken; the first error of any is thrown at the end. */
function createAttempts() {
  let failure: { error: unknown } | null = null;
  return {
    attempt(work: () => void): void {
      try {
        work();
      } catch (error) {
        // The rest of the queue may hold the release that ends the failing gesture.
        failure ??= { error };
      }
    },
    finish(): void {
      if (failure) throw failure.error;
    },
  };
}

/** Delivers what is queued to what was drawn last. Answers whether some of it waits for another frame. */
function deliverQueue(world: EditorWorld, attempt: (work: () => void) => void): boolean {
  // Regions differ from tool to tool: a press just after choosing one waits for the frame that knows the tool.
  const early = queue.findIndex(
    (input) => input.type === "pointerdown" && input.tool !== drawnTool && drawnTool !== null,
  );
  const inputs = early < 0 ? queue : queue.slice(0, early);
  queue = early < 0 ? [] : queue.slice(early);
  for (const input of inputs) attempt(() => dispatch(world, input));
  return early >= 0;
}

/** Delivers between two frames what was pressed so far: a key means what was clicked before it. */
export function settleCanvasInput(world: EditorWorld): void {
  if (binding?.world !== world || !queue.length) return;
  const { attempt, finish } = createAttempts();
  deliverQueue(world, attempt);
  finish();
}

/** The frame's first system. Regions come from the previous frame's drawing and are used up here. */
export function dispatchCanvasInput(world: EditorWorld): void {
  bindCanvasInput(world);
  if (binding?.world !== world) return;
  const panning = isPanMode(world);
  const { attempt, finish } = createAttempts();
  const isWaiting = deliverQueue(world, attempt);
  drawnTool = isWaiting ? null : world.selection.tool;
  attempt(() => dragThroughView(world));
  if (panning) {
    attempt(() => endDrag());
    world.cursor.update(world.pointer.state === "pressed" ? "grabbing" : "grab");
    detachEverywhere(world, world.components.Hovering, false);
    detachEverywhere(world, world.components.Dragging, false);
    hovered = null;
  }
  world.hitRegions = [];
  for (const update of pickRules) attempt(() => update(world));
  finish();
}
