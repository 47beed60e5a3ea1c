import { loadPart } from "@ground/page";

/** The shader library is large, and loaded with the first paint that is drawn. */
export const loadShaderLibrary = () => loadPart(() => import("./programs"));
