import { normalizeOrvelBoardName, ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { createSignal, onCleanup } from "solid-js";
import { createStore } from "solid-js/store";
import { BoardCreateError, type OrvelClient } from "../client";
import { createErrorMessage } from "./creator";
import { type BoardRecord, isNameTaken, NAME_TAKEN, type OrvelPerson } from "./record";

const SHORTEST_QUERY = 2;
const SEARCH_PAUSE_MS = 250;
const CREATE_MS = 15_000;

export interface ComposerState {
  name: string;
  isPrivate: boolean;
  inviteOpen: boolean;
  query: string;
  results: OrvelPerson[];
  status: "idle" | "loading" | "ready" | "error";
  collaborators: OrvelPerson[];
  error: string | null;
  creating: boolean;
}

/** As people are looked for: a name, with or without its "@". */
export const normalizePeopleQuery = (text: string): string =>
  text.trim().replace(/^@+/, "").replace(/\s+/g, " ").trim().slice(0, 64);

/** Makes a board within another list, and invites people to it at once. */
export function createBoardComposer({
  client,
  uuid = () => crypto.randomUUID(),
  takenNames = () => [],
  onBusy,
  onCreated,
  onNotice,
  onCancel,
}: {
  client: Pick<OrvelClient, "composeBoard" | "editBoard" | "searchProfiles">;
  uuid?: () => string;
  takenNames?: () => readonly string[];
  onBusy?: (isBusy: boolean) => void;
  /** May take its time: the composer stays until it is done. */
  onCreated(board: BoardRecord): unknown;
  onNotice?: (text: string) => void;
  /** The composer closes, since somebody has left it or the board is there. */
  onCancel(isMade: boolean): void;
}) {
  const [state, setState] = createStore<ComposerState>({
    name: "",
    isPrivate: false,
    inviteOpen: false,
    query: "",
    results: [],
    status: "idle",
    collaborators: [],
    error: null,
    creating: false,
  });
  // The name can change between two tries, the id never: the service answers the board that it has made already.
  const operationId = uuid();
  const [answeredQuery, setAnsweredQuery] = createSignal("");
  const life = new AbortController();
  let search: AbortController | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function endSearch(): void {
    clearTimeout(timer);
    search?.abort();
    search = null;
  }
  onCleanup(() => {
    endSearch();
    life.abort();
  });

  function setQuery(text: string): void {
    endSearch();
    const query = normalizePeopleQuery(text);
    setState("query", text);
    if (query.length < SHORTEST_QUERY) return void setState({ results: [], status: "idle" });
    const own = new AbortController();
    search = own;
    timer = setTimeout(async () => {
      setState("status", "loading");
      try {
        const { profiles } = await client.searchProfiles(query, own.signal);
        if (own.signal.aborted) return;
        const chosen = new Set(state.collaborators.map(({ id }) => id));
        setAnsweredQuery(text);
        setState({ results: profiles.filter(({ id }) => !chosen.has(id)), status: "ready" });
      } catch {
        if (!own.signal.aborted) setState({ results: [], status: "error" });
      }
    }, SEARCH_PAUSE_MS);
  }
  const nameTaken = () => isNameTaken(state.name, takenNames());
  const cancel = () => {
    if (!state.creating) onCancel(false);
  };

  return {
    state,
    operationId,
    nameTaken,
    firstMatch: (): OrvelPerson | undefined =>
      state.status === "ready" && answeredQuery() === state.query ? state.results[0] : undefined,
    setName: (name: string) => setState({ name: name.slice(0, ORVEL_BOARD_LIMITS.name), error: null }),
    togglePrivate(): void {
      if (!state.creating) setState("isPrivate", (isPrivate) => !isPrivate);
    },
    toggleInvite(): void {
      if (state.creating) return;
      setState("inviteOpen", (isOpen) => !isOpen);
      if (state.inviteOpen) setQuery(state.query);
      else endSearch();
    },
    setQuery,
    add(profile: OrvelPerson): void {
      if (state.creating) return;
      endSearch();
      const isNew = !state.collaborators.some(({ id }) => id === profile.id);
      setState({
        ...(isNew && { collaborators: [...state.collaborators, { ...profile }] }),
        query: "",
        results: [],
        status: "idle",
      });
    },
    remove(id: string): void {
      if (!state.creating) setState("collaborators", (people) => people.filter((person) => person.id !== id));
    },
    async submit(): Promise<void> {
      if (life.signal.aborted || state.creating) return;
      const name = normalizeOrvelBoardName(state.name);
      if (!name) return setState("error", "Name the board first.");
      if (nameTaken()) return setState("error", NAME_TAKEN);
      const visibility = state.isPrivate ? "private" : "public";
      setState({ error: null, creating: true });
      onBusy?.(true);
      const settle = (error: string | null) => {
        setState({ creating: false, error });
        onBusy?.(false);
      };
      const signal = AbortSignal.any([life.signal, AbortSignal.timeout(CREATE_MS)]);
      try {
        const { board, warning } = await client.composeBoard(
          {
            operationId,
            name,
            visibility,
            collaboratorIds: state.collaborators.map(({ id }) => id),
          },
          signal,
        );
        if (life.signal.aborted) return;
        // It was made by an earlier try whose answer was lost, and the person has changed their mind since.
        const isOther = board.name !== name || board.visibility !== visibility;
        const made = isOther ? await client.editBoard(board.id, { name, visibility }, signal) : board;
        await Promise.resolve(onCreated(made)).catch(() => {});
        if (life.signal.aborted) return;
        if (warning) onNotice?.(warning);
        settle(null);
        onCancel(true);
      } catch (error) {
        if (life.signal.aborted) return;
        const isTaken = error instanceof BoardCreateError && error.nameTaken;
        settle(isTaken ? NAME_TAKEN : createErrorMessage(error));
      }
    },
    /** Goes back by one step, and answers which. */
    escape(): "creating" | "invite" | "cancel" {
      if (state.creating) return "creating";
      if (state.inviteOpen) {
        endSearch();
        setState("inviteOpen", false);
        return "invite";
      }
      onCancel(false);
      return "cancel";
    },
    cancel,
  };
}
export type BoardComposer = ReturnType<typeof createBoardComposer>;
