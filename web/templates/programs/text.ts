import { isRecord } from "@contracts/values";
import { putEntriesTogether, readTemplateImages, takeEntriesApart } from "@document/world/rows";
import type { TemplateHostKind, TemplateParams } from "@document/world/templates";
import { FAMILIES } from "../families/index";
import { visibleSlotImages } from "../slots/edits";
import { TEMPLATE_CODEGEN_VERSION } from "./version";

/**
 * Whoever doesn't know the settings of a placed template by its component knows them by a program's text. It is data: its
 * first line says all that there is to know, and the application's own drawing shows it. Nothing ever runs the text,
 * wherever it came from.
 */
export interface TemplateHeader extends TemplateSettings {
  width: number;
  height: number;
  host: TemplateHostKind;
}

/** What a template shows, wherever it stands. */
export interface TemplateSettings {
  /** Id of the family. */
  template: string;
  name: string;
  params: TemplateParams;
  /** Assets of the project, one for each slot, hidden ones included. */
  images: readonly string[];
  /** Of the program that it was read from, where that says so. */
  version?: number;
}

/** The settings as the component that holds them. Photos, pins and the like keep the ids that they had `before` in it. */
export const componentOf = (
  { template: family, name, params, images, version = 0 }: TemplateSettings,
  before?: TemplateParams,
) => ({ family, name, params: takeEntriesApart({ ...params, images }, before), version });

/** The parameters and pictures that a component holds. */
export function settingsIn(stored: TemplateParams): Pick<TemplateSettings, "params" | "images"> {
  const { images, ...params } = putEntriesTogether(stored);
  return { params, images };
}

const TEMPLATE_HEADER_PREFIX = "// @velk-params ";

/** JSON lets two characters pass that end a line, and with it a comment. */
const literal = (value: unknown) =>
  JSON.stringify(value)
    .replace(/\u2028/g, "\\u2028")
    .replace(/\u2029/g, "\\u2029");

/** The parameters as a family stores them. */
const packed = ({ template, params }: TemplateHeader): TemplateParams =>
  FAMILIES.get(template)?.stored?.write(params) ?? params;

export function writeTemplateHeader({ host, ...template }: TemplateHeader): string {
  const { template: family, name, images, width, height } = template;
  const params = packed({ host, ...template });
  const hosted = host === "layer" ? { host } : {};
  return (
    TEMPLATE_HEADER_PREFIX +
    literal({ template: family, name, params, images, width, height, ...hosted, v: TEMPLATE_CODEGEN_VERSION })
  );
}

export interface ProgramOptions {
  /** Key of the entity that shows the template. */
  key: string;
  loopSec: number;
  /** Of a layer: the frame of its parent at which its clip begins. */
  startFrames?: number;
}

const templateHostImportLine = (host: TemplateHostKind): string => {
  const elements = host === "layer" ? "Rect, SolidPaint, SurfacePaint" : "Rect, Surface";
  return `import { useTicker, useFile, ${elements} } from "velk-host:@velk/jsx";`;
};

/** The element that the template's entity comes from. */
function emitTemplateHostBody(host: TemplateHostKind, startFrames: number): string[] {
  const isLayer = host === "layer";
  const start = `    start: "${Math.max(0, Math.round(startFrames))}f",`;
  return [
    "  return Rect({",
    isLayer ? "    key: KEY," : "    scene: KEY,",
    "    name: NAME,",
    "    width: W,",
    "    height: H,",
    ...(isLayer ? [start, "    sourceOut: END,"] : []),
    "  });",
  ];
}

/** Writes the text that is stored for a template. */
export function generateTemplateProgram(stored: TemplateHeader, options: ProgramOptions): string {
  const { template, name, params, images, width, height, host } = stored;
  const { key, loopSec, startFrames = 0 } = options;
  return [
    writeTemplateHeader(stored),
    templateHostImportLine(host),
    "",
    `const FAMILY = ${literal(template)};`,
    `const KEY = ${literal(key)};`,
    `const NAME = ${literal(name)};`,
    `const BAKED = ${literal(packed(stored))};`,
    `const IMAGES = ${literal(visibleSlotImages(images, params))};`,
    `const W = ${width};`,
    `const H = ${height};`,
    `const END = "${Math.max(1, Math.round(loopSec * 30))}f";`,
    "",
    "export default function VelkTemplate() {",
    ...emitTemplateHostBody(host, startFrames),
    "}",
    "",
  ].join("\n");
}

const isSide = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value > 0;

/** What a stored text says of its template; null for a text that is none. */
export function parseTemplateHeader(program: string): TemplateHeader | null {
  if (!program.startsWith(TEMPLATE_HEADER_PREFIX)) return null;
  try {
    return readStored(JSON.parse(program.slice(TEMPLATE_HEADER_PREFIX.length).split("\n", 1)[0]));
  } catch {
    return null;
  }
}

/** A template as a program or another project describes it; null for anything else. */
export function readStored(header: unknown): TemplateHeader | null {
  if (!isRecord(header)) return null;
  const { template, name, params, images, width, height, host, v } = header;
  if (typeof template !== "string" || !isRecord(params) || !isSide(width) || !isSide(height)) return null;
  return {
    template,
    name: typeof name === "string" ? name : "",
    params: FAMILIES.get(template)?.stored?.read(params) ?? params,
    images: readTemplateImages(images),
    width,
    height,
    host: host === "layer" ? "layer" : "scene",
    ...(Number.isInteger(v) && { version: v as number }),
  };
}
