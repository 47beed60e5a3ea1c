import { Show } from "solid-js";

/** "8s" or "1:05"; empty where nobody knows. */
function durationText(seconds?: number): string {
  if (seconds === undefined) return "";
  const whole = Math.round(seconds);
  return whole < 60 ? `${whole}s` : `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
}

/** The length of a video, in the corner of its picture. */
export function DurationBadge(props: { seconds?: number }) {
  return (
    <Show when={durationText(props.seconds)}>
      {(text) => (
        <time class="absolute right-0.5 bottom-0.5 rounded-xs bg-black/65 px-[3px] text-2xs text-white leading-[13px]">
          {text()}
        </time>
      )}
    </Show>
  );
}
