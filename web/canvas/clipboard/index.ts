import { registerPaster } from "@canvas/commands";
import { getClipboardKind } from "@document/commands";

export { accountMedia } from "./media";
export { writeCopies } from "./system";

/** Null without a connection: what was copied in this page can be pasted all the same. */
const loadPasting = () => import("./paste").catch(() => null);

export function joinClipboard(): void {
  registerPaster("newer", async (world) => {
    const kind = getClipboardKind();
    if (kind !== "keyframes" && kind !== "ease") return false;
    return (await loadPasting())?.pasteNewerCopy(world) ?? false;
  });
  registerPaster("system", async (world) => (await loadPasting())?.pasteFromSystemClipboard(world) ?? false);
}
