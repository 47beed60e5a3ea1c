/*
 * Builds the settings page: the theme, whether new templates are filled with the project's media,
 * and what the browser permits. The first two show a preference and hand each change straight to
 * its setter, so there is nothing to save. The permissions come from a table whose rows each bring
 * their own way of asking. A press runs that request and failures are told by a toast, while the
 * button's look follows the permission state and not the request's result.
 */
import { isDesktopApp } from "@ground/page";
import { fillsNewTemplates, setFillsNewTemplates } from "@ground/settings";
import {
  type PermissionAnswer,
  type SegmentedItem,
  SegmentedToggle,
  SeparatedStack,
  SettingRow,
  SettingsSection,
  usePermissionState,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, ToggleSwitch, toast } from "@ui/kit";
import { useThemePreference, type VelkTheme, writeThemePreference } from "@ui/theme";
import { For } from "solid-js";

export function SettingsPage() {
  return (
    <>
      <AppearanceSection />
      <TemplateMediaFillSection />
      <PermissionsSection />
    </>
  );
}

/**
 * Read once, when this module loads, so the platform must stand on the root element before that.
 */
const systemThemeLabel =
  document.documentElement.dataset.platform === "darwin" ? "Follow Mac" : "Follow system";
const THEME_OPTIONS: readonly SegmentedItem<VelkTheme>[] = [
  { value: "system", label: systemThemeLabel, icon: "monitor" },
  { value: "light", label: "Light", icon: "sun" },
  { value: "dark", label: "Dark", icon: "moon" },
];

function AppearanceSection() {
  const theme = useThemePreference();
  return (
    <SettingsSection title="Appearance">
      <SettingRow
        layout="inline"
        leading={<Icon name="theme" class="-my-0.5 text-muted-foreground" />}
        title="Theme"
        description="Dark, light, or match your computer."
        action={
          <SegmentedToggle
            label="Theme"
            class="w-27 flex-none"
            items={THEME_OPTIONS}
            value={theme}
            onChange={writeThemePreference}
          />
        }
      />
    </SettingsSection>
  );
}

/**
 * Used twice: as the visible title and as the switch's own label, which is hidden from view.
 */
const FILL_TITLE = "Fill new templates with my media";

const TemplateMediaFillSection = () => (
  <SettingsSection title="Templates">
    <SettingRow
      layout="inline"
      title={FILL_TITLE}
      description="A template you add starts with the pictures in your project. Switched off, it starts empty, ready for your own."
      action={
        <ToggleSwitch
          hideLabel
          label={FILL_TITLE}
          checked={fillsNewTemplates()}
          onChange={setFillsNewTemplates}
        />
      }
    />
  </SettingsSection>
);

interface PermissionRow {
  title: string;
  description: string;
  /** As browsers call it. */
  name: string;
  /**
   * The button's text while the state is "prompt".
   */
  ask: string;
  /** Rejects with a sentence where the browser has no such thing, and else with whatever it says. */
  request: () => Promise<unknown>;
  /**
   * The toast's title when the request fails for any reason but a missing feature.
   */
  blocked: string;
}

/**
 * Tells a missing feature from a refusal, so that nobody is sent to the site settings for
 * something the browser can't do.
 */
class Unsupported extends Error {}
/**
 * Returns `never`, so after `return lacks(…)` TypeScript knows that the feature is there.
 */
const lacks = (what: string): never => {
  throw new Unsupported(`This browser doesn’t support ${what}`);
};
/**
 * Makes a rejection out of a polite "no", so that `requestPermission` has one path for refusals.
 * The word "refused" isn't shown to anybody.
 */
const mustBe = (isGranted: boolean) => isGranted || Promise.reject(new Error("refused"));

const PERMISSIONS: readonly PermissionRow[] = [
  {
    title: "Clipboard access",
    description: "Copy/paste text, timecodes, assets metadata.",
    name: "clipboard-read",
    ask: "Allow clipboard access…",
    // Reading is what makes the browser ask; the text itself is dropped. Where
    // `navigator.clipboard` is missing, this rejects as well and is told as blocked.
    request: async () => navigator.clipboard.readText(),
    blocked: "Clipboard access is blocked",
  },
  {
    title: "Fonts access",
    description: "Required to use installed fonts.",
    name: "local-fonts",
    ask: "Allow fonts access…",
    request: async () => {
      // TypeScript's own types may lack this function, hence the cast. Taken off `window` it loses
      // its `this`, which `call(window)` gives back.
      const { queryLocalFonts } = window as { queryLocalFonts?: () => Promise<unknown[]> };
      if (!queryLocalFonts) return lacks("local fonts");
      // A refusal may also come as an empty list.
      return mustBe((await queryLocalFonts.call(window)).length > 0);
    },
    blocked: "Fonts access is blocked",
  },
  {
    title: "Microphone",
    description: "Voiceover recording, live audio capture, speech-to-text.",
    name: "microphone",
    ask: "Allow microphone…",
    request: async () => {
      const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
      // Only the permission is wanted. Without the stop the microphone would stay on after the
      // question is answered.
      for (const track of stream.getTracks()) track.stop();
    },
    blocked: "Microphone access is blocked",
  },
  {
    title: "Persistent storage",
    description: "Prevents the browser from evicting your projects and imported assets under disk pressure.",
    name: "persistent-storage",
    ask: "Enable persistent storage…",
    request: async () => {
      if (!navigator.storage?.persist) return lacks("persistent storage");
      // `persist` answers false when it is turned down and doesn't reject, so the answer has to be
      // tested.
      return mustBe(await navigator.storage.persist());
    },
    blocked: "Storage permission wasn’t granted",
  },
  {
    title: "Notifications",
    description: "Alerts when long-running exports and renders finish in the background.",
    name: "notifications",
    ask: "Allow notifications…",
    request: async () => {
      if (!("Notification" in window)) return lacks("notifications");
      // The answer may also be "denied" or "default", the latter when the question was closed
      // without a choice. Both count as a refusal here.
      return mustBe((await Notification.requestPermission()) === "granted");
    },
    blocked: "Notifications are blocked",
  },
];

/**
 * Catches whatever the request rejects with, so callers needn't wait for it or handle errors.
 * Success shows no toast.
 */
async function requestPermission({ request, blocked, name }: PermissionRow) {
  try {
    await request();
  } catch (error) {
    // The order matters: a browser without persistent storage gets the sentence about the missing
    // feature, and only a real refusal reaches the next branch. That one gives no advice about
    // site settings.
    if (error instanceof Unsupported) toast.error(error.message);
    else if (name === "persistent-storage") toast.error(blocked);
    else {
      const them = name === "notifications" ? "them" : "it";
      toast.error(blocked, { description: `Allow ${them} in your browser’s site settings.` });
    }
  }
}

function PermissionsSection() {
  return (
    <SettingsSection title="Permissions">
      <SeparatedStack>
        <For each={PERMISSIONS}>
          {(row) => {
            const queried = usePermissionState(row.name);
            // The desktop application never clears what it stores.
            const state = () => {
              // The other permissions are shown as queried. For storage, "prompt" becomes
              // "automatic" where the browser decides by itself, which gives a disabled button
              // with "Your browser decides"; "granted" and "denied" stay as they are.
              if (row.name !== "persistent-storage") return queried();
              if (isDesktopApp()) return "granted";
              // `ASKS_NOBODY` is declared further down. That works because this runs when the page
              // renders, after the whole module has been evaluated.
              return queried() === "prompt" && ASKS_NOBODY ? "automatic" : queried();
            };
            return (
              <SettingRow
                titleContent={row.title}
                description={row.description}
                action={
                  <PermissionAction
                    state={state()}
                    ask={row.ask}
                    onRequest={() => void requestPermission(row)}
                  />
                }
              />
            );
          }}
        </For>
      </SeparatedStack>
    </SettingsSection>
  );
}

/** Chromium-based browsers keep the data of pages that are used often, whatever their people would answer. */
const ASKS_NOBODY = "userAgentData" in navigator;
/**
 * Has no entry for "prompt", because the button then shows the row's own `ask` text.
 */
const SETTLED = {
  granted: "Granted",
  denied: "Denied",
  unsupported: "Unavailable",
  automatic: "Your browser decides",
};

/** How things stand, or the way to change it. */
function PermissionAction(props: {
  state: PermissionAnswer | "automatic";
  ask: string;
  onRequest: () => void;
}) {
  // A granted permission keeps its button enabled, yet a press does nothing, since `onClick` tests
  // for "prompt" itself. In the remaining states the button is disabled.
  return (
    <Button
      variant={props.state === "granted" ? "on" : "secondary"}
      disabled={props.state !== "prompt" && props.state !== "granted"}
      onClick={() => props.state === "prompt" && props.onRequest()}
    >
      {props.state === "prompt" ? props.ask : SETTLED[props.state]}
    </Button>
  );
}
