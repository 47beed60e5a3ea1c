import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { EXPORT_FILES, type ExportFormat, type StillFormat } from "./export-files";

const amount = z.nullable(z.number().check(z.minimum(0), z.maximum(1e12)));
const side = z.nullable(z.int().check(z.minimum(1), z.maximum(100_000)));
const text = z.string().check(z.maxLength(200));
const upTo = (most: number) => z.optional(z.number().check(z.positive(), z.maximum(most)));

/** What the account keeps of an export. */
const exportRecord = z.object({
  projectId: z.nullable(z.string().check(z.maxLength(64))),
  projectName: z.nullable(z.string().check(z.maxLength(120))),
  /** What was exported of the project, where that is one scene or layer. */
  sceneName: z.optional(z.string().check(z.maxLength(120))),
  /** Sound and GIFs count as films, too. */
  kind: z.enum(["video", "image"]),
  format: z.enum(Object.keys(EXPORT_FILES) as (ExportFormat | StillFormat)[]),
  width: side,
  height: side,
  fps: z.nullable(z.number().check(z.positive(), z.maximum(1000))),
  /** Seconds. */
  durationSec: amount,
  /** Of the saved file; null for one that was not finished. */
  bytes: amount,
  files: z.nullable(z.int().check(z.minimum(1), z.maximum(1000))),
  platform: z.enum(["desktop", "web"]),
  version: text,
  client: z.optional(
    z.object({ gpu: z.optional(text), cores: upTo(10_000), memGb: upTo(100_000), arch: z.optional(text) }),
  ),
  templates: z.optional(z.array(z.object({ family: text, name: text })).check(z.maxLength(50))),
  renderMs: z.optional(amount),
  /** Of an export that was not finished. */
  status: z.optional(z.enum(["failed", "canceled"])),
  error: z.optional(z.string().check(z.maxLength(500))),
});
export type ExportRecord = z.infer<typeof exportRecord>;

const keptExport = z.extend(exportRecord, {
  id: z.number(),
  at: z.string(),
  /** The small film to play: what has none is told apart from what lost its file. */
  copy: z.enum(["none", "coming", "there", "missing"]),
  copyUrl: z.nullable(z.string()),
});
/** An export as the account has it. */
export type KeptExport = z.infer<typeof keptExport>;

const exportList = z.object({
  exports: z.array(keptExport),
  /** Where older ones begin. */
  next: z.nullable(z.number()),
  /** Whether small copies of new films come here. */
  copies: z.boolean(),
});
export type ExportList = z.infer<typeof exportList>;

/** Whether small copies of new films come here. Those that are here stay. */
export const chooseExportCopies = endpoint("POST /v1/studio/export-copies", {
  body: z.object({ on: z.boolean() }),
});

export const addExport = endpoint("POST /v1/studio/exports", {
  body: z.extend(exportRecord, { copy: z._default(z.enum(["none", "coming"]), "none") }),
  answer: z.object({ id: z.number(), copies: z.boolean() }),
});

export const listExports = endpoint("GET /v1/studio/exports", {
  query: z.object({
    before: z.optional(z.coerce.number<number>().check(z.int(), z.minimum(1), z.maximum(2 ** 53 - 1))),
  }),
  answer: exportList,
});

export const removeExport = endpoint("DELETE /v1/studio/exports/:id", {});

export const saveExportCopy = endpoint("PUT /v1/studio/exports/:id/copy", { body: "file" });

/** Says that no copy will come, as when the film was moved, deleted or saved over. */
export const missExportCopy = endpoint("DELETE /v1/studio/exports/:id/copy", {});
