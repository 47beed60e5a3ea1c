/*
 * Draws one upload entry as a list row: preview, name, note, progress and the buttons that fit its
 * stage. What is shown is derived from the entry, so a change the queue makes to it appears here
 * without a call. The row's own state is the address of a preview that failed to load. Retry and
 * Remove go back to the owner through callbacks.
 */
import { Icon } from "@ui/icons";
import { Button, ProgressBar, Spinner, TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, Match, on, Show, Switch } from "solid-js";
import { isActive, isFinished, type UploadEntry } from "./entry";

const REFERENCE_LETTERS = 8;

/** A chosen file: how far it has come, and why it can't go on. */
export function UploadFileRow(props: {
  /**
   * Read through props at each use, so that the row follows changes of stage, progress and issue.
   */
  entry: UploadEntry;
  /**
   * Hides Retry and Remove while it is true.
   */
  locked: boolean;
  /** No other file is chosen. */
  single: boolean;
  onRetry(entry: UploadEntry): void;
  onRemove(id: string): void;
}) {
  /** The address of what the browser can't show. */
  const [unshown, setUnshown] = createSignal<string>();
  const name = () => props.entry.file.name;
  const isFilm = () => props.entry.file.type.startsWith("video/");
  // A duplicate is told before any issue is looked at. An issue with the requestId "abcdef123456"
  // ends in "Ref abcdef12"; one without it shows its message alone.
  const note = () => {
    const { stage, issue } = props.entry;
    if (stage === "duplicate") return "Already saved";
    if (!issue) return null;
    return issue.requestId
      ? `${issue.message} | Ref ${issue.requestId.slice(0, REFERENCE_LETTERS)}`
      : issue.message;
  };
  const hasFailed = () => props.entry.stage === "error";
  let row!: HTMLLIElement;
  // With defer the first run is skipped, so a file that is already refused when its row appears
  // doesn't move the list. A later change to "error" brings the row into view.
  createEffect(
    on(hasFailed, (hasFailed) => hasFailed && row.scrollIntoView({ block: "nearest" }), { defer: true }),
  );
  // The first Match that holds wins, so the icon has to stand before video and image. It compares
  // addresses, not a flag, so a new previewUrl gets its own try. On failure the visible note is
  // hidden from screen readers, because the alert speaks the same message with the file's name.
  // The bar takes a fraction: progress 45 becomes 0.45.
  return (
    <li ref={row} data-stage={props.entry.stage} class="flex min-h-12 items-center gap-2.5 py-1 text-xs">
      <span class="grid size-10 shrink-0 place-items-center overflow-hidden rounded-sm bg-input">
        <Switch>
          <Match when={props.entry.previewUrl === unshown()}>
            <Icon name={isFilm() ? "video" : "image"} class="text-muted-foreground" />
          </Match>
          <Match when={isFilm()}>
            <video
              src={props.entry.previewUrl}
              muted
              playsinline
              loop={props.single}
              autoplay={props.single}
              preload={props.single ? "auto" : "metadata"}
              class="size-full object-cover"
              onError={() => setUnshown(props.entry.previewUrl)}
            />
          </Match>
          <Match when={!isFilm()}>
            <img
              src={props.entry.previewUrl}
              alt=""
              class="size-full object-cover"
              onError={() => setUnshown(props.entry.previewUrl)}
            />
          </Match>
        </Switch>
      </span>
      <span class="flex min-w-0 flex-1 flex-col gap-0.5">
        <span class="truncate text-sm" title={name()}>
          {name()}
        </span>
        <span class="sr-only">{isFilm() ? "Video" : "Image"}</span>
        <Show when={note()}>
          {(note) => (
            <span
              aria-hidden={hasFailed()}
              class={hasFailed() ? "text-destructive-text" : "text-muted-foreground"}
            >
              {note()}
            </span>
          )}
        </Show>
        <Show when={hasFailed()}>
          <span role="alert" class="sr-only">
            {name()}: {props.entry.issue?.message}
          </span>
        </Show>
        <Show when={isActive(props.entry)}>
          <ProgressBar
            value={props.entry.progress / 100}
            label={`${name()} ${props.entry.progress}%`}
            class="mt-1 [&>*]:bg-foreground"
          />
        </Show>
      </span>
      <Show when={isActive(props.entry)}>
        <Spinner class="text-muted-foreground" />
      </Show>
      <Show when={isFinished(props.entry)}>
        <Icon name="confirm-check" />
      </Show>
      <Show when={hasFailed()}>
        <Icon name="alert-warning" class="text-destructive-text" />
      </Show>
      <Show when={hasFailed() && props.entry.issue?.retryable && !props.locked}>
        <Button variant="secondary" aria-label={`Retry ${name()}`} onClick={() => props.onRetry(props.entry)}>
          Retry
        </Button>
      </Show>
      <Show when={!props.locked && !isActive(props.entry) && !isFinished(props.entry)}>
        <TooltipIconButton
          icon="close-remove"
          label={`Remove ${name()}`}
          onClick={() => props.onRemove(props.entry.id)}
        />
      </Show>
    </li>
  );
}
