import { createSettingSignal, pageSettings } from "@engine/settings";

const MOST_KEPT = 10;

const settings = pageSettings();
const [recentPrompts, setRecentPrompts] = createSettingSignal<readonly string[]>(
  settings.define("prompt-input.recent-prompts", [] as readonly string[]),
);

export { recentPrompts };

/** The newest first, each once. */
export const rememberPrompt = (prompt: string): void =>
  void setRecentPrompts([prompt, ...recentPrompts().filter((one) => one !== prompt)].slice(0, MOST_KEPT));
export const clearPromptHistory = (): void => void setRecentPrompts([]);

export const [showsSettings, setShowsSettings] = createSettingSignal(
  settings.define("prompt-input.settings-visible", false),
);
