import { normalizeOrvelBoardName, ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { createStore } from "solid-js/store";
import { BoardCreateError, type OrvelClient } from "../client";
import { createErrorMessage } from "./creator";
import { createPeopleSearch } from "./people-search";
import { type BoardRecord, isNameTaken, NAME_TAKEN, type OrvelPerson } from "./record";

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
  const search = createPeopleSearch(client, (id) => state.collaborators.some((person) => person.id === id));
  const nameTaken = () => isNameTaken(state.name, takenNames());
  const cancel = () => {
    if (!state.creating) onCancel(false);
  };

  return {
    state,
    operationId,
    nameTaken,
    /** Looks for people who may add to the board. */
    search,
    setName: (name: string) => setState({ name: name.slice(0, ORVEL_BOARD_LIMITS.name), error: null }),
    togglePrivate(): void {
      if (!state.creating) setState("isPrivate", (isPrivate) => !isPrivate);
    },
    toggleInvite(): void {
      if (state.creating) return;
      setState("inviteOpen", (isOpen) => !isOpen);
      if (state.inviteOpen) search.find(search.state().text);
      else search.stop();
    },
    add(profile: OrvelPerson): void {
      if (state.creating) return;
      search.clear();
      const isNew = !state.collaborators.some(({ id }) => id === profile.id);
      if (isNew) setState("collaborators", (people) => [...people, { ...profile }]);
    },
    remove(id: string): void {
      if (!state.creating) setState("collaborators", (people) => people.filter((person) => person.id !== id));
    },
    async submit(): Promise<void> {
      if (state.creating) return;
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
      const signal = AbortSignal.timeout(CREATE_MS);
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
        // It was made by an earlier try whose answer was lost, and the person has changed their mind since.
        const isOther = board.name !== name || board.visibility !== visibility;
        const made = isOther ? await client.editBoard(board.id, { name, visibility }, signal) : board;
        await Promise.resolve(onCreated(made)).catch(() => {});
        if (warning) onNotice?.(warning);
        settle(null);
        onCancel(true);
      } catch (error) {
        const isTaken = error instanceof BoardCreateError && error.nameTaken;
        settle(isTaken ? NAME_TAKEN : createErrorMessage(error));
      }
    },
    /** Goes back by one step, and answers which. */
    escape(): "creating" | "invite" | "cancel" {
      if (state.creating) return "creating";
      if (state.inviteOpen) {
        search.stop();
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
