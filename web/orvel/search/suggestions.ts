/*
 * Keeps the state behind a search field: the draft, whether the list is open, the highlighted
 * place and the suggestions. An edit waits out a pause before client.suggest is asked, and a
 * further edit starts that pause anew. The answer is stored with the query it was asked for, and
 * memos derive the lists from it, the current query and the items at hand. Closing drops the
 * pause, the highlight and the error, but keeps the last answer.
 */
import { normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import type { SearchSuggestion } from "@contracts/orvel-search";
import { type Accessor, batch, createMemo, createSignal, onCleanup, untrack } from "solid-js";
import { createLatestRun, TimeoutError } from "../changes/latest";
import type { MediaItem, OrvelClient } from "../client";
import { searchErrorText } from "./errors";
import type { SearchPerson } from "./people";
import { mergeSuggestionLists, primarySuggestions, resultSuggestions } from "./suggest";

const SHORTEST_QUERY = 2;
const PAUSE_MS = 150;
const TIMEOUT_MS = 8000;
const MOST_SHOWN = 8;
const MOST_PEOPLE = 4;

function peopleOf(profiles: readonly SearchSuggestion[]): SearchPerson[] {
  const people = new Map<string, SearchPerson>();
  for (const { label, secondaryLabel, profileId, avatarUrl, rank = 0 } of profiles) {
    const displayName = label.trim();
    // A lone "@" leaves an empty string, which becomes null, so such an entry needs a profileId to
    // pass the check below.
    const username = secondaryLabel?.trim().replace(/^@+/, "") || null;
    if (!displayName || !(profileId || username)) continue;
    const key = profileId || `@${username}`;
    const meta = username ? `@${username}` : "Profile";
    const person = {
      id: profileId || null,
      username,
      displayName,
      meta,
      avatarUrl: avatarUrl ?? null,
      rank: rank + 200,
    };
    if (!people.has(key)) people.set(key, person);
  }
  return [...people.values()].slice(0, MOST_PEOPLE);
}

/** What stands in the search field, and what the person may mean by it. */
export function createSearchSuggestions(
  client: Pick<OrvelClient, "suggest">,
  items: Accessor<readonly MediaItem[]> = () => [],
) {
  const [base, setBase] = createSignal("");
  const [typed, setTyped] = createSignal({ base: "", value: "" });
  const [open, setOpen] = createSignal(false);
  const [pending, setPending] = createSignal(false);
  const [error, setError] = createSignal("");
  const [told, setTold] = createSignal<{ query: string; suggestions: SearchSuggestion[] }>({
    query: "",
    suggestions: [],
  });
  const [index, setIndex] = createSignal(-1);
  let isComposing = false;
  let pause: ReturnType<typeof setTimeout> | undefined;
  const latest = createLatestRun(() => null);
  onCleanup(() => clearTimeout(pause));

  // Typed text counts only while the base it was typed over still stands. With base "cat" and
  // typed "cats" the draft is "cats"; sync("dog") makes it "dog", while sync("cat") leaves "cats".
  const draft = createMemo(() => (typed().base === base() ? typed().value : base()));
  const query = createMemo(() => normalizeSearchQuery(draft()));
  /** An answer to a shorter or longer text still helps, but corrects nothing. */
  const applicable = () => {
    const { query: answered, suggestions } = told();
    if (answered === query()) return suggestions;
    // Every string starts with the empty one, so the initial state, which has no query, is ruled
    // out first. An answer to "cat" still serves "cats" and "ca", but not "dog".
    const isNear = answered && (query().startsWith(answered) || answered.startsWith(query()));
    return isNear ? suggestions.filter(({ kind }) => kind !== "correction") : [];
  };
  const merged = createMemo(() =>
    query().length < SHORTEST_QUERY
      ? []
      : mergeSuggestionLists(applicable(), resultSuggestions(query(), items())).slice(0, MOST_SHOWN),
  );
  const isPerson = ({ kind }: SearchSuggestion) => kind === "uploader";
  // People count towards the eight of merged: with six among them, four are kept here and options
  // has two.
  const profiles = createMemo(() => merged().filter(isPerson).slice(0, MOST_PEOPLE));
  const options = createMemo(() => merged().filter((one) => !isPerson(one)));
  const primary = createMemo(() => primarySuggestions(draft(), options()));

  function cancel(): void {
    clearTimeout(pause);
    latest.stop();
    setPending(false);
  }
  const canAsk = () => !isComposing && untrack(open) && untrack(query).length >= SHORTEST_QUERY;
  function schedule(): void {
    cancel();
    if (canAsk()) pause = setTimeout(() => void ask(), PAUSE_MS);
  }
  async function ask(): Promise<void> {
    cancel();
    if (!canAsk()) return;
    const asked = untrack(query);
    setPending(true);
    setError("");
    await latest.run(
      async (signal) => {
        const { suggestions } = await client.suggest(asked, signal);
        if (signal.aborted) return;
        batch(() => {
          // Has to be read before setTold, as a memo read inside a batch is already worked out
          // anew. The highlight follows its value: "cats" at 1 that comes back at 3 gives 3, and
          // one that is gone gives -1.
          const chosen = untrack(primary)[untrack(index)]?.value;
          setTold({ query: asked, suggestions });
          setPending(false);
          setIndex(chosen === undefined ? -1 : untrack(primary).findIndex(({ value }) => value === chosen));
        });
      },
      (failure) =>
        batch(() => {
          // An earlier answer stays in told, so suggestions near the query remain in view beside
          // the error.
          setPending(false);
          setError(
            failure instanceof TimeoutError
              ? "Suggestions timed out. You can still submit your search."
              : searchErrorText(failure),
          );
        }),
      TIMEOUT_MS,
    );
  }

  const cut = (text: string) => text.slice(0, ORVEL_LONGEST_QUERY);
  function close(): void {
    batch(() => {
      cancel();
      setOpen(false);
      setIndex(-1);
      setError("");
    });
  }
  function show(): void {
    // Each call of move comes through here, and without this check every step would start the
    // pause again.
    if (untrack(open)) return;
    setOpen(true);
    schedule();
  }

  return {
    draft,
    query,
    open,
    pending,
    error,
    merged,
    profiles,
    options,
    primary,
    people: createMemo(() => peopleOf(profiles())),
    index,
    close,
    show,
    /** Shows a text that was searched for elsewhere. */
    sync(text: string): void {
      batch(() => {
        close();
        setBase(cut(text));
      });
    },
    commit(text: string): void {
      batch(() => {
        close();
        setBase(cut(text));
        // Base and typed text become equal, which replaces the draft even where the base was this
        // text already.
        setTyped({ base: cut(text), value: cut(text) });
      });
    },
    edit(text: string): void {
      batch(() => {
        setTyped({ base: untrack(base), value: cut(text) });
        setIndex(-1);
        setError("");
        setOpen(true);
      });
      schedule();
    },
    /** While an input method is at work, what stands in the field is no word yet. */
    compose(isOn: boolean): void {
      // Set before schedule, because canAsk refuses while it is true; an edit during composition
      // therefore only cancels.
      isComposing = isOn;
      if (isOn) cancel();
      else schedule();
    },
    composing: () => isComposing,
    move(step: 1 | -1): void {
      show();
      const { length } = untrack(primary);
      // With three options, a step down from 2 gives 0 and a step up from 0 gives 2. An empty list
      // is caught first, since a remainder by zero is NaN.
      setIndex((now) => {
        if (length === 0) return -1;
        return now < 0 ? (step < 0 ? length - 1 : 0) : (now + step + length) % length;
      });
    },
    /** What the person has chosen, or typed. */
    selected: (): string => untrack(primary)[untrack(index)]?.value ?? untrack(query),
  };
}
export type SearchSuggestions = ReturnType<typeof createSearchSuggestions>;
