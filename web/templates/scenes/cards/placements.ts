import { PerspectiveCamera, Vector3 } from "three";
import { boundsOf, type PictureSize, placeBetween, type SlotPlacement } from "../../draw/cards";
import type { Sight } from "../../draw/painter";
import { depthOf, fitDepths } from "./camera";
import { facesCamera } from "./motion";
import type { ArrangeCards, SpaceCard } from "./space";

const CORNERS = [
  [-0.5, 0.5],
  [0.5, 0.5],
  [0.5, -0.5],
  [-0.5, -0.5],
] as const;

/** Where a point of space lies in a frame. */
export function project(camera: PerspectiveCamera, point: Vector3, { width, height }: PictureSize) {
  const { x, y } = point.clone().project(camera);
  return { x: ((x + 1) / 2) * width, y: ((1 - y) / 2) * height };
}

/** Where cards are seen in a frame, the lowest first. */
export function sampleCardScreenRects(
  cards: readonly SpaceCard[],
  camera: PerspectiveCamera,
  frame: PictureSize,
): SlotPlacement[] {
  const placed = cards.flatMap((card) => {
    const { position, turn, back } = card;
    const slot = back && !facesCamera(camera, card) ? back.slot : card.slot;
    const corners = CORNERS.map(([x, y]) =>
      new Vector3(x * card.width, y * card.height, 0).applyQuaternion(turn).add(position),
    );
    if (corners.some((corner) => depthOf(camera, corner) <= camera.near)) return [];
    const quad = corners.flatMap((corner) => {
      const { x, y } = project(camera, corner, frame);
      return [x, y];
    });
    const { left, right, top, bottom } = boundsOf(quad);
    const isSeen = right > 0 && left < frame.width && bottom > 0 && top < frame.height;
    if (!isSeen || right - left < 0.5 || bottom - top < 0.5) return [];
    const placement = placeBetween(slot, quad);
    return { placement, order: card.order ?? 0, depth: depthOf(camera, position) };
  });
  placed.sort((a, b) => a.order - b.order || b.depth - a.depth);
  return placed.map(({ placement }) => placement);
}

export function sightOf(arrange: ArrangeCards): Sight {
  const camera = new PerspectiveCamera();
  return (frame) => {
    const cards = arrange(frame, camera);
    fitDepths(camera, cards);
    return sampleCardScreenRects(cards, camera, frame);
  };
}
