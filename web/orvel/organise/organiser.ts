import { type Accessor, createComputed, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import { resizeMediaObjectUrl } from "../pictures/sources";
import { isLibraryCurrent, readOrganiseLibrary } from "./library";
import { buildOrganisePlanPreview, type OrganiseLoss, type OrganisePreview } from "./preview";
import type { OrganisePlan, OrganiseSnapshot } from "./record";
import { applyOrganisePlan } from "./run/apply";
import { OrganiseError, STOPPED } from "./run/errors";
import type { RateOptions } from "./run/rate-gate";
import { undoOrganisePlan } from "./run/undo";
import { isUndoRecordEmpty, type OrganiseUndoRecord } from "./run/undo-record";

interface ShownPlan extends OrganisePreview {
  source: "ai";
  plan: OrganisePlan;
  snapshot: OrganiseSnapshot;
}
export interface ConfirmState {
  phase: "confirm";
  source: "ai";
  /** Saves that would leave All saves. */
  lost: number;
  uncertain: boolean;
  /** Names of boards. */
  deleting: readonly string[];
}
/** They are shown as small as in lists. */
const PICTURE = { variant: "thumb", width: 240 } as const;

export interface OrganiseProgress {
  done: number;
  total: number;
  /** The service takes only so many changes a minute. */
  isWaiting?: true;
}
export type OrganiserState =
  | ConfirmState
  | (ShownPlan & { phase: "preview"; error?: string })
  | (ShownPlan & { phase: "applying" | "undoing"; progress: OrganiseProgress })
  | (ShownPlan & { phase: "applied"; record: OrganiseUndoRecord; error?: string; notes?: readonly string[] })
  | (ShownPlan & { phase: "undone"; notes: readonly string[] });

/** Carries out what an assistant suggests for the person's boards, one plan at a time, and takes the last one back. */
export function createOrganiser(
  client: OrvelClient,
  viewerId: Accessor<string | undefined>,
  /** Hears which boards are no longer there. */
  onBoardsChanged: (gone: readonly string[]) => void,
  rateOptions: RateOptions = {},
) {
  const [state, setState] = createSignal<OrganiserState>();
  const pictures = new Map<string, string>();
  // The service counts on from one run to the next.
  const rate = { starts: [], ...rateOptions };
  let current = new AbortController();
  let answer: ((isYes: boolean) => void) | undefined;

  const now = () => untrack(state);
  const isBusy = () => state()?.phase === "applying" || state()?.phase === "undoing";
  /** Ends what ran before, and whatever was asked. */
  function begin(): AbortController {
    const run = new AbortController();
    current.abort();
    current = run;
    answer?.(false);
    return run;
  }
  function reset(): void {
    begin();
    setState(undefined);
  }
  createComputed(on(createMemo(viewerId), reset, { defer: true }));
  onCleanup(reset);

  const shownPlan = ({ source, plan, snapshot, boards, reordered, placements }: ShownPlan): ShownPlan => ({
    ...{ source, plan, snapshot, boards, reordered, placements },
  });
  /** What a run needs, and how its state is told as long as it is the newest. */
  function start(shown: ShownPlan, phase: "applying" | "undoing", total: number) {
    const run = begin();
    const put = (next: OrganiserState) => void (run === current && setState(next));
    let progress: OrganiseProgress;
    const tell = (next: OrganiseProgress) => {
      progress = next;
      put({ ...shown, phase, progress });
    };
    tell({ done: 0, total });
    return {
      put,
      options: {
        signal: run.signal,
        onProgress: (done: number, total: number) => tell({ done, total }),
        newId: () => crypto.randomUUID(),
        rate: { ...rate, onWait: () => tell({ ...progress, isWaiting: true }) },
      },
    };
  }

  function remember(items: readonly MediaItem[]): void {
    for (const { id, mediaType, posterUrl, previewUrl, src } of items) {
      // A film's other addresses lead to the film.
      const address = mediaType === "video" ? posterUrl : previewUrl || src;
      if (address) pictures.set(id, resizeMediaObjectUrl(address, PICTURE));
    }
  }
  function signedIn(): string {
    const id = untrack(viewerId);
    if (!id) throw new OrganiseError("Sign in through Velk to organize your boards.");
    return id;
  }

  return {
    state,
    busy: isBusy,
    /** The address of a picture that has been read or found. */
    picture: (id: string): string | undefined => pictures.get(id),
    remember,
    read: async (signal: AbortSignal): Promise<OrganiseSnapshot> =>
      readOrganiseLibrary(client, signedIn(), signal, undefined, remember),
    /** Whether a library is still as it was read. */
    isCurrent: async (snapshot: OrganiseSnapshot, signal: AbortSignal): Promise<boolean> =>
      isLibraryCurrent(client, signedIn(), snapshot, signal),
    show(plan: OrganisePlan, snapshot: OrganiseSnapshot): void {
      if (untrack(isBusy)) return;
      begin();
      const preview = buildOrganisePlanPreview(plan, snapshot);
      setState({ phase: "preview", source: "ai", plan, snapshot, ...preview });
    },
    /** Asks whether saves may get lost. Silence is a no. */
    confirmLoss(
      { items, uncertain }: OrganiseLoss,
      deleting: readonly string[],
      waitMs: number,
    ): Promise<boolean> {
      if (untrack(isBusy)) return Promise.resolve(false);
      const before = now();
      const run = begin();
      setState({ phase: "confirm", source: "ai", lost: items.length, uncertain, deleting });
      return new Promise((resolve) => {
        const timer = setTimeout(() => answer?.(false), waitMs);
        answer = (isYes) => {
          clearTimeout(timer);
          answer = undefined;
          // Whoever says no to this can still take back the plan before.
          if (run === current) setState(!isYes && before?.phase === "applied" ? before : undefined);
          resolve(isYes);
        };
      });
    },
    answer: (isYes: boolean): void => answer?.(isYes),
    async apply(): Promise<void> {
      const shown = now();
      const viewer = untrack(viewerId);
      if (shown?.phase !== "preview" || !viewer) return;
      const plan = shownPlan(shown);
      const { put, options } = start(plan, "applying", plan.placements);
      const { record, error } = await applyOrganisePlan(
        client,
        viewer,
        plan.plan,
        plan.snapshot,
        options,
        () => onBoardsChanged([]),
      );
      if (error && isUndoRecordEmpty(record)) {
        return put({
          ...plan,
          phase: "preview",
          error: error === STOPPED ? "Stopped before anything changed." : error,
        });
      }
      put({ ...plan, phase: "applied", record, ...(error && { error }) });
      onBoardsChanged(record.deleted.map(({ board }) => board));
    },
    async undo(): Promise<void> {
      const shown = now();
      const viewer = untrack(viewerId);
      if (shown?.phase !== "applied" || !viewer) return;
      const plan = shownPlan(shown);
      const { put, options } = start(plan, "undoing", 1);
      const { left, error, ...told } = await undoOrganisePlan(client, viewer, shown.record, options);
      const notes = [...(shown.notes ?? []), ...told.notes];
      if (isUndoRecordEmpty(left)) put({ ...plan, phase: "undone", notes });
      else {
        const reason = !error || error === STOPPED ? "Press Undo to take back the rest." : error;
        put({ ...plan, phase: "applied", record: left, notes, error: `Undo stopped part-way. ${reason}` });
      }
      onBoardsChanged(told.gone);
    },
    /** Keeps the next write from beginning. */
    stop: (): void => current.abort(),
    close(): void {
      if (untrack(isBusy)) return;
      // Whoever closes a question says no to it.
      if (answer) answer(false);
      else reset();
    },
  };
}
export type Organiser = ReturnType<typeof createOrganiser>;
