/*
 * The command lists of the canvas are joined into one here, and the functions that other modules
 * call for keys, pasting, looks and selecting are passed on. The list itself is plain data; the
 * hooks into the document's modules are made when joinCommands is called.
 */
import { pasteKeyframes } from "@canvas/edit/keyframe-clipboard";
import { settleEdits } from "@canvas/gestures";
import { registerMarkedKeyframes } from "@document/commands/delete";
import { type Command, registerCommandPreparation } from "@document/commands/table";
import { isSelectedAsSegmentOnly } from "@document/live";
import { keyframeCommands } from "./keyframes";
import { layerCommands } from "./layers";
import { sceneCommands } from "./new-scene";
import { registerPaster } from "./paste";
import { projectCommands } from "./project";
import { textCommands } from "./texts";
import { viewCommands } from "./view";

/** What people do with layers and the view. */
export const editorCommands: readonly Command[] = [
  ...keyframeCommands,
  ...layerCommands,
  ...sceneCommands,
  ...projectCommands,
  ...textCommands,
  ...viewCommands,
];

/**
 * The document's modules take these functions by registration, so none of the calls below needs
 * them to import the canvas. Until this has run, those hooks are missing.
 */
export function joinCommands(): void {
  registerCommandPreparation(settleEdits);
  // The arrow passes the world alone, whatever else a paster is called with.
  registerPaster("keyframes", (world) => pasteKeyframes(world));
  // Whoever selects the easing between two keyframes does not mean the keyframe at which it starts.
  registerMarkedKeyframes(isSelectedAsSegmentOnly);
}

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
