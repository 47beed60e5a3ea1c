/** What became of a saved template. */
export type ImportOutcome = { sourceId: string } & (
  | { outcome: "published"; projectId: string; easingOverridden: boolean }
  | { outcome: "deferred"; reasons: readonly string[] }
  | { outcome: "skipped"; reason: "vanished" | "already-imported" | "tombstoned" }
  | { outcome: "failed"; error: string }
);

/**
 * The four counts may add up to less than `total`: an aborted run stops before it has told of each
 * template.
 */
export interface ImportRunSummary {
  total: number;
  published: number;
  deferred: number;
  skipped: number;
  failed: number;
  /** Not all templates were listed. */
  truncated: boolean;
  outcomes: readonly ImportOutcome[];
}

/**
 * Omits `sourceId` from each kind of outcome separately. A plain `Omit` on the union would keep
 * only what all kinds share, and so lose `reason`, `reasons` and `error`.
 */
type Told = ImportOutcome extends infer One ? (One extends unknown ? Omit<One, "sourceId"> : never) : never;

/** Keeps what became of each template, and counts it. */
export function createOutcomes(total: number, truncated: boolean) {
  const outcomes: ImportOutcome[] = [];
  const count = (kind: ImportOutcome["outcome"]) => outcomes.filter(({ outcome }) => outcome === kind).length;
  return {
    add: (outcome: ImportOutcome) => void outcomes.push(outcome),
    /** The same became of several. */
    addAll(of: readonly { sourceId: string }[], told: Told) {
      outcomes.push(...of.map(({ sourceId }) => ({ sourceId, ...told }) as ImportOutcome));
    },
    // Counts are taken at the moment of the call, but `outcomes` is the live list: what is added
    // later shows up there and not in the counts.
    summarize: (): ImportRunSummary => ({
      total,
      published: count("published"),
      deferred: count("deferred"),
      skipped: count("skipped"),
      failed: count("failed"),
      truncated,
      outcomes,
    }),
  };
}
export type Outcomes = ReturnType<typeof createOutcomes>;
