/*
 * Puts together the version history dialog from parts that live elsewhere: the list object reads
 * versions and backups, the row components draw them, and the restorer made here carries out a
 * restore. One restorer goes to all rows, so its flag blocks them together, along with Close and
 * dismissing the dialog. Device backups stand outside the section that waits for the account, and
 * can be used while that is loading or out of reach.
 */
import { otherPeers } from "@cloud/live/presence";
import { requestVersionRestore, saveNow } from "@cloud/sync";
import type { RestoreRequest } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { pause, projectSignal } from "@ground/basics";
import { useEngine } from "@ui/controls";
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  toast,
} from "@ui/kit";
import { createMemo, createSignal, For, Show } from "solid-js";
import { askPerson } from "../../root/question";
import { createProjectVersions, type ProjectVersions, type Version } from "./version-list";
import { CopyRow, type Restorer, SpellRows } from "./version-rows";
import { findSpells } from "./version-spells";

const [isOpen, setIsOpen] = projectSignal(false);
export const openVersionHistory = () => void setIsOpen(true);

/** What made this device keep a copy. */
const BACKUP_TITLES: Record<string, string> = {
  "adopt-cloud": "Before your account’s version took its place",
  merge: "Before another device’s changes came in",
};
/**
 * Longest wait, in milliseconds, for the save before a restore. After that the restore is
 * requested even if the save has not ended.
 */
const LAST_SAVE_MS = 8000;

/** Whoever is at work in the project loses what they see. */
const askToReplace = (others: readonly string[]) =>
  askPerson({
    title: "Restore this version for everybody?",
    description: `${new Intl.ListFormat("en").format(others)} ${others.length === 1 ? "is" : "are"} working in this project and will see it change. What is there now stays in Version history.`,
    confirmLabel: "Restore",
  });

/**
 * Holds the flag and the action that belong together. The steps must keep their order: question,
 * flag, save, request. Saving after the request could miss the state that is about to be replaced.
 */
function createRestorer(world: EditorWorld): Restorer {
  const [isRestoring, setIsRestoring] = createSignal(false);
  async function restore(request: RestoreRequest) {
    // Peers are reduced to distinct names, so somebody present twice under one name is mentioned
    // once and the sentence says "is".
    const others = [...new Set(otherPeers().map(({ name }) => name))];
    if (others.length > 0 && !(await askToReplace(others))) return;
    // Set after the question, so that declining leaves the dialog usable.
    setIsRestoring(true);
    try {
      // What is replaced is to stand in this list, too.
      await Promise.race([saveNow(), pause(LAST_SAVE_MS)]);
      await requestVersionRestore(world, request);
    } catch (error) {
      console.warn("[velk/cloud] a version could not be asked for", error);
      toast.error("Couldn’t restore that version", { description: "Try again." });
      setIsRestoring(false);
    }
  }
  return { isRestoring, restore };
}

/** "Today", "Yesterday" or the date. */
function formatDay(time: string, now = new Date()): string {
  // Read in the device's time zone, so the same version can stand under different days in
  // different places.
  const at = new Date(time);
  const isDay = (back: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() - back).toDateString() === at.toDateString();
  if (isDay(0)) return "Today";
  if (isDay(1)) return "Yesterday";
  // Undefined leaves the year out of the text, so it appears just for dates outside the present
  // year.
  const year = at.getFullYear() === now.getFullYear() ? undefined : "numeric";
  return at.toLocaleDateString("en-GB", { weekday: "long", day: "numeric", month: "long", year });
}

const Heading = (props: { children: string }) => (
  <h3 class="flex h-7 items-center text-muted-foreground">{props.children}</h3>
);

/** The copies of the open project in the account and on this device, to go back to. */
export function VersionHistoryDialog() {
  const { world } = useEngine();
  const restorer = createRestorer(world);
  const { isRestoring } = restorer;
  // The signal itself is handed over, not its value: the list starts reading when it turns true.
  const list = createProjectVersions(world.projectId, isOpen);
  return (
    <Dialog open={isOpen()} onOpenChange={(open) => !isRestoring() && setIsOpen(open)}>
      <DialogContent showCloseButton={false}>
        <DialogHeader>
          <DialogTitle>Version history</DialogTitle>
          <DialogDescription>
            Restoring a version saves it as a new one. What you have now stays in this list.
          </DialogDescription>
        </DialogHeader>
        <div class="-mr-2 max-h-[55vh] overflow-y-auto pr-2">
          <Show when={list.backups().length}>
            <section aria-label="Kept on this device" class="mb-3">
              <Heading>Kept on this device</Heading>
              <ul>
                <For each={list.backups()}>
                  {({ id, reason, takenAt, layers, picture }) => (
                    <CopyRow
                      restorer={restorer}
                      title={BACKUP_TITLES[reason] ?? "Before an earlier version came back"}
                      time={takenAt}
                      day={formatDay(takenAt)}
                      detail={`${layers} ${layers === 1 ? "layer" : "layers"}`}
                      picture={picture}
                      request={{ kind: "local-backup", backupId: id }}
                    />
                  )}
                </For>
              </ul>
              <p class="pt-1 text-muted-foreground">
                These hold the document only. Media added but never uploaded is not in them.
              </p>
            </section>
          </Show>
          <section aria-label="In your account">
            <Heading>In your account</Heading>
            <Show when={!list.isLoading()} fallback={<p class="text-muted-foreground">Reading…</p>}>
              <AccountVersions list={list} restorer={restorer} />
            </Show>
          </section>
        </div>
        <DialogFooter>
          <Button variant="secondary" disabled={isRestoring()} onClick={() => setIsOpen(false)}>
            Close
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** By the day on which they were saved. */
function AccountVersions(props: { list: ProjectVersions; restorer: Restorer }) {
  // Taking these apart keeps them reactive, as they are functions that read the current state when
  // called.
  const { versions, isReachable, hasMore, readOlder } = props.list;
  // Labels serve as keys, and versions with the same label share one group even when they came
  // with different pages. Both the days and the versions in them keep the order of the list.
  const days = createMemo(() => {
    const byDay = new Map<string, Version[]>();
    for (const version of versions()) {
      const day = formatDay(version.created_at);
      byDay.set(day, [...(byDay.get(day) ?? []), version]);
    }
    return [...byDay];
  });
  /** The newest versions of the editing spells that show all of theirs. */
  const [unfolded, setUnfolded] = createSignal<readonly number[]>([]);
  // A spell is known by the number of its newest version: with 12 and 7 open, toggling 12 leaves
  // 7. The state is kept here because regrouping makes new day entries, and For then builds their
  // rows again.
  const toggle = (newest: number) =>
    setUnfolded((open) => (open.includes(newest) ? open.filter((one) => one !== newest) : [...open, newest]));
  // An unreachable account comes back as false, not as a rejection, so the message hangs on the
  // result.
  const showOlder = async () => (await readOlder()) || toast.error("Couldn’t reach your account");
  return (
    <>
      <For
        each={days()}
        fallback={
          <p class="text-muted-foreground">
            {isReachable()
              ? "No saved versions yet."
              : "Could not reach your account, so only copies kept on this device are shown."}
          </p>
        }
      >
        {([day, some]) => (
          <>
            <Heading>{day}</Heading>
            <ul>
              <For each={findSpells(some)}>
                {(spell) => (
                  <SpellRows
                    restorer={props.restorer}
                    all={versions()}
                    versions={spell}
                    isUnfolded={unfolded().includes(spell[0]!.version)}
                    onToggle={() => toggle(spell[0]!.version)}
                  />
                )}
              </For>
            </ul>
          </>
        )}
      </For>
      <Show when={hasMore()}>
        <Button variant="link" onClick={() => void showOlder()}>
          Show older versions
        </Button>
      </Show>
    </>
  );
}
