import { ORVEL_API_BASE, ORVEL_API_PREFIX } from "@contracts/orvel";
import type { Area, Route } from "../../server";
import { profileRoutes } from "./profile";

/** Orvel's answers for programs that show a person's token where pages have a cookie. */

/** Their name of each place, and the pages' one. */
const SAME: readonly (readonly [method: string, place: string, ofPages: string])[] = [
  ["GET", "/boards", "/boards"],
  ["POST", "/boards", "/boards"],
  ["GET", "/media/:id", "/media/:id"],
  // Of a film, the picture that stands for it.
  ["GET", "/media/:id/display", "/media/:id/poster"],
  ["GET", "/saves", "/saves"],
  ["POST", "/saves", "/saves"],
];

// biome-ignore lint/suspicious/noExplicitAny: as with every route's answer
type Call = any;

/** In place of a random order, which a cursor alone would not lead back to. */
const SEED = 0;

/** These programs know one kind of cursor: a moment and an id. */
function paged(route: Route, name: string, writeId: (id: string) => string, more = {}): Route {
  const readCursor = (cursor: string) => {
    const [time = "", id = ""] = cursor.split("|");
    return `${Date.parse(time)}_${writeId(id)}`;
  };
  const writeCursor = (cursor: string) => {
    const [time, id] = cursor.split("_") as [string, string];
    const digits = id.replaceAll("-", "").replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
    return `${new Date(Number(time)).toISOString()}|${digits}`;
  };
  return {
    name,
    isOpen: false,
    wanted: route.wanted,
    async answer(call: Call) {
      const { cursor } = call.query;
      const query = { ...call.query, ...more, ...(cursor && { cursor: readCursor(cursor) }) };
      const page = (await route.answer({ ...call, query })) as { nextCursor: string | null };
      return { ...page, nextCursor: page.nextCursor && writeCursor(page.nextCursor) };
    },
  };
}

export function doorArea(pages: readonly Area[]): Area {
  const routes = new Map(pages.flatMap((area) => area.routes).map((route) => [route.name, route]));
  const ofPages = (method: string, place: string) => routes.get(`${method} ${ORVEL_API_BASE}${place}`)!;
  const same = SAME.map(([method, place, other]): Route => {
    const { wanted, answer } = ofPages(method, other);
    return { name: `${method} ${ORVEL_API_PREFIX}${place}`, isOpen: false, wanted, answer };
  });
  const board = paged(ofPages("GET", "/boards/:id"), `GET ${ORVEL_API_PREFIX}/boards/:id`, (id) => id);
  const discovery = paged(
    ofPages("GET", "/feed"),
    `GET ${ORVEL_API_PREFIX}/discovery`,
    (id) => id.replaceAll("-", ""),
    { seed: SEED },
  );
  return { name: "orvel-door", routes: [...same, board, discovery, ...profileRoutes], migrations: [] };
}
