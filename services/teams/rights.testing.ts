/*
 * Gives for each team route a request to try it with, built by `ask` from what the caller has at
 * hand, such as a project or an invited member. Where even the owner's request is turned down,
 * `ownerGets` holds the status: 400 for an empty name, 404 for a token that no invitation has.
 */
import { nanoid } from "nanoid";
import type { AreaRights } from "../rights.testing";

export const rights: AreaRights = {
  routes: {
    // Whoever is in no team hears that alone.
    "POST /v1/studio/move-to-team": { ask: ({ project }) => ({ json: { id: project } }) },
    "GET /v1/studio/team": { ask: () => ({}) },
    "POST /v1/studio/team/create": { ask: () => ({ json: { name: "" } }), ownerGets: 400 },
    "POST /v1/studio/team/rename": { ask: () => ({ json: { name: "North" } }) },
    // Others are in it.
    "POST /v1/studio/team/discard": { ask: () => ({}), ownerGets: 409 },
    "POST /v1/studio/team/members": {
      // A fresh address each time, so asking repeatedly never invites the same one twice.
      ask: () => ({ json: { email: `${nanoid()}@example.com`, seat: "viewer" } }),
    },
    "POST /v1/studio/team/members/resend": {
      ask: ({ invited }) => ({ json: { memberId: invited.memberId } }),
    },
    "POST /v1/studio/team/members/seat": {
      ask: ({ invited }) => ({ json: { memberId: invited.memberId, seat: "viewer" } }),
    },
    "POST /v1/studio/team/members/remove": {
      ask: ({ invited }) => ({ json: { memberId: invited.memberId } }),
    },
    "POST /v1/studio/team/join": { ask: () => ({ json: { token: "a".repeat(43) } }), ownerGets: 404 },
  },
  open: ["POST /v1/studio/team/invite"],
};
