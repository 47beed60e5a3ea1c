export const EXPORT_READBACK_CHANNELS = {
  EXPORT_READ_BACK: "velk:export-read-back",
  EXPORT_COPY_ADD: "velk:export-copy-add",
  EXPORT_COPY_NEXT: "velk:export-copy-next",
  EXPORT_COPY_DONE: "velk:export-copy-done",
  EXPORT_COPY_BUSY: "velk:export-copy-busy",
} as const;

/** The most bytes that one read-back answers. */
export const EXPORT_READBACK_MAX_SLICE = 8 * 1024 * 1024;
