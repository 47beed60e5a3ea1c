/*
 * Joins the book's controls and presets with its scene view, whose drawing code sits behind a
 * further dynamic import.
 */
import type { FamilyContents } from "../../registry/family";
import { acquireSceneView } from "../../scenes/painter";
import { BOOK } from "./family";
import { BOOK_PRESETS } from "./presets";

/** Covers, spine and fore-edge. */
const placeholders = () => 4;

export const contents: FamilyContents = {
  // Only a fore-edge shown as an image takes a fourth picture.
  positions: ({ foredge }) => (foredge === "image" ? 4 : 3),
  controls: BOOK.controls,
  presets: BOOK_PRESETS,
  open: acquireSceneView(async () => (await import("./book")).createBookView),
  placeholders,
};
