import { provide } from "@engine/basics";
import { clipboardWriter, registerPaster } from "@engine/world/commands/editor";
import { writeCopies } from "./system";

export { accountMedia } from "./media";

provide(clipboardWriter, { writeCopies });
registerPaster("system", async (world) => (await import("./paste")).pasteFromSystemClipboard(world));
