import { createEditorWorld, createInertStore, GeometryKind } from "@document/world/core";
import { instantiateEntityRows } from "@document/world/rows";
import { layoutText, textLinesOf } from "@picture/text";
import { loadRecordFonts } from "../presentation/ready-frame";
import { SKETCHES, TYPE_REELS } from "./documents";
import type { Place, TextSketch } from "./reel";

/** The corner of every text of every reel, in their order, as `places.json` keeps them. */
export async function measurePlaces(): Promise<Record<string, number[][]>> {
  const places: Record<string, number[][]> = {};
  for (const [id, { cards = [], texts = [] }] of Object.entries(SKETCHES)) {
    const sketches = [...cards.flatMap((card) => card.texts), ...texts];
    places[id] = await measureReel(id, sketches);
  }
  return places;
}

async function measureReel(id: string, sketches: readonly TextSketch[]): Promise<number[][]> {
  const { width, height, records } = TYPE_REELS[id];
  const world = createEditorWorld(`reel ${id}`, null as unknown as AudioContext, createInertStore());
  await loadRecordFonts(world, records);
  const created = instantiateEntityRows(world, records);
  const { Computed, TextStyle } = world.components;
  const layers = records.filter(({ Geometry }) => Geometry === GeometryKind.TEXT);
  return layers.map(({ eid }, index) => {
    const layer = created.get(eid)!;
    layoutText(world, layer);
    const lines = textLinesOf(world, layer)!;
    const words = lines.flat();
    // The space behind the last letter of each line is no part of what is seen.
    const across = Computed.width[layer] - TextStyle.letterSpacing[layer] * TextStyle.fontSize[layer];
    const top = Math.min(...words.map(({ y, metrics }) => y - metrics.actualBoundingBoxAscent));
    const bottom = Math.max(...words.map(({ y, metrics }) => y + metrics.actualBoundingBoxDescent));
    const standing = Math.max(...lines[0].map(({ y, metrics }) => y - metrics.alphabeticBaseline));
    const [x, y] = sketches[index].at;
    const corner = [
      startOf(x, width, { from: 0, to: across, baseline: 0 }),
      startOf(y, height, { from: top, to: bottom, baseline: standing }),
    ];
    return corner.map((value) => Math.round(value * 2) / 2);
  });
}

/** Where the box of a text begins, so that its ink, or its first line, is where it is to be. */
function startOf(place: Place, room: number, ink: { from: number; to: number; baseline: number }): number {
  if (typeof place === "number") return place;
  if (place === "middle") return (room - ink.from - ink.to) / 2;
  return "end" in place ? room - place.end - ink.to : place.baseline - ink.baseline;
}
