import type { Component, ComponentStores, RecordStore, Tag } from "@engine/world/core";
import type { EntityRow } from "@engine/world/rows";

type Kind = "number" | "text" | "boolean" | "list" | "record";

/** Stored columns that don't hold numbers, by what they hold. */
const OTHER_KINDS: Record<string, Kind> = {
  Name: "text",
  Key: "text",
  AssetId: "text",
  Chars: "text",
  "MountScript.mountId": "text",
  "MountScript.scriptAssetId": "text",
  "MountPath.mountId": "text",
  "MountPath.path": "text",
  "ExportSettings.templateId": "text",
  "ExportSettings.format": "text",
  "ExportSettings.videoCodec": "text",
  "ExportSettings.audioCodec": "text",
  "ExportSettings.videoEnabled": "boolean",
  "ExportSettings.audioEnabled": "boolean",
  "Shader.code": "text",
  "Shader.uniforms": "record",
  "TextStyle.fontFamily": "text",
  "TextStyle.fontWeight": "text",
  "TextStyle.openType": "text",
  "KeyframeTrack.property": "text",
  "Keyframe.easing": "text",
  "Keyframe.path": "text",
  "AdjustTargets.eids": "list",
  "LayoutGuides.entries": "list",
  "StrokeStyle.dash": "list",
  "StrokeStyle.sides": "list",
  "Caption.colors": "list",
  ImageCrop: "list",
  VectorPath: "record",
  PathStart: "record",
  "TextPath.path": "record",
  "TextAnimator.channels": "record",
};

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

function holds(kind: Kind | undefined, value: unknown): boolean {
  // A stored null says that the field is not set.
  if (value === null || value === undefined) return true;
  if (kind === "text") return typeof value === "string";
  if (kind === "boolean") return typeof value === "boolean";
  if (kind === "list") return Array.isArray(value);
  if (kind === "record") return isRecord(value);
  // Of numbers that are none the world makes the default.
  return typeof value === "number" || typeof value === "boolean";
}

/** The fields of a record, and with "!" those that it can't do without. */
export type RecordShape = Record<string, Kind | `${Kind}!`>;

export function fitsShape(record: unknown, shape: RecordShape): boolean {
  if (!isRecord(record)) return false;
  return Object.entries(shape).every(([field, kind]) => {
    const value = Object.hasOwn(record, field) ? record[field] : undefined;
    const isMissing =
      value === null ||
      value === undefined ||
      value === "" ||
      (typeof value === "number" && !Number.isFinite(value));
    return kind.endsWith("!")
      ? !isMissing && holds(kind.slice(0, -1) as Kind, value)
      : holds(kind as Kind, value);
  });
}

/** Columns are arrays, which hold no higher places than 2^32 - 2, and new entities count on from the highest id. */
const HIGHEST_ENTITY_ID = 2 ** 31;

export const isEntityId = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) > 0 && (value as number) <= HIGHEST_ENTITY_ID;

/** Whether a stored row names itself: its key is its entity id as text. */
export function isEntityRow(row: unknown): row is EntityRow {
  return isRecord(row) && isEntityId(row.eid) && row.id === String(row.eid);
}

const fieldKinds = new WeakMap<Component, [field: string, kind: Kind | undefined][]>();

function fieldsOf(name: string, store: Component) {
  let fields = fieldKinds.get(store);
  if (!fields) {
    fields = Object.keys(store as RecordStore).map((field) => [field, OTHER_KINDS[`${name}.${field}`]]);
    fieldKinds.set(store, fields);
  }
  return fields;
}

/** Throws, naming the field, when a row holds something that its component can't take. */
export function checkRowFields(components: ComponentStores, row: EntityRow): void {
  for (const name of Object.keys(row)) {
    if (!Object.hasOwn(components, name)) continue;
    const value = row[name];
    const store = components[name as keyof ComponentStores] as Component;
    if ((store as Tag).tag === true) continue;
    if (Array.isArray(store)) {
      if (!holds(OTHER_KINDS[name], value)) throw new Error(`${name} holds ${JSON.stringify(value)}`);
      continue;
    }
    if (!isRecord(value)) throw new Error(`${name} is no record`);
    for (const [field, kind] of fieldsOf(name, store)) {
      const given = Object.hasOwn(value, field) ? value[field] : undefined;
      if (!holds(kind, given)) throw new Error(`${name}.${field} holds ${JSON.stringify(given)}`);
    }
  }
}
