import { layersDrawnAt } from "@document/loop";
import { addTagRaw, type EditorWorld, entityExists, hasComponent, removeTagRaw } from "@document/world/core";
import { perProject } from "@ground/basics";
import { captureNodeToCanvas } from "@picture/effects";
import type { EffectSubject } from "../catalogue";

/** What the largest preview shows on a fine screen. All have this shape. */
const WIDTH = 264;
const HEIGHT = 132;

/** A layer as the canvas shows it. `takenAt` changes with the picture. */
export interface SubjectPicture {
  canvas: HTMLCanvasElement;
  takenAt: number;
}

const full = document.createElement("canvas");
const picture = document.createElement("canvas");
let taken = 0;

interface Taken {
  last: (SubjectPicture & { subject: EffectSubject; drawnAt: number; isSeen: boolean }) | null;
  /** A layer half-way through its time. */
  middle: { world: EditorWorld; eid: number; step?: number; picture: ImageBitmap | null } | null;
}
/** These hold the document, which goes with its project. */
const taking = perProject((): Taken => ({ last: null, middle: null }));

/** The picture that all previews share; null while there is none. */
export function captureSubjectOnce(subject: EffectSubject): SubjectPicture | null {
  const drawnAt = layersDrawnAt(subject.world);
  const { last } = taking();
  const isSame = (key: keyof EffectSubject) => last?.subject[key] === subject[key];
  const isCurrent = last?.drawnAt === drawnAt && isSame("world") && isSame("eid") && isSame("without");
  const now = isCurrent
    ? last
    : { canvas: picture, takenAt: ++taken, drawnAt, subject, isSeen: take(subject) };
  taking().last = now;
  return now.isSeen ? now : null;
}

function take({ world, eid, without }: EffectSubject): boolean {
  const { Hidden } = world.components;
  const hides =
    without !== undefined && entityExists(world, without) && !hasComponent(world, without, Hidden);
  if (hides) addTagRaw(world, without, Hidden);
  const isTaken = captureNodeToCanvas(world, eid, full);
  if (hides) removeTagRaw(world, without, Hidden);
  if (isTaken) show(full);
  if (isTaken && !isPlain()) return true;
  const later = pictureOfMiddle(world, eid);
  if (later) show(later);
  return isTaken || later !== null;
}

function show(whole: HTMLCanvasElement | ImageBitmap): void {
  // Sets it back to nothing, too.
  picture.width = WIDTH;
  picture.height = HEIGHT;
  const ctx = picture.getContext("2d")!;
  ctx.imageSmoothingQuality = "high";
  const [across, down] = [WIDTH / whole.width, HEIGHT / whole.height];
  // A line of text is seen whole, with room at its ends; anything else fills the picture.
  const scale = whole.width > 4 * whole.height ? 0.9 * across : Math.max(across, down);
  const [width, height] = [whole.width * scale, whole.height * scale];
  ctx.drawImage(whole, (WIDTH - width) / 2, (HEIGHT - height) / 2, width, height);
}

const glance = new OffscreenCanvas(16, 8).getContext("2d", { willReadFrequently: true })!;

/** One colour all over, as many layers are before they have come in. */
function isPlain(): boolean {
  const { width, height } = glance.canvas;
  glance.clearRect(0, 0, width, height);
  glance.drawImage(picture, 0, 0, width, height);
  const { data } = glance.getImageData(0, 0, width, height);
  return data.every((value, at) => Math.abs(value - data[at % 4]) < 4);
}

/** A layer as it is half-way through its time; null until that is drawn, and where it can't be. */
function pictureOfMiddle(world: EditorWorld, eid: number): ImageBitmap | null {
  const step = world.history.velkUndoTop(1)[0]?.serial;
  const { middle } = taking();
  if (middle?.world === world && middle.eid === eid && middle.step === step) return middle.picture;
  const wanted = { world, eid, step, picture: null as ImageBitmap | null };
  taking().middle = wanted;
  const draw = async () => {
    const { createImageEncoder } = await import("@canvas/offline");
    const { start, end } = world.components.Computed;
    const frames = [Math.floor(((end[eid] ?? 0) - (start[eid] ?? 0)) / 2)];
    const still = await createImageEncoder(world, { eid, frames, resolution: HEIGHT, blob: true });
    const result = await still.render();
    if (result.type !== "success") return;
    wanted.picture = await createImageBitmap(result.data[0].blob!);
    taking().last = null;
  };
  // Then its tiles stay as they are.
  draw().catch((error) => console.warn("[velk] a layer could not be drawn for previews", error));
  return null;
}
