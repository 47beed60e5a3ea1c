/*
 * Turns a yes-or-no question into a promise of a boolean. The exported askers word a question and
 * hand it to ask, which puts it with the promise's resolver into one signal of the module. The
 * dialog component opens while that signal holds a question, and confirming or closing it clears
 * the signal and settles the promise. There is room for one question at a time, and the person
 * sees none unless the component is mounted.
 */
import { ConfirmDialog } from "@ui/kit";
import { createMemo, createSignal, onCleanup } from "solid-js";

interface Question {
  title: string;
  description: string;
  confirmLabel: string;
  /** What is agreed to deletes nothing. */
  isHarmless?: boolean;
}

const [asked, setAsked] = createSignal<(Question & { answer: (agreed: boolean) => void }) | null>(null);

function ask(question: Question): Promise<boolean> {
  // A question that is still open gets a no first. Its resolver lives only in the signal, so
  // overwriting it unanswered would leave the earlier caller waiting forever.
  asked()?.answer(false);
  return new Promise((answer) => setAsked({ ...question, answer }));
}

const nameFiles = (names: readonly string[]) =>
  names.length === 1 ? `“${names[0]}”` : `${names.length} files`;

export const askLibraryDelete = (names: readonly string[]): Promise<boolean> =>
  ask({
    title: `Delete ${nameFiles(names)} from your library?`,
    description: `${names.length === 1 ? "It stays" : "They stay"} in Recently deleted for 30 days. Projects that use ${names.length === 1 ? "it" : "them"} keep working.`,
    confirmLabel: "Delete",
  });

function describeOtherProjectDelete(names: readonly string[], inUse: readonly string[]): string {
  const leaving = `${names.length === 1 ? "It leaves" : "They leave"} that project. Your library doesn’t change.`;
  // The names that stay behind are told apart from those that leave: with two names and one in
  // use, “They leave that project…” is followed by the name of the one that stays.
  if (inUse.length === 0) return leaving;
  return inUse.length === 1
    ? `${leaving} “${inUse[0]}” stays, because that project uses it on its canvas.`
    : `${leaving} ${inUse.length} others stay, because that project uses them on its canvas.`;
}

/** Without names to delete it offers to open the project, which uses all of the files. */
export function askOtherProjectDelete(
  project: string,
  names: readonly string[],
  inUse: readonly string[],
): Promise<boolean> {
  if (names.length === 0) {
    const them = inUse.length === 1 ? "it" : "them";
    return ask({
      title: `${nameFiles(inUse)} can’t be deleted from here`,
      description: `“${project}” uses ${them} on its canvas. Open the project to delete ${them} there.`,
      confirmLabel: "Open project",
      isHarmless: true,
    });
  }
  return ask({
    title: `Delete ${nameFiles(names)} from “${project}”?`,
    description: describeOtherProjectDelete(names, inUse),
    confirmLabel: "Delete",
  });
}

export const askPermanentDelete = (names: readonly string[]): Promise<boolean> =>
  ask({
    title: `Delete ${nameFiles(names)} permanently?`,
    description: "This can’t be undone.",
    confirmLabel: "Delete permanently",
  });

/** `count` is how many files lie in it; null when that isn't known. */
export const askFolderDelete = (name: string, count: number | null): Promise<boolean> =>
  ask({
    title: `Delete the folder “${name}”?`,
    description:
      count === 0
        ? "The folders in it are deleted, too."
        : `${count === null ? "The files" : count === 1 ? "The file" : `The ${count} files`} in it stay in your library, outside of any folder.`,
    confirmLabel: "Delete folder",
  });

/** Stands once in the library; who waits for an answer gets one also when the library is closed. */
export function LibraryQuestions() {
  // While it leaves, it still says what was asked.
  const shown = createMemo<Question | null>((last) => asked() ?? last, null);
  const finish = (agreed: boolean) => {
    const question = asked();
    // The signal is emptied before the answer goes out. Should a close follow a confirm, the
    // second call finds null and answers nobody, so the first answer counts.
    setAsked(null);
    question?.answer(agreed);
  };
  // Without this, a caller would hang when the component goes while its question is open, and the
  // module's signal would still hold that question at the next mount.
  onCleanup(() => finish(false));
  return (
    <ConfirmDialog
      open={asked() !== null}
      onClose={() => finish(false)}
      title={<span class="wrap-anywhere">{shown()?.title}</span>}
      description={shown()?.description}
      confirmLabel={shown()?.confirmLabel ?? ""}
      destructive={!shown()?.isHarmless}
      onConfirm={() => finish(true)}
    />
  );
}
