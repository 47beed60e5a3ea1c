/*
 * Draws a template as a card that is one large button, with its cover, a badge for drafts and a
 * caption. The card leaves opening to its owner through onOpen, and the cover is a component of
 * its own so that the template dialog can show it too.
 */
import type { ProjectTemplate } from "@contracts/project-templates";
import { APP_IDENTITY } from "@ground/settings";
import { Icon } from "@ui/icons";
import { Show } from "solid-js";
import { CardCaption, pictureClass } from "../../projects/card";

/**
 * A null or empty address gives the project icon. The image has an empty alt because it is
 * decoration: the card's button carries the title in its label.
 */
export function TemplateCover(props: { cover: string | null; class?: string }) {
  return (
    <Show when={props.cover} fallback={<Icon name="project" class="opacity-50" />}>
      {(address) => <img src={address()} alt="" loading="lazy" class="size-full object-cover" />}
    </Show>
  );
}

export const TemplateCard = (props: { template: ProjectTemplate; onOpen: () => void }) => (
  <button
    type="button"
    aria-label={`Open template ${props.template.title}`}
    class="group/card min-w-0 rounded-lg text-left"
    onClick={() => props.onOpen()}
  >
    <span class={`relative ${pictureClass} group-hover/card:outline group-hover/card:outline-border-input`}>
      <TemplateCover cover={props.template.cover} />
      <Show when={props.template.status === "draft"}>
        <span class="absolute top-2 right-2 rounded-xs bg-secondary px-1.5 text-2xs text-secondary-foreground leading-4">
          Draft
        </span>
      </Show>
    </span>
    <CardCaption title={props.template.title} subtitle={APP_IDENTITY.name} />
  </button>
);
