import { Show } from "solid-js";
import { useOrvel } from "../root/context";
import { NoticeToast } from "../root/notice-toast";
import { FollowStatusNotice } from "./header";
import { useProfile } from "./state";

/** How a change of whom one follows stands, where that person's card isn't on the page. */
export function FollowNotices() {
  const { place } = useOrvel();
  const { follow, loader } = useProfile();
  const isElsewhere = () => {
    const change = follow.state();
    // Whatever was pressed shows the change already as long as all goes well.
    if (!change || (change.pending && change.optimistic)) return false;
    return !!place.mediaId() || loader.state().data?.profile.id !== change.intent.id;
  };
  return (
    <>
      <Show when={isElsewhere()}>
        <div
          data-follow-notice
          tabIndex={-1}
          class="fixed right-4 bottom-4 z-40 w-80 max-w-[calc(100%-32px)] rounded-xl border border-border bg-background p-1 shadow-panel outline-none max-[821px]:bottom-24"
        >
          <FollowStatusNotice follow={follow} />
        </div>
      </Show>
      <Show when={follow.notice()}>
        {(text) => <NoticeToast message={text()} onDismiss={follow.clearNotice} />}
      </Show>
    </>
  );
}
