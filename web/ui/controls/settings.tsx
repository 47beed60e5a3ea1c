/*
 * Lays out settings: stacks with lines between, rows of text with an action, titled groups and
 * lists of facts. Nothing here keeps a state of its own; what is shown follows from the props. A
 * section is a group whose children lie on a card.
 */
import { children, For, type JSX, Show } from "solid-js";
import { cn } from "../icons/classes";
import { Separator } from "../kit/display";

type Boxed = { children?: JSX.Element; class?: string };

/** A column with a line between each two children. */
export function SeparatedStack(props: Boxed & { spacing?: "default" | "loose" }) {
  // Resolved once and remembered, so that reading the parts again doesn't build the children anew.
  const parts = children(() => props.children);
  // A child switched off by a condition comes as false or undefined, and would leave a line with
  // nothing beside it. From A, false, B remain A and B, with one line between.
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

/**
 * The keys are the values that `layout` takes; a row that names none gets `responsive`.
 */
const ROW_LAYOUTS = {
  // Where both don't fit beside each other on a phone, the action goes below.
  inline: "flex-row items-center phone:flex-wrap",
  "responsive-md": "flex-col items-start md:flex-row md:items-center",
  responsive: "flex-col items-start sm:flex-row sm:items-center",
};

export function SettingRow(props: {
  title?: string;
  /**
   * Takes the place of `title` when both are given.
   */
  titleContent?: JSX.Element;
  description?: JSX.Element;
  leading?: JSX.Element;
  action?: JSX.Element;
  layout?: keyof typeof ROW_LAYOUTS;
  class?: string;
}) {
  // Placed by either branch of the `Show` below: beside `leading`, or alone as its fallback.
  const text = () => (
    <div class={cn("flex min-w-0 flex-1 flex-col", props.layout === "inline" && "phone:basis-40")}>
      <div class={cn("text-sm", props.layout === "inline" && "truncate phone:whitespace-normal")}>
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
        <div
          class={cn(
            "flex min-w-0 flex-1 gap-2",
            props.layout === "inline" && "phone:basis-40",
            props.description ? "items-start" : "items-center",
          )}
        >
          {props.leading}
          {text()}
        </div>
      </Show>
      {props.action}
    </div>
  );
}

/**
 * The children lie bare under the title; `SettingsSection` adds the card.
 */
export function SettingsGroup(props: Boxed & { title: JSX.Element }) {
  return (
    <section class={cn("flex flex-col", props.class)}>
      <h3 class={cn("flex h-9 items-center font-normal text-sm", props.class)}>{props.title}</h3>
      {props.children}
    </section>
  );
}

/** Facts, each beside what it is called. */
export function DetailsList(props: {
  /**
   * `For` keeps a row as long as its object is the same, and the fields are taken out once. A
   * changed fact therefore needs a new object.
   */
  details: readonly { label: string; value: JSX.Element; note?: string }[];
  id?: string;
  /**
   * Has to set the columns: a bare grid has one, which would put a fact below its name.
   */
  class?: string;
}) {
  return (
    <dl id={props.id} class={cn("grid", props.class)}>
      <For each={props.details}>
        {({ label, value, note }) => (
          <>
            <dt class="text-muted-foreground">{label}</dt>
            <dd class="wrap-anywhere min-w-0">
              {value}
              <Show when={note}>
                <small class="block text-muted-foreground text-xs">{note}</small>
              </Show>
            </dd>
          </>
        )}
      </For>
    </dl>
  );
}

const card = "rounded-xl bg-card p-4 text-card-foreground";

export const SettingsSection = (props: Boxed & { title: JSX.Element }) => (
  <SettingsGroup title={props.title} class={props.class}>
    <div class={cn(card, "flex flex-col gap-3")}>{props.children}</div>
  </SettingsGroup>
);
