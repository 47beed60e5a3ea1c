import type { IncomingMessage } from "node:http";
import { ORVEL_VIEWER_HEADER, ORVEL_WEB_PATH_PREFIX } from "@contracts/orvel";
import { z } from "zod";
import { personOf } from "../auth";
import { isSigned, signText } from "../db/secrets";
import { type Area, type Call, type Gate, openRoute, plainRoute, type Route, refuse } from "../server";
import { plantContent } from "./content";

/** Browsers give a cookie to every port of a name: two copies of the program must not take each other's. */
const cookieName = (origin: string) => `velk-orvel${new URL(origin).port}`;

/**
 * A browser adds the cookie whichever page asks, so the page has to be our own. Other programs on this machine have
 * pages, too, and to the browser they belong to the same site.
 */
function refuseOtherPages({ method, headers }: IncomingMessage, own: string): void {
  const isChange = method !== "GET" && method !== "HEAD";
  if (headers.origin === undefined ? isChange : headers.origin !== own) refuse(403, "foreign_origin");
}

const gate: Gate = {
  keyOf(request, origin) {
    refuseOtherPages(request, origin);
    const start = `${cookieName(origin)}=`;
    const cookie = request.headers.cookie?.split("; ").find((one) => one.startsWith(start));
    return cookie?.slice(start.length) ?? "";
  },
  async personOf({ db }, key) {
    const [signInId, id, signature] = key.split(".");
    if (!signInId || !id || !signature) return null;
    if (!(await isSigned(db, "orvel", `${signInId}.${id}`, signature))) return null;
    const [found] = await db.query("select from sign_ins where id = $1 and expires_at > now()", [signInId]);
    return found ? { id, signInId } : null;
  },
};

/** For people whom Velk has handed over to Orvel, until they sign out there. */
export const forOrvel = (route: Route): Route =>
  route.isOpen
    ? route
    : {
        ...route,
        gate,
        async answer(call) {
          call.response.setHeader(ORVEL_VIEWER_HEADER, call.person.id);
          await plantContent(call.db);
          return route.answer(call);
        },
      };

type Asked = Pick<Call<null, unknown, unknown>, "origin" | "request" | "response">;

/** Answers with nothing but a cookie. */
function sendCookie({ origin, response }: Asked, value: string, more = "") {
  const secure = origin.startsWith("https:") ? "; Secure" : "";
  response.writeHead(204, {
    "Set-Cookie": `${cookieName(origin)}=${value}; Path=${ORVEL_WEB_PATH_PREFIX}; HttpOnly; SameSite=Lax${secure}${more}`,
    "Cache-Control": "no-store",
  });
  response.end();
}

function refuseOtherSenders({ request, origin }: Asked): void {
  refuseOtherPages(request, origin);
  if (request.headers["x-velk-orvel-session"] !== "1") refuse(403, "session_header_required");
}

const begin = openRoute(
  "POST /orvel/api/platform/session",
  { body: z.object({ userId: z.string().max(100), accessToken: z.string().max(16_384) }) },
  async (call) => {
    refuseOtherSenders(call);
    const person = await personOf(call, call.body.accessToken);
    if (person?.id !== call.body.userId) return refuse(401, "unauthenticated");
    const key = `${person.signInId}.${person.id}`;
    sendCookie(call, `${key}.${await signText(call.db, "orvel", key)}`);
  },
);

const end = plainRoute("DELETE /orvel/api/platform/session", {}, (call) => {
  refuseOtherSenders(call);
  sendCookie(call, "", "; Max-Age=0");
});

export const sessionArea: Area = { name: "orvel-session", routes: [begin, end], migrations: [] };
