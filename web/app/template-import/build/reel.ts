import { createScene } from "@canvas/tools";
import { replaceBackgroundFills } from "@document/paints";
import type { AssetRecord } from "@document/sources";
import { parseColorValue } from "@document/world/colour";
import { type EditorWorld, setComponent } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { mockupHeightForWidth } from "@templates/chrome/screen-height";
import { FAMILIES } from "@templates/families/index";
import { readyLayer } from "@templates/programs";
import type { FrameSize, ImportReelShot, MockupReelTemplate } from "../read/record";
import { reelShotWindows } from "../read/reel";
import { buildBackgroundLayers } from "./background";
import { addBackdrop, hasSize, type Span } from "./layers";

interface ReelFrame extends FrameSize {
  name: string;
  color: string;
  position: { x: number; y: number };
}

/** What a shot shows: its pictures, and its settings with what belongs to these. */
interface ShotContents {
  images: readonly string[];
  params: TemplateParams;
  background: AssetRecord | null;
}

/** Makes a box small enough for a frame, and centres it there. */
function fitInsideFrame(box: FrameSize, frame: FrameSize) {
  const scale = Math.min(1, frame.width / Math.max(1, box.width), frame.height / Math.max(1, box.height));
  const size = {
    width: Math.max(1, Math.round(box.width * scale)),
    height: Math.max(1, Math.round(box.height * scale)),
  };
  const position = {
    x: Math.round((frame.width - size.width) / 2),
    y: Math.round((frame.height - size.height) / 2),
  };
  return { size, position };
}

/**
 * Builds a frame in which devices follow one another, each before its own background. Answers the layers behind the
 * devices, the rearmost first, and how many frames it lasts.
 */
export async function buildReelFrame(
  world: EditorWorld,
  { shots, compSec }: MockupReelTemplate,
  frame: ReelFrame,
  contentsOf: (shot: ImportReelShot) => Promise<ShotContents>,
): Promise<{ frame: number; backdrops: number[]; loopFrames: number }> {
  const family = FAMILIES.get("mockup01")!;
  const { frames, windows } = reelShotWindows(shots, compSec, world.frameRate);
  const size = { width: frame.width, height: frame.height };
  const prepared: {
    shot: ImportReelShot;
    place: (frame: number) => number;
    background: AssetRecord | null;
    span: Span;
  }[] = [];
  for (const [index, shot] of shots.entries()) {
    const { images, params, background } = await contentsOf(shot);
    const look = shot.background.kind === "solid" ? shot.background.color : "";
    const preset = { slug: "import", name: `Shot ${index + 1}`, params: { ...params, fadeBg: look } };
    const [first] = images.map((image) => world.assets.get(image));
    const picture = first && hasSize(first) ? first : null;
    const share = mockupHeightForWidth(preset.params, picture);
    const box = { width: frame.width, height: share ? frame.width * share : frame.height };
    const { startFrames, shownFrames, holdFrames } = windows[index]!;
    const place = await readyLayer(world, family, preset, {
      ...fitInsideFrame(box, frame),
      images,
      startFrames,
      trim: { start: 0, end: shownFrames },
    });
    prepared.push({ shot, place, background, span: { start: startFrames, length: holdFrames } });
  }

  return world.history.transaction("Import template", () => {
    const { Cache, Color, Name, Trim } = world.components;
    const host = createScene(world, { ...frame.position, ...size, name: frame.name });
    setComponent(world, Cache.fills[host]![0]!, Color, parseColorValue(frame.color) ?? 0);
    // A frame begins with its first layer, unless it says otherwise.
    if (windows.every(({ startFrames }) => startFrames > 0))
      setComponent(world, host, Trim, { start: 0, end: frames });
    const backdrops = prepared.toReversed().flatMap(({ shot, background, span }) => {
      const name = `Shot ${shots.indexOf(shot) + 1}`;
      if (shot.background.kind === "solid") {
        const { color } = shot.background;
        return [addBackdrop(world, host, `${name} backdrop`, size, span, { kind: "color", color })];
      }
      const place = { frame: host, size, span };
      const layers = buildBackgroundLayers(world, place, shot.background, background);
      for (const [at, layer] of layers.entries()) {
        const called = at === 0 ? "backdrop" : Name[layer] || "backdrop";
        setComponent(world, layer, Name, `${name} ${called}`);
      }
      return layers;
    });
    // Its colour tells a device how it is lit. It lies behind all of the shot already, with what stands before it.
    for (const { place } of prepared.toReversed()) replaceBackgroundFills(world, place(host), null);
    return { frame: host, backdrops, loopFrames: frames };
  });
}
