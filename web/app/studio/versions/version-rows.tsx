/*
 * Draws the rows of the version history: one for a single copy, and a group for an editing spell
 * whose earlier versions can be unfolded. The rows hold no state of their own about restoring or
 * unfolding; both come in through props, and clicks go back out through the restorer and onToggle.
 * Account versions pass through VersionRow, which turns their data into the texts and the request
 * that CopyRow takes.
 */
import type { RestoreRequest } from "@document/store";
import { formatTimeOfDay, relativeTimeText } from "@ground/basics";
import { Icon } from "@ui/icons";
import { Button, PreviewFrame } from "@ui/kit";
import { createMemo, For, onCleanup, Show } from "solid-js";
import type { Version } from "./version-list";
import { findNearestPicture } from "./version-spells";

/**
 * The limits are checked before rounding: 1023 is still "1023 B", 1024 is "1 KB" and 2,621,440 is
 * "2.5 MB".
 */
function formatBackupSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}

/**
 * Begins with a space because nothing else separates it from the title. The name is used for
 * versions not from this device.
 */
const noteOf = ({ isFromHere, saved_by: name }: Version) =>
  isFromHere ? " from this device" : name ? ` by ${name}` : undefined;

function VersionPicture(props: { picture?: Blob; title?: string }) {
  // The cleanup is registered inside the memo, so it runs when the picture changes as well as when
  // the row is removed, and each URL is released once its image is no longer needed.
  const address = createMemo(() => {
    if (!props.picture) return undefined;
    const url = URL.createObjectURL(props.picture);
    onCleanup(() => URL.revokeObjectURL(url));
    return url;
  });
  return (
    <PreviewFrame title={props.title} class="w-16">
      <Show when={address()} fallback={<Icon name="clock" class="opacity-50" />}>
        {(url) => <img src={url()} alt="" class="size-full object-cover" />}
      </Show>
    </PreviewFrame>
  );
}

/** Brings a copy back, one at a time. */
export interface Restorer {
  isRestoring: () => boolean;
  restore: (request: RestoreRequest) => Promise<void>;
}

/**
 * Fits device backups and account versions alike, as the caller supplies the finished texts.
 * Without a request the row is marked "Current" and offers no button.
 */
export function CopyRow(props: {
  restorer: Restorer;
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
}) {
  return (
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
            disabled={props.restorer.isRestoring()}
            aria-label={`Restore ${props.title}`}
            onClick={() => void props.restorer.restore(request())}
          >
            Restore
          </Button>
        )}
      </Show>
    </li>
  );
}

interface VersionsProps {
  restorer: Restorer;
  /** All that are listed; the first is the present one. */
  all: readonly Version[];
}

function VersionRow(props: VersionsProps & { version: Version }) {
  // May yield a version other than the row's own, in which case the picture's title names its
  // number and time, so nobody takes it for a picture of this one.
  const pictured = createMemo(() => findNearestPicture(props.version, props.all));
  return (
    <CopyRow
      restorer={props.restorer}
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
        props.version === props.all[0] ? undefined : { kind: "cloud-version", version: props.version.version }
      }
    />
  );
}

/** The newest version of an editing spell, and the others on demand. */
export function SpellRows(
  props: VersionsProps & { versions: readonly Version[]; isUnfolded: boolean; onToggle: () => void },
) {
  // Needs the spell in the order of the list, newest first: the first version has its own row, and
  // the last of the rest gives the "since" time. A spell of one version shows no button.
  const earlier = () => props.versions.slice(1);
  // Used for the newest version and as the callback for the earlier ones, so both get the full
  // list for finding pictures and the current version.
  const row = (version: Version) => (
    <VersionRow restorer={props.restorer} all={props.all} version={version} />
  );
  return (
    <>
      {row(props.versions[0]!)}
      <Show when={earlier().length}>
        <li class="pb-1.5 pl-19">
          <Button variant="link" aria-expanded={props.isUnfolded} onClick={() => props.onToggle()}>
            {props.isUnfolded ? "Hide" : "Show"} {earlier().length} more since{" "}
            {formatTimeOfDay(earlier().at(-1)!.created_at)}
          </Button>
        </li>
        <Show when={props.isUnfolded}>
          <For each={earlier()}>{row}</For>
        </Show>
      </Show>
    </>
  );
}
