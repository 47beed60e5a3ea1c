import { settleEdits } from "@canvas/gestures";
import { activeTextEdit } from "@canvas/tools/text";
import { isReadOnlyHere } from "@cloud/live/state";
import { loadFontWithTimeout } from "@document/fonts";
import { createOwnSteps, type EditorWorld, type StepSerial } from "@document/world/core";
import { runAiTransaction } from "../methods/transaction";
import { createWitness, type Witness } from "./witness";

/** A person who types or drags is waited for; an assistant that hears nothing for long gives up. */
const LONGEST_WAIT_MS = 45_000;

const LOOK_MS = 500;
/** Whoever asks an assistant, in another window or in the chat, has often left a text under edit on the canvas. */
const LEFT_AFTER_MS = 3000;

function isLeftOpen(world: EditorWorld): boolean {
  const edit = activeTextEdit();
  const isElsewhere = !document.hasFocus() || !!document.activeElement?.closest("[data-velk-chat]");
  return edit?.world === world && isElsewhere && performance.now() - edit.lastActivity > LEFT_AFTER_MS;
}

const busy = (isPartDone: boolean) =>
  `The person is in the middle of an edit, such as typing a text. ${
    isPartDone ? "Only a part of this was done" : "Nothing was changed"
  }. Ask them to finish it (Escape ends a text), then try again.`;

/** One call of a tool, with the tools that it calls in turn. */
export interface ToolCall {
  /** Whether the application's own chat calls. */
  readonly isFromChat: boolean;
  /** The undo steps that it made: one, unless the person changed something in between. */
  readonly steps: readonly StepSerial[];
  /** What its edits did to the layers of the project. */
  readonly witness: Pick<Witness, "made" | "tell">;
  /** Whether it meant to change something. */
  readonly isEdit: boolean;
  /**
   * Waits until the person is in the middle of nothing; throws when the project can't be changed here. It may look
   * different then: read it again.
   */
  whenWritable(): Promise<void>;
  /**
   * Changes the project, as soon as the person is in the middle of nothing. All edits of a call are one undo step.
   * When `work` throws, nothing of it stays.
   */
  edit<T>(label: string, work: () => T): Promise<T>;
  /**
   * Makes all edits of `work` at once, which is much faster than one by one. Have at hand what it needs: as soon as it
   * waits for anything but itself, the rest is made one by one, since nobody may be kept from the project meanwhile.
   */
  together(label: string, work: () => Promise<void>): Promise<void>;
  /** Has a font at hand before a text is set in it. One that doesn't come is waited for once in a call. */
  loadFont(family: string, weight: string, italic: boolean): Promise<void>;
  /** Runs something that waits and then makes a step of its own, which has this label. */
  adopt<T>(label: string, work: () => Promise<T>): Promise<T>;
}

let channel: MessageChannel | undefined;
const afterwards: (() => void)[] = [];

/** Ends a transaction in which nothing became different. */
const NOTHING_DONE = new Error("Nothing was changed");

/** Runs something after all that needs no waiting, and before what the person does then. */
function afterThisTask(run: () => void): void {
  if (!channel) {
    channel = new MessageChannel();
    channel.port1.onmessage = () => afterwards.shift()?.();
  }
  afterwards.push(run);
  channel.port2.postMessage(null);
}

/**
 * `named` are the entities that the call speaks of. `isStopped` tells whether the person wants no more of the answer that
 * it is a part of.
 */
export function beginToolCall(
  world: EditorWorld,
  isFromChat: boolean,
  named: ReadonlySet<number> = new Set(),
  isStopped: () => boolean = () => false,
): ToolCall {
  const { history } = world;
  const { during, join, serials: steps } = createOwnSteps(history);
  const fonts = new Map<string, Promise<void>>();
  const witness = createWitness(world, named);
  let isTogether = false;
  let isEdit = false;

  async function whenFree(): Promise<void> {
    if (!history.isTransacting) return;
    let timer: ReturnType<typeof setInterval> | undefined;
    const since = performance.now();
    const late = new Promise<never>((_, fail) => {
      const look = () => {
        if (isLeftOpen(world)) settleEdits(world);
        else if (performance.now() - since > LONGEST_WAIT_MS) fail(new Error(busy(steps.length > 0)));
      };
      timer = setInterval(look, LOOK_MS);
      look();
    });
    try {
      while (history.isTransacting) await Promise.race([history.whenFree(), late]);
    } finally {
      clearInterval(timer);
    }
  }

  async function whenWritable(): Promise<void> {
    // Others wait, too, and one of them may have begun in the meantime.
    while (history.isTransacting) await whenFree();
    // What has begun is brought to its end.
    if (!steps.length && isStopped()) throw new Error("The person stopped this answer. Nothing was changed.");
    if (world.store.queue.isClosed) throw new Error("The project was closed. Nothing was changed.");
    if (isReadOnlyHere())
      throw new Error(
        "This project can only be looked at here now: a teammate is editing it, or the person has a Viewer seat. Nothing was changed.",
      );
  }

  return {
    isFromChat,
    steps,
    witness,
    get isEdit() {
      return isEdit;
    },
    whenWritable,
    async edit(label, work) {
      if (isTogether) return runAiTransaction(world, label, work);
      do await whenWritable();
      while (history.isTransacting);
      isEdit = true;
      const before = history.newestSerial;
      const isUnchanged = witness.look();
      let done: { result: ReturnType<typeof work> } | undefined;
      try {
        runAiTransaction(world, label, () => {
          done = { result: work() };
          // Nobody should have to undo a step that did nothing, or lose for it what could be redone.
          if (isUnchanged(history.openEntries)) throw NOTHING_DONE;
        });
      } catch (error) {
        if (error !== NOTHING_DONE) throw error;
      }
      if (history.newestSerial !== before) join(history.newestSerial);
      return done!.result;
    },
    async together(label, work) {
      do await whenWritable();
      while (history.isTransacting);
      isEdit = true;
      const before = history.newestSerial;
      const seen = witness.look();
      history.startTransaction(`AI: ${label}`);
      isTogether = true;
      let isOver = false;
      const end = () => {
        if (isOver) return;
        isOver = true;
        isTogether = false;
        history.commitTransaction();
        seen();
        if (history.newestSerial !== before) join(history.newestSerial);
      };
      afterThisTask(end);
      try {
        await work();
      } finally {
        end();
      }
    },
    loadFont(family, weight, italic) {
      const name = `${family} ${weight} ${italic}`;
      const loading = fonts.get(name) ?? loadFontWithTimeout(world, family, weight, italic);
      fonts.set(name, loading);
      return loading;
    },
    async adopt(label, work) {
      await whenWritable();
      isEdit = true;
      const seen = witness.look();
      const result = await during(label, work);
      seen();
      return result;
    },
  };
}
