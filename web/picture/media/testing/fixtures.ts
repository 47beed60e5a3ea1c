import type { AssetRecord } from "@document/sources";
import { commands } from "vitest/browser";

declare module "vitest/browser" {
  interface BrowserCommands {
    /** Makes a media file on first use and answers its address on the test server. */
    fixtureAddress(name: string): Promise<string>;
  }
}

export async function fixtureFile(name: string, type = ""): Promise<File> {
  const response = await fetch(await commands.fixtureAddress(name));
  if (!response.ok) throw new Error(`No fixture ${name}: ${response.status}`);
  return new File([await response.blob()], name, { type, lastModified: 1_700_000_000_000 });
}

let made = 0;

/** A record as import makes it, over a file in memory. */
export async function fixtureAsset(name: string, fields: Partial<AssetRecord>): Promise<AssetRecord> {
  const file = await fixtureFile(name);
  made += 1;
  return {
    id: `asset-${made}`,
    hash: `${name}-${file.size}-${file.lastModified}`,
    createdAt: "2026-01-01T00:00:00.000Z",
    lastModified: file.lastModified,
    name,
    mimeType: file.type,
    size: file.size,
    handle: { kind: "file", name, getFile: async () => file },
    generationId: null,
    generationKey: null,
    folderId: null,
    type: "VIDEO",
    ...fields,
  };
}

type Drawable = HTMLCanvasElement | OffscreenCanvas | ImageBitmap;

/** The colour at a place given in parts of the width and height. */
export function pixelAt(picture: Drawable, x: number, y: number): number[] {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0);
  return [...context.getImageData(Math.floor(x * canvas.width), Math.floor(y * canvas.height), 1, 1).data];
}

/** The number painted into a frame of the numbered fixtures: sixteen upright bars, the lowest bit first. */
export function paintedNumber(picture: Drawable | null): number | null {
  if (!picture) return null;
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0);
  const row = context.getImageData(0, Math.floor(canvas.height / 2), canvas.width, 1).data;
  let value = 0;
  for (let bit = 0; bit < 16; bit++) {
    if (row[4 * Math.floor(((bit + 0.5) / 16) * canvas.width)]! > 127) value += 2 ** bit;
  }
  return value;
}
