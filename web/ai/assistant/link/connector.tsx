import { onDemand, useEngine } from "@ui/controls";
import { createEffect, createMemo, onCleanup, Show } from "solid-js";
import { linkByDesktop, linkByRelay } from "./carriers";
import {
  availableCarriers,
  chatProject,
  closeLinkSetup,
  isLinkOn,
  isLinkSetupOpen,
  linkCarrier,
  linkSecret,
  relayAddress,
  restoreLink,
  setLinkState,
} from "./link-state";

const AiLinkSetupDialog = onDemand(async () => (await import("./setup-dialog")).default);

/** Lets assistants into the open project: those from outside while the person has that switched on, the chat in use. */
export function AiLinkConnector() {
  const engine = useEngine();
  const { world } = engine;
  if (!availableCarriers().length) return null;
  restoreLink(world.projectId);
  // An assistant must not find an empty project while it is being opened.
  const carrier = () => (engine.initialized && isLinkOn() ? linkCarrier() : null);
  const isOnDesktop = createMemo(() => carrier() === "desktop");
  const isNeeded = createMemo(
    () => isOnDesktop() || (engine.initialized && chatProject() === world.projectId),
  );
  createEffect(() => isNeeded() && linkByDesktop(world, () => !isOnDesktop()));
  createEffect(() => {
    const relay = relayAddress();
    const secret = linkSecret();
    if (isOnDesktop()) setLinkState("connected");
    else if (carrier() === "cloud" && relay && secret) linkByRelay(world, relay, secret);
    onCleanup(() => setLinkState("off"));
  });
  return (
    <Show when={isLinkSetupOpen()}>
      <AiLinkSetupDialog projectId={world.projectId} onClose={closeLinkSetup} />
    </Show>
  );
}
