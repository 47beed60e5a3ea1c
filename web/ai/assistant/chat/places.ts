import type { EditorWorld } from "@document/world/core";
import { createSlots } from "@ground/basics";

/** What the chat asks of the editor around it. */
export interface ChatPlaces {
  /** Brings the chat's tab to the front. */
  showChat(): void;
  /** Opens a layer's scene, selects the layer and brings it into view. */
  revealLayer(world: EditorWorld, layer: number): void;
}

export const chatPlaces = createSlots<ChatPlaces>("chat", {
  showChat: () => {},
  revealLayer: () => {},
});
