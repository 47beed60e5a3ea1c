import {
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
} from "@ui/controls";
import { cn } from "@ui/kit";
import type { JSX } from "solid-js";
import { SCROLLED } from "./effect-panel";

/** A floating list of previews under headings. */
export function PreviewsPanel(props: {
  title: string;
  anchor: () => HTMLElement | undefined;
  onClose: () => void;
  children: JSX.Element;
}) {
  return (
    <FloatingPanel anchorRef={props.anchor} width={296}>
      <FloatingPanelHeader>
        <FloatingPanelTitle>{props.title}</FloatingPanelTitle>
        <FloatingPanelClose onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <div class={cn("flex min-h-0 flex-col overflow-y-auto px-3 pb-3", SCROLLED)}>{props.children}</div>
    </FloatingPanel>
  );
}

export function PreviewsGroup(props: { title: string; caption?: string; children: JSX.Element }) {
  return (
    <section aria-label={props.title}>
      <h2 class="flex items-baseline gap-2 pt-3 pb-2 font-semibold">
        {props.title}
        <span class="truncate font-normal text-muted-foreground">{props.caption}</span>
      </h2>
      <PreviewsGrid>{props.children}</PreviewsGrid>
    </section>
  );
}

export const PreviewsGrid = (props: { children: JSX.Element }) => (
  <div class="grid grid-cols-2 gap-2">{props.children}</div>
);

/** The layer as it would look, and what makes it look so. */
export function PreviewTile(props: {
  label: string;
  description?: string;
  selected?: boolean;
  onPick: () => void;
  children: JSX.Element;
}) {
  return (
    <button
      type="button"
      title={props.description}
      aria-pressed={props.selected}
      class="group flex min-w-0 flex-col gap-1 rounded-md text-left text-muted-foreground outline-offset-2 hover:text-foreground aria-pressed:text-foreground"
      onClick={() => props.onPick()}
    >
      <span
        aria-hidden="true"
        class="aspect-2/1 w-full overflow-hidden rounded-md bg-muted light:bg-foreground/85 group-hover:ring-1 group-hover:ring-border-input group-aria-pressed:ring-2 group-aria-pressed:ring-ring"
      >
        {props.children}
      </span>
      <span class="w-full truncate">{props.label}</span>
    </button>
  );
}
