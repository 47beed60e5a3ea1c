import { randomUUID } from "node:crypto";
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { shrinkPicture } from "../../pictures";
import type { Settings } from "../../server";

/** Pages ask for these; other widths get the next larger one. */
const WIDTHS = [160, 240, 320, 480, 640, 960, 1280, 1600, 2000, 2400] as const;
const WALL_QUALITY = 82;
const LARGE_QUALITY = 88;
const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

const folderOf = ({ dataFolder }: Settings) => join(dataFolder, "orvel-pictures");
const making = new Map<string, Promise<Buffer>>();

interface Original {
  id: string;
  width: number;
  height: number;
  read(): Promise<Uint8Array>;
}

async function make(settings: Settings, name: string, original: Original, width: number, quality: number) {
  const file = join(folderOf(settings), name);
  const kept = await readFile(file).catch(() => null);
  if (kept) return kept;
  const longSide = Math.ceil(width * Math.max(1, original.height / original.width));
  const { bytes } = await shrinkPicture(() => original.read(), longSide, { quality });
  const draft = `${file}.${randomUUID()}`;
  // Without room on the disk it is made again next time.
  await mkdir(folderOf(settings), { recursive: true })
    .then(() => writeFile(draft, bytes))
    .then(() => rename(draft, file))
    .catch(() => rm(draft, { force: true }).catch(() => {}));
  return bytes;
}

/** A WebP copy at least as wide as asked, or as the picture is; made once and kept on the disk. */
export function readRendition(
  settings: Settings,
  original: Original,
  asked: { width: number; quality: number },
): Promise<Buffer> {
  const width = WIDTHS.find((width) => width >= asked.width) ?? WIDTHS.at(-1)!;
  const quality = asked.quality > WALL_QUALITY + 2 ? LARGE_QUALITY : WALL_QUALITY;
  const name = `${original.id}-${width}-${quality}.webp`;
  let work = making.get(name);
  if (!work) {
    work = make(settings, name, original, width, quality).finally(() => making.delete(name));
    making.set(name, work);
  }
  return work;
}

/** Removes copies that are made again when somebody still wants them. */
export async function removeOldRenditions(settings: Settings): Promise<void> {
  const folder = folderOf(settings);
  for (const name of await readdir(folder).catch(() => [])) {
    const facts = await stat(join(folder, name)).catch(() => null);
    if (facts && Date.now() - facts.mtimeMs > KEPT_MS) await rm(join(folder, name), { force: true });
  }
}

/** For a picture that has gone. */
export async function removeRenditions(settings: Settings, id: string): Promise<void> {
  const folder = folderOf(settings);
  for (const name of await readdir(folder).catch(() => [])) {
    if (name.startsWith(id)) await rm(join(folder, name), { force: true });
  }
}
