import { limitSignal } from "@ground/basics";
import { createSignal, untrack } from "solid-js";
import { READ_MS } from "../changes/latest";
import type { OrvelClient } from "../client";
import type { OrvelPerson } from "./record";

export interface PeopleSearchState {
  /** As it was typed. */
  text: string;
  status: "idle" | "loading" | "ready" | "error";
  /** The last ones stay until others are found. */
  people: readonly OrvelPerson[];
}
const NOTHING: PeopleSearchState = { text: "", status: "idle", people: [] };
const PAUSE_MS = 250;
const LONGEST = 65;
/** In any script: what looks odd in a name is somebody's, too. */
const SEARCHED = /^.{2,64}$/u;
/** A name, with or without its "@". */
const nameIn = (text: string): string => text.trim().replace(/^@+/, "").replace(/\s+/g, " ").trim();

/** Looks for people who could join a board, once somebody has stopped typing for a moment. */
export function createPeopleSearch(
  client: Pick<OrvelClient, "searchProfiles">,
  /** Who is there already isn't found again. */
  isThere: (id: string) => boolean,
) {
  const [state, setState] = createSignal(NOTHING);
  let pause: ReturnType<typeof setTimeout> | undefined;
  let asked = new AbortController();
  function stop(): void {
    clearTimeout(pause);
    asked.abort();
  }
  return {
    state,
    stop,
    clear(): void {
      stop();
      setState(NOTHING);
    },
    find(typed: string): void {
      stop();
      const text = typed.slice(0, LONGEST);
      const name = nameIn(text);
      if (!SEARCHED.test(name)) return void setState({ ...NOTHING, text });
      setState({ text, status: "loading", people: untrack(state).people });
      const { signal } = (asked = new AbortController());
      pause = setTimeout(async () => {
        try {
          const { profiles } = await client.searchProfiles(name, limitSignal(signal, READ_MS));
          const people = profiles.filter(({ id }) => !isThere(id));
          if (!signal.aborted) setState({ text, status: "ready", people });
        } catch {
          if (!signal.aborted) setState({ text, status: "error", people: [] });
        }
      }, PAUSE_MS);
    },
  };
}
