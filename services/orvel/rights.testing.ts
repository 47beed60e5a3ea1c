/*
 * Has no rules, and lists both session routes as open.
 */
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {},
  open: ["POST /orvel/api/platform/session", "DELETE /orvel/api/platform/session"],
};
