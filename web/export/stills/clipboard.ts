import type { EditorWorld } from "@document/world/core";
import { STILL_EXPORT_DEFAULTS } from "@export/settings";
import { formatDimensions, pause } from "@ground/basics";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { velkExportMembersOf } from "./members";
import { renderStill } from "./render";
import type { StillResult } from "./save";

/** Lets the notice appear before the page is busy. */
const RENDER_DELAY_MS = 50;
/** Where it is pasted it may stand on a screen with finer pixels. */
const COPY_SCALE = 2;

/** Puts a picture of the one selected layer, else of the open scene, on the clipboard. */
export async function copyAsPng(world: EditorWorld): Promise<StillResult> {
  if (typeof ClipboardItem === "undefined" || !navigator.clipboard?.write) {
    toast.error("Couldn’t copy as PNG", { description: "This browser can’t copy pictures." });
    return "failed";
  }
  const members = velkExportMembersOf(world);
  const subject = members.length === 1 ? members[0]!.eid : world.selection.scene;
  if (subject === null) {
    toast.info("Select a frame or layer to copy");
    return "nothing";
  }
  const id = toast.loading("Copying as PNG…");
  try {
    const still = pause(RENDER_DELAY_MS).then(() =>
      renderStill(world, subject, STILL_EXPORT_DEFAULTS, { scale: COPY_SCALE }),
    );
    // Browsers take a picture that is still to come, but only in the moment of the click.
    const picture = still.then(({ blob }) => blob);
    const copied = navigator.clipboard.write([new ClipboardItem({ "image/png": picture })]);
    const [{ width, height }] = await Promise.all([still, copied]);
    const extent = members.length > 1 ? " | several layers were selected, so the whole frame" : "";
    toast.success("Copied as PNG", { id, description: `${formatDimensions(width, height)}${extent}` });
    return "done";
  } catch (error) {
    toast.error("Couldn’t copy as PNG", { id, description: userFacingErrorMessage(error) });
    return "failed";
  }
}
