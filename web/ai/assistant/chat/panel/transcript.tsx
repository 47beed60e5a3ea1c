import type { ChatItem } from "@contracts/agent";
import { Spinner } from "@ui/kit";
import {
  createEffect,
  createMemo,
  createSignal,
  For,
  type JSX,
  on,
  onCleanup,
  onMount,
  Show,
} from "solid-js";
import { CALM_SPINNER } from "../messages/calm-spinner";
import { ChatItemView } from "../messages/chat-item";
import { WorkStepsGroup } from "../messages/work-steps";
import { type ChatTurn, groupTurns } from "./turns";

/** Nearer to the end than this, in pixels, the list follows what is written. */
const NEAR_END = 32;
/** So many turns come onto the page at a time: first the last ones, then those that the person scrolls back to. */
const BATCH = 10;
const AHEAD = "600px";
const SCROLL_KEYS = ["ArrowUp", "ArrowDown", "PageUp", "PageDown", "Home", "End", " "];

export type TurnFooter = (
  turnKey: string,
  turnItems: () => readonly ChatItem[],
  isLastTurn: () => boolean,
) => JSX.Element;

/** A chat as it was written, which stays at its end while more comes unless the person scrolls back. */
export function ChatTranscript(props: {
  items: readonly ChatItem[];
  running: boolean;
  /** Grows with each message that the person sends. */
  sendCount: number;
  /** The open chat, or "draft". */
  chatKey: string;
  /** What stands below each finished turn. */
  footer?: TurnFooter;
  /** Shown while there is nothing else. */
  intro?: JSX.Element;
  openSteps?: boolean;
}) {
  let list!: HTMLDivElement;
  let content!: HTMLDivElement;
  let top!: HTMLDivElement;
  let isFollowing = true;
  let isPressed = false;

  // What belongs together changes only when an item is added, not with each word that is written.
  const count = createMemo(() => props.items.length);
  const turns = createMemo(
    on([count, () => props.chatKey, () => props.running], () => groupTurns(props.items, props.running)),
  );
  /** Each turn by a name of its own, so that a turn keeps its place on the page while it grows. */
  const turnsByName = createMemo(() => new Map(turns().map((turn, at) => [`${at}:${turn.key}`, turn])));
  const [firstShown, setFirstShown] = createSignal<number | null>(null);
  const first = () => firstShown() ?? Math.max(0, turns().length - BATCH);
  const shown = createMemo(() => [...turnsByName().keys()].slice(first()));
  const isThinking = () => {
    const last = turns().at(-1);
    return props.running && !(last?.work.length || last?.tail.length);
  };

  const isNearEnd = () => list.scrollHeight - list.scrollTop - list.clientHeight < NEAR_END;
  const jumpToEnd = () => {
    isFollowing = true;
    list.scrollTop = list.scrollHeight;
  };
  function onScroll() {
    if (isNearEnd()) isFollowing = true;
    else if (isPressed) isFollowing = false;
  }
  const release = () => void (isPressed = false);

  createEffect(
    on(
      () => props.chatKey,
      () => setFirstShown(null),
    ),
  );
  createEffect(on([() => props.sendCount, () => props.chatKey], jumpToEnd));
  onMount(() => {
    const resized = new ResizeObserver(() => isFollowing && jumpToEnd());
    resized.observe(content);
    resized.observe(list);
    const reached = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && first() > 0 && setFirstShown(Math.max(0, first() - BATCH)),
      { root: list, rootMargin: `${AHEAD} 0px 0px 0px` },
    );
    // Whoever stays at the top gets the next ones, too: it is only told when something changes.
    createEffect(() => {
      first();
      reached.unobserve(top);
      reached.observe(top);
    });
    window.addEventListener("pointerup", release);
    onCleanup(() => {
      resized.disconnect();
      reached.disconnect();
      window.removeEventListener("pointerup", release);
    });
  });

  return (
    <div
      ref={list}
      role="log"
      aria-label="Chat"
      data-velk-text-copy
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      class="-outline-offset-1 min-h-0 flex-1 overflow-y-auto overflow-x-hidden px-3 py-2"
      onScroll={onScroll}
      onPointerDown={() => (isPressed = true)}
      onWheel={(event) => event.deltaY < 0 && (isFollowing = false)}
      on:keydown={(event) => {
        if (["ArrowUp", "PageUp", "Home"].includes(event.key)) isFollowing = false;
        // These would move the playhead or what is selected.
        if (SCROLL_KEYS.includes(event.key) && event.target === list) event.stopPropagation();
      }}
    >
      <div ref={content} class="flex min-w-0 flex-col gap-2">
        <div ref={top} />
        <For each={shown()}>
          {(name) => (
            <TurnView
              items={props.items}
              turn={turnsByName().get(name)}
              running={props.running && name === shown().at(-1)}
              isLast={name === shown().at(-1)}
              openSteps={props.openSteps}
              footer={props.footer}
            />
          )}
        </For>
        <Show when={isThinking()}>
          <p role="status" class="-ml-1 flex h-5 items-center gap-0.5 text-muted-foreground">
            <Spinner class={CALM_SPINNER} /> Thinking
          </p>
        </Show>
        <Show when={!props.items.length}>{props.intro}</Show>
      </div>
    </div>
  );
}

function TurnView(props: {
  items: readonly ChatItem[];
  /** Undefined for the moment in which another chat takes the place. */
  turn?: ChatTurn;
  running: boolean;
  isLast: boolean;
  openSteps?: boolean;
  footer?: TurnFooter;
}) {
  // The turn is a new record with each step; its footer must not be made anew.
  const key = createMemo(() => props.turn?.key);
  // By their places, at which the same items stand while they grow and change.
  const at = (places: readonly number[]) => places.flatMap((place) => props.items[place] ?? []);
  const items = () => {
    const { head = [], work = [], tail = [] } = props.turn ?? {};
    return at([...head, ...work, ...tail]);
  };
  const item = (place: number) => (
    <Show when={props.items[place]}>{(shown) => <ChatItemView item={shown()} />}</Show>
  );
  return (
    <Show when={props.turn}>
      {(turn) => (
        <>
          <For each={turn().head}>{item}</For>
          <Show when={turn().work.length}>
            <WorkStepsGroup
              turnKey={turn().key}
              items={at(turn().work)}
              running={props.running}
              startedAt={at(turn().head)[0]?.at}
              openable={props.openSteps}
            />
          </Show>
          <For each={turn().tail}>{item}</For>
          <Show when={!props.running}>{props.footer?.(key()!, items, () => props.isLast)}</Show>
        </>
      )}
    </Show>
  );
}
