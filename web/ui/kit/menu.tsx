/*
 * Dresses two families of Kobalte menus, those at the pointer and those of a button, in the same
 * classes from `menuLook`. Each root holds the focus keeper while its menu is open and passes the
 * news on to the caller's own handler. The panels are drawn in portals, whose element goes to
 * `keepReadable`. Plain pieces are made by `part`; those that need more markup or a handler are
 * written out. The pieces find one another by Kobalte's context, so an item belongs inside the
 * content and root of its own family.
 */
import * as Context from "@kobalte/core/context-menu";
import * as Dropdown from "@kobalte/core/dropdown-menu";
import { useMenuContext } from "@kobalte/core/menu";
import { type ComponentProps, createEffect, type JSX, onCleanup, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { Icon } from "../icons/icon";
import { Button } from "./button";
import { holdFocusKeeper } from "./focus";
import { menuLook } from "./menu-look";
import { part } from "./part";
import { keepReadable } from "./top-layer";

/**
 * Takes the focus keeper while something is open. The keys belong to the editor again as soon as it closes: one that
 * is pressed before a busy page gets to anything else must not be lost.
 */
function createOpenHold() {
  // Undefined means that nothing is held, so one menu has one hold at most.
  let release: ReturnType<typeof holdFocusKeeper> | undefined;
  // May be called at any time and more than once: the second call finds nothing to release.
  const letGo = () => {
    release?.("a turn later");
    release = undefined;
  };
  // A menu that is taken off the page while open may never report its closing, and the keeper
  // would stay held.
  onCleanup(letGo);
  return (open: boolean) => {
    // Opening may be reported twice. A second hold would overwrite the first release, which nobody
    // could call any more.
    if (open) release ??= holdFocusKeeper();
    else letGo();
  };
}

/**
 * The text gives way and is cut short, so the arrow keeps its place at the end. The arrow takes
 * the row's colour through the `group/item` class in `menuLook.item`, and wouldn't without it.
 */
const subTriggerRow = (children: JSX.Element) => (
  <>
    <span class="min-w-0 flex-1 truncate">{children}</span>
    <Icon
      name="chevron-right"
      class="-mr-1.5 text-muted-foreground group-data-[expanded]/item:text-inherit group-data-[highlighted]/item:text-inherit"
    />
  </>
);

// ── Menus at the pointer ────────────────────────────────────────────────────

export function ContextMenu(props: Context.ContextMenuRootProps) {
  const [own, rest] = splitProps(props, ["onOpenChange"]);
  const hold = createOpenHold();
  return (
    <Context.Root
      data-slot="context-menu"
      {...rest}
      onOpenChange={(open) => {
        // The hold changes first, so the caller's handler already runs under the new state.
        hold(open);
        own.onOpenChange?.(open);
      }}
    />
  );
}

/**
 * The text menu looks for this slot name to leave a right click to the row, so the name can't
 * change here alone.
 */
export const ContextMenuTrigger = part(Context.Trigger, "context-menu-trigger", "");

/** Opens the menu around it for those who have no right button, or don't know of it. */
export function ContextMenuButton(props: Pick<ComponentProps<typeof Button>, "aria-label" | "class">) {
  // Both contexts come from the root, so the button must stand inside a `ContextMenu`.
  const menu = useMenuContext();
  const { setAnchorRect } = Context.useContextMenuContext();
  return (
    <Button
      variant="secondary"
      size="icon"
      aria-haspopup="menu"
      aria-expanded={menu.isOpen()}
      {...props}
      onClick={(event) => {
        // The button toggles. It returns before the anchor is touched, so a closing menu doesn't
        // jump.
        if (menu.isOpen()) return menu.close();
        const { left, bottom } = event.currentTarget.getBoundingClientRect();
        // A right click would set the anchor at the pointer; here it is a point under the button's
        // left corner. A button with left 100 and bottom 40 gives x 100, y 44. It is set before
        // opening, or the menu would appear at its former anchor.
        setAnchorRect({ x: left, y: bottom + 4 });
        menu.open(true);
      }}
    >
      <Icon name="more-three-dots" />
    </Button>
  );
}

/**
 * `class` comes after the spread so that the caller's classes are joined to ours instead of
 * replacing them. The slot name comes before it and can be overridden.
 */
export function ContextMenuContent(props: ComponentProps<typeof Context.Content<"div">>) {
  return (
    <Context.Portal ref={keepReadable as never}>
      <Context.Content
        data-slot="context-menu-content"
        {...props}
        class={cn(menuLook.content, props.class)}
      />
    </Context.Portal>
  );
}

/**
 * Added to the items of both families. It only chooses a class, so each `part` call names it as
 * its own and keeps it from Kobalte.
 */
type Danger = {
  /** Written in the colour of deletion. */
  danger?: boolean;
};

/**
 * `part` answers the type of its base, so the cast is what lets callers write `danger`. The
 * classes are a function because they depend on it.
 */
export const ContextMenuItem = part(
  Context.Item as <T extends "div">(props: ComponentProps<typeof Context.Item<T>> & Danger) => JSX.Element,
  "context-menu-item",
  (props) => cn(menuLook.item, props.danger ? menuLook.danger : undefined),
  ["danger"],
);
export const ContextMenuSeparator = part(Context.Separator, "context-menu-separator", menuLook.separator);

/**
 * Only shows the keys; pressing them has to be handled elsewhere.
 */
export function ContextMenuShortcut(props: ComponentProps<"span">) {
  return <span data-slot="context-menu-shortcut" {...props} class={cn(menuLook.shortcut, props.class)} />;
}

/** Edge to edge with the menu it opens from, its first item level with the one that opened it. */
const beside = { gutter: 4, shift: -4 };

/**
 * The panel has a border of 1px and a padding of 3px, which `beside` makes up for. With the
 * opening item's top at 100, a shift of -4 puts the panel at 96 and its first item at 96 + 1 + 3 =
 * 100. The gutter of 4 likewise spans the parent's own padding and border. Change these numbers
 * together with `menuLook.content`.
 */
export function ContextMenuSub(props: Context.ContextMenuSubProps) {
  return <Context.Sub data-slot="context-menu-sub" {...beside} {...props} />;
}

export function ContextMenuSubTrigger(
  props: ComponentProps<typeof Context.SubTrigger<"div">> & { inset?: boolean },
) {
  // `inset` is our own property: it is taken out here and turned into an attribute and a wider
  // left padding.
  const [own, rest] = splitProps(props, ["class", "children", "inset"]);
  return (
    <Context.SubTrigger
      data-slot="context-menu-sub-trigger"
      data-inset={own.inset ? "" : undefined}
      {...rest}
      class={cn(menuLook.item, own.inset && "pl-7", own.class)}
    >
      {subTriggerRow(own.children)}
    </Context.SubTrigger>
  );
}

/**
 * Needs a portal of its own: the parent panel hides what overflows it sideways and would cut the
 * submenu off.
 */
export function ContextMenuSubContent(props: ComponentProps<typeof Context.SubContent<"div">>) {
  return (
    <Context.Portal ref={keepReadable as never}>
      <Context.SubContent
        data-slot="context-menu-sub-content"
        {...props}
        class={cn(menuLook.content, props.class)}
      />
    </Context.Portal>
  );
}

// ── Menus of a button ───────────────────────────────────────────────────────

export function DropdownMenu(props: Dropdown.DropdownMenuRootProps) {
  const [own, rest] = splitProps(props, ["onOpenChange"]);
  // The hold is released by two paths, the handler below and the effect. A menu that keeps its own
  // state has `open` undefined, which isn't `false`, so the effect leaves it alone. When both
  // paths run, the second does nothing.
  const hold = createOpenHold();
  // Whoever decides about `open` may close the menu without its knowing.
  createEffect(() => props.open === false && hold(false));
  return (
    <Dropdown.Root
      gutter={4}
      placement="bottom-start"
      {...rest}
      onOpenChange={(open) => {
        hold(open);
        own.onOpenChange?.(open);
      }}
    />
  );
}

export const DropdownMenuTrigger = part(Dropdown.Trigger, "dropdown-menu-trigger", "");
/**
 * `DropdownMenuContent` brings its own portal and needs no other around it.
 */
export const DropdownMenuPortal = Dropdown.Portal;

/** Keeps a menu that has closed from giving the focus back to its button. */
function keepFocusGone(event: Event): void {
  // The event comes from the menu's panel, whose `aria-labelledby` names the button. Without such
  // a button there is nothing to hold back.
  if (!(event.target instanceof HTMLElement)) return;
  const trigger = document.getElementById(event.target.getAttribute("aria-labelledby") ?? "");
  // A button that is already inert was made so by someone else, and the microtask below would
  // wrongly wake it.
  if (!trigger || trigger.inert) return;
  // An inert element can't take the focus, so a call to focus it does nothing.
  trigger.inert = true;
  // Runs once the present code is done: late enough for a focus call that follows the handler in
  // the same turn to fail, early enough that the button works for the next press.
  queueMicrotask(() => (trigger.inert = false));
}

export function DropdownMenuContent(props: ComponentProps<typeof Dropdown.Content<"div">>) {
  return (
    <Dropdown.Portal ref={keepReadable as never}>
      <Dropdown.Content
        data-slot="dropdown-menu-content"
        {...props}
        onCloseAutoFocus={(event) => {
          // Who has gone on to a field while the menu faded, for which the event comes cancelled, keeps typing there.
          const isGone = event.defaultPrevented;
          // Both readings come before the caller's handler, which may itself cancel the event or
          // move the focus.
          const focused = document.activeElement;
          // Our handler stands after the spread and replaces the caller's, so that one must be
          // called from here.
          props.onCloseAutoFocus?.(event);
          // If the caller's handler focuses a name field, the focused element differs from the one
          // before, and the button is kept from taking it back. If nothing moved and the event
          // came uncancelled, the focus returns as usual.
          if (isGone || document.activeElement !== focused) keepFocusGone(event);
        }}
        class={cn(menuLook.content, props.class)}
      />
    </Dropdown.Portal>
  );
}

export const DropdownMenuItem = part(
  Dropdown.Item as <T extends "div">(props: ComponentProps<typeof Dropdown.Item<T>> & Danger) => JSX.Element,
  "dropdown-menu-item",
  (props) => cn(menuLook.item, props.danger ? menuLook.danger : undefined),
  ["danger"],
);
export const DropdownMenuSeparator = part(Dropdown.Separator, "dropdown-menu-separator", menuLook.separator);
export const DropdownMenuGroup = Dropdown.Group;
/**
 * Must stand inside a `DropdownMenuGroup`, which it gives its name to.
 */
export const MenuGroupLabel = part(Dropdown.GroupLabel, "dropdown-menu-label", menuLook.heading);
/** Says in a menu why a list of it is empty. */
export const MenuEmptyItem = (props: { children: JSX.Element }) => (
  <DropdownMenuItem disabled>{props.children}</DropdownMenuItem>
);
/**
 * Holds the one chosen value, against which each radio item compares its own.
 */
export const DropdownMenuRadioGroup = Dropdown.RadioGroup;

export function DropdownMenuShortcut(props: ComponentProps<"span">) {
  return <span data-slot="dropdown-menu-shortcut" {...props} class={cn(menuLook.shortcut, props.class)} />;
}

export function DropdownMenuSub(props: Dropdown.DropdownMenuSubProps) {
  return <Dropdown.Sub {...beside} {...props} />;
}

/** `inset` lines the text up with items that carry a mark. */
export function DropdownMenuSubTrigger(
  props: ComponentProps<typeof Dropdown.SubTrigger<"div">> & { inset?: boolean },
) {
  const [own, rest] = splitProps(props, ["class", "children", "inset"]);
  return (
    <Dropdown.SubTrigger
      data-slot="dropdown-menu-sub-trigger"
      data-inset={own.inset ? "" : undefined}
      {...rest}
      class={cn(menuLook.item, own.inset && "pl-7", own.class)}
    >
      {subTriggerRow(own.children)}
    </Dropdown.SubTrigger>
  );
}

export function DropdownMenuSubContent(props: ComponentProps<typeof Dropdown.SubContent<"div">>) {
  return (
    <Dropdown.Portal ref={keepReadable as never}>
      <Dropdown.SubContent
        data-slot="dropdown-menu-sub-content"
        {...props}
        class={cn(menuLook.content, props.class)}
      />
    </Dropdown.Portal>
  );
}

/**
 * Serves checkbox and radio items alike, as the indicator reads the state of the item around it.
 * It shows only while that is checked; being placed absolutely in the row's left padding, it
 * doesn't move the text when it comes or goes.
 */
const ChosenMark = () => (
  <Dropdown.ItemIndicator class="absolute left-0.5 flex">
    <Icon name="confirm-check" class="text-muted-foreground group-data-[highlighted]/item:text-inherit" />
  </Dropdown.ItemIndicator>
);

export function DropdownMenuCheckboxItem(props: ComponentProps<typeof Dropdown.CheckboxItem<"div">>) {
  const [own, rest] = splitProps(props, ["class", "children"]);
  return (
    <Dropdown.CheckboxItem
      data-slot="dropdown-menu-checkbox-item"
      {...rest}
      class={cn(menuLook.item, "pl-7", own.class)}
    >
      <ChosenMark />
      {own.children}
    </Dropdown.CheckboxItem>
  );
}

export function DropdownMenuRadioItem(props: ComponentProps<typeof Dropdown.RadioItem<string>>) {
  // The children are taken out to put the mark before them. Icons among them get one size here,
  // unless they carry a `size-` class of their own.
  const [own, rest] = splitProps(props, ["class", "children"]);
  return (
    <Dropdown.RadioItem
      data-slot="dropdown-menu-radio-item"
      {...rest}
      class={cn(menuLook.item, "pl-7 [&_svg:not([class*='size-'])]:size-4", own.class)}
    >
      <ChosenMark />
      {own.children}
    </Dropdown.RadioItem>
  );
}
