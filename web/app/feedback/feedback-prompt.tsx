/*
 * Shows a small card in the corner that invites feedback, at most once for each load of the page.
 * `look` runs `check` on mount, every 15 s and whenever the page gets focus or changes visibility;
 * `check` passes through its conditions and ends in `show`. The answer goes to `answer`, which
 * records it and may open the dialog.
 */
import { APP_IDENTITY } from "@ground/settings";
import { currentUser, refreshUser } from "@service/session";
import { useSearchParams } from "@solidjs/router";
import { Icon } from "@ui/icons";
import { Button, isFocusHeld, TooltipIconButton } from "@ui/kit";
import { createSignal, onCleanup, onMount, Show } from "solid-js";
import { isPhoneBrowser } from "../root/device";
import { openFeedback } from "./open";
import { knownPromptTimes, recordPromptTime } from "./prompt-record";
import { countFeedbackVisit, feedbackPromptEligible } from "./prompt-times";

const QUIET_START_MS = 60_000;
const LOOK_AGAIN_MS = 15_000;

/** Once for each load of the page. */
let wasShown = false;
/**
 * Shared by the whole module like `wasShown`, so overlapping looks don't start a second refresh of
 * the user.
 */
let isChecking = false;

/** Asks people who have come a few times how they get on, when nothing else wants an answer. */
export function FeedbackPrompt() {
  const [query] = useSearchParams<{ fbprompt?: string }>();
  const [isShown, setShown] = createSignal(false);
  const isPreview = () => query.fbprompt === "preview";
  let isGone = false;

  function show() {
    wasShown = true;
    setShown(true);
  }
  const isFree = () => !wasShown && !isGone && !isFocusHeld() && document.visibilityState === "visible";

  async function check() {
    if (wasShown || isPhoneBrowser()) return;
    if (isPreview()) return show();
    const userId = currentUser()?.id;
    if (!userId || document.visibilityState !== "visible") return;
    // Stands before the quiet start is tested, so a look in the first minute still reports the
    // visit.
    const visits = countFeedbackVisit();
    // The clock counts from the page load, not from the mount. Mounted at 10 s, the looks at 10,
    // 25, 40 and 55 s stop here, and the one at 70 s is the first to get past this limit.
    if (performance.now() < QUIET_START_MS || isChecking || !isFree()) return;
    const isDue = () => feedbackPromptEligible(visits, knownPromptTimes());
    if (!isDue()) return;
    isChecking = true;
    // Another device may have asked already.
    await refreshUser();
    isChecking = false;
    // Everything is asked again because the wait leaves time for another person to sign in, a
    // field to take the focus, the component to go, or the refreshed times to rule the prompt out.
    if (currentUser()?.id === userId && isFree() && isDue()) show();
  }
  const look = () => void check().catch(() => {});

  onMount(() => {
    look();
    const timer = setInterval(look, LOOK_AGAIN_MS);
    document.addEventListener("visibilitychange", look);
    addEventListener("focus", look);
    onCleanup(() => {
      isGone = true;
      clearInterval(timer);
      document.removeEventListener("visibilitychange", look);
      removeEventListener("focus", look);
    });
  });

  function answer(isWilling: boolean) {
    setShown(false);
    // Recorded for "Sure" as well as for a dismissal, so the time is kept even if the dialog is
    // then closed without sending.
    if (!isPreview()) recordPromptTime("snoozedAt");
    if (isWilling) openFeedback("prompt");
  }

  return (
    <Show when={isShown()}>
      <aside
        aria-label="Feedback request"
        data-feedback-prompt
        class="fixed right-4 bottom-4 z-40 flex w-[350px] max-w-[calc(100vw-2rem)] items-start gap-2 rounded-xl border border-border bg-popover p-3 shadow-panel"
      >
        <Icon name="ask-chat" class="text-muted-foreground" />
        <div class="grid min-w-0 flex-1 gap-1 pt-1">
          <span class="font-medium text-sm">Can we ask you a question?</span>
          <span class="text-muted-foreground">Tell us how {APP_IDENTITY.name} is working for you.</span>
          <Button class="mt-2 justify-self-start" onClick={() => answer(true)}>
            Sure
          </Button>
        </div>
        <TooltipIconButton icon="close-remove" label="Dismiss" onClick={() => answer(false)} />
      </aside>
    </Show>
  );
}
