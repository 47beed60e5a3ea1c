import type { EditorWorld } from "@engine/world/core";
import { type Accessor, createContext, useContext } from "solid-js";

/** The document that the controls inside it edit. The page of an open project provides it. */
export const DocumentContext = createContext<Accessor<EditorWorld | undefined>>(() => undefined);

export const useDocument = () => useContext(DocumentContext);
