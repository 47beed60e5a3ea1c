/*
 * Draws the help page: news, ways to report a problem or reach support, and the shortcuts. Rows
 * with an address open it outside the application, while the report row just sets a flag that the
 * host of the dialogs watches.
 */
import { APP_IDENTITY } from "@ground/settings";
import { onDemand, openOutside, SeparatedStack, SettingRow, SettingsSection } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Show } from "solid-js";
import { setReportOpen } from "../report/report-flag";

/**
 * The import inside the function keeps the shortcuts out of the code that this page loads at
 * first.
 */
const Shortcuts = onDemand(
  async () => (await import("./shortcuts")).ShortcutsSection,
  () => null,
);
/**
 * Read once, as the module loads. Where one is missing, its `Show` below draws nothing.
 */
const { updatesPage, supportAddress } = APP_IDENTITY;

/** What helps further. A page that this build has no address for is left out. */
export function ResourcesPage() {
  return (
    <>
      <Show when={updatesPage}>
        {(page) => (
          <SettingsSection title="Resources">
            <ResourceLinkRow label="What’s new" onOpen={() => openOutside(page())} />
          </SettingsSection>
        )}
      </Show>
      <SettingsSection title="Support">
        <SeparatedStack>
          <ResourceLinkRow label="Report a problem" icon="chevron-right" onOpen={() => setReportOpen(true)} />
          <Show when={supportAddress}>
            {(address) => (
              <ResourceLinkRow
                label="Contact support"
                onOpen={() => openOutside(`mailto:${address()}?subject=Velk%20support%20request`)}
              />
            )}
          </Show>
        </SeparatedStack>
      </SettingsSection>
      <Shortcuts />
    </>
  );
}

/**
 * The whole row is one button. Without an `icon` it bears the sign of an external link, so a row
 * that stays in the application, as the report does, has to name another.
 */
function ResourceLinkRow(props: { label: string; icon?: IconName; onOpen: () => void }) {
  return (
    <button type="button" class="group text-left phone:-my-2.5 phone:py-2.5" onClick={() => props.onOpen()}>
      <SettingRow
        layout="inline"
        title={props.label}
        action={
          <Icon
            name={props.icon ?? "external-link"}
            class="text-muted-foreground group-hover:text-foreground"
          />
        }
      />
    </button>
  );
}
