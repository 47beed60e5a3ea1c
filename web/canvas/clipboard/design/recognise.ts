/** Whether a copied page holds layers of the design tool, which only that tool and this application read. */
export const isDesignClipboard = (html: string | null): html is string =>
  html?.includes("(figma)") === true && html.includes("(figmeta)");
