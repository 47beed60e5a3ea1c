import type { EditHistory, StepSerial } from "@engine/world/core";

/** Gives the undo steps of a call to the chat turns that are open. */
export function noteTurnUndo(_history: EditHistory, _steps: readonly StepSerial[]): void {}
