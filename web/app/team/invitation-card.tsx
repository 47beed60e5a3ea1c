/*
 * Loads the invitation behind the pending token and lets the person accept it or put it away. The
 * answer is kept in one signal as either an invitation or an error code, and failure and invite
 * split it for the view, with a spinner until the first answer. Joining and dismissing both end by
 * clearing the stored token and telling the parent through onDone, while a failure that may pass
 * leaves the card in place for another try.
 */
import { joinTeam } from "@contracts/teams";
import { clearTeamInvite, currentUser, markTeamInviteOpened, pendingTeamInviteToken } from "@service/session";
import { ask } from "@service/studio";
import { RetryButton, SettingsSection } from "@ui/controls";
import { Button, Spinner, toast } from "@ui/kit";
import { createSignal, Match, Show, Switch } from "solid-js";
import {
  INVITE_GONE_CODES,
  type InviteState,
  inviteErrorCode,
  inviterOf,
  loadInvitation,
  type TeamInvite,
  teamErrorText,
} from "./invitation";
import { currentTeam, loadTeam, seatPhrase } from "./team";

/** What somebody is invited to, with the way in. */
export function TeamInvitationCard(props: { onDone?: () => void }) {
  // Read once when the card is made, so clearing the stored token doesn't empty this card. The
  // parent has to hide it when onDone is called.
  const token = pendingTeamInviteToken();
  const [state, setState] = createSignal<InviteState | null>(null);
  const [isLoading, setLoading] = createSignal(false);
  const [isJoining, setJoining] = createSignal(false);

  async function look() {
    // Retry calls this too, and a second press during a request does nothing.
    if (!token || isLoading()) return;
    setLoading(true);
    // loadInvitation turns a failure into an object with an error code instead of rejecting, so
    // the loading flag is reset without a try block.
    const found = await loadInvitation(token);
    // Until this point a retry keeps the earlier failure in view, which is what lets the retry
    // button show that it is busy.
    setState(found);
    setLoading(false);
    // Signing in again needn't lead here once more.
    if (!("error" in found)) markTeamInviteOpened();
  }
  void look();

  // Forgets the invitation on this side only; no request is sent, so the service isn't told of a
  // refusal.
  function dismiss() {
    clearTeamInvite();
    props.onDone?.();
  }

  async function join() {
    if (!token || isJoining()) return;
    setJoining(true);
    try {
      // A person who is in the team already gets a normal answer with already set, not an error,
      // and differs only in the title of the toast.
      const { already, teamName, seat } = await ask(joinTeam, { body: { token } });
      // The invitation has served its purpose once the service has answered, so it is cleared
      // before the team is read afresh.
      dismiss();
      await loadTeam({ force: true });
      toast.success(already ? `You are already in ${teamName}` : `You joined ${teamName}`, {
        description: `As ${seatPhrase(seat)}. The team’s projects are in the Team folder.`,
      });
    } catch (error) {
      const code = inviteErrorCode(error);
      // A code such as invite_used can't be cured by trying again, so the card goes away and the
      // toast gives the reason. With in_another_team the card and its token stay.
      if (INVITE_GONE_CODES.includes(code)) dismiss();
      const own = currentTeam()?.name ?? "another team";
      toast.error("Couldn’t join the team", {
        description:
          code === "in_another_team"
            ? `You are already in ${own}. Someone can be in one team at a time.`
            : teamErrorText(error),
      });
    } finally {
      setJoining(false);
    }
  }

  // This and invite are both null before the first answer, and after it exactly one of them has a
  // value. That is why the Switch below needs no loading case of its own.
  const failure = () => {
    const found = state();
    return found && "error" in found ? found.error : null;
  };
  const invite = () => {
    const found = state();
    return found && !("error" in found) ? found : null;
  };
  const Dismiss = () => (
    <Button variant="secondary" onClick={dismiss}>
      Dismiss
    </Button>
  );

  // Failures show in two forms. A code from INVITE_GONE_CODES gives its own text and only Dismiss,
  // while a code such as offline offers a retry as well. An invitation that loads but is already
  // joined or expired can't be accepted either, so it too has only Dismiss.
  return (
    <Show when={token}>
      <SettingsSection title="Invitation">
        <Switch fallback={<Spinner label="Loading your invitation" />}>
          <Match when={failure()}>
            {(code) => (
              <Show
                when={INVITE_GONE_CODES.includes(code())}
                fallback={
                  <>
                    <p role="alert">
                      Couldn’t load your team invitation. Check your connection and try again.
                    </p>
                    <div class="flex gap-2">
                      <RetryButton variant="default" busy={isLoading()} onRetry={() => void look()} />
                      <Dismiss />
                    </div>
                  </>
                }
              >
                <p role="alert">{teamErrorText({ name: "StudioApiError", detail: { error: code() } })}</p>
                <div>
                  <Dismiss />
                </div>
              </Show>
            )}
          </Match>
          <Match when={invite()}>
            {(invite) => (
              <>
                <InviteDetails invite={invite()} />
                <Switch
                  fallback={
                    <div class="flex gap-2">
                      <Button disabled={isJoining()} onClick={() => void join()}>
                        <Show when={isJoining()}>
                          <Spinner class="-ml-2" />
                        </Show>
                        Join {invite().teamName}
                      </Button>
                      <Button variant="secondary" disabled={isJoining()} onClick={dismiss}>
                        Not now
                      </Button>
                    </div>
                  }
                >
                  <Match when={invite().joined || invite().expired}>
                    <p>
                      {invite().joined
                        ? "This invite has already been accepted."
                        : `This invite has expired. Ask ${inviterOf(invite())} to send it again.`}
                    </p>
                    <div>
                      <Dismiss />
                    </div>
                  </Match>
                </Switch>
              </>
            )}
          </Match>
        </Switch>
      </SettingsSection>
    </Show>
  );
}

function InviteDetails(props: { invite: TeamInvite }) {
  const signedInAs = () => currentUser()?.email;
  const isForAnother = () => {
    const own = signedInAs();
    return !!own && own.toLowerCase() !== props.invite.email.toLowerCase();
  };
  return (
    <div class="grid gap-3">
      <div>
        <p class="font-medium text-sm">
          {inviterOf(props.invite)} invited you to {props.invite.teamName}
        </p>
        <p class="text-muted-foreground">
          You join as {seatPhrase(props.invite.seat)}.{" "}
          {props.invite.seat === "viewer"
            ? "You can open and look at the team’s projects."
            : "You can open and edit the team’s projects."}
        </p>
      </div>
      <Show when={isForAnother()}>
        <p class="text-muted-foreground">
          The invite went to {props.invite.email}. You will join with the account you are signed in to,{" "}
          {signedInAs()}.
        </p>
      </Show>
    </div>
  );
}
