/*
 * Tells the publisher which fonts others will lack and where they are used, or that none are
 * missing, or that the check failed.
 */
import { For, Show } from "solid-js";
import type { MissingFont } from "./fonts";

/**
 * Further scenes are only counted, to keep each line short.
 */
const SCENES_NAMED = 3;

export const missingFontsText = (count: number): string =>
  count === 1 ? "1 font people won’t have" : `${count} fonts people won’t have`;

/** Which fonts people will miss who use the template. */
export function FontCheck(props: { fonts: readonly MissingFont[] | "failed" }) {
  // A failed check becomes an empty list and so reaches the fallback, which must ask for "failed"
  // again to avoid promising that all fonts load.
  const missing = () => (props.fonts === "failed" ? [] : props.fonts);
  const placesOf = ({ layers, scenes }: MissingFont) => {
    // Five scenes give three names and "+2". With three or fewer this is zero or negative and no
    // count is shown; without any named scene, only the layers are.
    const more = scenes.length - SCENES_NAMED;
    const named = scenes.slice(0, SCENES_NAMED).join(", ");
    return ` | ${layers} ${layers === 1 ? "layer" : "layers"}${named && ` | ${named}`}${more > 0 ? ` +${more}` : ""}`;
  };
  return (
    <Show
      when={missing().length}
      fallback={
        <p class="text-muted-foreground">
          {props.fonts === "failed"
            ? "Couldn’t check the fonts, so some may not reach people using this template."
            : "All fonts will load for people using this template."}
        </p>
      }
    >
      <section class="grid gap-1 rounded-md bg-muted p-3 text-muted-foreground">
        <h3 class="font-medium text-foreground">{missingFontsText(missing().length)}</h3>
        <ul>
          <For each={missing()}>
            {(font) => (
              <li>
                <span class="text-foreground">{font.family}</span>
                {placesOf(font)}
              </li>
            )}
          </For>
        </ul>
        <p>
          These are only installed on this computer, so they’ll show in another font. Switch them to a bundled
          or Google font before publishing.
        </p>
      </section>
    </Show>
  );
}
