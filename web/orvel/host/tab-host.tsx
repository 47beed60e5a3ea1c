/*
 * Shows one desktop view according to its phase. The frame is mounted as soon as the view is open
 * but stays invisible behind the skeleton until the phase is "ready", and notices cover the phases
 * that need the person. A library request hides the frame again and puts the media picker in its
 * place, whose packets and final status go back through the view under the request's id. The chat
 * dock talks to the same view through the relay.
 */
import { ORVEL_DESKTOP_FRAME, type OrvelDesktopState } from "@contracts/orvel-desktop";
import { normalizeOrvelReturnPath } from "@contracts/orvel-paths";
import { tabLeaving } from "@ground/page";
import { useNavigate, useSearchParams } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { createEffect, on, Show } from "solid-js";
import { createOrganiseRelay } from "../assistant/relay";
import { OrvelEntrySkeleton } from "../wall/entry-skeleton";
import { OrvelChatDock } from "./chat-dock";
import { OrvelMediaPicker } from "./media-picker";
import { OrvelNotice } from "./notice";
import { createOrvelDesktopView } from "./view";

/**
 * A refused sign-in counts as waiting, because the view first tries to renew it and turns to
 * "error" only when that fails.
 */
const WAITING: readonly OrvelDesktopState["phase"][] = ["opening", "unauthorized"];

/** Orvel in a tab of the desktop application: a page of its own in a frame, and what the application lays over it. */
export function OrvelTabHost() {
  const auth = useAuth();
  const navigate = useNavigate();
  const [query] = useSearchParams<{ return?: string }>();
  const tab = createOrvelDesktopView({
    // Read without tracking when a view is opened, so a changed query alone doesn't reopen Orvel.
    returnTo: () => normalizeOrvelReturnPath(query.return),
    navigate,
  });
  // Passed as a function because reopening brings a new id, and there is none in between.
  const link = createOrganiseRelay(() => tab.view()?.id);
  const phase = () => tab.state().phase;
  const isShown = () => phase() === "ready" && !tab.libraryRequest();
  let frame: HTMLIFrameElement | undefined;

  // Runs again when a library request ends, so the frame can take the keys back after the picker.
  createEffect(
    on(isShown, (isNow) => {
      // Whoever types elsewhere in the tab goes on there.
      if (isNow && document.activeElement === document.body) frame?.focus();
    }),
  );

  // The dock follows tab.view() and the iframe tab.frame(). On reopening the dock therefore goes
  // at once, while the old page stays in its frame until its view has been disposed of.
  return (
    <main aria-label="Orvel" aria-busy={WAITING.includes(phase())} class="absolute inset-0 overflow-hidden">
      <Show when={!isShown()}>
        <OrvelEntrySkeleton />
      </Show>
      <Show when={tab.frame()} keyed>
        {({ src }) => (
          // Hidden it keeps its place, which it would lose without a box.
          <iframe
            ref={frame}
            title="Orvel"
            {...ORVEL_DESKTOP_FRAME}
            src={src}
            class="absolute inset-0 size-full"
            classList={{ invisible: !isShown() }}
          />
        )}
      </Show>
      <Show when={tab.view() && auth.user()?.id} keyed>
        {(userId) => <OrvelChatDock userId={userId} link={link} isShown={isShown()} />}
      </Show>
      <Show when={tab.libraryRequest()} keyed>
        {(request) => (
          <OrvelMediaPicker
            request={request}
            send={(packet) => tab.sendPacket(request.request, packet)}
            reply={(status) => void tab.endLibrary(request.request, status)}
          />
        )}
      </Show>
      <Show when={WAITING.includes(phase())}>
        <span role="status" class="sr-only">
          Loading inspiration
        </span>
      </Show>
      <Show when={phase() === "access" || phase() === "authorizing"}>
        <OrvelNotice
          title="Verify staff access"
          actions={[
            phase() === "access"
              ? { label: "Continue in browser", act: tab.authorize }
              : { label: "Waiting for browser sign-in…", act: () => {}, disabled: true },
          ]}
        >
          Continue in your browser. Orvel will open here automatically.
        </OrvelNotice>
      </Show>
      <Show when={(phase() === "error" || phase() === "closed") && !tabLeaving()}>
        <OrvelNotice
          title="Orvel could not stay open"
          actions={[
            { label: "Back to dashboard", act: () => navigate("/") },
            { label: "Reopen Orvel", act: tab.reopen },
          ]}
        >
          {tab.state().message ?? "Reopen Orvel to continue."}
        </OrvelNotice>
      </Show>
    </main>
  );
}
