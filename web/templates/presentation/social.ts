import { createScene, findFreeSpot, topLevelBounds } from "@canvas/tools";
import { zoomToFitFrame } from "@document/camera";
import { selectInStep } from "@document/clips";
import { frameReference } from "@document/commands";
import { parseColorValue } from "@document/world/colour";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  setComponent,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import type { Size } from "@ground/basics";
import { carousel01 } from "../families/carousel01/family";
import { mockup01 } from "../families/mockup01/family";
import { readyFrame, readyLayer, showPlaced } from "../programs";
import { OWN_FRAMES } from "../programs/connections";
import { type PlacedCard, rowOfCards, slugOfCard } from "./social-cards";
import { carouselOf, type SourceCard } from "./social-carousel";
import {
  isPost,
  presentationTemplateOf,
  type SocialLayout,
  type SocialOptions,
  velkResolveLayout,
} from "./social-layouts";

const FRAME_GAP = 200;

/**
 * Places a row of posts or stories, or a carousel of them, around a point, or in a free place that the view then goes
 * to. It is one undo step. Answers the frame that shows them; null for an unknown layout.
 */
export async function velkPlacePresentation(
  world: EditorWorld,
  slug: string,
  point: Point | null,
  options: SocialOptions = {},
): Promise<number | null> {
  const known = presentationTemplateOf(slug);
  if (!known) return null;
  const layout = velkResolveLayout(known, options);
  const place = layout.motion ? placePresentationCarousel : placePresentationRow;
  const frame = await place(world, layout, point, options);
  await showPlaced(world, frame);
  if (!point && !options.position) zoomToFitFrame(world, frame);
  return frame;
}

/** The top left corner of a frame that stands in the middle above a block of this size. */
function cornerOf(
  world: EditorWorld,
  frame: Size,
  block: Size,
  point: Point | null,
  { position }: SocialOptions,
): Point {
  if (position) return { x: Math.round(position.x), y: Math.round(position.y) };
  const middle = point ?? findFreeSpot(world, block.width, block.height, FRAME_GAP);
  const height = point ? frame.height : block.height;
  return { x: Math.round(middle.x - frame.width / 2), y: Math.round(middle.y - height / 2) };
}

/** Soft, and as large as the card asks for. */
function castShadow(world: EditorWorld, layer: number, width: number): void {
  const { Appearance, Blur, Color, Offset, Shadow } = world.components;
  const shadow = createEntity(world);
  attachComponent(world, shadow, Shadow);
  setComponent(world, shadow, Color, 0);
  setComponent(world, shadow, Appearance, { opacity: 0.25 });
  setComponent(world, shadow, Blur, Math.round(width * 0.08));
  setComponent(world, shadow, Offset, { x: 0, y: Math.round(width * 0.025) });
  appendChild(world, shadow, layer);
}

async function placePresentationRow(
  world: EditorWorld,
  layout: SocialLayout,
  point: Point | null,
  options: SocialOptions,
): Promise<number> {
  const { width, height, ground, shadow, card } = layout;
  const ready = await Promise.all(
    rowOfCards(layout, options).map(async (placed: PlacedCard) => {
      const { name, params, images, ...box } = placed;
      const preset = { slug: slugOfCard(card), name, params };
      return {
        ...box,
        add: await readyLayer(world, mockup01, preset, { images, size: box, position: box }),
      };
    }),
  );
  await world.history.whenFree();
  const name = options.name ?? layout.name;
  const { Color, CornerRadius } = world.components;
  return world.history.transaction(`Add ${layout.name}`, () => {
    const corner = cornerOf(world, layout, layout, point, options);
    const frame = createScene(world, { ...corner, width, height, name });
    const [fill] = world.components.Cache.fills[frame] ?? [];
    setComponent(world, fill, Color, parseColorValue(ground) ?? 0);
    for (const { add, cornerRadius, width: across } of ready) {
      const layer = add(frame);
      // Stories draw their corners themselves.
      if (cornerRadius > 0 && isPost(layout.card)) setComponent(world, layer, CornerRadius, cornerRadius);
      if (shadow) castShadow(world, layer, across);
    }
    // It lasts as long as the longest card, also once that shows another film.
    selectInStep(world, [frame]);
    return frame;
  });
}

/** Between the carousel and the frames that it shows, which stand in a row below it. */
const STRIP = { top: 160, gap: 60 };

/** The corner of the row: below the carousel, and below all that stands there, such as the scene that takes it in. */
function stripPlace(world: EditorWorld, carousel: Point & Size, { width, height }: Size): Point {
  const x = Math.round(carousel.x + (carousel.width - width) / 2);
  const taken = [...topLevelBounds(world).values()]
    .filter(({ minX, maxX }) => minX < x + width && maxX > x)
    .sort((a, b) => a.minY - b.minY);
  let y = carousel.y + carousel.height + STRIP.top;
  for (const { minY, maxY } of taken) {
    if (minY < y + height && maxY > y - STRIP.gap) y = Math.round(maxY + STRIP.top);
  }
  return { x, y };
}

async function placePresentationCarousel(
  world: EditorWorld,
  layout: SocialLayout,
  point: Point | null,
  options: SocialOptions,
): Promise<number> {
  const { width, height } = layout;
  const name = options.name ?? layout.name;
  const { params, fps, cards } = carouselOf(layout, options);
  const source = cards[0];
  const strip = cards.length * (source.width + STRIP.gap) - STRIP.gap;
  const block = { width: Math.max(width, strip), height: height + STRIP.top + source.height };
  const corner = cornerOf(world, layout, block, point, options);
  const row = stripPlace(world, { ...corner, width, height }, { width: strip, height: source.height });
  const sources = await Promise.all(
    cards.map(({ name: cardName, params: own, images, ...size }: SourceCard, index) =>
      readyFrame(
        world,
        mockup01,
        { slug: slugOfCard(layout.card), name: `${name} | ${cardName}`, params: own },
        {
          images,
          size,
          position: { x: row.x + index * (size.width + STRIP.gap), y: row.y },
        },
      ),
    ),
  );
  const images = sources.map(({ key }) => frameReference(key));
  const preset = { slug: layout.slug, name, params: { ...params, [OWN_FRAMES]: images } };
  const carousel = await readyFrame(world, carousel01, preset, {
    images,
    size: { width, height },
    position: corner,
  });
  await world.history.whenFree();
  return world.history.transaction(`Add ${layout.name}`, () => {
    for (const { place } of sources) place();
    const frame = carousel.place();
    if (fps) setComponent(world, frame, world.components.SceneFps, fps);
    selectInStep(world, [frame]);
    return frame;
  });
}
