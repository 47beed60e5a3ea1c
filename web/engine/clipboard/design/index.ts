import type { EditorWorld } from "@engine/world/core";
import { velkPasteFigma } from "./import";
import { readDesignLayers } from "./read";
import { unpackDesignClipboard } from "./unpack";

/** Pastes the layers of a design tool out of the page that it copied. */
export function pasteDesignClipboard(world: EditorWorld, html: string): Promise<void> {
  const read = async () => readDesignLayers(await unpackDesignClipboard(html), Date.now());
  return velkPasteFigma(world, read());
}
