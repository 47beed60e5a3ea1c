import { damerauLevenshteinDistance } from "@contracts/orvel-words";
import { isRecord } from "@contracts/values";
import { quoted } from "./arguments";
import type { ArgumentSchema, ToolArguments } from "./tool";

/** What every caller of a tool passes: names and kinds of its arguments are held against the tool's own schema. */

/** Words that mean a name without looking like it. */
const SAME_MEANING: Readonly<Record<string, readonly string[]>> = {
  color: ["fill", "background"],
  text: ["content", "chars", "characters", "value", "label"],
  duration: ["seconds", "length", "frames", "time"],
  start: ["begin", "delay", "at", "from"],
  frame: ["time", "at"],
  x: ["left"],
  y: ["top"],
  rotation: ["angle", "degrees"],
  hidden: ["visible"],
  media_id: ["image", "src", "asset_id"],
  parent_id: ["frame_id", "into_frame_id"],
};

const plain = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, "");

/** The one among the names that somebody most likely meant; undefined where none is near. */
export function nearestName(asked: string, names: readonly string[]): string | undefined {
  const wanted = plain(asked);
  const same = names.find((name) => plain(name) === wanted);
  if (same || !wanted) return same;
  const near = names
    .map((name) => ({ name, far: damerauLevenshteinDistance(wanted, plain(name)) }))
    .filter(({ name, far }) => far <= Math.max(1, Math.floor(Math.min(wanted.length, name.length) / 3)))
    .sort((a, b) => a.far - b.far);
  const meant = names.find((name) => SAME_MEANING[name]?.includes(wanted));
  const partOf = (name: string) =>
    plain(name).length > 2 && (plain(name).includes(wanted) || wanted.includes(plain(name)));
  return near[0]?.name ?? meant ?? (wanted.length > 1 ? names.find(partOf) : undefined);
}

const KINDS: Readonly<Record<string, string>> = {
  number: "a number",
  string: "a text",
  boolean: "true or false",
  array: "a list",
  object: "a record",
  null: "null",
};

/** Whether a value has a kind. Tools read a number where a text is wanted: "700" and 700 are one weight. */
function isOfKind(value: unknown, kind: string): boolean {
  if (kind === "array") return Array.isArray(value);
  if (kind === "object") return isRecord(value);
  if (kind === "null") return value === null;
  if (kind === "number") return typeof value === "number" && Number.isFinite(value);
  if (kind === "string") return typeof value === "string" || typeof value === "number";
  return typeof value === kind;
}

/** The value as it was meant: clients write numbers and truth values as texts, and a list of one without its list. */
function meant(value: unknown, { type, items }: ArgumentSchema): unknown {
  if (typeof type !== "string" || isOfKind(value, type)) return value;
  if (type === "array") return items ? [value] : value;
  const said = typeof value === "string" ? value.trim().toLowerCase() : "";
  if (type === "boolean" && (said === "true" || said === "false")) return said === "true";
  return type === "number" && said && Number.isFinite(Number(said)) ? Number(said) : value;
}

function readValue(name: string, given: unknown, schema: ArgumentSchema): unknown {
  const value = meant(given, schema);
  const kinds = schema.type === undefined ? [] : [schema.type].flat();
  if (kinds.length && !kinds.some((kind) => isOfKind(value, kind)))
    throw new Error(
      `"${name}" must be ${kinds.map((kind) => KINDS[kind]).join(" or ")}, not ${quoted(given)}`,
    );
  if (Array.isArray(value) && schema.items)
    return value.map((item, at) => readValue(`${name}[${at}]`, item, schema.items!));
  return isRecord(value) && schema.properties ? readArguments(name, value, schema) : value;
}

/**
 * The arguments of a tool, or of a record within them, as its schema has them. A name that it doesn't have is refused
 * with the one that was meant; `apart` names those that the tool checks by itself.
 */
export function readArguments(
  taker: string,
  given: ToolArguments,
  { properties = {} }: ArgumentSchema,
  apart: readonly string[] = [],
): ToolArguments {
  const names = Object.keys(properties);
  const read: ToolArguments = {};
  for (const [name, value] of Object.entries(given)) {
    if (!Object.hasOwn(properties, name)) {
      const near = nearestName(
        name,
        names.filter((known) => given[known] === undefined),
      );
      const known = names.length ? `It takes ${names.join(", ")}` : "It takes nothing";
      throw new Error(
        `${taker} takes no ${quoted(name)}${near ? ` — did you mean "${near}"?` : `. ${known}`}`,
      );
    }
    // Many clients write out what isn't given.
    if (value === undefined || value === null) continue;
    read[name] = apart.includes(name) ? value : readValue(name, value, properties[name]!);
  }
  return read;
}
