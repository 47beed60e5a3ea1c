import type { OpenPainter } from "../../draw/painter";
import { drawnInSpace } from "../painter";
import type { ArrangeCards } from "./space";

/** Draws a family whose cards stand in space. */
export const cardsInSpace = (load: () => Promise<ArrangeCards>): OpenPainter =>
  drawnInSpace(async () => {
    const [{ createCardView }, arrange] = await Promise.all([import("./view"), load()]);
    return () => createCardView(arrange);
  });
