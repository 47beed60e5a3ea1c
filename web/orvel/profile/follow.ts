/*
 * Carries out one follow or unfollow at a time and keeps what is known of it in a single state. A
 * press becomes a frozen intent, and a run reads the profile afresh, sends the change only if it
 * is still needed and settles with the new record. A failure leaves the state standing, so that
 * the viewer can check, retry or dismiss. Presses for other people during a run wait in a list,
 * which an effect works off once the state is empty.
 */
import { type Accessor, batch, createEffect, createSignal, untrack } from "solid-js";
import { createTask } from "../changes/task";
import { type OrvelClient, statusOf } from "../client";
import type { ProfileRecord } from "./record";

interface FollowIntent {
  readonly id: string;
  readonly name: string;
  /** What is wanted. */
  readonly following: boolean;
  /**
   * Who pressed. A run does nothing once somebody else is signed in.
   */
  readonly viewer: string;
}

export interface FollowState {
  readonly intent: FollowIntent;
  pending: boolean;
  /** Makes the change, and doesn't only look. */
  optimistic: boolean;
  /** The request went out: only the service knows what became of it. */
  attempted: boolean;
  retryAllowed: boolean;
  /**
   * False from the moment the request goes out until a check has read the status, or the service
   * answers 401, 403 or 404.
   */
  dismissAllowed: boolean;
  error: string;
}

/**
 * Statuses after which the profile counts as out of reach. 429 has a message of its own below but
 * isn't one of them.
 */
const UNAVAILABLE = [401, 403, 404];
const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to continue.",
  403: "This profile is unavailable.",
  404: "This profile is unavailable.",
  429: "Too many requests. Wait a moment, then check again.",
};
export const isProfileUnavailableError = (error: unknown): boolean => UNAVAILABLE.includes(statusOf(error));
export const followErrorMessage = (error: unknown): string =>
  ERRORS[statusOf(error)] ?? "Could not confirm the follow status. Check again before retrying.";

/** What a card shows while a change is on its way. */
export function followDisplayState(
  { profile, isFollowing, followerCount }: ProfileRecord,
  state: FollowState | undefined,
): { isFollowing: boolean; followerCount: number } {
  const isWanted = state?.pending && state.optimistic && state.intent.id === profile.id;
  const shown = isWanted ? state.intent.following : isFollowing;
  // Wanted but not yet following gives 1 - 0, so 10 followers show as 11. Unfollowing gives -1,
  // and a count of 0 stays 0.
  const difference = Number(shown) - Number(isFollowing);
  return { isFollowing: shown, followerCount: Math.max(0, followerCount + difference) };
}

/** Follows people and stops following them, one change at a time, and never guesses what became of it. */
export function createFollowController(
  client: Pick<OrvelClient, "profile" | "followProfile">,
  viewerId: Accessor<string | undefined>,
  onSettled: (record: ProfileRecord) => void,
  onUnavailable: (id: string) => void,
) {
  /** People whose button was pressed while another change was on its way. */
  const [waiting, setWaiting] = createSignal<readonly ProfileRecord[]>([]);
  const { state, setState, patch, notice, setNotice, end, ...task } = createTask<FollowState>(viewerId, () =>
    setWaiting([]),
  );
  // Batched, so that whatever reads both the state and the record sees them change together.
  const settle = (record: ProfileRecord) =>
    batch(() => {
      end();
      onSettled(record);
    });

  async function run(isChange: boolean): Promise<void> {
    const now = state();
    if (!now || now.pending || (isChange && !now.retryAllowed) || viewerId() !== now.intent.viewer) return;
    const { id, following } = now.intent;
    patch({ pending: true, optimistic: isChange, error: "", retryAllowed: false });
    await task.run(
      async (signal) => {
        // Read before writing: if the wish is already fulfilled, perhaps by an earlier request
        // whose answer was lost, it settles without sending anything.
        const fresh = await client.profile(id, signal);
        signal.throwIfAborted();
        if (fresh.isFollowing === following) return settle(fresh);
        if (!isChange) {
          const status = fresh.isFollowing ? "following" : "not following";
          const action = following ? "follow" : "unfollow";
          batch(() => {
            // The page gets the true status, while the intent stays for a retry.
            onSettled(fresh);
            patch({
              pending: false,
              retryAllowed: true,
              dismissAllowed: true,
              error: `Current status: ${status}. Retry the original ${action} action to continue.`,
            });
          });
          return;
        }
        // Must come before the request: the error handler reads it to tell a failed look from a
        // change that may have been made.
        patch({ attempted: true, dismissAllowed: false });
        const { followerCount, followingCount } = await client.followProfile(id, following, signal);
        signal.throwIfAborted();
        settle({ ...fresh, isFollowing: following, followerCount, followingCount });
      },
      (error) => {
        const isUnavailable = isProfileUnavailableError(error);
        // This also holds for an earlier attempt of the same intent, so a failed check after it
        // doesn't open the way to a retry.
        const isOpen = !!state()?.attempted;
        batch(() => {
          // Nobody knows how long this one stays open: the others can be followed again, and don't seem to be.
          setWaiting([]);
          if (isUnavailable) onUnavailable(id);
          patch({
            pending: false,
            retryAllowed: !isOpen,
            dismissAllowed: !isOpen || isUnavailable,
            error: followErrorMessage(error),
          });
        });
      },
    );
  }

  async function start(record: ProfileRecord): Promise<void> {
    const viewer = viewerId();
    const { id, displayName } = record.profile;
    if (!viewer || id === viewer) return;
    const now = state();
    if (now) {
      // A second press on the same person, or one while a failed change still stands, is dropped.
      const isNext =
        now.pending && now.intent.id !== id && !waiting().some(({ profile }) => profile.id === id);
      if (isNext) setWaiting((all) => [...all, record]);
      return;
    }
    setNotice("");
    setState({
      intent: Object.freeze({ id, name: displayName, following: !record.isFollowing, viewer }),
      pending: false,
      optimistic: false,
      attempted: false,
      retryAllowed: true,
      dismissAllowed: true,
      error: "",
    });
    await run(true);
  }
  createEffect(() => {
    const [next, ...rest] = waiting();
    if (state() || !next) return;
    // Taken off the list before it starts, else the effect would start the same person again
    // later.
    setWaiting(rest);
    void untrack(() => start(next));
  });

  return {
    state,
    notice,
    start,
    isWaiting: (id: string): boolean => waiting().some(({ profile }) => profile.id === id),
    check: () => run(false),
    retry: () => run(true),
    clearNotice: () => void setNotice(""),
    cancel(): void {
      const now = state();
      if (!now || now.pending || !now.dismissAllowed) return;
      const { name } = now.intent;
      const text = `Follow change for ${name} dismissed. Refresh their profile to check the current status.`;
      // A change that never went out leaves no doubt behind, and so no notice.
      end(now.attempted ? text : "");
    },
    // Also true after a failure, until the change is settled or dismissed.
    locked: () => state() !== undefined,
  };
}
export type FollowController = ReturnType<typeof createFollowController>;
