import type { OpenPainter } from "../../draw/painter";
import { acquireSceneView } from "../painter";
import type { ArrangeCards } from "./space";

/** Draws a family whose cards stand in space. */
export const cardsInSpace = (load: () => Promise<ArrangeCards>): OpenPainter =>
  acquireSceneView(async () => {
    const [{ createCardView }, arrange] = await Promise.all([import("./view"), load()]);
    return () => createCardView(arrange);
  });
