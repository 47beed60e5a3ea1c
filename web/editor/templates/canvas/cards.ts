/*
 * Works out which templates can be seen and where their cards lie on the screen, and finds the
 * card at a point. Each call of listTemplateSurfaces builds the list anew from the world, so its
 * corners hold only until the camera or the layout changes. Both hit tests use these corners,
 * after any pose has been applied.
 */
import { cardToScreenQuad, entityScreenTransform, makePoseChainMapper } from "@document/camera";
import { ancestorsOf, type EditorWorld, hasComponent } from "@document/world/core";
import { type Point, pointInQuad, type Quad } from "@document/world/geometry";
import { type ShownCard, shownCards } from "@templates/programs";

/** A picture of a template as it is seen, in device pixels. */
export interface SeenCard extends ShownCard {
  corners: Quad;
}

/** A template in view that shows pictures. */
export interface SeenTemplate {
  key: string;
  host: number;
  layer: number;
  isSelected: boolean;
  /** The lowest first. */
  cards: SeenCard[];
}

/**
 * A host also counts as playing when just one of its ancestors plays.
 */
export const isPlaying = (world: EditorWorld, host: number): boolean =>
  [host, ...ancestorsOf(world, host)].some((eid) => world.components.Playback.playing[eid] === 1);

export function listTemplateSurfaces(world: EditorWorld): SeenTemplate[] {
  const { Computed, Culled, Hidden, Key, Selected } = world.components;
  return shownCards(world).flatMap(({ host, layer, cards, width, height }) => {
    const holders = [host, ...ancestorsOf(world, host)];
    // Culled and Hidden are looked up on the host and the layer alone, while a computed visibility
    // of 0 on any ancestor hides the template too.
    const isSeen =
      ![host, layer].some((eid) => hasComponent(world, eid, Culled) || hasComponent(world, eid, Hidden)) &&
      [layer, ...holders].every((eid) => Computed.visibility[eid] !== 0);
    // Picks are stored by key, so a template without one is left out.
    if (!isSeen || !Key[host]) return [];
    const fit = {
      originX: Computed.originX[layer] ?? 0,
      originY: Computed.originY[layer] ?? 0,
      width: Computed.width[layer] ?? 0,
      height: Computed.height[layer] ?? 0,
      canvasW: width,
      canvasH: height,
    };
    const matrix = entityScreenTransform(world, layer);
    const toSeen = makePoseChainMapper(world, layer);
    const seen = cards.flatMap((card) => {
      // A card without a quad is dropped. The list can be shorter than the template's own, so go
      // by slot or image, not by position in it.
      const flat = cardToScreenQuad(card, fit, matrix);
      if (!flat) return [];
      // A corner that the pose cannot map keeps its flat place, so that the quad still has four.
      const corners = toSeen ? (flat.map((corner) => toSeen(corner) ?? corner) as Quad) : flat;
      return [{ ...card, corners }];
    });
    // Selecting a group or frame around the template is enough.
    const isSelected = [layer, ...holders].some((eid) => hasComponent(world, eid, Selected));
    return [{ key: Key[host], host, layer, isSelected, cards: seen }];
  });
}

/** The topmost picture of a template at a point of the screen. */
export const hitTestTemplateCards = ({ cards }: SeenTemplate, { x, y }: Point): SeenCard | undefined =>
  cards.findLast(({ corners }) => pointInQuad(x, y, corners));

/** The picture of one template under a point of the screen. */
export function cardUnder(world: EditorWorld, host: number, point: Point): SeenCard | undefined {
  // Undefined also when the template is not in view.
  const template = listTemplateSurfaces(world).find((seen) => seen.host === host);
  return template && hitTestTemplateCards(template, point);
}
