import { createSignal } from "solid-js";
import type { Component } from "./components";
import { documentSlots } from "./document-slots";

/** One change that can be taken back. `execute` runs again on redo. */
export interface HistoryCommand<T = unknown> {
  label: string;
  /** The entity that it changes; absent when there are several, or none. */
  readonly eid?: number;
  /** The component of that entity which it changes, where it is one alone. */
  readonly component?: Component;
  execute(): T;
  reverse(): void;
  /** Runs after every `execute` and every `reverse`. */
  finalize?(): void;
  /** Runs once, when the history forgets the command. */
  dispose?(): void;
  /** Whether all that it changed is as it was before. Commands that can't tell have done something. */
  isWithoutEffect?(): boolean;
}

declare const stepSerial: unique symbol;
/** Numbers the steps of one history. It goes on rising when old steps are dropped or undone. */
export type StepSerial = number & { readonly [stepSerial]: true };

/** What one undo takes back. It stays the same object for as long as the history keeps it. */
export interface HistoryGroup {
  readonly label: string;
  readonly entries: HistoryCommand[];
  readonly serial: StepSerial;
}

/** The other commands may look at what follows from the changes before them. */
const changesOne = (command: HistoryCommand | undefined): boolean => command?.eid !== undefined;

/** An edit that stays open while the person may do other things, such as a text being typed. */
export interface OpenEdit {
  /**
   * Asked after each change that somebody else made meanwhile: whether it belongs to the edit. `first` is the place
   * of its first command in the transaction.
   */
  takesIn(commands: readonly HistoryCommand[], first: number): boolean;
  /** Ends the edit with its transaction, because something else was changed. */
  settle(): void;
}

export type EditHistory = ReturnType<typeof createHistory>;

/** Undo steps that one history keeps. */
export const HISTORY_LIMIT = 100;

/**
 * The undo history of one world. Every recorded change of the document passes through `push`.
 *
 * There is one open transaction at most and all callers share it: whatever is pushed while it is open becomes
 * part of its step. What belongs to whom is told by levels. `startTransaction` opens a level,
 * `commitTransaction` hands the innermost level's changes to the one around it, `rollbackTransaction` takes
 * back what was recorded since the innermost level began and leaves everything before it alone. The step is
 * recorded when the outermost level ends.
 *
 * An edit that is left open between a person's actions registers with `keepOpen`. What others change meanwhile ends
 * it and becomes a step of its own, unless the edit takes it in.
 *
 * What is taken back or done again goes through `together`, as many commands at once as change one entity each.
 */
export function createHistory(
  limit = HISTORY_LIMIT,
  together: (work: () => void) => void = (work) => work(),
) {
  const undoStack: HistoryGroup[] = [];
  const redoStack: HistoryGroup[] = [];
  let open: { label: string; entries: HistoryCommand[] } | null = null;
  /** For each open level, how many entries there were when it began. */
  let levels: number[] = [];
  /** The edit that is left open, with the number of levels while nobody is at work. */
  let kept: { edit: OpenEdit; depth: number } | null = null;
  let isKeeperAtWork = false;
  /** What somebody else is changing while an edit is left open. */
  let visit: { label: string; first: number } | null = null;
  let lastSerial = 0;
  let replaying = false;
  let untracked = false;
  const beforeReplay = new Set<() => void>();
  const afterReplay = new Set<() => void>();
  const atStepEnd = new Set<() => void>();
  const afterStep = new Set<(step: HistoryGroup) => void>();
  const beforeRollback = new Set<() => void>();
  const afterRollback = new Set<() => void>();
  let waiting: (() => void)[] = [];
  let isLocked = () => false;

  const [version, setVersion] = createSignal(0);
  const changed = () => void setVersion((count) => count + 1);

  let keepsUndone = false;

  const forget = (groups: HistoryGroup[]) => {
    for (const group of groups) for (const command of group.entries) command.dispose?.();
  };

  function record(label: string, entries: HistoryCommand[]): void {
    if (isLocked()) {
      reverseFrom(entries, 0);
      return;
    }
    // Nobody should have to undo a step that did nothing, or lose for it what could be redone.
    if (entries.every((command) => command.isWithoutEffect?.())) return;
    const made = { label, entries, serial: ++lastSerial as StepSerial };
    undoStack.push(made);
    if (undoStack.length > limit) forget(undoStack.splice(0, undoStack.length - limit));
    if (!keepsUndone) forget(redoStack.splice(0));
    for (const listener of [...afterStep]) listener(made);
  }

  function beginLevel(of: { readonly label: string }): void {
    open ??= { label: of.label, entries: [] };
    const first = open.entries.length;
    if (kept && !visit && !isKeeperAtWork && levels.length === kept.depth) visit = { label: of.label, first };
    levels.push(first);
  }

  function endLevel(): void {
    levels.pop();
    if (kept && levels.length < kept.depth) kept = visit = null;
    endVisit();
  }

  /** Gives a finished change of somebody else to the edit that is open, or makes it a step after that edit. */
  function endVisit(): void {
    if (!kept || !visit || !open || levels.length > kept.depth) return;
    const { label, first } = visit;
    visit = null;
    const commands = open.entries.slice(first);
    if (!commands.length || kept.edit.takesIn(commands, first)) return;
    open.entries.length = first;
    kept.edit.settle();
    // Whoever holds a level around the edit gets the change too.
    if (open) open.entries.push(...commands);
    else {
      documentSlots.recordUserAction(`edit ${label}`);
      record(label, commands);
    }
    changed();
  }

  function closeIfOutermost(): void {
    if (levels.length) return;
    open = null;
    kept = visit = null;
    const ready = waiting;
    waiting = [];
    for (const go of ready) go();
  }

  /** Runs with the replaying flag set: commands are applied, not recorded. */
  function replay(work: () => void): void {
    const before = replaying;
    replaying = true;
    try {
      work();
    } finally {
      replaying = before;
    }
  }

  function reverseFrom(entries: HistoryCommand[], first: number): void {
    const goBack = () => {
      do {
        const command = entries.pop()!;
        command.reverse();
        command.finalize?.();
      } while (entries.length > first && changesOne(entries.at(-1)));
    };
    replay(() => {
      while (entries.length > first) together(goBack);
    });
  }

  function notify(listeners: Set<() => void>, moment: string): void {
    for (const listener of [...listeners]) {
      try {
        listener();
      } catch (error) {
        console.error(`[velk] ${moment} listener failed`, error);
      }
    }
  }

  /**
   * Applies the steps one after another. When one fails, those already applied are taken back, so that the
   * group stays whole and in its place.
   */
  function applyAll(commands: HistoryCommand[], forward: boolean): void {
    const run = (command: HistoryCommand, onwards: boolean) => {
      if (onwards) command.execute();
      else command.reverse();
      command.finalize?.();
    };
    let done = 0;
    const goOn = () => {
      do {
        run(commands[done], forward);
        done++;
      } while (changesOne(commands[done]));
    };
    try {
      while (done < commands.length) together(goOn);
    } catch (error) {
      while (done-- > 0) {
        try {
          run(commands[done], !forward);
        } catch (again) {
          console.error("[velk] a step could not be restored", again);
        }
      }
      throw error;
    }
  }

  function step(from: HistoryGroup[], to: HistoryGroup[], forward: boolean): void {
    // An older step must not be reversed underneath changes that are still being made.
    const group = open || isLocked() ? undefined : from.at(-1);
    if (!group) return;
    documentSlots.recordUserAction(`${forward ? "redo" : "undo"} ${group.label}`);
    notify(beforeReplay, "before-replay");
    from.pop();
    try {
      replay(() => applyAll(forward ? group.entries : group.entries.toReversed(), forward));
      to.push(group);
    } catch (error) {
      from.push(group);
      throw error;
    } finally {
      notify(afterReplay, "after-replay");
      changed();
    }
  }

  function fold(first: number): void {
    if (open || first < 0 || first === undoStack.length - 1) return;
    const [target, ...later] = undoStack.splice(first);
    for (const group of later) target.entries.push(...group.entries);
    undoStack.push(target);
    changed();
  }

  const newest = (stack: HistoryGroup[], count: number) => {
    version();
    return count > 0 ? stack.slice(-count) : [];
  };

  const history = {
    /**
     * Applies a command and records it: in the open transaction, else as a step of its own. Commands that it
     * causes on the way, in component hooks, belong to the same step and stand behind it.
     */
    push<T>(command: HistoryCommand<T>): T {
      if (replaying) {
        const result = command.execute();
        command.finalize?.();
        return result;
      }
      const ownStep = !open;
      beginLevel(command);
      const { entries } = open!;
      const at = entries.length;
      let result: T;
      try {
        result = command.execute();
        command.finalize?.();
      } catch (error) {
        reverseFrom(entries, at);
        endLevel();
        closeIfOutermost();
        throw error;
      }
      if (at === entries.length) entries.push(command);
      else entries.splice(at, 0, command);
      if (ownStep && levels.length === 1) notify(atStepEnd, "step-end");
      endLevel();
      if (ownStep && !levels.length) {
        record(command.label, entries);
        closeIfOutermost();
        changed();
      }
      return result;
    },

    /**
     * Steps made by `work` lie below what can be redone, which stays. For what arrives by itself while somebody looks at
     * how things were, and touches nothing that was there.
     */
    arrive(work: () => void): void {
      const before = keepsUndone;
      keepsUndone = true;
      try {
        work();
      } finally {
        keepsUndone = before;
      }
    },

    /** Changes made by `work` are applied and leave no undo step. */
    untrack(work: () => void): void {
      const before = untracked;
      untracked = true;
      try {
        replay(work);
      } finally {
        untracked = before;
      }
    },

    /** Opens a transaction, or one more level of the open one, whose label then stays. */
    startTransaction(label: string): void {
      beginLevel({ label });
    },

    /**
     * Leaves the open transaction to `edit`, which changes the document through `keep` from now on. Null takes it
     * back from there before it ends.
     */
    keepOpen(edit: OpenEdit | null): void {
      kept = edit && { edit, depth: levels.length };
      visit = null;
    },
    keep(work: () => void): void {
      const before = isKeeperAtWork;
      isKeeperAtWork = true;
      try {
        work();
      } finally {
        isKeeperAtWork = before;
      }
    },
    /** Takes back the newest commands of the open transaction, from the place `first` on, and answers them. */
    takeBack(first: number): HistoryCommand[] {
      const commands = open?.entries.slice(first) ?? [];
      if (open) reverseFrom(open.entries, first);
      levels = levels.map((begin) => Math.min(begin, first));
      return commands;
    },
    /** Makes again in the open transaction what `takeBack` answered. */
    repeat(commands: readonly HistoryCommand[]): void {
      if (!open) return;
      replay(() => applyAll([...commands], true));
      open.entries.push(...commands);
    },
    /** How many commands the open transaction holds. */
    get openCount(): number {
      return open?.entries.length ?? 0;
    },
    /** The commands themselves. */
    get openEntries(): readonly HistoryCommand[] {
      return open?.entries ?? [];
    },

    /** Ends the innermost level. The outermost one records the step, unless nothing was changed. */
    commitTransaction(): void {
      if (!open) return;
      if (levels.length === 1) {
        if (!open.entries.length) {
          history.rollbackTransaction();
          return;
        }
        notify(atStepEnd, "step-end");
      }
      endLevel();
      if (!open || levels.length) return;
      const { label, entries } = open;
      documentSlots.recordUserAction(`edit ${label}`);
      record(label, entries);
      closeIfOutermost();
      changed();
    },

    /** Ends the innermost level and takes back what was recorded since it began, and only that. */
    rollbackTransaction(): void {
      if (!open) return;
      const isWhole = levels.length === 1;
      if (isWhole) notify(beforeRollback, "before-rollback");
      try {
        reverseFrom(open.entries, levels.at(-1)!);
      } finally {
        endLevel();
        const { label, entries } = open;
        if (!levels.length && entries.length) record(label, entries);
        closeIfOutermost();
        if (isWhole) notify(afterRollback, "after-rollback");
        changed();
      }
    },

    /** Runs `work` as one step and returns its result. When it throws, its changes are taken back. */
    transaction<T>(label: string, work: () => T): T {
      history.startTransaction(label);
      const level = levels.length;
      let result: T;
      try {
        result = work();
      } catch (error) {
        // Levels that `work` left open end with it.
        while (levels.length >= level) history.rollbackTransaction();
        throw error;
      }
      history.commitTransaction();
      return result;
    },

    /** Takes back the newest step. Does nothing while a transaction is open. */
    undo: () => step(undoStack, redoStack, false),
    /** Applies the step undone last again. Does nothing while a transaction is open. */
    redo: () => step(redoStack, undoStack, true),

    clear(): void {
      const groups = [...undoStack.splice(0), ...redoStack.splice(0)];
      levels = [];
      forget(groups);
      closeIfOutermost();
      changed();
    },

    /** Forgets what could be redone: for changes that later redos would contradict. */
    dropRedoBranch(): void {
      if (!redoStack.length) return;
      forget(redoStack.splice(0));
      changed();
    },

    /**
     * Makes one step of all steps newer than `serial`: note `newestSerial` before a piece of work, fold
     * after it. A count of steps would not do: it stands still once the history is full.
     */
    velkFoldSince: (serial: StepSerial) => fold(undoStack.findIndex((group) => group.serial > serial)),
    /** Adds all newer steps to the step numbered `serial`. */
    velkFoldInto: (serial: StepSerial) => fold(undoStack.findIndex((group) => group.serial >= serial)),

    /**
     * While `isLocked` says so the document stays as it is: each step is taken back as it ends. What comes in unrecorded,
     * such as the changes of others, is let through.
     */
    lockWhile(check: () => boolean): void {
      isLocked = check;
    },
    /** Steps are taken back now: what can wait should do so. */
    get locked(): boolean {
      return isLocked();
    },

    /**
     * Called when a step is complete but still open: what the listener changes belongs to it, and one undo takes
     * back both. For upkeep that follows from what people do. Returns its remover.
     */
    velkOnStepEnd(listener: () => void): () => void {
      atStepEnd.add(listener);
      return () => void atStepEnd.delete(listener);
    },
    /** Called with each step that was recorded; it changes nothing. Returns its remover. */
    velkOnStep(listener: (step: HistoryGroup) => void): () => void {
      afterStep.add(listener);
      return () => void afterStep.delete(listener);
    },
    /** Calls `before` and `after` around the rollback of a whole transaction. */
    velkOnRollback(before: () => void, after: () => void): void {
      beforeRollback.add(before);
      afterRollback.add(after);
    },
    /** Called before every undo and redo; returns its remover. */
    velkOnReplaying(listener: () => void): () => void {
      beforeReplay.add(listener);
      return () => void beforeReplay.delete(listener);
    },
    /** Called after every undo and redo; returns its remover. */
    velkOnReplayed(listener: () => void): () => void {
      afterReplay.add(listener);
      return () => void afterReplay.delete(listener);
    },

    /**
     * Resolves as soon as no transaction is open. Who is going to hold one for a while, such as a text edit,
     * waits for it first, so that it never shares a step with an edit that is still waiting for something.
     */
    async whenFree(): Promise<void> {
      while (open) await new Promise<void>((go) => waiting.push(go));
    },

    /** An undo, redo, rollback or unrecorded change is running. */
    get replaying(): boolean {
      return replaying;
    },
    /** An undo, redo or rollback is running. It brings back by itself what once followed from a change. */
    get restoring(): boolean {
      return replaying && !untracked;
    },
    /** Changes are being made without recording them. */
    get untracked(): boolean {
      return untracked;
    },
    /** The serial number of the newest step that can be undone; 0 without one. */
    get newestSerial(): StepSerial {
      return undoStack.at(-1)?.serial ?? (0 as StepSerial);
    },

    // Reactive
    get canUndo(): boolean {
      version();
      return undoStack.length > 0;
    },
    get canRedo(): boolean {
      version();
      return redoStack.length > 0;
    },
    get undoCount(): number {
      version();
      return undoStack.length;
    },
    get redoCount(): number {
      version();
      return redoStack.length;
    },
    get undoLabels(): string[] {
      version();
      return undoStack.map((group) => group.label);
    },
    get isTransacting(): boolean {
      version();
      return open !== null;
    },
    /** The newest steps that can be undone, oldest first. */
    velkUndoTop: (count: number): HistoryGroup[] => newest(undoStack, count),
    velkRedoTop: (count: number): HistoryGroup[] => newest(redoStack, count),
  };
  return history;
}

const asyncQueues = new WeakMap<EditHistory, Promise<unknown>>();

/**
 * Runs an edit that waits for something as one undo step. It starts when earlier such edits have settled and
 * nobody, such as a drag or a text being typed, holds a transaction. What a failing edit changed before it
 * failed stays, as one step; the failure goes to the caller.
 */
export function runAsyncTransaction<T>(
  history: EditHistory,
  label: string,
  edit: () => Promise<T>,
): Promise<T> {
  const run = async () => {
    while (history.isTransacting) await history.whenFree();
    history.startTransaction(label);
    try {
      return await edit();
    } finally {
      history.commitTransaction();
    }
  };
  const result = (asyncQueues.get(history) ?? Promise.resolve()).then(run, run);
  asyncQueues.set(
    history,
    result.catch(() => {}),
  );
  return result;
}
