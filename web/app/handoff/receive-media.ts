import { settleEdits } from "@engine/canvas/gestures";
import { currentUser } from "@engine/cloud";
import { importingCount } from "@engine/media/import";
import { desktopTabsState, type HandoffKey, receiveHandedOffImages } from "@engine/page";
import { useExport } from "@export/controller";
import { useEngine } from "@ui/controls";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createEffect, createMemo, on, onCleanup } from "solid-js";
import { placeHandedOffImage } from "./place-image";

/** Lets other tabs put media into the open project, for the life of the calling component. */
export function receiveMedia(): void {
  const engine = useEngine();
  const { world } = engine;
  const { exporting } = useExport();
  let isClosed = false;
  onCleanup(() => {
    isClosed = true;
  });

  function isBusy(): boolean {
    if (importingCount() > 0 || exporting()) return true;
    // A text under edit is as good as finished.
    settleEdits(world);
    return world.history.isTransacting;
  }

  function receive(key: HandoffKey): void {
    const isSamePerson = () => !isClosed && (currentUser()?.id ?? "") === key.ownerId;
    const stop = receiveHandedOffImages(
      key,
      () => isSamePerson() && engine.initialized,
      async (file, title) => {
        try {
          if (isBusy()) throw new Error("Finish the current export or edit before adding this image.");
          await placeHandedOffImage(engine, file, title, isSamePerson);
          toast.success("Added to this project");
        } catch (error) {
          // The person looks at this tab by now, and not at the one that sent the picture.
          if (!isClosed)
            toast.error("Couldn’t add the image", { description: userFacingErrorMessage(error) });
          throw error;
        }
      },
    );
    onCleanup(stop);
  }

  const tabId = createMemo(() => desktopTabsState()?.ownId);
  const ownerId = createMemo(() => currentUser()?.id ?? "");
  createEffect(
    on([tabId, ownerId], ([tab, owner]) => {
      if (tab !== undefined) receive({ ownerId: owner, tabId: String(tab), projectId: world.projectId });
    }),
  );
}
