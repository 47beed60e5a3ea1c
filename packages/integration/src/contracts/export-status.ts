/** What a page tells of its export while it runs, and once at its end. */
export type ExportStatusUpdate = RunningExportUpdate | FinishedExportUpdate;

export interface RunningExportUpdate {
  state: "running";
  label: string;
  percent: number;
  phase?: string;
  timeLeft?: string;
  /** The place of this export in a batch. */
  batch?: { index: number; total: number };
  /** The file being written; only a native save knows it. */
  path?: string;
}

export interface FinishedExportUpdate {
  state: "done";
  outcome: "success" | "failed" | "canceled";
  title: string;
  body?: string;
  path?: string;
}
