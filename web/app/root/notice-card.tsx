/*
 * Draws a notice with an icon, a title, a text and two buttons. It keeps no state and does not
 * close itself: each button just calls the handler it was given, so taking the notice off the
 * screen is left to whoever shows it.
 */
import { Icon, type IconName } from "@ui/icons";
import { Button } from "@ui/kit";

/** A lasting notice with one thing to do, now or later. Shown through `toast.custom`. */
export function NoticeCard(props: {
  icon: IconName;
  title: string;
  text: string;
  action: string;
  onAction: () => void;
  onLater: () => void;
}) {
  return (
    <div class="flex w-full items-start gap-1">
      <Icon name={props.icon} class="-my-[3px] -ml-1 shrink-0 text-muted-foreground" />
      <div class="min-w-0 flex-1 pt-px">
        <p class="font-medium text-sm">{props.title}</p>
        <p class="font-normal text-muted-foreground text-xs">{props.text}</p>
        <div class="mt-3 flex gap-2">
          <Button variant="secondary" onClick={() => props.onLater()}>
            Later
          </Button>
          <Button onClick={() => props.onAction()}>{props.action}</Button>
        </div>
      </div>
    </div>
  );
}
