/*
 * Plain data on who may call the sign-in routes: `routes` gives a sample request for a path and,
 * where needed, the status to expect, while `open` holds bare paths.
 */
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    "GET /backend/auth/user": { ask: () => ({}) },
    "POST /backend/auth/user": { ask: () => ({ json: { data: {} } }) },
    "POST /backend/auth/confirm-email": { ask: ({ address }) => ({ json: { token_hash: address } }) },
    "POST /backend/auth/sign-out": { ask: () => ({ json: { scope: "others" } }) },
    "POST /backend/auth/identities": {
      // The route connects to the caller's own account, so another person with this password gets
      // a link too.
      ask: () => ({ json: { provider: "apple", current_password: "long enough" } }),
      strangerGets: 200,
    },
    "POST /backend/auth/disconnect": { ask: () => ({ json: { provider: "apple" } }) },
    // With a wrong password, or the others would find nobody.
    "POST /backend/functions/v1/delete-account": {
      // deleteAccount checks the password before it removes anything, so the account outlives this
      // request.
      ask: () => ({ json: { password: "none" } }),
      ownerGets: 400,
    },
  },
  open: [
    "POST /backend/auth/sign-in",
    "POST /backend/auth/sign-up",
    "POST /backend/auth/refresh",
    "POST /backend/auth/recover",
    "POST /backend/auth/otp",
    "POST /backend/auth/link",
    "POST /backend/auth/verify",
    "POST /backend/auth/exchange",
    "GET /backend/auth/authorize",
    "GET /backend/auth/provider",
    "POST /backend/auth/provider",
  ],
};
