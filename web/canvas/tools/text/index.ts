/*
 * Gathers what other modules may use of the text tool and hooks the tool into the canvas.
 * `joinTextTool` gives the HUD its drawing passes and the gestures their label editor, edit
 * settler and double click; the callbacks look up the active edit anew when they run.
 */
import { registerDoubleClick, registerEditSettler, registerLabelEditor } from "@canvas/gestures";
import { registerHudPass, registerSelectionDisplay } from "@canvas/hud";
import { editWords } from "./commands";
import { drawSelectedTexts, drawTextEditHud, drawTextHoverOutline } from "./display";
import { endTextEdit } from "./edit";
import { editLabel } from "./label";
import { activeTextEdit } from "./state";

export { changeText, endTyping, noteSelection } from "./changes";
export { wordCommands } from "./commands";
export { drawTextSelectionHighlight, drawTextUnderlines, editedTextAt } from "./display";
export { hoveredTextLayer, placeWords } from "./draw-text";
export {
  beginTextEdit,
  continueTextEdit,
  endTextEdit,
  syncTextEditor,
  type TextEditPlacement,
} from "./edit";
export { charIndexAtPoint } from "./geometry";
export { editLabel, labelInputOf } from "./label";
export { textResizing } from "./resizing";
export { type ActiveTextEdit, activeTextEdit, isTextEdited } from "./state";

export function joinTextTool(): void {
  registerHudPass("hoverOutlines", drawTextHoverOutline);
  registerHudPass("selection", drawSelectedTexts);
  registerHudPass("textEdit", drawTextEditHud);
  registerLabelEditor(editLabel);
  registerEditSettler(endTextEdit);

  // While a text is edited its handles would take the presses at its edges.
  registerSelectionDisplay((world) => {
    const edit = activeTextEdit();
    // Without an edit the left side is undefined, which equals no world, so this covers both no
    // edit and an edit in another world.
    if (edit?.world !== world) return null;
    // A fresh text has no frame until its first letter; one that existed before keeps its frame
    // even when emptied.
    const empty = edit.fresh && edit.ta.value === "";
    return { frame: !empty, handles: false, sizeChip: false };
  });

  registerDoubleClick((world, eid, event) => editWords(world, eid, { x: event.clientX, y: event.clientY }));
}
