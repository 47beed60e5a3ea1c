/*
 * Joins a family's arrangement of cards with the view that draws it, importing both side by side.
 */
import type { OpenPainter } from "../../draw/painter";
import { acquireSceneView } from "../painter";
import type { ArrangeCards } from "./space";

/** Draws a family whose cards stand in space. */
export const cardsInSpace = (load: () => Promise<ArrangeCards>): OpenPainter => {
  const open = acquireSceneView(async () => {
    const [{ createCardView }, arrange] = await Promise.all([import("./view"), load()]);
    return () => createCardView(arrange);
  });
  // Finding which pictures come into view needs the arrangement too, but not `createCardView`.
  const loadSight = async () => {
    const [{ sightOf }, arrange] = await Promise.all([import("./placements"), load()]);
    return sightOf(arrange);
  };
  return Object.assign(open, { loadSight });
};
