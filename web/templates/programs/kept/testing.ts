import { createImageEncoder } from "@canvas/offline";
import { type EditorWorld, noneOf, parentOf, queryEntities } from "@document/world/core";
import { type EntityRow, serializeEntityRow } from "@document/world/rows";
import { listTemplateMounts, shownTemplate } from "..";

/** A project as an earlier version of the application stored it, with what it was when it was open there. */
export interface KeptProject {
  name: string;
  entities: EntityRow[];
  assets: KeptAsset[];
  folders: object[];
  fonts: object[];
  settings: Record<string, unknown>;
  pictures: Record<string, number[]>;
}

export interface KeptAsset {
  record: { id: string; mimeType: string };
  /** What its file holds: a text, bytes, or a film that tests have. */
  text?: string;
  base64?: string;
  fixture?: string;
}

/** The settings of each template, by its key. */
export const readSettings = (world: EditorWorld): KeptProject["settings"] =>
  Object.fromEntries(
    listTemplateMounts(world).map((mount) => {
      const { template, name, params, images } = shownTemplate(world, mount) ?? {};
      return [world.components.Key[mount], { template, name, params, images }];
    }),
  );

export const readRows = (world: EditorWorld): EntityRow[] =>
  queryEntities(world, [noneOf(world.components.Deleted)]).map((eid) =>
    JSON.parse(JSON.stringify(serializeEntityRow(world, eid))),
  );

const MOMENTS = [0, 25];
const GRID = 4;

/** How the frames on the canvas look: the colours of a coarse grid, by the frame's id and the moment. */
export async function readPictures(world: EditorWorld): Promise<KeptProject["pictures"]> {
  const { Deleted, Scene } = world.components;
  const pictures: KeptProject["pictures"] = {};
  for (const eid of queryEntities(world, [Scene, noneOf(Deleted)])) {
    if (parentOf(world, eid) !== null) continue;
    const encoder = await createImageEncoder(world, { eid, frames: MOMENTS, blob: true });
    const result = await encoder.render();
    if (result.type !== "success") throw new Error(JSON.stringify(result));
    for (const [at, { blob }] of result.data.entries()) {
      const context = new OffscreenCanvas(GRID, GRID).getContext("2d", { willReadFrequently: true })!;
      context.imageSmoothingQuality = "high";
      context.drawImage(await createImageBitmap(blob!), 0, 0, GRID, GRID);
      const { data } = context.getImageData(0, 0, GRID, GRID);
      pictures[`${eid}/${MOMENTS[at]}`] = [...data].filter((_, channel) => channel % 4 < 3);
    }
  }
  return pictures;
}
