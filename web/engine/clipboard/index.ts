import { provide } from "@engine/basics";
import { getClipboardKind } from "@engine/world/commands";
import { clipboardWriter, registerPaster } from "@engine/world/commands/editor";
import { writeCopies } from "./system";

export { accountMedia } from "./media";

provide(clipboardWriter, { writeCopies });
registerPaster("newer", async (world) => {
  const kind = getClipboardKind();
  if (kind !== "keyframes" && kind !== "ease") return false;
  return (await import("./paste")).pasteNewerCopy(world);
});
registerPaster("system", async (world) => (await import("./paste")).pasteFromSystemClipboard(world));
