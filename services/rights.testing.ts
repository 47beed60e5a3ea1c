import type { Asked, TestService } from "./testing";

/** What one person has, for routes of every area. */
export interface Things {
  project: string;
  /** Of a finished upload. */
  key: string;
  parts: { key: string; uploadId: string };
  /** The library's row of the upload. */
  row: string;
  /** The same of a deleted one. */
  binned: string;
  /** In the library. */
  folder: string;
  /** The token of a link that was mailed to a new address. */
  address: string;
  /** Somebody whom the owner of a team has invited, and the mail's token. */
  invited: { memberId: string; token: string };
  /** For stock pictures. */
  board: string;
  /** In Orvel. */
  onWall: string;
}

export type Ask<Own = object> = (things: Things & Own) => Asked & {
  query?: Record<string, string>;
  /** What stands in the path for ":id" and its like. */
  places?: Record<string, string>;
};

/**
 * Every route for people who are signed in, with a request for one's own thing. Nobody else gets in. A stranger who
 * names the thing gets the same answer as for a thing that doesn't exist, unless the route makes what it doesn't find.
 */
export interface Rule<Own = object> {
  ask: Ask<Own>;
  strangerGets?: number;
  ownerGets?: number;
  /** For a route that changes a project: the members of its team may use it, but for those who only look. */
  isEdit?: true;
  /** For one that shows it: all of them may. */
  isView?: true;
}

/** A picture of one pixel. */
export const PIXEL = Buffer.from("UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA==", "base64");

/** Somebody signed in. */
export interface Tester {
  id: string;
  token: string;
  /** By these Orvel's routes know who asks. */
  orvel: Record<string, string>;
}

/**
 * What the test of all rights asks of a folder's routes: an area exports it as `rights` from a file `rights.testing.ts`
 * beside them, where that test finds it.
 */
export interface AreaRights<Own extends object = object> {
  /** What the requests need besides the things that everybody has here. */
  make?(velk: TestService, person: Tester): Promise<Own>;
  /** The same, naming nothing that exists. */
  missing?(): Own;
  routes: Record<string, Rule<Own>>;
  /** Routes for everybody: what they give hangs on a secret in the request. */
  open?: readonly string[];
}
