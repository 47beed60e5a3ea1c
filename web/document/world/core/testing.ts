import { createInertStore } from "./document-slots";
import { createEditorWorld, type EditorWorld } from "./world";

/** A world for tests, without a store and with a clock in place of an audio context. */
export const createTestWorld = (projectId = "test"): EditorWorld =>
  createEditorWorld(projectId, { currentTime: 0 } as AudioContext, createInertStore());
