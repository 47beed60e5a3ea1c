/*
 * Counts the outbox page as open; its signed key decides.
 */
import type { AreaRights } from "../rights";

export const rights: AreaRights = {
  routes: {},
  open: ["GET /backend/outbox"],
};
