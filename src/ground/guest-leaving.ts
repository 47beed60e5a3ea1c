import type { Session } from "./devtools";

/** A page that is busy doesn't go by itself. */
const END_MS = 1000;

/** A guest's page on its way out: asked whether it may go, or taken away. */
export class GuestLeaving {
  /** Set while the page is asked. */
  private refuse: (() => void) | null = null;
  private isDismissed = false;

  /** False when it refuses, null when it doesn't answer. */
  async ask(session: Session, limitMs: number): Promise<boolean | null> {
    const answer = await new Promise<boolean | null>((settle) => {
      const patience = setTimeout(settle, limitMs, null);
      const end = (mayGo: boolean) => {
        clearTimeout(patience);
        settle(mayGo);
      };
      this.refuse = () => end(false);
      this.askToGo(session).then(() => end(true));
    });
    this.refuse = null;
    // It would go later, when nobody expects it any more.
    if (answer === null) await session.send("Page.stopLoading").catch(() => {});
    return answer;
  }

  async force(session: Session): Promise<void> {
    this.isDismissed = true;
    const hurry = setTimeout(() => session.send("Page.crash").catch(() => {}), END_MS);
    await goNowhere(session);
    clearTimeout(hurry);
  }

  /** Whether a page may leave that has just asked the person to stay; null when it isn't this one's turn. */
  answerLeaving(): boolean | null {
    if (this.isDismissed) return true;
    if (!this.refuse) return null;
    this.refuse();
    return false;
  }

  private async askToGo(session: Session): Promise<void> {
    // The engine ignores a refusal from a page that nobody has touched.
    await session.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
    if (this.refuse) await goNowhere(session);
  }
}

/** Ends once the page has gone or refused; a busy one does neither. */
async function goNowhere(session: Session): Promise<void> {
  await session.send("Page.navigate", { url: "about:blank" }).catch(() => {});
}
