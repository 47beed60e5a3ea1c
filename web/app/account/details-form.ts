/*
 * Holds the state behind the public details dialog: what the account has (`saved`), what stands in
 * the fields (`draft`), and how the last request went. One `run` does both reading and saving, and
 * `take` merges its answer with whatever was typed meanwhile. Unsaved text also goes to a draft
 * place outside the form, and the last details read stay in a module variable, so a reopened
 * dialog starts where it was left.
 */
import { tellOrvel } from "@orvel/boards/news";
import { GENERIC_ERROR_MESSAGE } from "@service/session";
import { draftPlace } from "@ui/controls";
import { onCleanup, onMount } from "solid-js";
import { createStore } from "solid-js/store";
import {
  type DetailKey,
  loadPublicDetails,
  PROFILE_FIELD_GROUPS,
  type ProfileGroup,
  type PublicDetails,
  PublicDetailsError,
  savePublicDetails,
} from "../sign-in/public-details";

interface FormState {
  /** As the account has them. */
  saved: PublicDetails | null;
  /** As they stand in the fields. */
  draft: PublicDetails | null;
  /**
   * True during reads and saves alike, whereas `saving` is true during saves alone. The fields
   * lock on the latter, so people can type while details are still being read.
   */
  busy: boolean;
  saving: boolean;
  /** What the messages are about. */
  lastSaved: ProfileGroup;
  error: string | null;
  notice: string | null;
  /** A save may have written a part: nobody edits before it is known which. */
  needsReload: boolean;
  handleMissing: boolean;
}

/** Shown at once when the dialog opens again. */
let lastPublicDetails: { userId: string; data: PublicDetails } | null = null;

const keysOf = (group: ProfileGroup): DetailKey[] => PROFILE_FIELD_GROUPS[group].map(({ key }) => key);

export type PublicDetailsForm = ReturnType<typeof usePublicDetailsForm>;

/**
 * The public details of whoever is signed in, with what they have typed. That outlives saves and reloads, and the dialog
 * in which it was typed.
 */
export function usePublicDetailsForm(userId: string) {
  // The remembered details may belong to somebody who was signed in before, so they count only for
  // the same user id.
  const known = lastPublicDetails?.userId === userId ? lastPublicDetails.data : null;
  const typed = draftPlace<Partial<PublicDetails>>("account-details");
  // The details are copied because a Solid store writes into the objects it is given; typing would
  // otherwise change `lastPublicDetails` as well.
  const [state, setState] = createStore<FormState>({
    saved: known && { ...known },
    draft: known && { ...known, ...typed.read() },
    busy: false,
    saving: false,
    lastSaved: "links",
    error: null,
    notice: null,
    needsReload: false,
    handleMissing: false,
  });
  let isGone = false;
  /** A save that waits for the end of a read. */
  let queued: ProfileGroup | null = null;

  const isDirty = (group: ProfileGroup) =>
    keysOf(group).some((key) => state.draft?.[key] !== state.saved?.[key]);

  /** Takes over what the account has, but for what was typed since. */
  function take(data: PublicDetails, sent: Partial<PublicDetails>) {
    const { saved, draft } = state;
    // On a first read without remembered details there is no draft yet, so the kept text is laid
    // over the answer here. Later the draft already contains it.
    const next = { ...data, ...(!saved && typed.read()) };
    // A field keeps its text if it differs both from what was saved and from what was just sent.
    // With "" saved and "Nordlys" sent, a draft of "Nordlys" gives way to the service's answer,
    // while "Nordlys AS", typed during the save, stays and counts as unsaved.
    for (const key of Object.keys(data) as DetailKey[]) {
      if (saved && draft && draft[key] !== saved[key] && draft[key] !== sent[key]) next[key] = draft[key];
    }
    setState({ saved: { ...data }, draft: next });
    lastPublicDetails = { userId, data };
    keepTyped();
  }

  function keepTyped(): void {
    const { saved, draft } = state;
    if (!saved || !draft) return;
    // Keeps the changed fields alone, so that untouched ones follow the account when the dialog
    // opens again.
    const keys = (Object.keys(draft) as DetailKey[]).filter((key) => draft[key] !== saved[key]);
    if (keys.length > 0) typed.keep(Object.fromEntries(keys.map((key) => [key, draft[key]])));
    else typed.forget();
  }

  async function run(group: ProfileGroup | null): Promise<void> {
    const { saved, draft } = state;
    const sent: Partial<PublicDetails> = {};
    if (group && draft && saved) {
      // Sends just the changed fields of this group: the others may have been changed on another
      // device since they were read.
      for (const key of keysOf(group)) if (draft[key] !== saved[key]) sent[key] = draft[key];
    }
    setState({ busy: true, saving: group !== null, error: null, notice: null });
    try {
      const data =
        group && saved
          ? await savePublicDetails(userId, sent, saved.username)
          : await loadPublicDetails(userId);
      // The form was disposed of during the request, so its answer is dropped. Text still unsaved
      // remains in the draft place.
      if (isGone) return;
      take(data, sent);
      setState({ needsReload: false, notice: group && "Changes saved." });
      if (group) tellOrvel(userId);
    } catch (error) {
      if (isGone) return;
      const message = error instanceof PublicDetailsError ? error.message : GENERIC_ERROR_MESSAGE;
      // A failed save counts as unsure unless the error says outright that nothing was written. A
      // failed read changes nothing, so it never is.
      const isUnsure = group !== null && !(error instanceof PublicDetailsError && error.wroteNothing);
      // Leaves `needsReload` as it was: if a reload fails after an unsure save, the fields stay
      // locked.
      if (!isUnsure) setState({ error: message });
      else {
        const advice = "Reload to check what was saved before trying again.";
        setState({ error: `${message} ${advice}`, needsReload: true });
      }
    }
    // Has to come before the queued save, which `save` would otherwise turn away or queue again.
    setState({ busy: false, saving: false });
    const next = queued;
    queued = null;
    if (next) save(next);
  }

  function save(group: ProfileGroup): void {
    if (!state.draft || !isDirty(group) || state.saving || state.needsReload) return;
    if (group === "identity" && !state.draft.username.trim()) {
      setState("handleMissing", true);
      return;
    }
    setState("lastSaved", group);
    // A running save was ruled out above, so busy means a read here. There is one place in the
    // queue: a later group replaces an earlier one.
    if (state.busy) queued = group;
    else void run(group);
  }

  onMount(() => void run(null));
  onCleanup(() => {
    isGone = true;
  });

  return {
    state,
    isDirty,
    isLocked: () => state.saving || state.needsReload,
    set(key: DetailKey, text: string) {
      if (key === "username") setState("handleMissing", false);
      // Before the first details arrive there is no draft, and the text is dropped.
      if (state.draft) setState("draft", key, text);
      keepTyped();
    },
    save,
    reload: () => !state.busy && void run(null),
  };
}
