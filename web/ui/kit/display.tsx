import { initialsFromName } from "@ground/basics";
import * as Kobalte from "@kobalte/core/separator";
import { type ComponentProps, createSignal, type JSX, onMount, Show, splitProps } from "solid-js";
import { Dynamic } from "solid-js/web";
import { cn } from "../icons/classes";
import { Icon, type IconName } from "../icons/icon";

export function Separator(props: Kobalte.SeparatorRootProps & { class?: string }) {
  return (
    <Kobalte.Root
      data-slot="separator"
      {...props}
      class={cn(
        "shrink-0 border-0 bg-border",
        props.orientation === "vertical" ? "h-full w-px" : "h-px w-full",
        props.class,
      )}
    />
  );
}

/** Keys as they stand in menus and tooltips, such as ⌘K. */
export function Shortcut(props: ComponentProps<"kbd">) {
  return (
    <kbd {...props} class={cn("font-sans text-2xs text-muted-foreground tracking-[.04em]", props.class)} />
  );
}

/** Holds a small picture of a film or a project, or the icon that stands for one. */
export function PreviewFrame(props: ComponentProps<"span">) {
  return (
    <span
      {...props}
      class={cn(
        "flex aspect-video shrink-0 items-center justify-center overflow-hidden rounded-sm bg-canvas text-muted-foreground",
        props.class,
      )}
    />
  );
}

/** A person or a team: their picture, else the first letters of the name. `initials` are those that a record brings. */
export function Avatar(props: { name: string; initials?: string; src?: string | null; class?: string }) {
  /** The picture that can't be had now. */
  const [missing, setMissing] = createSignal<string>();
  const picture = () => (props.src && props.src !== missing() ? props.src : null);
  return (
    <span
      role="img"
      aria-label={props.name}
      class={cn(
        "grid size-6 shrink-0 place-items-center overflow-hidden rounded-full bg-inset font-medium text-inset-foreground",
        props.class,
      )}
    >
      <Show
        when={picture()}
        // Drawn, not written: they are no part of the name of what stands around.
        fallback={
          <span
            class="before:content-[attr(data-initials)]"
            data-initials={props.initials ?? initialsFromName(props.name)}
          />
        }
      >
        {(src) => (
          <img
            src={src()}
            alt=""
            class="size-full object-cover"
            draggable={false}
            referrerpolicy="no-referrer"
            onError={() => setMissing(src())}
          />
        )}
      </Show>
    </span>
  );
}

/**
 * What stands where nothing is yet: one title, one sentence, one action. `page` is for those that fill a whole page: all
 * of them hang from the same line.
 */
export function EmptyState(props: {
  icon?: IconName;
  title: JSX.Element;
  children?: JSX.Element;
  action?: JSX.Element;
  page?: boolean;
  /** It is the page itself. */
  isWhole?: boolean;
  class?: string;
}) {
  return (
    <div
      class={cn(
        "flex flex-col items-center justify-center gap-1 p-4 text-center",
        props.page && "justify-start pt-[22dvh]",
        props.class,
      )}
    >
      <Show when={props.icon}>{(name) => <Icon name={name()} class="text-muted-foreground" />}</Show>
      <Show when={props.page} fallback={<span class="font-medium">{props.title}</span>}>
        <Dynamic component={props.isWhole ? "h1" : "h2"} class="font-medium text-lg tracking-[-0.01em]">
          {props.title}
        </Dynamic>
      </Show>
      <Show when={props.children}>
        <span
          class={cn(
            "max-w-64 text-balance text-muted-foreground",
            props.page && "max-w-75 text-sm leading-[18px]",
          )}
        >
          {props.children}
        </span>
      </Show>
      <Show when={props.action}>
        <div class={props.page ? "mt-4" : "mt-2"}>{props.action}</div>
      </Show>
    </div>
  );
}

const NOTICE_MARKS = {
  info: { icon: "info", class: "text-muted-foreground" },
  warning: { icon: "alert-warning", class: "text-warning" },
  error: { icon: "alert-warning", class: "text-destructive-text" },
  success: { icon: "confirm-check", class: "text-success" },
} as const;

/** A line across a page that says how things stand, with what can be done about it. */
export function Notice(props: {
  kind?: keyof typeof NOTICE_MARKS;
  children: JSX.Element;
  action?: JSX.Element;
  class?: string;
}) {
  const mark = () => NOTICE_MARKS[props.kind ?? "info"];
  return (
    <div
      role="status"
      class={cn("flex min-h-10 items-center gap-1 rounded-lg bg-muted py-1.5 pr-1.5 pl-2", props.class)}
    >
      <Icon name={mark().icon} class={mark().class} />
      <span class="min-w-0 flex-1">{props.children}</span>
      {props.action}
    </div>
  );
}

/** A grey bar in the place of content that is on its way. */
export function Skeleton(props: ComponentProps<"div">) {
  return <div aria-hidden="true" {...props} class={cn("rounded-md bg-muted", props.class)} />;
}

export function Spinner(props: { class?: string; label?: string }) {
  return (
    <Icon
      name="spinner-loader"
      title={props.label}
      class={cn("animate-turn motion-reduce:animate-none", props.class)}
    />
  );
}

/** In the place of a page that is on its way. What comes soon comes without it. */
export const PageSpinner = (props: { label: string; class?: string }) => (
  <div
    class={cn(
      "grid animate-appear place-items-center text-muted-foreground [animation-delay:300ms] [animation-fill-mode:backwards]",
      props.class,
    )}
  >
    <Spinner label={props.label} />
  </div>
);

/** `value` from 0 to 1; absent while nobody knows how long it takes. */
export function ProgressBar(props: { value?: number; label: string; class?: string }) {
  const percent = () => Math.round(Math.min(1, Math.max(0, props.value ?? 0)) * 100);
  return (
    <div
      role="progressbar"
      aria-label={props.label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={props.value === undefined ? undefined : percent()}
      class={cn("h-1 w-full overflow-hidden rounded-full bg-input", props.class)}
    >
      <div class="h-full rounded-full bg-ring" style={{ width: `${percent()}%` }} />
    </div>
  );
}

/** Scrolls its children; a line along the top edge says that something stands above. */
export function ScrollArea(
  props: ComponentProps<"div"> & { viewportRef?: (viewport: HTMLDivElement) => void; children?: JSX.Element },
) {
  const [own, rest] = splitProps(props, ["class", "children", "viewportRef"]);
  let viewport!: HTMLDivElement;
  let line!: HTMLDivElement;
  const update = () => {
    line.hidden = viewport.scrollTop <= 0;
  };
  onMount(update);
  return (
    <div {...rest} class={cn("relative min-h-0", own.class)}>
      <div
        ref={(element) => {
          viewport = element;
          own.viewportRef?.(element);
        }}
        class="h-full overflow-y-auto overflow-x-hidden"
        onScroll={update}
      >
        {own.children}
      </div>
      <div ref={line} hidden class="pointer-events-none absolute inset-x-0 top-0 h-px bg-border" />
    </div>
  );
}
