/*
 * Works out how a bento looks at the current frame and converts between the screen and its own
 * pixels. bentoFrameState builds a new report from the shown parameters and the layer's time, and
 * drawing, hit testing and commands all start from it. The conversions take the layer from that
 * report and share fitOf, so both directions use the same size and origin. A report describes one
 * moment and does not follow later changes.
 */
import { cardToScreenQuad, entityScreenTransform, isTilted, screenToViewCanvasPoint } from "@document/camera";
import { layerLocalFrame } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { type Point, pointInQuad, type Quad } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import type { Box } from "@ground/basics";
import { applyFamilyParamTracks } from "@templates/draw/tracks";
import { readBento } from "@templates/families/bento01/settings";
import {
  type BentoParams,
  type BentoPlace,
  bentoHoles,
  bentoPlaceRect,
  orderBentoBlocksByPlacement,
} from "@templates/families/bento01/state";
import { bentoLayoutAt, bentoPhaseAt } from "@templates/families/bento01/timing";
import { shownParams, shownTemplate } from "@templates/programs";

/** A bento as it is seen now. Its rectangles are in its own pixels. */
export interface BentoHitReport {
  /**
   * The entity that carries the template; the layer below is its drawing surface, from which time
   * and size are read.
   */
  host: number;
  layer: number;
  state: BentoParams;
  /**
   * An index into the state's layouts.
   */
  layout: number;
  /** One layout is turning into the next: there is nothing to take hold of. */
  isTurning: boolean;
  /**
   * In the order of their places in this layout, which is also the order in which Tab goes through
   * them.
   */
  blocks: { id: string; rect: Box }[];
  holes: { place: BentoPlace; rect: Box }[];
}

const isBento = (world: EditorWorld, host: number) => shownTemplate(world, host)?.template === "bento01";

const sizeOf = ({ components: { Computed } }: EditorWorld, layer: number) => ({
  width: Computed.width[layer] ?? 0,
  height: Computed.height[layer] ?? 0,
});

export function bentoFrameState(world: EditorWorld, host: number): BentoHitReport | null {
  const layer = isBento(world, host) ? templates.getTemplateDrawingSurface(world, host) : null;
  // On a tilted layer there is no report, so no blocks can be handled there.
  if (layer === null || isTilted(world, layer)) return null;
  // Frames become seconds: frame 45 at 30 frames a second is 1.5.
  const time = layerLocalFrame(world, layer) / world.frameRate;
  const state = readBento(applyFamilyParamTracks(shownParams(world, host), time, []));
  const layout = bentoLayoutAt(state, time);
  // The index may lead to no layout, and then there is no report either.
  const arranged = state.layouts[layout];
  if (!arranged) return null;
  const size = sizeOf(world, layer);
  const rectOf = (place: BentoPlace) => bentoPlaceRect(place, arranged, size, state);
  return {
    host,
    layer,
    state,
    layout,
    isTurning: bentoPhaseAt(state, time).kind !== "pause",
    blocks: orderBentoBlocksByPlacement(arranged, state.blocks).map((id) => ({
      id,
      rect: rectOf(arranged.places[id]!),
    })),
    holes: bentoHoles(arranged).map((place) => ({ place, rect: rectOf(place) })),
  };
}

/**
 * The canvas is given the layer's own size, so that converted points come out in the bento's
 * pixels without scaling.
 */
function fitOf(world: EditorWorld, layer: number) {
  const { originX, originY } = world.components.Computed;
  const { width, height } = sizeOf(world, layer);
  const origin = { originX: originX[layer] ?? 0, originY: originY[layer] ?? 0 };
  return { ...origin, width, height, canvasW: width, canvasH: height };
}

/** The corners of a rectangle on the screen, in device pixels. */
export function onScreen(world: EditorWorld, { layer }: BentoHitReport, rect: Box): Quad {
  const { x, y, width, height } = rect;
  // A card is placed by its centre: x = 10 with a width of 40 gives cx = 30.
  const card = { slot: 0, cx: x + width / 2, cy: y + height / 2, width, height };
  // If there is no quad, four corners at zero stand in, so that callers can rely on getting four
  // points.
  const flat = cardToScreenQuad(card, fitOf(world, layer), entityScreenTransform(world, layer));
  return flat ?? ([0, 1, 2, 3].map(() => ({ x: 0, y: 0 })) as Quad);
}

/** A point of the screen in the bento's own pixels. */
export const within = (world: EditorWorld, { layer }: BentoHitReport, { x, y }: Point): Point =>
  screenToViewCanvasPoint(x, y, fitOf(world, layer), entityScreenTransform(world, layer)) ?? { x: 0, y: 0 };

/**
 * The edges count as inside, so a point on an edge shared by two rectangles is in both, and a
 * search takes the first.
 */
export const isInRect = ({ x, y }: Point, rect: Box): boolean =>
  x >= rect.x && y >= rect.y && x <= rect.x + rect.width && y <= rect.y + rect.height;

/**
 * Compares on the screen, so the point must be given in screen coordinates and not in the bento's
 * pixels.
 */
export const isInBento = (world: EditorWorld, bento: BentoHitReport, point: Point): boolean => {
  const size = sizeOf(world, bento.layer);
  return pointInQuad(point.x, point.y, onScreen(world, bento, { x: 0, y: 0, ...size }));
};
