/**
 * Begins what the editor puts on the system's clipboard. Alone it means that the page's own clipboard holds the newest
 * copy.
 */
export const ENTITY_CLIPBOARD_MARKER = "velk:entity-clipboard";
