import { FavouriteTemplateToggle } from "@editor/templates/tile/favourite-toggle";
import { MovingPreview } from "@editor/templates/tile/moving-preview";
import { TemplateStill } from "@editor/templates/tile/still";
import { TemplateMarks } from "@editor/templates/tile/template-marks";
import { isFavouriteTemplate } from "@templates/catalogue/favourites";
import { type FeaturedTemplate, isNewTemplate, templateTileRatio } from "@templates/catalogue/listing";
import { useNearViewport } from "@ui/controls";
import { createSignal, Show } from "solid-js";
import { isPhoneBrowser } from "../root/device";
import { prefersStillness } from "./scrolling";

/** With a finger nothing rests on a tile: there the one in the middle of the window moves. */
const MIDDLE = "-45% 0px -45% 0px";

/** A template's picture, which moves while the pointer or the focus rests on it, and leads to more about it. */
export function FeaturedTemplateTile(props: {
  template: FeaturedTemplate;
  /** The Tab key stops at it; arrows lead to the others. */
  isStop: boolean;
  onOpen: () => void;
}) {
  const { template } = props;
  /** The pointer or the keyboard is at it. */
  const [isActive, setActive] = createSignal(false);
  const middle = isPhoneBrowser() && !prefersStillness() ? useNearViewport(MIDDLE) : null;
  let tile!: HTMLDivElement;
  return (
    <div
      ref={(element) => {
        tile = element;
        middle?.ref(element);
      }}
      data-template={template.key}
      class="group/card relative min-w-0"
      onPointerEnter={({ pointerType }) => setActive(pointerType === "mouse")}
      onPointerLeave={() => setActive(false)}
      onFocusIn={({ target }) => target.matches(":focus-visible") && setActive(true)}
      onFocusOut={({ relatedTarget }) => !tile.contains(relatedTarget as Node | null) && setActive(false)}
    >
      <button
        type="button"
        aria-label={`Preview template ${template.name}`}
        tabIndex={props.isStop ? 0 : -1}
        class="block w-full scroll-mt-28 rounded-lg text-left"
        onClick={() => props.onOpen()}
      >
        <span
          class="relative block overflow-hidden rounded-lg bg-muted outline-border-input group-hover/card:outline"
          style={{ "aspect-ratio": templateTileRatio(template) }}
        >
          <TemplateStill lazy template={template} class="absolute inset-0 size-full object-cover" />
          <Show when={isActive() || middle?.isNear()}>
            <MovingPreview template={template.key} width={330} />
          </Show>
        </span>
        <span class="mt-2 block truncate font-medium text-sm" title={template.name}>
          {template.name}
        </span>
      </button>
      <TemplateMarks
        isNew={isNewTemplate(template.key)}
        isStill={template.isStill}
        class="pointer-events-none top-2 right-2"
      />
      <span class="block text-muted-foreground">{template.kind}</span>
      {/* Hundreds that nobody sees would only cost time. */}
      <Show when={isActive() || isFavouriteTemplate(template.key)}>
        <FavouriteTemplateToggle
          template={template.key}
          name={template.name}
          look="overlay"
          tabIndex={props.isStop ? 0 : -1}
          class="right-2 bottom-12 size-7 rounded-md"
        />
      </Show>
    </div>
  );
}
