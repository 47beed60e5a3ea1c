/*
 * Listens for pictures and recordings that other tabs hand over, under a key made of the account,
 * the tab and the project, and places them in the open project. When the account or the tab's id
 * changes, the old listeners are stopped and new ones begin under the new key. What arrives during
 * an import, export or edit is refused. Errors are thrown on to the handoff functions, after the
 * notices here have been dealt with.
 */
import { settleEdits } from "@canvas/gestures";
import { saveProjectNow } from "@document/store";
import { tellArrival } from "@editor/arrival";
import { isEmptyCanvas } from "@editor/canvas/first-frame";
import { useExport } from "@export/controller";
import {
  desktopTabsState,
  type HandoffKey,
  receiveHandedOffImages,
  receiveHandedOffRecordings,
} from "@ground/page";
import { importingCount } from "@picture/media/import";
import { currentUser } from "@service/session";
import { useEngine } from "@ui/controls";
import { tellFailure, toast } from "@ui/kit";
import { createEffect, createMemo, on, onCleanup } from "solid-js";
import { placeHandedOffImage } from "./place-image";
import { placeHandedOffRecording } from "./place-recording";

/**
 * Counted for the whole module, so that each notice gets an id of its own.
 */
let notices = 0;

/** Lets other tabs put media into the open project, for the life of the calling component. */
export function receiveMedia(): void {
  const engine = useEngine();
  const { world } = engine;
  const { exporting } = useExport();
  let isClosed = false;
  onCleanup(() => {
    isClosed = true;
  });

  // Asking has an effect: unless an import or export already decides the answer, open edits are
  // settled first.
  function isBusy(): boolean {
    if (importingCount() > 0 || exporting()) return true;
    // A text under edit is as good as finished.
    settleEdits(world);
    return world.history.isTransacting;
  }

  function receive(key: HandoffKey): void {
    // Stays false once the component is gone. The placing gets this check as well, since the
    // account can change while it waits.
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
          if (!isClosed) tellFailure("Couldn’t add the image")(error);
          throw error;
        }
      },
    );
    onCleanup(stop);

    // One notice tells of a recording from its announcement until it stands here.
    let notice: string | null = null;
    const tell = (message: string) => {
      tellArrival(message);
      // There it has the place of what one could begin with.
      if (!notice && isEmptyCanvas(world)) return;
      // The id is kept until the recording is added or dismissed, so that later messages go to the
      // same notice.
      notice ??= `velk-recording-coming-${++notices}`;
      toast.loading(message, { id: notice });
    };
    const dismiss = () => {
      tellArrival(null);
      if (notice) toast.dismiss(notice);
      notice = null;
    };
    const stopRecordings = receiveHandedOffRecordings(
      key,
      () => isSamePerson() && engine.initialized,
      async (recording, progress) => {
        try {
          if (isBusy()) {
            throw new Error("Finish the current import, export or edit before adding this recording.");
          }
          tell("Adding your recording…");
          // When the saving below fails after the placing, a further attempt with the same
          // `progress` skips this part and only saves. Without the mark the recording would be
          // placed twice.
          if (!progress.placed) {
            Object.assign(progress, await placeHandedOffRecording(engine, recording, isSamePerson));
            progress.placed = true;
          }
          await saveProjectNow(world);
          // On an empty canvas `tell` may have made no notice, and then there is no id to take
          // over.
          toast.success("Recording added to this project", notice ? { id: notice } : {});
          notice = null;
          tellArrival(null);
        } catch (error) {
          dismiss();
          throw error;
        }
      },
      (fraction) =>
        fraction === null ? dismiss() : tell(`Getting your recording ready… ${Math.round(100 * fraction)}%`),
    );
    onCleanup(stopRecordings);
  }

  const tabId = createMemo(() => desktopTabsState()?.ownId);
  const ownerId = createMemo(() => currentUser()?.id ?? "");
  createEffect(
    on([tabId, ownerId], ([tab, owner]) => {
      // While the tab has no id nothing is registered; the effect runs again when it gets one.
      if (tab !== undefined) receive({ ownerId: owner, tabId: String(tab), projectId: world.projectId });
    }),
  );
}
