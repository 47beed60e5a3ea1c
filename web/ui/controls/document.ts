import { getLiveEngine } from "@canvas/run/live-engine";
import type { EditorWorld } from "@document/world/core";
import { type Accessor, createContext, useContext } from "solid-js";

/** The document that the controls inside it edit: that of the open project, unless a provider names another. */
export const DocumentContext = createContext<Accessor<EditorWorld | undefined>>(() => getLiveEngine()?.world);

export const useDocument = () => useContext(DocumentContext);
