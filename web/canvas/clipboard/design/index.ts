import type { EditorWorld } from "@document/world/core";
import { velkPasteFigma } from "./import";
import { readDesignLayers } from "./read";
import { CopyRefusal } from "./refusal";
import { unpackDesignClipboard } from "./unpack";

/** Pastes the layers of a design tool out of the page that it copied. */
export function pasteDesignClipboard(world: EditorWorld, html: string): Promise<void> {
  const read = async () => {
    try {
      return await readDesignLayers(await unpackDesignClipboard(html), Date.now());
    } catch (error) {
      if (error instanceof CopyRefusal) throw error;
      throw new CopyRefusal("The copied layers are damaged. Copy them again.", { cause: error });
    }
  };
  return velkPasteFigma(world, read());
}
