import type { AreaRights } from "../rights.testing";

/** Whoever installs a release trusts its signature. */
export const rights: AreaRights = {
  routes: {},
  open: ["GET /releases/:feed/:platform/:arch/:file"],
};
