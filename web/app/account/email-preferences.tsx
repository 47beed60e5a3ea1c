/*
 * Shows a switch for each kind of mail that the person can turn on or off, and saves a change at
 * once. Reading and saving go through one request, and both answer with the full set of
 * preferences, which becomes the new state. Until the first read succeeds the switches are off and
 * disabled; if it fails, a retry button takes the place of the closing note.
 */
import type { Question } from "@contracts/endpoint";
import { askEmailPreferences, type EmailPreferences } from "@contracts/reports";
import { isFeatureOff } from "@ground/settings";
import { ask } from "@service/studio/ask";
import { RetryButton, SeparatedStack, SettingRow, SettingsSection } from "@ui/controls";
import { ToggleSwitch, toast } from "@ui/kit";
import { createSignal, For, onMount, Show } from "solid-js";

type Kind = keyof EmailPreferences;

/**
 * An entry without `feature` is listed in any build. One with it is dropped when that feature is
 * off.
 */
const KINDS: readonly { kind: Kind; label: string; explanation: string; feature?: string }[] = [
  {
    kind: "news",
    label: "Velk news and offers",
    explanation: "New features and releases, your welcome email and member offers.",
  },
  {
    kind: "orvel_weekly",
    label: "Weekly Orvel picks",
    explanation: "Fresh picks from Orvel, once a week.",
    feature: "home.launcher-orvel",
  },
  {
    kind: "stock_drop",
    label: "New Stock images",
    explanation: "A selection of new images whenever a big batch arrives in Stock.",
    feature: "home.launcher-stock",
  },
];

/** Mails about what this build has. */
const EMAIL_PREFERENCE_KINDS = KINDS.filter(({ feature }) => !feature || !isFeatureOff(feature));

/** Reads which mails the person wants, or saves that. */
const requestEmailPreferences = async (body: Question<typeof askEmailPreferences>["body"]) =>
  (await ask(askEmailPreferences, { body })).prefs;

export function EmailPreferencesSection() {
  const [prefs, setPrefs] = createSignal<EmailPreferences | null>(null);
  const [isUnreadable, setUnreadable] = createSignal(false);
  const [isSaving, setSaving] = createSignal(false);
  // Serves the first load and the retry button, so it clears the failure before it asks again.
  const read = () => {
    setUnreadable(false);
    requestEmailPreferences({ op: "read" }).then(setPrefs, () => setUnreadable(true));
  };
  onMount(read);

  async function change(kind: Kind, label: string, isWanted: boolean) {
    const before = prefs();
    // One change at a time: the answer replaces the whole set, so two overlapping saves could undo
    // each other on screen.
    if (!before || isSaving()) return;
    // The switch moves at once, ahead of the answer.
    setPrefs({ ...before, [kind]: isWanted });
    setSaving(true);
    try {
      // Sends the one kind that changed, then takes over the full set as the service has it,
      // including changes made elsewhere.
      setPrefs(await requestEmailPreferences({ op: "save", prefs: { [kind]: isWanted } }));
      toast.success(`You will ${isWanted ? "get" : "no longer get"} ${label} by email.`);
    } catch {
      // Puts the switch back to where it stood before the failed save.
      setPrefs(before);
      toast.error("Could not update your email preferences", { description: "Please try again." });
    }
    setSaving(false);
  }

  return (
    <SettingsSection title="Email preferences">
      <SeparatedStack>
        <For each={EMAIL_PREFERENCE_KINDS}>
          {({ kind, label, explanation }) => (
            <SettingRow
              layout="inline"
              title={label}
              description={explanation}
              action={
                <ToggleSwitch
                  hideLabel
                  label={`Email preference: ${label}`}
                  checked={prefs()?.[kind] ?? false}
                  disabled={!prefs() || isSaving()}
                  onChange={(isWanted) => void change(kind, label, isWanted)}
                />
              }
            />
          )}
        </For>
        <Show
          when={isUnreadable()}
          fallback={
            <p class="text-muted-foreground">Mail about your account and signing in always arrives.</p>
          }
        >
          <div class="flex items-center justify-between gap-2 text-muted-foreground">
            Your email preferences could not be loaded.
            <RetryButton onRetry={read} />
          </div>
        </Show>
      </SeparatedStack>
    </SettingsSection>
  );
}
