import {
  carriesOutsideFiles,
  carriesProjectMedia,
  dragAssets,
  dragIdsFor,
  dropIntoFolder,
  FOLDER_DRAG_TYPE,
  setMultiDragImage,
} from "@library/tiles";
import { fileFromDataTransferItem } from "@picture/media/import";
import { createSignal, onCleanup } from "solid-js";
import { folderSelectionKey } from "./selection-keys";
import type { MediaPanelState } from "./state";

/** What is dragged out of the panel: a drag tells its content only to the place where it is dropped. */
let dragged: { folder: string | null; places: (string | null)[] } | null = null;

function noteDrag(event: DragEvent, folder: string | null, places: (string | null)[]) {
  dragged = { folder, places };
  event.currentTarget!.addEventListener("dragend", () => (dragged = null), { once: true });
}

/** Begins a drag of a file, with the others that are selected. */
export function startAssetDrag(panel: MediaPanelState, event: DragEvent, id: string): void {
  const ids = dragIdsFor(panel.selectedAssetIds(), id);
  dragAssets(event, ids);
  if (ids.length > 1) setMultiDragImage(event, ids.length);
  noteDrag(event, null, ids.map(panel.placeOf));
}

export function startFolderDrag(panel: MediaPanelState, event: DragEvent, id: string): void {
  event.dataTransfer?.setData(FOLDER_DRAG_TYPE, id);
  noteDrag(event, id, [panel.placeOf(folderSelectionKey(id))]);
}

/** Whether dropped media of the project would get another place. */
function movesInto(folderId: string | null): boolean {
  if (!dragged) return true;
  const isItself = folderId !== null && dragged.folder === folderId;
  return !isItself && dragged.places.some((place) => place !== folderId);
}

/** Moves dropped media of the project into a folder, and imports dropped files into it. */
function takeDrop(panel: MediaPanelState, event: DragEvent, folderId: string | null): void {
  event.preventDefault();
  event.stopPropagation();
  // The dragged tile may be gone by the time its drag ends.
  dragged = null;
  if (dropIntoFolder(panel.world, event, folderId)) return;
  // The items are empty once the event is over: all are asked for now.
  const files = [...(event.dataTransfer?.items ?? [])]
    .filter(({ kind }) => kind === "file")
    .map(fileFromDataTransferItem);
  void panel.importFiles(files, folderId);
}

const [placeUnderDrag, setPlaceUnderDrag] = createSignal<symbol | null>(null);

/** For an element that stands for a folder. Only one such place at a time shows that it would take the drop. */
export function useFolderDrop(
  panel: MediaPanelState,
  folderId: () => string | null,
  accepts: { files?: boolean; media?: () => boolean } = {},
) {
  const place = Symbol();
  const isOver = () => placeUnderDrag() === place;
  const leave = () => void (isOver() && setPlaceUnderDrag(null));
  onCleanup(leave);
  const takes = (event: DragEvent) =>
    carriesProjectMedia(event)
      ? (accepts.media?.() ?? true) && movesInto(folderId())
      : (accepts.files ?? true) && carriesOutsideFiles(event);
  const consider = (event: DragEvent) => {
    // Media that a folder refuses isn't meant for the place around it.
    if (carriesProjectMedia(event)) event.stopPropagation();
    if (!takes(event)) return leave();
    event.preventDefault();
    event.stopPropagation();
    setPlaceUnderDrag(place);
  };
  return {
    isOver,
    handlers: {
      // The browser asks once on entering, and again as the drag goes on.
      onDragEnter: consider,
      onDragOver: consider,
      onDragLeave(event: DragEvent) {
        if (!(event.currentTarget as Element).contains(event.relatedTarget as Element | null)) leave();
      },
      onDrop(event: DragEvent) {
        if (!takes(event)) return;
        setPlaceUnderDrag(null);
        takeDrop(panel, event, folderId());
      },
    },
  };
}
