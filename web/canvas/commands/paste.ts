import { pasteEntities, selectEntitiesOnly } from "@document/clips";
import { type ClipboardKind, getClipboardKind } from "@document/commands/clipboard";
import { placeInFirstScene } from "@document/commands/first-scene";
import { canvasPointToWorld } from "@document/commands/placement";
import { type EditorWorld, isLive } from "@document/world/core";
import { pause, twoDigits } from "@ground/basics";
import { notices } from "@ground/page";
import { importMediaFiles, placeAssetsAsLayers } from "@picture/media/import";

/** Pastes what it knows from the clipboard; answers whether there was such a thing. */
type Paster = (world: EditorWorld) => boolean | Promise<boolean>;

type PasteOccasion = ClipboardKind | "newer" | "system";
const pasters: { after: PasteOccasion; paste: Paster }[] = [];

/**
 * Offers one more kind of content to Paste. "keyframes" and "ease" are asked when such were copied last in this page,
 * "newer" before them, for what was copied elsewhere since, and "system" for all that other projects and applications
 * put on the system's clipboard.
 */
export function registerPaster(after: PasteOccasion, paste: Paster): void {
  pasters.push({ after, paste });
}

function nameOf(type: string): string {
  const now = new Date();
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join(".");
  return `Pasted ${time}.${type.split("/")[1]?.split("+")[0] || "png"}`;
}

/** What the browser calls a picture without a file. */
const UNNAMED = "image.png";
let pastedFiles: readonly File[] = [];
if (typeof window !== "undefined")
  // Files that were copied in a file manager are told of only here, right after the key.
  window.addEventListener("paste", ({ clipboardData }) => {
    pastedFiles = [...(clipboardData?.files ?? [])];
    setTimeout(() => (pastedFiles = []), 1000);
  });

/** The pictures, films and other files on the system's clipboard. */
async function readClipboardMedia(): Promise<File[]> {
  await pause(0);
  const named = pastedFiles.filter(({ name }) => name !== UNNAMED);
  pastedFiles = [];
  if (named.length) return named;
  let items: ClipboardItems;
  try {
    items = await navigator.clipboard.read();
  } catch {
    return [];
  }
  const files = await Promise.all(
    items.map(async (item) => {
      const type = item.types.find((known) => /^(image|video)\//.test(known));
      const blob = type && (await item.getType(type).catch(() => null));
      return blob ? [new File([blob], nameOf(type), { type })] : [];
    }),
  );
  return files.flat();
}

/** Places the pictures and films of the system's clipboard in the open frame, else in the middle of the view. Whether there were any. */
export async function pasteClipboardMedia(world: EditorWorld): Promise<boolean> {
  const { scene } = world.selection;
  const files = await readClipboardMedia();
  if (!files.length) return false;
  const assets = await importMediaFiles(world, files, { failure: "Couldn’t paste media" });
  if (!assets.length) return true;
  const layers = await placeInFirstScene(world, () => {
    const { canvas, selection } = world;
    // Another one may have been opened while the files came in.
    const frame = scene !== null && isLive(world, scene) ? scene : selection.scene;
    const middle = canvasPointToWorld(world, { x: (canvas?.width ?? 0) / 2, y: (canvas?.height ?? 0) / 2 });
    return placeAssetsAsLayers(world, assets, frame === null ? middle : null, frame);
  });
  selectEntitiesOnly(world, layers);
  return true;
}

export async function paste(world: EditorWorld): Promise<void> {
  if (await pasteClipboardMedia(world)) return;
  for (const wanted of ["newer", getClipboardKind(), "system"]) {
    for (const paster of pasters) if (paster.after === wanted && (await paster.paste(world))) return;
  }
  // Layers that were copied before are not what is meant.
  if (getClipboardKind() === "keyframes")
    notices.info("Nothing was pasted", "Select the layer that is to get the keyframes.");
  else pasteEntities(world);
}
