/*
 * Drives the undo history through a string that commands append letters to, so that the text, the
 * labels of the steps and the letters of forgotten commands show what the history did. Each test
 * builds its own notebook, hence nothing carries over between them. The cases go from limits and
 * redo through locking, nested levels and folding to failures and edits that wait.
 */
import { expect, test, vi } from "vitest";
import { createHistory, runAsyncTransaction } from "./history";

/** A document of one text, with a command that adds a letter to its end. */
function notebook(limit?: number) {
  const history = createHistory(limit);
  const page = { text: "", disposed: "" };
  const write = (letter: string) =>
    history.push({
      label: letter,
      execute: () => void (page.text += letter),
      reverse() {
        // Letters must come off in the opposite order to how they went on; a wrong order fails
        // here, inside the undo itself.
        expect(page.text.endsWith(letter)).toBe(true);
        page.text = page.text.slice(0, -1);
      },
      dispose: () => void (page.disposed += letter),
    });
  const writeAll = (letters: string) => [...letters].forEach(write);
  return { history, page, write, writeAll };
}

test("drops the oldest steps over the limit, and what was undone when something new is done", () => {
  const { history, page, writeAll } = notebook(3);
  writeAll("abcd");
  expect([history.undoLabels, page.disposed]).toEqual([["b", "c", "d"], "a"]);
  // Moves "d" to the redo side. Pushing "e" into an open transaction records no step yet, so "d"
  // stays redoable until the commit, which disposes of it.
  history.undo();
  history.startTransaction("more");
  writeAll("e");
  expect(history.canRedo).toBe(true);
  history.commitTransaction();
  expect([history.canRedo, page.disposed]).toEqual([false, "ad"]);
});

test("keeps what can be redone when something arrives meanwhile", () => {
  const { history, page, write, writeAll } = notebook();
  writeAll("abc");
  history.undo();
  history.undo();
  // The text is "a" here, with "b" and "c" undone. "X" is recorded on top of "a", and the redos
  // then append behind it.
  history.arrive(() => write("X"));
  history.redo();
  history.redo();
  expect([page.text, history.undoLabels, history.canRedo]).toEqual(["aXbc", ["a", "X", "b", "c"], false]);
  history.undo();
  write("d");
  expect(history.canRedo).toBe(false);
});

test("leaves the document as it is while it is locked", () => {
  const { history, page, write, writeAll } = notebook();
  writeAll("ab");
  history.lockWhile(() => true);
  // The command does run, but its step is reversed on being recorded, so neither text nor labels
  // keep a trace.
  write("c");
  history.transaction("more", () => writeAll("de"));
  history.undo();
  expect([page.text, history.undoLabels]).toEqual(["ab", ["a", "b"]]);
  history.lockWhile(() => false);
  history.undo();
  expect(page.text).toBe("a");
});

test("takes back what its own caller did, and keeps what was done before", () => {
  const { history, page, writeAll } = notebook();
  history.startTransaction("typing");
  writeAll("ab");
  history.startTransaction("template");
  writeAll("cd");
  // The inner level began at entry 2, so "d" and "c" are reversed while "a" and "b" stay in the
  // open step.
  history.rollbackTransaction();
  expect([page.text, history.isTransacting]).toEqual(["ab", true]);
  expect(() =>
    history.transaction("drag", () => {
      // Never closed by the work: the transaction has to roll back this level as well as its own
      // before it rethrows.
      history.startTransaction("left open");
      writeAll("ef");
      throw new Error("no");
    }),
  ).toThrow("no");
  history.commitTransaction();
  expect([page.text, history.undoLabels]).toEqual(["ab", ["typing"]]);
  history.undo();
  expect(page.text).toBe("");
});

test("folds steps also when the history is full", () => {
  const { history, page, writeAll } = notebook(4);
  writeAll("abcd");
  const before = history.newestSerial;
  writeAll("xyz");
  // With a limit of 4 the stack now holds d, x, y and z. The first serial above that of "d" is x,
  // which takes in y and z; folding into "d" then includes "d" itself.
  history.velkFoldSince(before);
  expect(history.undoLabels).toEqual(["d", "x"]);
  history.velkFoldInto(before);
  expect(history.undoLabels).toEqual(["d"]);
  history.undo();
  expect(page.text).toBe("abc");
  history.redo();
  expect(page.text).toBe("abcdxyz");
});

test("puts what a command causes behind it in the same step", () => {
  const { history, page, write } = notebook();
  history.push({
    label: "chapter",
    execute() {
      page.text += "#";
      // Pushed while "chapter" is still executing, yet stored behind it, so undo removes "b" and
      // "a" before the outer reverse expects a lone "#".
      write("a");
      history.transaction("inner", () => write("b"));
    },
    reverse() {
      expect(page.text).toBe("#");
      page.text = "";
    },
  });
  expect(history.undoLabels).toEqual(["chapter"]);
  history.undo();
  expect(page.text).toBe("");
});

test("keeps a step whole and in its place when undoing it fails", () => {
  const { history, page, writeAll } = notebook();
  let fails = true;
  history.transaction("both", () => {
    history.push({
      label: "stubborn",
      execute() {},
      reverse() {
        if (fails) throw new Error("stuck");
      },
    });
    writeAll("ab");
  });
  // "b" and "a" are already reversed when the first command throws; they are executed again, which
  // restores "ab".
  expect(() => history.undo()).toThrow("stuck");
  expect([page.text, history.undoCount, history.redoCount, history.replaying]).toEqual(["ab", 1, 0, false]);
  fails = false;
  history.undo();
  expect(page.text).toBe("");
});

test("an edit that waits starts when nobody holds a transaction, and one at a time", async () => {
  const { history, page, write, writeAll } = notebook();
  history.startTransaction("drag");
  write("a");
  const failing = runAsyncTransaction(history, "first", async () => {
    write("b");
    await Promise.resolve();
    write("c");
    // Has no effect, because the edit's own transaction is open; "b" and "c" remain as the step
    // "first" despite the error.
    history.undo();
    throw new Error("offline");
  });
  const second = runAsyncTransaction(history, "second", async () => write("d"));
  const failed = vi.fn();
  failing.catch(failed);
  // A timer fires after the pending promise callbacks, so "a" alone shows that both edits are held
  // back by the drag.
  await new Promise((done) => setTimeout(done));
  expect(page.text).toBe("a");
  history.commitTransaction();
  await second;
  expect(failed).toHaveBeenCalledWith(new Error("offline"));
  expect([page.text, history.undoLabels]).toEqual(["abcd", ["drag", "first", "second"]]);
  writeAll("");
});
