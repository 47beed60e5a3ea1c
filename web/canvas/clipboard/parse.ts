import { ENTITY_CLIPBOARD_MARKER } from "@document/commands";
import { checkRowFields, isEntityId } from "@document/store";
import type { ComponentStores } from "@document/world/core";
import { type EntityRow, STORED_COMPONENTS } from "@document/world/rows";
import { templates } from "@document/world/templates";
import * as z from "zod/mini";
import { PAYLOAD_VERSION, type PortablePayload } from "./payload";

/** Any page can write to the clipboard: what comes from there is bounded before it is read. */
const MOST_CHARACTERS = 200_000_000;
const LONGEST_TEXT = 2_000_000;
const MOST_ROWS = 100_000;
const MOST_LEVELS = 100;
const DEEPEST_VALUE = 24;

const text = z.string().check(z.maxLength(1000));
const count = z.number().check(z.nonnegative());
const asset = z.object({
  id: text.check(z.minLength(1)),
  name: text,
  mimeType: text,
  type: text,
  hash: text.check(z.minLength(1)),
  size: z.catch(count, 0),
  lastModified: z.catch(count, 0),
  createdAt: z.catch(z.union([text, z.number()]), 0),
  inline: z.catch(z.optional(z.object({ text: z.string() })), undefined),
  remote: z.catch(z.optional(z.object({ url: z.string(), key: text, bytes: count })), undefined),
});
const font = z.object({
  family: text,
  // Only a file of the media library may be named: whoever may read it there gets it.
  source: z.catch(text.check(z.regex(/^library:/)), ""),
  weight: z.catch(z.optional(text), undefined),
  style: z.catch(z.optional(z.number()), undefined),
});
const fonts = z.array(z.unknown()).check(z.maxLength(1000));
const envelope = z.object({
  sourceProjectId: text,
  nonce: text,
  copiedAt: z.catch(z.number(), 0),
  entries: z.array(
    z.object({
      root: z.number(),
      records: z.array(z.record(z.string(), z.unknown())),
      shown: z.optional(z.enum(["own", "elsewhere"])),
    }),
  ),
  assets: z.array(asset).check(z.maxLength(10_000)),
  headers: z.catch(z.record(z.string(), z.unknown()), {}),
  fonts: z.catch(fonts, []),
});

function checkValue(value: unknown, depth = 0): void {
  if (typeof value === "string" && value.length > LONGEST_TEXT) throw new Error("A text is too long");
  if (typeof value !== "object" || value === null) return;
  if (depth > DEEPEST_VALUE) throw new Error("A value is nested too deeply");
  for (const item of Object.values(value)) checkValue(item, depth + 1);
}

const KNOWN_FIELDS = new Set<string>(["id", "eid", "ChildOf", ...STORED_COMPONENTS.map(({ name }) => name)]);
const ASSET_ID = /^[\w-]{1,64}$/;
/** Effects are known by a key; the programs behind them are the application's own. */
const EFFECT_KEY = /^[\w:./-]{1,100}$/;

/** What the payload says of templates that this version can show: their programs are written anew from it. */
function knownTemplates(headers: PortablePayload["headers"]): PortablePayload["headers"] {
  const known = Object.entries(headers).filter(([, header]) => {
    checkValue(header);
    return templates.writeProgram(header, "") !== null;
  });
  return Object.fromEntries(known);
}

/** A row without what could run a program, open a file or be taken for something that is already here. */
function cleanRow(row: Record<string, unknown>, headers: PortablePayload["headers"]): EntityRow {
  const clean = Object.fromEntries(Object.entries(row).filter(([name]) => KNOWN_FIELDS.has(name)));
  const { AssetId, MountScript, Shader } = clean;
  for (const name of ["MountScript", "MountPath", "Template"]) delete clean[name];
  // The key names the template that stood here.
  if (MountScript !== undefined && !headers[String(row.eid)]) delete clean.Key;
  if (!isEntityId(clean.ChildOf)) delete clean.ChildOf;
  if (AssetId !== undefined && !ASSET_ID.test(String(AssetId))) delete clean.AssetId;
  if (Shader && !EFFECT_KEY.test(String((Shader as { code?: unknown }).code))) delete clean.Shader;
  return { ...clean, id: String(row.eid), eid: row.eid as number };
}

function readEntry(
  {
    root,
    records,
    shown,
  }: {
    root: number;
    records: Record<string, unknown>[];
    shown?: PortablePayload["entries"][number]["shown"];
  },
  taken: Set<number>,
  components: ComponentStores,
  headers: PortablePayload["headers"],
): PortablePayload["entries"][number] {
  const rows = new Map<number, EntityRow>();
  for (const record of records) {
    const { eid } = record;
    if (!isEntityId(eid) || taken.has(eid)) throw new Error("A row has no id of its own");
    taken.add(eid);
    checkValue(record);
    const row = cleanRow(record, headers);
    checkRowFields(components, row);
    rows.set(eid, row);
  }
  if (!rows.has(root)) throw new Error("A layer is missing");
  const levels = new Map([[root, 0]]);
  for (const eid of rows.keys()) {
    const path: number[] = [];
    for (let at = eid; !levels.has(at); at = rows.get(at)!.ChildOf!) {
      // Outside its layer a row would hang itself onto something of this project.
      const isLost = !rows.has(at) || path.length > MOST_LEVELS;
      if (isLost) throw new Error("A row belongs to no copied layer");
      path.push(at);
    }
    for (const at of path.reverse()) {
      const level = levels.get(rows.get(at)!.ChildOf!)! + 1;
      if (level > MOST_LEVELS) throw new Error("Layers are nested too deeply");
      levels.set(at, level);
    }
  }
  return { root, records: [...rows.values()], ...(shown && { shown }) };
}

/** Rows that somebody wrote in place of the application, such as an assistant: a layer with all that hangs on it. */
export const parseForeignRows = (
  root: number,
  records: Record<string, unknown>[],
  components: ComponentStores,
): EntityRow[] => readEntry({ root, records }, new Set(), components, {}).records;

/** Some fields of a row, from outside, for an entity that is here. */
export function parseForeignFields(
  fields: Record<string, unknown>,
  components: ComponentStores,
): Partial<EntityRow> {
  checkValue(fields);
  const { id: _id, eid: _eid, ...row } = cleanRow(fields, {});
  checkRowFields(components, row as EntityRow);
  return row;
}

const LAYER_KINDS = ["Geometry", "Group", "AdjustmentLayer"];
const isLayer = ({ root, records }: PortablePayload["entries"][number]): boolean =>
  LAYER_KINDS.some((kind) => records.find(({ eid }) => eid === root)?.[kind] !== undefined);

export interface ParsedPayload extends PortablePayload {
  /** Names of copied templates, which can't be built anew without knowing them. */
  lostTemplates: string[];
}

/**
 * Reads what a copy in any project wrote to the clipboard; null when the text holds no such thing, or that of
 * another version. Throws when it is damaged.
 */
export function parsePortablePayload(clipboard: string, components: ComponentStores): ParsedPayload | null {
  if (!clipboard.startsWith(ENTITY_CLIPBOARD_MARKER)) return null;
  const json = clipboard.slice(ENTITY_CLIPBOARD_MARKER.length).trimStart();
  if (!json.startsWith("{")) return null;
  if (json.length > MOST_CHARACTERS) throw new Error("The copy is too large");
  const raw = JSON.parse(json) as Record<string, unknown>;
  if (raw.v !== PAYLOAD_VERSION || raw.app !== "velk") return null;
  const { entries, fonts, assets, ...payload } = envelope.parse(raw);
  const headers = knownTemplates(payload.headers);
  if (entries.reduce((sum, { records }) => sum + records.length, 0) > MOST_ROWS) {
    throw new Error("The copy holds too many layers");
  }
  const lost = entries.flatMap(({ records }) =>
    records.filter(({ eid, MountScript }) => MountScript !== undefined && !headers[String(eid)]),
  );
  const taken = new Set<number>();
  const layers = entries.map((entry) => readEntry(entry, taken, components, headers)).filter(isLayer);
  if (!layers.length) throw new Error("There is no layer");
  return {
    v: PAYLOAD_VERSION,
    app: "velk",
    ...payload,
    headers,
    entries: layers,
    // Programs are never taken from a clipboard.
    assets: assets.filter(({ type, mimeType }) => type !== "SCRIPT" && !mimeType.includes("javascript")),
    fonts: fonts.flatMap((record) => {
      const { data } = font.safeParse(record);
      return data ? [data] : [];
    }),
    lostTemplates: lost.map(({ Name }) => (typeof Name === "string" && Name ? Name : "A template")),
  };
}
