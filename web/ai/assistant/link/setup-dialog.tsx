/*
 * Lets the person switch the link on for a project, choose the road it takes and copy what another
 * app needs to connect. The dialog opens no connection itself: it writes to the shared link state,
 * the connector reacts to that, and the resulting state comes back here as the status line. The
 * part below the switch depends on the carrier. For the desktop it asks the desktop process for
 * its setup details, and for the cloud it builds an address from the relay and the secret.
 */
import type { AiLinkSetupInfo } from "@contracts/ai-link";
import { MAIN_CHANNELS } from "@contracts/channels";
import { desktopBridge, mainBridgeClient } from "@ground/desktop";
import { isDesktopApp } from "@ground/page";
import { SegmentedToggle, SettingRow } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  Separator,
  ToggleSwitch,
  toast,
} from "@ui/kit";
import { createResource, createSignal, Match, Show, Switch } from "solid-js";
import { CopyField } from "./copy-field";
import {
  availableCarriers,
  chooseCarrier,
  closeLinkSetup,
  ensureAiLinkSecret,
  isLinkOn,
  linkCarrier,
  linkSecret,
  linkState,
  reconnectLink,
  relayAddress,
  setLinkSecret,
  switchLink,
} from "./link-state";
import { claudeCodeCommand, mcpSettings } from "./setup-texts";

/**
 * Read once when the module loads. In a browser there is no bridge, so the neutral wording is
 * used.
 */
const isMac = desktopBridge()?.platform === "darwin";
/**
 * The values are those of the Carrier type, so the chosen one can go straight to chooseCarrier.
 */
const CARRIERS = [
  { value: "desktop", label: isMac ? "This Mac" : "This computer" },
  { value: "cloud", label: "Cloud link" },
] as const;

/** Lets an AI app from outside into the open project, and says how to connect one. */
export default function AiLinkSetupDialog(props: { projectId: string }) {
  // Shown only while the link is on, so both "off" and "waiting" read as connecting: the switch
  // may be on before the connector has got anywhere.
  const status = () => {
    if (linkState() === "connected") return "On — your AI can work here now.";
    if (linkState() === "taken") return "On, but another Velk tab has the link.";
    return "On — connecting…";
  };
  // Rendered as open throughout, because the connector mounts it only while the setup is wanted.
  // Closing clears that signal, which removes the whole dialog.
  return (
    <Dialog open onOpenChange={(open) => !open && closeLinkSetup()} preventScroll={false}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Use another AI app</DialogTitle>
          <DialogDescription>
            Let an AI app outside Velk, like Claude Desktop or Cursor, see and edit this project. Every change
            it makes is one step you can undo.
          </DialogDescription>
        </DialogHeader>
        <SettingRow
          layout="inline"
          title="Let AI work in this project"
          description={isLinkOn() && <span role="status">{status()}</span>}
          action={
            <>
              <Show when={isLinkOn() && linkState() === "taken"}>
                <Button variant="secondary" onClick={() => reconnectLink()?.()}>
                  Use it in this tab
                </Button>
              </Show>
              <ToggleSwitch
                hideLabel
                label="Let AI work in this project"
                checked={isLinkOn()}
                onChange={(on) => switchLink(props.projectId, on)}
              />
            </>
          }
        />
        <Separator />
        <Show when={availableCarriers().length > 1}>
          <SegmentedToggle label="Connection" items={CARRIERS} value={linkCarrier} onChange={chooseCarrier} />
        </Show>
        <Switch>
          <Match when={linkCarrier() === "desktop"}>
            <DesktopSetup />
          </Match>
          <Match when={linkCarrier() === "cloud"}>
            <CloudSetup />
          </Match>
        </Switch>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Until the desktop process has answered, or if it fails to, the install button stays disabled and
 * the setup for other apps is hidden.
 */
function DesktopSetup() {
  // A failure becomes null, the same as no answer yet. As an error it would be thrown again
  // wherever the resource is read.
  const ask = () => mainBridgeClient.call(MAIN_CHANNELS.AI_LINK_SETUP).catch(() => null);
  // The first argument is the source: when it is false, nothing is asked. With an initial value,
  // reading info.latest gives null during the request instead of suspending the dialog.
  const [info, { mutate }] = createResource(isDesktopApp(), ask, { initialValue: null });
  // Disables the button while an installation runs, so a second press can't start another.
  const [isInstalling, setIsInstalling] = createSignal(false);
  const [isOpen, setIsOpen] = createSignal(false);

  async function install(setup: AiLinkSetupInfo) {
    setIsInstalling(true);
    // A rejected call is turned into the same shape as a refusal, so one branch below reports both
    // and the button is released in either case. A rejection with the message "timeout" becomes
    // ok: false with the error "timeout".
    const answer = await mainBridgeClient
      .call(MAIN_CHANNELS.AI_LINK_INSTALL_CLAUDE)
      .catch(({ message }: Error) => ({ ok: false, error: message }) as const);
    setIsInstalling(false);
    // Returns before the details are changed, so the button keeps its label and can be pressed
    // again.
    if (!answer.ok)
      return toast.error(`Couldn’t update Claude’s settings: ${answer.error || "unknown error"}`);
    toast.success("Velk added to Claude Desktop", { description: "Restart Claude to see it." });
    // Marks the app as added without asking the desktop process again, which turns the label into
    // "Added — reinstall". The spread keeps the command and settings that the fields below are
    // made from.
    mutate({ ...setup, claudeInstalled: true });
  }

  return (
    <>
      <SettingRow
        layout="inline"
        leading={<Icon name="claude" />}
        title="Claude Desktop"
        description={`Runs on ${isMac ? "this Mac" : "this computer"} only. Keep Velk open while your AI works.`}
        action={
          <Button
            variant="secondary"
            disabled={isInstalling() || !info.latest}
            onClick={() => info.latest && install(info.latest)}
          >
            {info.latest?.claudeInstalled ? "Added — reinstall" : "Add to Claude Desktop"}
          </Button>
        }
      />
      <Show when={info.latest}>
        {(setup) => (
          <>
            <Button
              variant="link"
              class="self-start"
              aria-expanded={isOpen()}
              onClick={() => setIsOpen((open) => !open)}
            >
              {isOpen() ? "Hide setup for other apps" : "Setup for Claude Code, Cursor and other apps"}
            </Button>
            <Show when={isOpen()}>
              <CopyField label="Claude Code — run in a terminal" value={claudeCodeCommand(setup())} />
              <CopyField
                label="Cursor, Windsurf and other MCP apps — add to their MCP settings"
                value={mcpSettings(setup())}
              />
            </Show>
          </>
        )}
      </Show>
    </>
  );
}

function CloudSetup() {
  return (
    <>
      <CopyField label="Your private MCP link" value={`${relayAddress()}/mcp/${linkSecret()}`} />
      <p class="text-muted-foreground">
        In the Claude web app, paste it under Settings → Connectors → Add custom connector. In ChatGPT, paste
        it under Settings → Connectors, in developer mode. Treat the link like a password — anyone with it can
        edit the project you have open while this switch is on.
      </p>
      <Button variant="link" class="self-start" onClick={() => setLinkSecret(ensureAiLinkSecret(true))}>
        Make a new link (the old one stops working)
      </Button>
    </>
  );
}
