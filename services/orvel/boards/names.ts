import { normalizeOrvelBoardName, ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { z } from "zod";
import { refuse } from "../../server";

export const boardName = z
  .string()
  .transform(normalizeOrvelBoardName)
  .pipe(z.string().min(1).max(ORVEL_BOARD_LIMITS.name));

export const nameTaken = (): never =>
  refuse(409, "board_name_taken", {
    code: "board_name_taken",
    message: "You have a board with this name already.",
  });
