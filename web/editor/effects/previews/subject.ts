import { captureNodeToCanvas } from "@engine/effects";
import { layersDrawnAt } from "@engine/render/loop";
import { addTagRaw, entityExists, hasComponent, removeTagRaw } from "@engine/world/core";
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
let last: (SubjectPicture & { subject: EffectSubject; isSeen: boolean }) | null = null;

/** The picture that all previews share; null while the layer is out of sight. */
export function captureSubjectOnce(subject: EffectSubject): SubjectPicture | null {
  const takenAt = layersDrawnAt(subject.world);
  const isSame = (key: keyof EffectSubject) => last?.subject[key] === subject[key];
  if (last?.takenAt !== takenAt || !(isSame("world") && isSame("eid") && isSame("without"))) {
    last = { canvas: picture, takenAt, subject, isSeen: take(subject) };
  }
  return last.isSeen ? last : null;
}

function take({ world, eid, without }: EffectSubject): boolean {
  const { Hidden } = world.components;
  const hides =
    without !== undefined && entityExists(world, without) && !hasComponent(world, without, Hidden);
  if (hides) addTagRaw(world, without, Hidden);
  const isTaken = captureNodeToCanvas(world, eid, full);
  if (hides) removeTagRaw(world, without, Hidden);
  if (!isTaken) return false;
  // Sets it back to nothing, too.
  picture.width = WIDTH;
  picture.height = HEIGHT;
  const ctx = picture.getContext("2d")!;
  ctx.imageSmoothingQuality = "high";
  const [across, down] = [WIDTH / full.width, HEIGHT / full.height];
  // A line of text is seen whole, with room at its ends; anything else fills the picture.
  const scale = full.width > 4 * full.height ? 0.9 * across : Math.max(across, down);
  const [width, height] = [full.width * scale, full.height * scale];
  ctx.drawImage(full, (WIDTH - width) / 2, (HEIGHT - height) / 2, width, height);
  return true;
}
