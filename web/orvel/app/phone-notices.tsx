import { cn } from "@ui/kit";
import { Show } from "solid-js";
import { useOrvel } from "../root/context";

/** What has happened to the person's pictures, where nothing around Orvel tells it. */
export function PhoneNotices(props: { class: string }) {
  const { surroundings } = useOrvel();
  return (
    <Show when={surroundings.notifications}>
      {(notifications) => (
        <span
          class={cn(
            props.class,
            "[&>button]:size-11 [&>button>span]:-mt-3 [&>button>span]:ml-1.5 [&_svg]:size-6 [&_svg]:p-0",
          )}
        >
          {notifications()()}
        </span>
      )}
    </Show>
  );
}
