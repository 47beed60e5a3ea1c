/** One look for every menu, opened by a button, by a right click or inside another menu. */
export const menuLook = {
  content:
    "z-[60] max-h-[var(--kb-popper-content-available-height)] min-w-49 origin-[var(--kb-menu-content-transform-origin)] overflow-y-auto overflow-x-hidden rounded-lg border border-border bg-popover p-[3px] text-popover-foreground text-xs shadow-panel outline-none data-[closed]:animate-leave",
  item: "group/item relative flex h-7 w-full shrink-0 select-none items-center gap-1 whitespace-nowrap rounded-sm px-2 outline-none phone:h-11 data-[disabled]:pointer-events-none data-[expanded]:bg-primary data-[highlighted]:bg-primary data-[expanded]:text-primary-foreground data-[highlighted]:text-primary-foreground data-[disabled]:opacity-50 [&_svg]:pointer-events-none",
  danger: "text-destructive-text",
  separator: "-mx-[3px] my-1 h-px w-auto border-0 bg-border",
  shortcut:
    "ml-auto min-w-5 pl-5 text-right font-sans text-2xs text-muted-foreground tracking-[.04em] group-data-[expanded]/item:text-inherit group-data-[highlighted]/item:text-inherit",
  heading: "flex h-6 items-center px-2 text-muted-foreground",
};
