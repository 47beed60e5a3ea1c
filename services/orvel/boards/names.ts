/*
 * Refuses a board name that its owner already uses.
 */
import { refuse } from "../../server";

export const nameTaken = (): never =>
  refuse(409, "board_name_taken", {
    code: "board_name_taken",
    message: "You have a board with this name already.",
  });
