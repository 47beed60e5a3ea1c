import { isRecord } from "./values";

/**
 * How the chat beside Orvel reaches the person's boards: it asks from the tab that shows Orvel, and their page answers.
 * Every hop checks what it passes on, and drops the rest.
 */

/** Wires between the page's bridge script and the desktop process. */
export const ORVEL_ORGANISE_WIRE = {
  out: "velk:orvel-guest:organise",
  in: "velk:orvel-guest:organise-in",
} as const;

/** Types of the window messages between the page and its bridge script. */
export const ORVEL_ORGANISE_PAGE = { out: "organise-out", in: "organise-in" } as const;

/** Of a message as JSON, in characters. */
export const ORVEL_ORGANISE_MAX_BYTES = 4 * 1024 * 1024;

const OPS = ["library", "search", "propose", "pictures"] as const;
const ID = /^[A-Za-z0-9_-]{8,64}$/;
const ERROR_LIMIT = 2000;
const COORDINATE_LIMIT = 20_000;

/** In pixels of the page. */
export interface DockRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type OrvelOrganiseOut =
  | { kind: "open" | "changed" }
  /** Where the chat, or the bar of its actions, has its place. */
  | { kind: "dock" | "dock-actions"; rect: DockRect | null }
  | { kind: "result"; id: string; ok: true; data?: unknown }
  | { kind: "result"; id: string; ok: false; error: string };

export interface OrvelOrganiseIn {
  kind: "request";
  id: string;
  op: (typeof OPS)[number];
  input?: unknown;
}

const CHAT_PROJECT = "orvel:";
/** Chats that organise boards belong to a person, not to a project. */
export const orvelOrganiseProject = (userId: string): string => CHAT_PROJECT + userId;
export const isOrvelOrganiseProject = (projectId: string): boolean => projectId.startsWith(CHAT_PROJECT);

const isId = (value: unknown) => typeof value === "string" && ID.test(value);

function small(value: unknown): boolean {
  try {
    return JSON.stringify(value).length <= ORVEL_ORGANISE_MAX_BYTES;
  } catch {
    return false;
  }
}

const coordinate = (value: unknown, least: number): boolean =>
  typeof value === "number" && value >= least && value <= COORDINATE_LIMIT;

export const validDockRect = (value: unknown): value is DockRect =>
  isRecord(value) &&
  Object.keys(value).length === 4 &&
  coordinate(value.x, -COORDINATE_LIMIT) &&
  coordinate(value.y, -COORDINATE_LIMIT) &&
  coordinate(value.width, 0) &&
  coordinate(value.height, 0);

export function validOrvelOrganiseOut(value: unknown): value is OrvelOrganiseOut {
  if (!isRecord(value)) return false;
  const fields = Object.keys(value).length;
  switch (value.kind) {
    case "open":
    case "changed":
      return fields === 1;
    case "dock":
    case "dock-actions":
      return fields === 2 && (value.rect === null || validDockRect(value.rect));
    case "result": {
      const { ok, error } = value;
      const isWhole =
        ok === true || (ok === false && typeof error === "string" && error.length <= ERROR_LIMIT);
      return isWhole && isId(value.id) && small(value);
    }
    default:
      return false;
  }
}

export const validOrvelOrganiseIn = (value: unknown): value is OrvelOrganiseIn =>
  isRecord(value) &&
  value.kind === "request" &&
  isId(value.id) &&
  (OPS as readonly unknown[]).includes(value.op) &&
  small(value);
