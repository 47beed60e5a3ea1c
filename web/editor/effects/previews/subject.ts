import { captureNodeToCanvas } from "@engine/effects";
import { layersDrawnAt } from "@engine/render/loop";
import { addTagRaw, entityExists, hasComponent, removeTagRaw } from "@engine/world/core";
import type { EffectSubject } from "../catalogue";

/** What the largest preview shows on a fine screen. */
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
  const scale = Math.min(1, Math.max(WIDTH / full.width, HEIGHT / full.height));
  picture.width = Math.ceil(full.width * scale);
  picture.height = Math.ceil(full.height * scale);
  const ctx = picture.getContext("2d")!;
  ctx.imageSmoothingQuality = "high";
  ctx.drawImage(full, 0, 0, picture.width, picture.height);
  return true;
}
