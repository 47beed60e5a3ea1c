import { fileFromDataTransferItem } from "@engine/media/import";
import { carriesOutsideFiles, carriesProjectMedia, dropIntoFolder } from "@library/tiles";
import { createSignal } from "solid-js";
import type { MediaPanelState } from "./state";

/** Moves dropped media of the project into a folder, and imports dropped files into it. */
export function takeDrop(panel: MediaPanelState, event: DragEvent, folderId: string | null): void {
  event.preventDefault();
  event.stopPropagation();
  if (dropIntoFolder(panel.world, event, folderId)) return;
  // The items are empty once the event is over: all are asked for now.
  const files = [...(event.dataTransfer?.items ?? [])]
    .filter(({ kind }) => kind === "file")
    .map(fileFromDataTransferItem);
  void panel.importFiles(files, folderId);
}

/** Whether a drag leaves the element itself, and not only something within it. */
export const leavesElement = (event: DragEvent): boolean =>
  !(event.currentTarget as Element).contains(event.relatedTarget as Element | null);

/** For an element that stands for a folder. */
export function useFolderDrop(panel: MediaPanelState, folderId: () => string | null, takesFiles = true) {
  const [isOver, setOver] = createSignal(false);
  const takes = (event: DragEvent) =>
    carriesProjectMedia(event) || (takesFiles && carriesOutsideFiles(event));
  return {
    isOver,
    handlers: {
      onDragOver(event: DragEvent) {
        if (!takes(event)) return;
        event.preventDefault();
        event.stopPropagation();
        setOver(true);
      },
      onDragLeave: (event: DragEvent) => void (leavesElement(event) && setOver(false)),
      onDrop(event: DragEvent) {
        setOver(false);
        if (takes(event)) takeDrop(panel, event, folderId());
      },
    },
  };
}
