import {
  normalizeOrvelBoardName,
  ORVEL_API_PREFIX,
  ORVEL_BOARD_LIMITS,
  ORVEL_PLATFORM_PREFIX,
} from "@contracts/orvel";
import { validOrvelRequestId } from "@contracts/orvel-desktop";
import { isRecord } from "@contracts/values";
import { type PageRequest, readPath } from "../outgoing/outgoing";

/** The little that a tab's page may have the desktop process ask of Orvel. */

export interface OrvelHttpRequest extends PageRequest {
  /** The page's name for it. */
  id: string;
  /** It asks for a picture. */
  display: boolean;
}

export type ValidateOrvelRequest = (request: unknown) => OrvelHttpRequest;

const LONGEST_PATH = 1024;
const ORVEL_REQUEST_LIMIT = 4096;
const LONGEST_CURSOR = 160;

type Test = (value: unknown) => boolean;

const ORVEL_UUID = "[\\da-f]{8}-[\\da-f]{4}-[\\da-f]{4}-[\\da-f]{4}-[\\da-f]{12}";
const matches =
  (pattern: RegExp): Test =>
  (value) =>
    typeof value === "string" && pattern.test(value);
const isId = matches(RegExp(`^${ORVEL_UUID}$`));
const isToken = matches(/^[!-~]{1,16384}$/);
const isOneOf =
  (...values: string[]): Test =>
  (value) =>
    values.includes(value as string);
const isCountUpTo =
  (most: number): Test =>
  (value) =>
    matches(/^[1-9]\d{0,2}$/)(value) && Number(value) <= most;

const TIMESTAMP = /^(?!0000-)(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)(\.\d{1,6})?(Z|[+-]\d\d:\d\d)$/;

/** Whether the text names a moment that there is, unlike the 30th of February. */
function validOrvelTimestamp(text: string): boolean {
  const [, plain] = TIMESTAMP.exec(text) ?? [];
  if (!plain || Number.isNaN(Date.parse(text))) return false;
  const moment = new Date(`${plain}Z`);
  return !Number.isNaN(moment.getTime()) && moment.toISOString().startsWith(plain);
}

const isCursor: Test = (value) => {
  const [time, id, ...rest] = String(value).split("|");
  return String(value).length <= LONGEST_CURSOR && validOrvelTimestamp(time!) && isId(id) && !rest.length;
};

function check(holds: unknown): asserts holds {
  if (!holds) throw new Error("Not permitted.");
}

/** Checks that a body is JSON with these fields and no others. */
function checkBody(body: unknown, fields: Record<string, Test>): void {
  check(typeof body === "string" && Buffer.byteLength(body) <= ORVEL_REQUEST_LIMIT);
  const given: unknown = JSON.parse(body);
  check(isRecord(given) && Object.keys(given).length === Object.keys(fields).length);
  for (const [name, test] of Object.entries(fields)) check(Object.hasOwn(given, name) && test(given[name]));
}

const validateOrvelSaveBody = (body: unknown): void =>
  checkBody(body, { action: isOneOf("save"), boardId: isId, mediaId: isId });

const isBoardName: Test = (value) =>
  matches(RegExp(`^[^\\0-\\x1f\\x7f]{1,${ORVEL_BOARD_LIMITS.name}}$`, "u"))(value) &&
  normalizeOrvelBoardName(value as string) === value;

const validateOrvelBoardCreateBody = (body: unknown): void =>
  checkBody(body, {
    name: isBoardName,
    operationId: validOrvelRequestId,
    visibility: isOneOf("private", "public"),
  });

const upTo =
  (letters: number): Test =>
  (value) =>
    typeof value === "string" && value.length <= letters;

/** What somebody shows of themselves, and how many letters each may have. */
const ORVEL_PROFILE_FIELDS = {
  username: upTo(24),
  company: upTo(120),
  role: upTo(120),
  websiteUrl: upTo(2048),
  instagram: upTo(300),
  x: upTo(300),
  threads: upTo(300),
  linkedin: upTo(300),
};
const validatePublicDetails = (body: unknown): void => checkBody(body, ORVEL_PROFILE_FIELDS);

interface Target {
  path: RegExp;
  query?: Record<string, Test>;
  /** It can't be asked without this part of the query. */
  needs?: string;
  /** What may be sent there. */
  body?: (body: unknown) => void;
  display?: true;
}

const at = (path: string) => RegExp(`^${path}$`);
const ORVEL: readonly Target[] = [
  {
    path: at(`${ORVEL_API_PREFIX}/media/${ORVEL_UUID}/display`),
    query: { variant: isOneOf("feed", "detail") },
    needs: "variant",
    display: true,
  },
  {
    path: at(`${ORVEL_API_PREFIX}/boards/${ORVEL_UUID}`),
    query: { cursor: isCursor, limit: isCountUpTo(96) },
  },
  { path: at(`${ORVEL_API_PREFIX}/media/${ORVEL_UUID}`) },
  { path: at(`${ORVEL_API_PREFIX}/discovery`), query: { cursor: isCursor, limit: isCountUpTo(120) } },
  { path: at(`${ORVEL_API_PREFIX}/boards`), body: validateOrvelBoardCreateBody },
  {
    path: at(`${ORVEL_API_PREFIX}/saves`),
    query: { mediaId: isId },
    needs: "mediaId",
    body: validateOrvelSaveBody,
  },
];
const PLATFORM: readonly Target[] = [
  { path: at(`${ORVEL_PLATFORM_PREFIX}/profile`), body: validatePublicDetails },
];

/** Finds what a request may ask for. A path has to be written as it will be asked for. */
function findTarget(targets: readonly Target[], method: unknown, path: unknown): Target {
  check(typeof path === "string" && path.length <= LONGEST_PATH && !/[\\#\s]/.test(path));
  const [plain, ...query] = path.split("?");
  const target = targets.find((one) => one.path.test(plain!));
  const url = readPath(path);
  check(target && url?.pathname === plain);
  if (method === "POST") check(target.body && !query.length);
  else {
    check(method === "GET" && (!target.needs || url.searchParams.has(target.needs)));
    const given = [...url.searchParams];
    check(new Set(given.map(([name]) => name)).size === given.length);
    const tests = new Map(Object.entries(target.query ?? {}));
    for (const [name, value] of given) check(tests.get(name)?.(value));
  }
  return target;
}

const validateOrvelTarget = (method: unknown, path: unknown): Target => findTarget(ORVEL, method, path);
const validatePlatformTarget = (method: unknown, path: unknown): Target => findTarget(PLATFORM, method, path);

const validator =
  (find: typeof validateOrvelTarget, refusal: string): ValidateOrvelRequest =>
  (request) => {
    try {
      check(isRecord(request) && isId(request.id) && isToken(request.accessToken));
      const { id, method, path, accessToken, body } = request as unknown as OrvelHttpRequest;
      const target = find(method, path);
      if (method === "POST") target.body?.(body);
      else check(body === undefined);
      return { id, method, path, accessToken, body, display: !!target.display };
    } catch {
      throw new Error(refusal);
    }
  };

export const validateOrvelHttpRequest = validator(validateOrvelTarget, "Orvel request is not permitted.");
export const validatePlatformRequest = validator(
  validatePlatformTarget,
  "Orvel account request is not permitted.",
);
