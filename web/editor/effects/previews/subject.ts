import { captureNodeToCanvas } from "@engine/effects";
import type { EffectSubject } from "../catalogue";

let picture: HTMLCanvasElement | undefined;
let last: { now: number; eid: number; isSeen: boolean } | null = null;

/**
 * The layer as the canvas shows it, null when it is out of sight. All previews that are drawn in the same frame
 * share one picture.
 */
export function captureSubjectOnce({ world, eid }: EffectSubject, now: number): HTMLCanvasElement | null {
  picture ??= document.createElement("canvas");
  if (last?.now !== now || last.eid !== eid) {
    last = { now, eid, isSeen: captureNodeToCanvas(world, eid, picture) };
  }
  return last.isSeen ? picture : null;
}
