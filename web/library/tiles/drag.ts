import type { EditorWorld } from "@document/world/core";
import { moveAssetsToFolder, moveMediaFolder } from "@picture/media/import";
import { tellFailure, toast } from "@ui/kit";

/** Carries the ids of media files with commas between them. */
export const ASSET_DRAG_TYPE = "application/x-asset-id";
/** Carries the id of one folder. */
export const FOLDER_DRAG_TYPE = "application/x-velk-media-folder";

let dragged: readonly string[] = [];

/** Gives a drag the ids of media files. */
export function dragAssets(event: DragEvent, ids: readonly string[]): void {
  event.dataTransfer?.setData(ASSET_DRAG_TYPE, ids.join(","));
  dragged = ids;
  event.currentTarget?.addEventListener("dragend", () => (dragged = []), { once: true });
}

/** The media that a drag over this page carries; the browser tells its content only once it is dropped. */
export const draggedAssetIds = (event: DragEvent): readonly string[] =>
  event.dataTransfer?.types.includes(ASSET_DRAG_TYPE) ? dragged : [];

export const carriesProjectMedia = (event: DragEvent): boolean =>
  [ASSET_DRAG_TYPE, FOLDER_DRAG_TYPE].some((type) => event.dataTransfer?.types.includes(type));

export const carriesOutsideFiles = (event: DragEvent): boolean =>
  event.dataTransfer?.types.includes("Files") === true && !carriesProjectMedia(event);

/** The ids of dragged files in the project. Those of the account's library come into it first. */
async function bringDragged(world: EditorWorld, ids: readonly string[]): Promise<string[]> {
  const brought: string[] = [];
  for (const id of ids) {
    if (world.assets.has(id)) brought.push(id);
    if (!id.startsWith("lib:")) continue;
    const { resolveProjectAsset } = await import("../account");
    const asset = await resolveProjectAsset(world, id);
    if (asset) brought.push(asset.id);
  }
  return brought;
}

/** Moves dragged media or a dragged folder. False when the drop carried neither. */
export function dropIntoFolder(world: EditorWorld, event: DragEvent, folderId: string | null): boolean {
  if (!carriesProjectMedia(event)) return false;
  const ids = event.dataTransfer!.getData(ASSET_DRAG_TYPE).split(",").filter(Boolean);
  const folder = event.dataTransfer!.getData(FOLDER_DRAG_TYPE);
  const move = async () => {
    const brought = await bringDragged(world, ids);
    if (ids.length > 0 && brought.length === 0) {
      toast.info("This media belongs to another project");
      return;
    }
    await moveAssetsToFolder(world, brought, folderId);
    if (!folder || folder === folderId) return;
    if (!(await moveMediaFolder(world, folder, folderId))) toast.info("A folder can’t go inside itself");
  };
  move().catch(tellFailure("Couldn’t move"));
  return true;
}

/** What a drag that begins on a tile takes along: the selection when the tile belongs to it. */
export function dragIdsFor(selectedIds: ReadonlySet<string>, id: string): string[] {
  if (!selectedIds.has(id)) return [id];
  return [id, ...[...selectedIds].filter((other) => other !== id)];
}

const PICTURE_SIDE = 96;

/** A small copy of the picture that an element shows. */
export function snapshotDragSource(element: Element): HTMLElement | null {
  const source = element.querySelector<HTMLVideoElement | HTMLImageElement | HTMLCanvasElement>(
    "video, img, canvas",
  );
  if (!source) return null;
  const box = source.getBoundingClientRect();
  const isVideo = source instanceof HTMLVideoElement;
  const width = (isVideo && source.videoWidth) || box.width || (isVideo ? 0 : PICTURE_SIDE);
  const height = (isVideo && source.videoHeight) || box.height || (isVideo ? 0 : PICTURE_SIDE);
  if (!width || !height) return null;
  const scale = PICTURE_SIDE / Math.max(width, height);

  let picture: HTMLElement;
  if (isVideo) {
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(width * scale * 2));
    canvas.height = Math.max(1, Math.round(height * scale * 2));
    try {
      canvas.getContext("2d")!.drawImage(source, 0, 0, canvas.width, canvas.height);
    } catch {
      return null;
    }
    picture = canvas;
  } else {
    picture = source.cloneNode(true) as HTMLElement;
    picture.removeAttribute("class");
  }
  Object.assign(picture.style, {
    display: "block",
    objectFit: "cover",
    width: `${Math.round(width * scale)}px`,
    height: `${Math.round(height * scale)}px`,
  });
  return picture;
}

/** Shows a drag of several files as a pile with their number. */
export function setMultiDragImage(
  event: DragEvent,
  count: number,
  tile = event.currentTarget as Element,
): void {
  const picture = event.dataTransfer && snapshotDragSource(tile);
  if (!picture) return;
  const box = (style: Partial<CSSStyleDeclaration>, ...children: Node[]) => {
    const element = document.createElement("div");
    Object.assign(element.style, style);
    element.append(...children);
    return element;
  };
  const turns = count > 2 ? [5, -4] : count > 1 ? [5] : [];
  const cards = turns.map((degrees) =>
    box({
      position: "absolute",
      inset: "0",
      borderRadius: "6px",
      background: "var(--color-muted)",
      opacity: "0.7",
      transform: `rotate(${degrees}deg)`,
    }),
  );
  const front = box(
    {
      position: "relative",
      borderRadius: "6px",
      overflow: "hidden",
      boxShadow: "0 4px 12px rgb(0 0 0 / 0.3)",
    },
    picture,
  );
  const badge = box({
    position: "absolute",
    top: "-8px",
    right: "-8px",
    minWidth: "20px",
    height: "20px",
    padding: "0 6px",
    boxSizing: "border-box",
    borderRadius: "10px",
    background: "var(--color-primary)",
    color: "white",
    font: "500 11px/20px var(--font-sans)",
    textAlign: "center",
  });
  badge.textContent = `${count}`;
  const pile = box({ position: "relative" }, ...cards, front, ...(count > 1 ? [badge] : []));
  // The browser takes the picture of an element in the page, so it lies there, out of sight.
  const holder = box(
    { position: "fixed", left: "-288px", top: "-288px", padding: "16px", pointerEvents: "none" },
    pile,
  );
  document.body.append(holder);
  event.dataTransfer!.setDragImage(holder, 28, 28);
  setTimeout(() => holder.remove(), 0);
}
