/*
 * Shows a dialog with the copies of the open project and asks for one of them to be brought back.
 * Opening it sets a module-level signal, which starts two reads side by side: account versions,
 * joined with what this device knows of them, and local backups. Versions are grouped by day and
 * then by editing spell before they become rows. A row's button leads to restore, which asks first
 * if others are present, gives the current state time to be saved, and then sends the request.
 */
import { otherPeers } from "@cloud/live/presence";
import { requestVersionRestore, saveNow } from "@cloud/sync";
import { formatTimeOfDay, relativeTimeText } from "@engine/basics";
import { type CloudVersion, decodeDocumentBody, listCloudVersions } from "@engine/cloud/studio";
import {
  countProjectContents,
  type LocalBackup,
  listLocalBackups,
  listSavedVersions,
  parseProjectDocument,
  type RestoreRequest,
} from "@engine/store";
import { useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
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
import { createMemo, createResource, createSignal, For, type JSX, onCleanup, Show } from "solid-js";
import { askPerson } from "../root/question";
import { findNearestPicture, findSpells } from "./version-spells";

const [isOpen, setIsOpen] = createSignal(false);
export const openVersionHistory = () => void setIsOpen(true);

/** What made this device keep a copy. */
const BACKUP_TITLES: Record<string, string> = {
  "adopt-cloud": "Before your account’s version took its place",
  merge: "Before another device’s changes came in",
};
const LAST_SAVE_MS = 8000;

/**
 * Works in steps of 1024: 900 gives "900 B", 1536 rounds to "2 KB" and 1,572,864 gives "1.5 MB".
 */
function formatBackupSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}

/** Whoever is at work in the project loses what they see. */
const askToReplace = (others: readonly string[]) =>
  askPerson({
    title: "Restore this version for everybody?",
    description: `${new Intl.ListFormat("en").format(others)} ${others.length === 1 ? "is" : "are"} working in this project and will see it change. What is there now stays in Version history.`,
    confirmLabel: "Restore",
  });

/** "Today", "Yesterday" or the date. */
function formatDay(time: string, now = new Date()): string {
  const at = new Date(time);
  // Compares calendar dates, not spans of 24 hours: at 00:10, something from 23:50 is already
  // "Yesterday". A day number of 0 rolls back into the month before, so on 1 March one day back is
  // the last of February.
  const isDay = (back: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() - back).toDateString() === at.toDateString();
  if (isDay(0)) return "Today";
  if (isDay(1)) return "Yesterday";
  const year = at.getFullYear() === now.getFullYear() ? undefined : "numeric";
  return at.toLocaleDateString("en-GB", { weekday: "long", day: "numeric", month: "long", year });
}

interface Version extends CloudVersion {
  isFromHere: boolean;
  picture?: Blob;
}

/**
 * The leading space is part of the text, as the note follows the title directly. This device wins
 * over a name, and with neither there is no note.
 */
const noteOf = ({ isFromHere, saved_by: name }: Version) =>
  isFromHere ? " from this device" : name ? ` by ${name}` : undefined;

interface VersionList {
  /** Null when the account can't be reached. */
  versions: Version[] | null;
  hasMore: boolean;
}

/**
 * The two listings fail apart from each other. Without the account there are no versions to show;
 * without this device's records they are still listed, but with no pictures and none marked as
 * from here. A first read leaves `before` out.
 */
async function readVersions(projectId: string, before?: number): Promise<VersionList> {
  const [list, saved] = await Promise.all([
    listCloudVersions(projectId, { before }).catch(() => null),
    listSavedVersions(projectId).catch(() => new Map()),
  ]);
  const versions = list?.versions.map((version) => ({
    ...version,
    isFromHere: saved.get(version.version)?.isOwn === true,
    picture: saved.get(version.version)?.picture,
  }));
  // An empty array means an account without versions, null one that could not be read; the dialog
  // picks its message by that difference.
  return { versions: versions ?? null, hasMore: list?.hasMore ?? false };
}

/** Copies from before layers were counted as people do tell it by what is in them. */
async function countLayers({ layers, body }: LocalBackup): Promise<number> {
  // Compared with undefined, as a stored count of 0 is a valid answer and spares decoding the
  // body.
  if (layers !== undefined) return layers;
  const text = typeof body === "string" ? body : await decodeDocumentBody(body);
  return countProjectContents(await parseProjectDocument(text)).layers;
}

async function readBackups(projectId: string): Promise<(LocalBackup & { layers: number })[]> {
  const backups = await listLocalBackups(projectId).catch((): LocalBackup[] => []);
  // Each count has its own catch, since a single rejection would make Promise.all reject for the
  // whole list. A copy whose body can't be read shows its entity count instead.
  return Promise.all(
    backups.map(async (backup) => ({
      ...backup,
      layers: await countLayers(backup).catch(() => backup.entities),
    })),
  );
}

function VersionPicture(props: { picture?: Blob; title?: string }) {
  // Makes one object URL per picture. The cleanup belongs to this memo, so the old URL is released
  // before a new picture gets its own, and the last one when the row goes away. Otherwise the
  // browser would hold on to the blobs while the page lives.
  const address = createMemo(() => {
    if (!props.picture) return undefined;
    const url = URL.createObjectURL(props.picture);
    onCleanup(() => URL.revokeObjectURL(url));
    return url;
  });
  return (
    <span
      title={props.title}
      class="flex aspect-video w-16 shrink-0 items-center justify-center overflow-hidden rounded-sm bg-canvas text-muted-foreground"
    >
      <Show when={address()} fallback={<Icon name="clock" class="opacity-50" />}>
        {(url) => <img src={url()} alt="" class="size-full object-cover" />}
      </Show>
    </span>
  );
}

const Heading = (props: { children: string }) => (
  <h3 class="flex h-7 items-center text-muted-foreground">{props.children}</h3>
);

/** The copies of the open project in the account and on this device, to go back to. */
export function VersionHistoryDialog() {
  const { world } = useEngine();
  const { projectId } = world;
  const [isRestoring, setIsRestoring] = createSignal(false);
  /** The newest versions of the editing spells that show all of theirs. */
  const [unfolded, setUnfolded] = createSignal<readonly number[]>([]);
  // The signal outlives this component, so a dialog left open would be open again as soon as the
  // component is next created.
  onCleanup(() => setIsOpen(false));
  const nothing: VersionList = { versions: [], hasMore: false };
  // Without a first value the whole editor would wait for them.
  const [list, { mutate }] = createResource(isOpen, () => readVersions(projectId), { initialValue: nothing });
  const [backups] = createResource(isOpen, () => readBackups(projectId), { initialValue: [] });
  const versions = () => list.latest.versions ?? [];
  // A Map keeps the order of insertion, so the days follow the order of the versions. The full
  // list is grouped each time, which lets an older page that begins on a day already shown extend
  // that day instead of repeating its heading.
  const days = createMemo(() => {
    const byDay = new Map<string, Version[]>();
    for (const version of versions()) {
      const day = formatDay(version.created_at);
      byDay.set(day, [...(byDay.get(day) ?? []), version]);
    }
    return [...byDay];
  });

  async function showOlder() {
    const older = await readVersions(projectId, versions().at(-1)?.version);
    if (!older.versions) return void toast.error("Couldn’t reach your account");
    // Sets the value without starting a read, so the list isn't replaced by "Reading…" meanwhile.
    // After a failure this line isn't reached, and the list and its button stay as they were.
    mutate({ versions: [...versions(), ...older.versions], hasMore: older.hasMore });
  }

  async function restore(request: RestoreRequest) {
    const others = [...new Set(otherPeers().map(({ name }) => name))];
    if (others.length > 0 && !(await askToReplace(others))) return;
    setIsRestoring(true);
    // A save that fails within the time limit ends up in the catch, and no restore is requested;
    // one that is merely slow doesn't hold the restore back.
    try {
      // What is replaced is to stand in this list, too.
      await Promise.race([saveNow(), new Promise((go) => setTimeout(go, LAST_SAVE_MS))]);
      await requestVersionRestore(world, request);
    } catch (error) {
      console.warn("[velk/cloud] a version could not be asked for", error);
      toast.error("Couldn’t restore that version", { description: "Try again." });
      // Cleared on failure so that the person can try again. After a request that went through it
      // stays set, which keeps the buttons disabled while this component lives.
      setIsRestoring(false);
    }
  }

  const Row = (props: {
    title: string;
    /** Stands behind the title. */
    note?: string;
    time: string;
    /** Where no heading names it. */
    day?: string;
    detail: string;
    picture?: Blob;
    /** Where the picture is another version's. */
    pictureTitle?: string;
    request?: RestoreRequest;
  }): JSX.Element => (
    <li class="flex min-h-12 items-center gap-3 border-border py-1.5 not-first:border-t">
      <VersionPicture picture={props.picture} title={props.pictureTitle} />
      <span class="min-w-0 flex-1">
        <span class="block truncate" title={props.title}>
          {props.title}
          <span class="text-muted-foreground">{props.note}</span>
        </span>
        <span class="block truncate text-muted-foreground">
          {props.day && props.day !== "Today" && `${props.day}, `}
          {formatTimeOfDay(props.time)}, {relativeTimeText(props.time)} | {props.detail}
        </span>
      </span>
      <Show when={props.request} fallback={<span class="px-2 text-muted-foreground">Current</span>}>
        {(request) => (
          <Button
            variant="secondary"
            disabled={isRestoring()}
            aria-label={`Restore ${props.title}`}
            onClick={() => void restore(request())}
          >
            Restore
          </Button>
        )}
      </Show>
    </li>
  );

  // The first listed version counts as the current one and gets no request, hence no button. The
  // comparison is by identity, so rows must be given the very objects from versions(), not copies.
  const VersionRow = (props: { version: Version }) => {
    // Searches all loaded versions, not just the spell, and runs again when an older page comes
    // in.
    const pictured = createMemo(() => findNearestPicture(props.version, versions()));
    return (
      <Row
        title={`Version ${props.version.version}`}
        note={noteOf(props.version)}
        time={props.version.created_at}
        detail={formatBackupSize(props.version.bytes)}
        picture={pictured()?.picture}
        pictureTitle={
          pictured() && pictured() !== props.version
            ? `Picture of version ${pictured()!.version}, ${formatTimeOfDay(pictured()!.created_at)}`
            : undefined
        }
        request={
          props.version === versions()[0]
            ? undefined
            : { kind: "cloud-version", version: props.version.version }
        }
      />
    );
  };

  /** The newest version of an editing spell, and the others on demand. */
  const Spell = (props: { versions: readonly Version[] }) => {
    const newest = () => props.versions[0]!.version;
    const isUnfolded = () => unfolded().includes(newest());
    // With 12 and 7 open, a click on 12 leaves 7, and the next gives 7, 12. The state is held in
    // the dialog because each regrouping by day creates these components anew, and a signal of
    // their own would be lost.
    const toggle = () =>
      setUnfolded((open) => (isUnfolded() ? open.filter((one) => one !== newest()) : [...open, newest()]));
    // For versions 12, 11 and 10 these are 11 and 10: the button offers "2 more since" the time of
    // 10, the last one.
    const earlier = () => props.versions.slice(1);
    return (
      <>
        <VersionRow version={props.versions[0]!} />
        <Show when={earlier().length}>
          <li class="pb-1.5 pl-19">
            <Button variant="link" aria-expanded={isUnfolded()} onClick={toggle}>
              {isUnfolded() ? "Hide" : "Show"} {earlier().length} more since{" "}
              {formatTimeOfDay(earlier().at(-1)!.created_at)}
            </Button>
          </li>
          <Show when={isUnfolded()}>
            <For each={earlier()}>{(one) => <VersionRow version={one} />}</For>
          </Show>
        </Show>
      </>
    );
  };

  return (
    <Dialog open={isOpen()} onOpenChange={(open) => !isRestoring() && setIsOpen(open)}>
      <DialogContent showCloseButton={false}>
        <DialogHeader>
          <DialogTitle>Version history</DialogTitle>
          <DialogDescription>
            Restoring makes that copy this project’s contents and saves it as a new version, so the one you
            are on now stays in this list.
          </DialogDescription>
        </DialogHeader>
        <div class="-mr-2 max-h-[55vh] overflow-y-auto pr-2">
          <Show when={backups.latest.length}>
            <section aria-label="Kept on this device" class="mb-3">
              <Heading>Kept on this device</Heading>
              <ul>
                <For each={backups.latest}>
                  {({ id, reason, takenAt, layers, picture }) => (
                    <Row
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
            <Show when={!list.loading} fallback={<p class="text-muted-foreground">Reading…</p>}>
              <For
                each={days()}
                fallback={
                  <p class="text-muted-foreground">
                    {list.latest.versions
                      ? "No saved versions yet."
                      : "Could not reach your account, so only copies kept on this device are shown."}
                  </p>
                }
              >
                {([day, some]) => (
                  <>
                    <Heading>{day}</Heading>
                    <ul>
                      <For each={findSpells(some)}>{(spell) => <Spell versions={spell} />}</For>
                    </ul>
                  </>
                )}
              </For>
              <Show when={list.latest.hasMore}>
                <Button variant="link" onClick={() => void showOlder()}>
                  Show older versions
                </Button>
              </Show>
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
