/*
 * Leaves the outbox page open, since its route checks a key.
 */
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {},
  open: ["GET /backend/outbox"],
};
