import { children, For, type JSX, Show } from "solid-js";
import { cn } from "../kit/classes";
import { Separator } from "../kit/display";

type Boxed = { children?: JSX.Element; class?: string };

/** A column with a line between each two children. */
export function SeparatedStack(props: Boxed & { spacing?: "default" | "loose" }) {
  const parts = children(() => props.children);
  const shown = () =>
    parts.toArray().filter((part) => part !== null && part !== undefined && typeof part !== "boolean");
  return (
    <div class={cn("flex flex-col", props.spacing !== "loose" && "gap-3", props.class)}>
      <For each={shown()}>
        {(part, index) => (
          <>
            <Show when={index() > 0}>
              <Separator class={cn(props.spacing === "loose" && "my-3")} />
            </Show>
            {part}
          </>
        )}
      </For>
    </div>
  );
}

const ROW_LAYOUTS = {
  inline: "flex-row items-center",
  "responsive-md": "flex-col items-start md:flex-row md:items-center",
  responsive: "flex-col items-start sm:flex-row sm:items-center",
};

export function SettingRow(props: {
  title?: string;
  titleContent?: JSX.Element;
  description?: JSX.Element;
  leading?: JSX.Element;
  action?: JSX.Element;
  layout?: keyof typeof ROW_LAYOUTS;
  class?: string;
}) {
  const text = () => (
    <div class="flex min-w-0 flex-1 flex-col">
      <div class={cn("text-sm", props.layout === "inline" && "truncate")}>
        {props.titleContent ?? props.title}
      </div>
      <Show when={props.description}>
        <div class="text-muted-foreground">{props.description}</div>
      </Show>
    </div>
  );
  return (
    <div class={cn("flex min-w-0 gap-x-4 gap-y-2", ROW_LAYOUTS[props.layout ?? "responsive"], props.class)}>
      <Show when={props.leading} fallback={text()}>
        <div class={cn("flex min-w-0 flex-1 gap-2", props.description ? "items-start" : "items-center")}>
          {props.leading}
          {text()}
        </div>
      </Show>
      {props.action}
    </div>
  );
}

/** A card that is pressed as a whole; controls inside it act alone on the keyboard. */
export function SelectableCard(
  props: Boxed & { onClick: (event: Event) => void; active?: boolean; label?: string },
) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button may not hold the controls inside a card
    <div
      role="button"
      tabIndex={0}
      aria-label={props.label}
      aria-pressed={props.active}
      class={cn(
        "flex flex-col gap-3 rounded-xl p-3 text-left transition-colors duration-leave hover:bg-accent hover:duration-0",
        props.active && "inset-ring inset-ring-border bg-muted",
        props.class,
      )}
      onClick={(event) => props.onClick(event)}
      onKeyDown={(event) => {
        if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
        event.preventDefault();
        props.onClick(event);
      }}
    >
      {props.children}
    </div>
  );
}

export function CardGridSection(
  props: Boxed & { title: JSX.Element; controls?: JSX.Element; list?: boolean },
) {
  return (
    <section class={cn("flex flex-1 flex-col gap-4 pt-4", props.class)}>
      <header class="flex items-center justify-between gap-4 font-medium text-base">
        {props.title}
        {props.controls}
      </header>
      <div
        class={
          props.list
            ? "flex flex-col"
            : "grid grid-cols-[repeat(auto-fill,minmax(min(15rem,100%),1fr))] gap-3"
        }
      >
        {props.children}
      </div>
    </section>
  );
}

export function SettingsGroup(props: Boxed & { title: JSX.Element }) {
  return (
    <section class={cn("flex flex-col", props.class)}>
      <h3 class={cn("flex h-9 items-center font-normal text-sm", props.class)}>{props.title}</h3>
      {props.children}
    </section>
  );
}

const card = "rounded-xl bg-card p-4 text-card-foreground";

export const SettingsCardGroup = (props: Boxed & { title: JSX.Element }) => (
  <SettingsGroup title={props.title} class={props.class}>
    <div class={cn(card, "flex flex-col gap-3")}>{props.children}</div>
  </SettingsGroup>
);

export const SettingsScrollBody = (props: Boxed) => (
  <div class={cn("min-h-0 flex-1 overflow-y-auto px-6 pt-4 pb-6", props.class)}>{props.children}</div>
);

export const SettingsActionCard = (props: Boxed & { action?: JSX.Element }) => (
  <div class={cn(card, "flex flex-col gap-4", props.class)}>
    {props.children}
    {props.action}
  </div>
);

export const DetailsList = (props: { details: readonly { label: string; value: JSX.Element }[] }) => (
  <dl class="flex flex-col">
    <For each={props.details}>
      {(detail) => (
        <div class="flex h-9 items-center justify-between gap-4 border-b last:border-b-0">
          <dt class="truncate text-muted-foreground">{detail.label}</dt>
          <dd class="truncate">{detail.value}</dd>
        </div>
      )}
    </For>
  </dl>
);

export const PreviewFrame = (props: Boxed) => (
  <div
    class={cn(
      "aspect-video w-full overflow-hidden rounded-lg border border-border-input bg-canvas",
      props.class,
    )}
  >
    {props.children}
  </div>
);

/** Keeps its height without a subtitle. */
export const TitleWithSubtitle = (props: { title: JSX.Element; subtitle?: JSX.Element }) => (
  <div class="flex min-w-0 flex-col">
    <span class="truncate text-sm">{props.title}</span>
    <Show when={props.subtitle} fallback={<span aria-hidden="true">&nbsp;</span>}>
      <span class="truncate text-muted-foreground">{props.subtitle}</span>
    </Show>
  </div>
);
