import type { AssetRecord } from "@engine/media/source";
import { notices } from "@engine/page";
import type { EditorWorld } from "@engine/world/core";
import { createSignal } from "solid-js";
import { type ImportItem, type ImportOptions, importMediaAsset } from "./import";

/** A notice with more lines would cover the page. */
const MOST_FAILURES = 4;

/** What a drop or a picker brings; a drop's items are still on their way. */
export type PendingImport = ImportItem | null | Promise<ImportItem | null>;

const [running, setRunning] = createSignal(0);
/** Files that are on their way into the project, wherever they were dropped or chosen. Reactive. */
export const importingCount = running;

/** Imports files side by side, in their order. What can't be imported is told in one notice. */
export async function importMediaFiles(
  world: EditorWorld,
  files: readonly PendingImport[],
  options: ImportOptions & { failure?: string } = {},
): Promise<AssetRecord[]> {
  const { failure = "Couldn’t import media", ...fields } = options;
  const failures: string[] = [];
  const importOne = async (pending: PendingImport) => {
    let name = "";
    try {
      const file = await pending;
      if (!file) throw new Error("Failed to get file from data transfer item");
      if (typeof file === "object" && "name" in file) name = file.name;
      return await importMediaAsset(world, file, fields);
    } catch (error) {
      failures.push(`${name && `${name}: `}${notices.explain(error)}`);
      return [];
    } finally {
      setRunning((count) => count - 1);
    }
  };
  setRunning((count) => count + files.length);
  const assets = (await Promise.all(files.map(importOne))).flat();
  if (failures.length) {
    const rest = failures.length - MOST_FAILURES;
    const lines = rest > 1 ? [...failures.slice(0, MOST_FAILURES), `and ${rest} more`] : failures;
    notices.error(failure, lines.join("\n"));
  }
  return assets;
}
