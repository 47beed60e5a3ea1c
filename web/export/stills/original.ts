/*
 * Reads the asset behind a layer whole and downloads it under the asset's own name, with no
 * rendering on the way; a failed read or download ends in a toast and a result instead of a
 * rejection.
 */
import { EmptyFileError, readWholeFile } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { downloadFile } from "@ground/desktop";
import { tellFailure, toast } from "@ui/kit";
import { assetBehind } from "./members";
import type { StillResult } from "./save";

/** Downloads the file that a layer shows, as it was imported. */
export async function downloadOriginal(world: EditorWorld, eid: number): Promise<StillResult> {
  const asset = assetBehind(world, eid);
  if (!asset) {
    toast.info("Nothing to download", { description: "This layer has no file behind it." });
    return "nothing";
  }
  try {
    await downloadFile(await readWholeFile(asset), asset.name);
    return "done";
  } catch (error) {
    // An empty file counts as "nothing", like a layer with no asset.
    if (error instanceof EmptyFileError) {
      toast.error("This file is empty", { description: error.message });
      return "nothing";
    }
    tellFailure("Couldn’t download")(error);
    return "failed";
  }
}
