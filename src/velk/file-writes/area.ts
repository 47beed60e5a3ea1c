/*
 * Connects the pages' file requests to the code that carries them out. Handlers take untyped data,
 * check its shape and pass it on with the asking view, which decides whose grants and writes
 * count. The save dialogs' handlers join the same table: they give the grants that opening a write
 * later needs.
 */
import { join } from "node:path";
import { MAIN_CHANNELS as C } from "@contracts/channels";
import type { Handlers } from "../../main/main-bridge";
import { numberOf, recordOf, textOf } from "../../request-data";
import type { DesktopApp } from "../area";
import { exportSaveHandlers } from "./export-save";
import { FileWrites } from "./file-writes";
import { setFileInputFiles } from "./materialize-file";
import { UnfinishedFiles } from "./unfinished-files";

/** Files that pages write, and those that they take as if chosen. `onFinished` hears of each that is whole. */
export function fileWritesArea(
  { ground: { desk, facts } }: DesktopApp,
  onFinished: (owner: number, path: string) => void,
) {
  // Making this deletes the partial files listed by the last run, so it must happen before any
  // write starts.
  const unfinished = new UnfinishedFiles(join(facts.dataFolder, "unfinished-exports.json"));
  const writes = new FileWrites(unfinished, onFinished);
  const idOf = (data: unknown) => textOf(recordOf(data), "id");
  const handlers: Handlers = {
    [C.FILE_WRITE_OPEN](data, { view }) {
      // Only a literal true switches an option on; 1 or "true" counts as false.
      const { exclusive, atomic, ...request } = recordOf(data);
      return writes.open(view, textOf(request, "path"), {
        exclusive: exclusive === true,
        atomic: atomic === true,
      });
    },
    [C.FILE_WRITE_CHUNK](data, { view }) {
      const request = recordOf(data);
      const position = numberOf(request, "position");
      if (!(request.data instanceof Uint8Array)) throw new Error("A chunk needs its bytes.");
      // Zero is valid; NaN, fractions and negative numbers are not.
      if (!Number.isSafeInteger(position) || position < 0)
        throw new Error("A chunk needs its place in the file.");
      return writes.write(view, textOf(request, "id"), request.data, position);
    },
    [C.FILE_WRITE_CLOSE]: (data, { view }) => writes.close(view, idOf(data)),
    [C.FILE_WRITE_ABORT]: (data, { view }) => writes.abort(view, idOf(data)),
    [C.FILE_TRANSFER](data, { view }) {
      const request = recordOf(data);
      return setFileInputFiles(view, textOf(request, "selector"), textOf(request, "absolutePath"));
    },
    ...exportSaveHandlers(desk),
  };
  // Busy paths and the partial list live in these instances, so other users must share them.
  return { handlers, writes, unfinished };
}
