import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  type EditorWorld,
  ScaleMode,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import type { BackgroundSpec, GradientSpec } from "@document/world/templates";
import { createAssetLayer } from "@picture/media/import/insert";
import type { FrameSize, ImportBackground, ImportGradientStop, ImportMediaBackground } from "../read/record";
import { addBackdrop, hasSize, type Span, showDuring } from "./layers";

/** A shorter film would make more layers than anybody can work with. */
const MOST_COPIES = 100;

/** In frames of the film, but for `delay`, which counts from where the background begins. */
export interface VideoCopy {
  delay: number;
  trimStart: number;
  trimEnd: number;
}

/**
 * The copies of a film that follow each other without a gap for `hold` frames, as if the film had begun anew again and
 * again since the beginning of the timeline.
 */
export function planBackgroundVideoCopies(
  durationSec: number | null | undefined,
  frameRate: number,
  hold: number,
  offset = 0,
): VideoCopy[] {
  if (!durationSec || !(durationSec > 0 && durationSec < Number.POSITIVE_INFINITY))
    throw new Error("background video has no known length");
  const shown = Math.max(1, Math.round(hold));
  const length = Math.max(1, Math.round(durationSec * frameRate));
  const phase = Math.max(0, Math.round(offset)) % length;
  const count = Math.ceil((phase + shown) / length);
  if (count > MOST_COPIES)
    throw new Error(`background video is ${durationSec}s against a ${shown}-frame loop (${count} copies)`);
  return Array.from({ length: count }, (_, index) => ({
    delay: index * length - phase,
    trimStart: Math.max(0, phase - index * length),
    trimEnd: Math.min(length, phase + shown - index * length),
  }));
}

/** Where a picture lies behind a frame that it covers, in pixels of the frame. */
export function placeBackgroundMedia(
  { scale, posX, posY, radiusPct }: Pick<ImportMediaBackground, "scale" | "posX" | "posY" | "radiusPct">,
  media: FrameSize,
  frame: FrameSize,
): FrameSize & { x: number; y: number; radius: number } {
  const cover = Math.max(frame.width / media.width, frame.height / media.height);
  const factor = cover * Math.max(0.01, scale / 100);
  const [width, height] = [media.width * factor, media.height * factor];
  const radius = (Math.min(50, Math.max(0, radiusPct)) / 100) * Math.min(width, height);
  return {
    x: (posX / 100) * frame.width - width / 2,
    y: (posY / 100) * frame.height - height / 2,
    width,
    height,
    radius,
  };
}

const stopsOf = (stops: readonly ImportGradientStop[]): GradientSpec["stops"] =>
  stops
    .map(({ color, opacity, position }) => ({ offset: position / 100, color, opacity: opacity / 100 }))
    .sort((a, b) => a.offset - b.offset);

/** Adds a gradient that covers its frame. */
function addGradient(
  world: EditorWorld,
  frame: number,
  background: Extract<ImportBackground, { kind: "linear" | "radial" }>,
  size: FrameSize,
  span: Span,
): number {
  const { kind, stops } = background;
  if (stops.length < 2) throw new Error(`a ${kind} background with ${stops.length} stop(s)`);
  const angleDeg = background.kind === "linear" ? background.angle : 0;
  const look: BackgroundSpec = { kind: "gradient", style: kind, angleDeg, stops: stopsOf(stops) };
  const layer = addBackdrop(world, frame, "Background", size, span, look);
  if (background.kind === "linear") return layer;
  const { Cache, Position, Scale } = world.components;
  const fill = Cache.fills[layer]![0]!;
  const share = background.radiusPct / 100;
  const { x, y } = { x: Scale.x[fill]!, y: Scale.y[fill]! };
  setComponent(world, fill, Position, { x: background.centerX / 100, y: background.centerY / 100 });
  setComponent(world, fill, Scale, { x: x * share, y: y * share });
  return layer;
}

interface Place {
  frame: number;
  size: FrameSize;
  span: Span;
}

function addMedia(
  world: EditorWorld,
  { frame, size, span }: Place,
  background: ImportMediaBackground,
  asset: AssetRecord,
): number[] {
  if (!hasSize(asset)) throw new Error(`background ${background.media} ${asset.id} has no pixel size`);
  const {
    AssetId: _asset,
    Cache,
    CornerRadius,
    Delay,
    Muted,
    Name,
    Position,
    ScaleMode: Fit,
    Trim,
  } = world.components;
  const copies =
    asset.type === "VIDEO"
      ? planBackgroundVideoCopies(asset.duration, world.frameRate, span.length, span.start)
      : [null];
  const color = background.backdropColor ?? "#000000";
  const backdrop = addBackdrop(world, frame, "Background", size, span, { kind: "color", color });
  const place = placeBackgroundMedia(background, asset, size);
  const name = background.name?.trim() || `Background ${asset.type === "VIDEO" ? "video" : "image"}`;
  const layers = copies.map((copy, index) => {
    const layer = createAssetLayer(world, asset, null);
    setComponent(world, layer, Name, index ? `${name} ${index + 1}` : name);
    setComponent(world, layer, Position, { x: Math.round(place.x), y: Math.round(place.y) });
    resizeEntity(world, layer, {
      width: Math.max(1, Math.round(place.width)),
      height: Math.max(1, Math.round(place.height)),
    });
    // Its sides are rounded each by itself.
    setComponent(world, Cache.fills[layer]![0]!, Fit, ScaleMode.COVER);
    if (place.radius > 0) setComponent(world, layer, CornerRadius, Math.round(place.radius));
    appendChild(world, layer, frame);
    if (copy) {
      setComponent(world, layer, Delay, Math.max(0, Math.round(span.start) + copy.delay));
      setComponent(world, layer, Trim, { start: copy.trimStart, end: copy.trimEnd });
      attachComponent(world, layer, Muted);
    } else showDuring(world, layer, span);
    return layer;
  });
  return [backdrop, ...layers];
}

/**
 * Adds what lies behind a template as layers of its frame, and answers them, the rearmost first. A single colour needs
 * none: the frame has it. `media` is the picture or film that the background names.
 */
export function buildBackgroundLayers(
  world: EditorWorld,
  place: Place,
  background: ImportBackground,
  media: AssetRecord | null,
): number[] {
  if (!(place.span.length > 0))
    throw new Error("mounted template has no loop length to place the background against");
  if (background.kind === "solid") return [];
  if (background.kind !== "media")
    return [addGradient(world, place.frame, background, place.size, place.span)];
  if (!media) throw new Error("the background's file is missing");
  return addMedia(world, place, background, media);
}
