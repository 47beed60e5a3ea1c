import { Icon } from "../icons/icon";

/** The small cross at the corner of something kept. It shows while its parent, `relative group/saved`, is pointed at. */
export const RemoveBadge = (props: { label: string; tabIndex?: number; onClick: () => void }) => (
  <button
    type="button"
    tabIndex={props.tabIndex}
    aria-label={props.label}
    class="absolute -top-1.5 -right-1.5 size-3.5 rounded-full bg-popover text-muted-foreground opacity-0 shadow-lift hover:text-foreground focus-visible:opacity-100 group-hover/saved:opacity-100"
    onClick={() => props.onClick()}
  >
    <Icon name="close-remove-small" class="size-3.5" />
  </button>
);
