/*
 * Connects the editor's commands to the engine while it loads, and gathers the exports of the
 * folder. The bare imports matter for their effects: `./keyframes`, for one, registers its
 * commands and its paster when it is evaluated.
 */
import { provide } from "@engine/basics";
import { gestureServices, settleEdits } from "@engine/canvas/gestures";
import { duplicateSelection, togglePlayback } from "@engine/clips";
import { engineServices } from "@engine/render/loop";
import { registerCommandPreparation } from "../table";
import { registerEditorCommands } from "./keyboard";
import "./keyframes";
import "./layers";
import "./new-scene";
import "./project";
import "./texts";
import "./view";

provide(engineServices, { createCommandLayer: registerEditorCommands });
registerCommandPreparation(settleEdits);
// Gestures get their clip actions handed in here. A duplicate made by a gesture starts exactly on
// its original, hence `offset: false`.
provide(gestureServices, {
  duplicateInPlace: (world) => duplicateSelection(world, { offset: false }),
  togglePlayback,
});

export { cameraOf, registerEditorCommands } from "./keyboard";
export { clipboardWriter } from "./layers";
export {
  copyProperties,
  hasCopiedProperties,
  pasteProperties,
  pickColour,
  runEyedropper,
} from "./looks";
export { checkCreateScene, frameSelection } from "./new-scene";
export { paste, pasteClipboardMedia, registerPaster } from "./paste";
export { selectAllLayers, selectAndReveal, selectParentLayer } from "./selecting";
