import { captureNodeToCanvas } from "@engine/effects";
import { layersDrawnAt } from "@engine/render/loop";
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
  const isKnown = last?.takenAt === takenAt && last.subject.eid === subject.eid;
  if (!last || !isKnown || last.subject.world !== subject.world) {
    last = { canvas: picture, takenAt, subject, isSeen: take(subject) };
  }
  return last.isSeen ? last : null;
}

function take({ world, eid }: EffectSubject): boolean {
  if (!captureNodeToCanvas(world, eid, full)) return false;
  const scale = Math.min(1, Math.max(WIDTH / full.width, HEIGHT / full.height));
  picture.width = Math.ceil(full.width * scale);
  picture.height = Math.ceil(full.height * scale);
  const ctx = picture.getContext("2d")!;
  ctx.imageSmoothingQuality = "high";
  ctx.drawImage(full, 0, 0, picture.width, picture.height);
  return true;
}
