/*
 * Sample requests for the data area's routes, keyed by method and path, with the status a stranger
 * gets where one is given. The photo reading route is listed as open instead.
 */
import { randomUUID } from "node:crypto";
import { type AreaRights, PIXEL } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    "POST /backend/data": {
      ask: () => ({ json: { table: "account_handles", action: "select", columns: ["handle"] } }),
    },
    "POST /backend/rpc/is_admin": { ask: () => ({}) },
    "POST /backend/rpc/claim_account_handle": {
      // Gives "a" and eight hex digits, nine characters that fit the handle pattern; being random,
      // they hardly meet a handle already taken.
      ask: () => ({ json: { p_handle: `a${randomUUID().slice(0, 8)}` } }),
      strangerGets: 200,
    },
    "POST /backend/rpc/save_account_public_details": { ask: () => ({ json: {} }), strangerGets: 200 },
    "POST /backend/photos": { ask: () => ({ bytes: PIXEL }), strangerGets: 200 },
    "POST /backend/rpc/mark_account_notifications_read": {
      ask: () => ({ json: { p_through: "2026-01-02T10:00:00Z" } }),
    },
  },
  open: ["GET /backend/photos/:person/:name"],
};
