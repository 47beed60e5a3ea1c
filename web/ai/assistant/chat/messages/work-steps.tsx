/*
 * Folds the steps behind one answer into a button line: a spinner and the current tool while
 * running, then a summary with the count of steps. Opening it lists all the items, not just the
 * tools. The open turns are kept in one set outside the component, so a group that is removed and
 * drawn again is still open.
 */
import type { ChatItem } from "@contracts/agent";
import { twoDigits } from "@ground/basics";
import { AuthContext } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Spinner } from "@ui/kit";
import { createSignal, Index, Show, useContext } from "solid-js";
import { CALM_SPINNER } from "./calm-spinner";
import { ChatItemView } from "./chat-item";

/** The turns whose steps are open, in all chats of this page. */
const [expandedTurns, setExpandedTurns] = createSignal<ReadonlySet<string>>(new Set());

/** "48 s", "1 min 05 s", "2 h 10 min" */
function elapsedText(ms: number): string {
  // Rounded before the unit is chosen, so 59,600 ms counts as 60 seconds and moves on to minutes.
  // From an hour on, leftover seconds are dropped: 7,859 seconds give "2 h 10 min".
  const seconds = Math.round(ms / 1000);
  if (seconds < 60) return `${seconds} s`;
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return `${minutes} min ${twoDigits(seconds % 60)} s`;
  return `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}

/** What an assistant did for one answer, folded into a line. */
export function WorkStepsGroup(props: {
  /**
   * Groups with the same key open and close together.
   */
  turnKey: string;
  items: readonly ChatItem[];
  running: boolean;
  /** In milliseconds since 1970; else the first item tells it. */
  startedAt?: number;
  /** Whether the steps can be looked at; else administrators can. */
  openable?: boolean;
}) {
  const auth = useContext(AuthContext);
  // An explicit false shuts administrators out too; only a missing value asks for their role.
  const canOpen = () => props.openable ?? auth?.isAdmin() ?? false;
  const isOpen = () => canOpen() && expandedTurns().has(props.turnKey);
  const toggle = () =>
    setExpandedTurns((turns) => {
      // The signal compares by identity, so changing the old set in place would update nothing.
      const others = new Set(turns);
      if (!others.delete(props.turnKey)) others.add(props.turnKey);
      return others;
    });

  const tools = () => props.items.filter((item) => item.kind === "tool");
  const current = () => {
    const last = tools().at(-1);
    return last?.status === "running" ? last.title : "Working";
  };
  const took = () => {
    // With a start at 1,000 and items that end at 4,000 and 49,000, this gives " for 48 s". Items
    // without times count as 0, and an empty list makes the maximum minus infinity; in both cases
    // the end is not after the start and no time is shown.
    const start = props.startedAt ?? props.items.find(({ at }) => at !== undefined)?.at;
    const end = Math.max(...props.items.map((item) => item.end ?? item.at ?? 0));
    return canOpen() && start !== undefined && end > start ? ` for ${elapsedText(end - start)}` : "";
  };
  const steps = () => {
    const { length } = tools();
    return length ? ` | ${length} ${length === 1 ? "step" : "steps"}` : "";
  };
  // Index keeps the view at each place when its item is replaced, so a tool step opened by hand
  // stays open while its status changes.
  return (
    <div class="flex min-w-0 flex-col gap-1.5">
      <button
        type="button"
        disabled={!canOpen()}
        aria-expanded={canOpen() ? isOpen() : undefined}
        class="-ml-1 flex h-5 min-w-0 items-center gap-0.5 self-start rounded-sm text-muted-foreground enabled:hover:text-foreground"
        onClick={toggle}
        onKeyDown={(event) => event.stopPropagation()}
      >
        <Show
          when={props.running}
          fallback={
            <Show when={canOpen()} fallback={<span class="w-0.5" />}>
              <Icon name={isOpen() ? "chevron-down" : "chevron-right"} class="size-5 p-0.5" />
            </Show>
          }
        >
          <Spinner class={CALM_SPINNER} />
        </Show>
        <Show when={props.running} fallback={`Worked${took()}${steps()}`}>
          <span class="min-w-0 truncate text-foreground">{current()}</span>
          <span class="shrink-0 whitespace-pre">{steps()}…</span>
        </Show>
      </button>
      <Show when={isOpen()}>
        <div class="ml-1.5 flex min-w-0 flex-col gap-1.5 border-l pl-2.5">
          <Index each={props.items}>{(item) => <ChatItemView item={item()} />}</Index>
        </div>
      </Show>
    </div>
  );
}
