import { provide } from "@engine/basics";
import { getClipboardKind } from "@engine/world/commands";
import { clipboardWriter, registerPaster } from "@engine/world/commands/editor";
import { writeCopies } from "./system";

export { accountMedia } from "./media";

provide(clipboardWriter, { writeCopies });

/** Null without a connection: what was copied in this page can be pasted all the same. */
const loadPasting = () => import("./paste").catch(() => null);

registerPaster("newer", async (world) => {
  const kind = getClipboardKind();
  if (kind !== "keyframes" && kind !== "ease") return false;
  return (await loadPasting())?.pasteNewerCopy(world) ?? false;
});
registerPaster("system", async (world) => (await loadPasting())?.pasteFromSystemClipboard(world) ?? false);
