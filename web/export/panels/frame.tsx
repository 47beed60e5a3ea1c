/*
 * Holds the pieces that the export panels are built from: a titled frame with a way to close it,
 * an export button, notes, a mode switch and a list of rows. None of them keeps state: what they
 * show comes in through props, and clicks and changes go back out through callbacks. A panel hands
 * the other pieces to the frame as children, which stack in one padded column.
 */
import type { ExportMode } from "@export/settings";
import { LabelledRow, SegmentedToggle } from "@ui/controls";
import { Button, CloseButton } from "@ui/kit";
import { For, type JSX } from "solid-js";

/** A panel of the export menu: a title, a way out, and rows. */
export function ExportPanel(props: {
  title: string;
  /** What is exported. */
  about?: string;
  onClose: () => void;
  children: JSX.Element;
}) {
  // A long `about` is cut short while the title keeps its width. Its paragraph is there even
  // without text, because its growth pushes the close button to the right edge.
  return (
    <section aria-label={props.title} class="flex flex-col">
      <header class="flex h-11 shrink-0 items-center pr-1.5 pl-3">
        <h2 class="shrink-0 font-semibold text-base">{props.title}</h2>
        <p class="min-w-0 flex-1 truncate px-2 text-muted-foreground">{props.about}</p>
        <CloseButton onClick={() => props.onClose()} />
      </header>
      <div class="flex min-w-0 flex-col gap-2 px-3 pb-3">{props.children}</div>
    </section>
  );
}

export const ExportButton = (props: { busy: boolean; onClick: () => void }) => (
  <Button class="mt-1 w-full" disabled={props.busy} onClick={() => props.onClick()}>
    Export
  </Button>
);

/** Says more about the control above it. */
export const RowNote = (props: { children: JSX.Element }) => (
  <LabelledRow label="" class="min-h-0 text-muted-foreground">
    {props.children}
  </LabelledRow>
);

/** Says more about the whole panel. */
export const PanelNote = (props: { children: JSX.Element }) => (
  <p class="text-muted-foreground">{props.children}</p>
);

/**
 * `as const` keeps the values as the literals "video" and "image"; widened to `string`, they would
 * no longer fit `ExportMode`.
 */
const MODES = [
  { value: "video", label: "Video" },
  { value: "image", label: "Image" },
] as const;

export const ExportModeToggle = (props: { mode: ExportMode; onChange: (mode: ExportMode) => void }) => (
  <SegmentedToggle<ExportMode>
    label="What to export"
    items={MODES}
    value={() => props.mode}
    onChange={props.onChange}
    class="flex-none"
  />
);

/** What a batch will make, one line each. */
export const ExportRowList = (props: { rows: readonly { key: number; name: string; detail: string }[] }) => (
  <ul class="flex max-h-58 flex-col gap-px overflow-y-auto rounded-md">
    <For each={props.rows}>
      {(row) => (
        <li class="flex h-7 shrink-0 items-center gap-2 bg-input px-2">
          <span class="min-w-0 flex-1 truncate">{row.name}</span>
          <span class="whitespace-nowrap font-figures text-muted-foreground">{row.detail}</span>
        </li>
      )}
    </For>
  </ul>
);
