/*
 * Shows toasts about boards that are being created, put in order or failed to save. Each one
 * follows its own state from useBoards or useProfile, so several can stand at once. Creation and
 * order keep a persistent toast that turns from loading to error, and offers a way back to the
 * work once nothing is pending.
 */
import { Show } from "solid-js";
import { useBoards } from "../boards/state";
import { mediaSources } from "../pictures/sources";
import { openProfile } from "../root/address";
import { useOrvel } from "../root/context";
import { NoticeToast } from "../root/notice-toast";
import { useProfile } from "./state";

/** How changes to boards stand, where nothing on the page says so. */
export function BoardNotices() {
  const root = useOrvel();
  const { creator, unsaved, clearUnsaved } = useBoards();
  const { order, isOwnRoute } = useProfile();
  // Here the toast about the order's progress stays away; an opened picture brings it back even on
  // the own profile. The short order notice at the end doesn't depend on this.
  const isSidebarShown = () => isOwnRoute() && !root.place.mediaId();
  // The toast for an unsaved item is keyed, so another failure builds a new one instead of
  // changing the text of the old.
  return (
    <>
      <Show when={creator.state()?.attempt && !creator.state()?.open}>
        <NoticeToast
          persistent
          kind={creator.pending() ? "loading" : "error"}
          message={creator.pending() ? "Creating board…" : "Board creation paused"}
          action={creator.pending() ? undefined : { label: "Continue", onClick: () => creator.show() }}
        />
      </Show>
      <Show when={!isSidebarShown() && order.state()}>
        {(state) => (
          <NoticeToast
            persistent
            kind={state().pending ? "loading" : "error"}
            message={state().pending ? "Saving board order…" : "Board order not saved"}
            action={
              state().pending
                ? undefined
                : { label: "Review", onClick: () => openProfile(root, { identifier: null, tab: "boards" }) }
            }
          />
        )}
      </Show>
      <Show when={unsaved()} keyed>
        {({ item, error }) => (
          <NoticeToast
            kind="error"
            message={error}
            thumbnail={<img src={mediaSources.layerSource(item)} alt="" />}
            onDismiss={clearUnsaved}
          />
        )}
      </Show>
      <Show when={order.notice()}>{(text) => <NoticeToast message={text()} />}</Show>
    </>
  );
}
