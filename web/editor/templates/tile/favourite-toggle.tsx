/*
 * Draws one heart button in two looks and switches the template's state on a click. Label, pressed
 * state and icon follow isFavouriteTemplate, while the toast takes its wording from what
 * toggleFavouriteTemplate returns. The pressed state also keeps the heart of a liked template
 * visible on its picture without hovering.
 */
import { isFavouriteTemplate, toggleFavouriteTemplate } from "@templates/catalogue/favourites";
import { Icon } from "@ui/icons";
import { buttonVariants, cn, toast } from "@ui/kit";

/** The heart of a template: on its picture, which belongs to a `group/card`, or as a button beside others. */
export function FavouriteTemplateToggle(props: {
  template: string;
  name: string;
  look: "button" | "overlay";
  tabIndex?: number;
  class?: string;
}) {
  const isLiked = () => isFavouriteTemplate(props.template);
  return (
    <button
      type="button"
      aria-label={isLiked() ? "Remove from favourites" : "Add to favourites"}
      aria-pressed={isLiked()}
      tabIndex={props.tabIndex}
      class={cn(
        props.look === "overlay"
          ? "absolute grid size-6 place-items-center rounded-sm bg-[#000000a6] text-white opacity-0 focus-visible:opacity-100 group-hover/card:opacity-100 aria-pressed:opacity-100"
          : buttonVariants({ variant: "secondary", size: "icon-square" }),
        props.class,
      )}
      onClick={(event) => {
        // The click ends here, or handlers on the elements around the button would run as well.
        event.stopPropagation();
        const isAdded = toggleFavouriteTemplate(props.template);
        const pop = [{ scale: 1 }, { scale: 1.25 }, { scale: 1 }];
        // Looked up after the toggle, so the pop goes to the element that stands in the button by
        // then.
        event.currentTarget.firstElementChild?.animate(pop, { duration: 180, easing: "ease-out" });
        toast.success(`“${props.name}” ${isAdded ? "added to" : "removed from"} Favourites`);
      }}
    >
      <Icon name={isLiked() ? "favorited" : "favorite"} />
    </button>
  );
}
