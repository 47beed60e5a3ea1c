import { createSettingSignal, pageSettings } from "@ground/settings";
import { currentUser } from "@service/session";
import { draftPlace } from "@ui/controls";
import { createMemo, createRoot } from "solid-js";

const MOST_KEPT = 10;

const settings = pageSettings();
// Those of an earlier version lay in one list for everybody at this device: nobody knows whose they are.
settings.remove("prompt-input.recent-prompts");
/** Each person at this device has their own. */
const ownPrompts = createRoot(() =>
  createMemo(() => {
    const key = `prompt-input.recent-prompts.${currentUser()?.id ?? "nobody"}`;
    return createSettingSignal<readonly string[]>(settings.define(key, [] as readonly string[]));
  }),
);

export const recentPrompts = (): readonly string[] => ownPrompts()[0]();
const setRecentPrompts = (prompts: readonly string[]) => void ownPrompts()[1](prompts);

/** The newest first, each once. */
export const rememberPrompt = (prompt: string): void =>
  setRecentPrompts([prompt, ...recentPrompts().filter((one) => one !== prompt)].slice(0, MOST_KEPT));
export const clearPromptHistory = (): void => setRecentPrompts([]);

/** Each tab keeps its own words; a new one begins with those that were written last. */
const tabDraft = () => draftPlace<string>("composer");
const lastDraft = createRoot(() =>
  createMemo(() => {
    const key = `prompt-input.unsent-prompt.${currentUser()?.id ?? "nobody"}`;
    return createSettingSignal(settings.define(key, ""));
  }),
);
/** What a person was writing when they closed the composer or left. */
export const unsentPrompt = (): string => tabDraft().read() ?? lastDraft()[0]();
export function keepUnsentPrompt(prompt: string): void {
  const [last, setLast] = lastDraft();
  // Words of another tab stay when these are sent.
  if (prompt || last() === tabDraft().read()) setLast(prompt);
  tabDraft().keep(prompt);
}

export const [showsSettings, setShowsSettings] = createSettingSignal(
  settings.define("prompt-input.settings-visible", false),
);
