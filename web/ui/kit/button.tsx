/*
 * Turns a variant and a size into class names with `buttonVariants` and puts them on three kinds
 * of button. `CloseButton` is a `Button` with other defaults, while `TooltipIconButton` styles a
 * tooltip's trigger itself. Callers' classes go last through `cn`, so they win over the built-in
 * ones that set the same property.
 */
import { cva, type VariantProps } from "class-variance-authority";
import { type ComponentProps, type JSX, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { Icon, type IconName } from "../icons/icon";
import { Tooltip, TooltipContent, TooltipTrigger } from "./tooltip";

/**
 * Hover colours appear at once and fade on leaving. The `link` compound adds `px-0` after the
 * size's `px-3`; both are in the result until `cn` drops the earlier one, so pass the result
 * through it.
 */
export const buttonVariants = cva(
  "inline-flex shrink-0 items-center justify-center whitespace-nowrap rounded-md font-normal text-xs transition-colors duration-leave hover:duration-0 disabled:pointer-events-none disabled:opacity-50 aria-invalid:outline aria-invalid:outline-destructive-text [&_svg]:pointer-events-none [&_svg]:shrink-0",
  {
    variants: {
      variant: {
        default:
          "bg-primary text-primary-foreground hover:bg-primary-hover active:bg-primary-pressed data-[expanded]:bg-primary-hover",
        secondary:
          "bg-secondary text-secondary-foreground hover:bg-secondary-hover active:bg-secondary-pressed data-[expanded]:bg-secondary-hover",
        on: "bg-tertiary text-tertiary-foreground hover:bg-tertiary-hover active:bg-tertiary-pressed data-[expanded]:bg-tertiary-hover",
        ghost: "bg-transparent hover:bg-accent active:bg-muted data-[expanded]:bg-accent",
        link: "bg-transparent text-muted-foreground hover:text-foreground active:text-foreground data-[expanded]:text-foreground",
        destructive:
          "bg-destructive text-destructive-foreground hover:bg-destructive-hover active:bg-destructive-pressed data-[expanded]:bg-destructive-hover",
        outline:
          "border border-border-input bg-transparent text-foreground hover:bg-input active:bg-muted data-[expanded]:bg-input",
      },
      size: {
        default: "h-7 px-3 phone:h-11 phone:px-4",
        small: "h-5 rounded-sm px-2 text-2xs phone:h-9",
        icon: "h-7 w-6 phone:size-11",
        "icon-square": "size-7 phone:size-11",
        "icon-select": "h-7 w-4 phone:h-11 phone:w-9",
      },
    },
    compoundVariants: [{ variant: "link", size: "default", class: "px-0 phone:px-0" }],
    defaultVariants: { variant: "default", size: "default" },
  },
);

export type ButtonVariants = VariantProps<typeof buttonVariants>;

/**
 * `type` stands before the spread: a button in a form doesn't submit it unless the caller asks for
 * that with `type="submit"`.
 */
export function Button(props: ComponentProps<"button"> & ButtonVariants) {
  const [own, rest] = splitProps(props, ["variant", "size", "class"]);
  return (
    <button
      type="button"
      data-slot="button"
      {...rest}
      class={cn(buttonVariants({ variant: own.variant, size: own.size }), own.class)}
    />
  );
}

/** The way out of a panel, at the end of its title bar. */
export function CloseButton(props: ComponentProps<"button">) {
  // The spread lets a caller replace the label, variant and size, but `class` is merged after it,
  // so positioning the button doesn't cost it its muted colour.
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label="Close"
      {...props}
      class={cn("text-muted-foreground hover:text-foreground", props.class)}
    >
      <Icon name="close-remove" />
    </Button>
  );
}

/** A quiet icon button that says what it does to the eye (tooltip) and to a screen reader. */
export function TooltipIconButton(
  props: Omit<ComponentProps<"button">, "children"> & {
    /**
     * A string is looked up as an icon name; an element is shown as it is, and `iconClass` has no
     * effect on it.
     */
    icon: IconName | JSX.Element;
    label: string;
    /**
     * Leave it out for a plain action: `false` still announces a toggle, one that is off. Without
     * a `variant`, `true` picks the "on" look; with one, the look stays and only `aria-pressed`
     * changes.
     */
    pressed?: boolean;
    shortcut?: string;
    variant?: ButtonVariants["variant"];
    size?: ButtonVariants["size"];
    iconClass?: string;
  },
) {
  // `splitProps` keeps the props reactive, where destructuring would read them once. An
  // `aria-label` left in `rest` replaces the spoken name, while the tooltip still shows `label`.
  const [own, rest] = splitProps(props, [
    "icon",
    "label",
    "pressed",
    "shortcut",
    "variant",
    "size",
    "class",
    "iconClass",
  ]);
  return (
    <Tooltip>
      <TooltipTrigger
        type="button"
        data-slot="button"
        aria-label={own.label}
        aria-pressed={own.pressed}
        {...(rest as object)}
        class={cn(
          buttonVariants({
            variant: own.variant ?? (own.pressed ? "on" : "ghost"),
            size: own.size ?? "icon",
          }),
          !own.variant && !own.pressed && "text-muted-foreground hover:text-foreground",
          own.class,
        )}
      >
        {typeof own.icon === "string" ? <Icon name={own.icon as IconName} class={own.iconClass} /> : own.icon}
      </TooltipTrigger>
      <TooltipContent shortcut={own.shortcut}>{own.label}</TooltipContent>
    </Tooltip>
  );
}
