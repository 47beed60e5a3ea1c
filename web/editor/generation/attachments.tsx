import { MAX_IMAGE_REFERENCES } from "@ai/generation";
import { MediaTile } from "@library/tiles";
import { RemoveBadge, useEngine } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { TooltipIconButton } from "@ui/kit";
import { For, Match, Show, Switch } from "solid-js";
import { pickPictures } from "./references";
import type { FrameField, PromptRequest } from "./request";

/** The pictures that go along with the words, for the models that take any. */
export function PromptAttachments(props: { request: PromptRequest }) {
  const { world } = useEngine();
  const { request } = props;
  const FramePicture = (own: { field: FrameField; label: string }) => (
    <Show
      when={request.frame(own.field)}
      fallback={
        <AttachmentAddButton
          icon="image"
          label={own.label}
          onClick={() => void request.chooseFrame(own.field)}
        />
      }
    >
      {(id) => (
        <AttachmentThumb id={id()} width={112} onRemove={() => request.removeFrame(own.field, id())} />
      )}
    </Show>
  );
  return (
    <Switch>
      <Match when={request.takesReferences()}>
        <div class="flex gap-2 overflow-x-auto">
          <For each={request.references()}>
            {(id) => <AttachmentThumb id={id} width={64} onRemove={() => request.removeReference(id)} />}
          </For>
          <Show when={request.references().length < MAX_IMAGE_REFERENCES}>
            <AttachmentAddButton
              icon="attachment"
              label="Image references"
              onClick={() => void pickPictures(world, true).then(request.addPictures)}
            />
          </Show>
        </div>
      </Match>
      <Match when={request.takesFrames()}>
        <div class="flex items-center gap-2">
          <FramePicture field="startFrameImageId" label="Start frame" />
          <Show when={request.takesEnd()}>
            <TooltipIconButton icon="switch-flip" label="Swap frames" onClick={request.swapFrames} />
            <FramePicture field="endFrameImageId" label="End frame" />
          </Show>
        </div>
      </Match>
    </Switch>
  );
}

function AttachmentThumb(props: { id: string; width: number; onRemove: () => void }) {
  const { world } = useEngine();
  return (
    <Show when={world.assets.get(props.id)}>
      {(asset) => (
        <span class="group/tile relative h-16 shrink-0" style={{ width: `${props.width}px` }}>
          <MediaTile asset={asset()} class="rounded-md bg-canvas" />
          <RemoveBadge label={`Remove ${asset().name}`} onClick={() => props.onRemove()} />
        </span>
      )}
    </Show>
  );
}

const AttachmentAddButton = (props: { icon: IconName; label: string; onClick: () => void }) => (
  <button
    type="button"
    class="flex h-16 items-center gap-1 rounded-md border border-dashed px-3 text-muted-foreground hover:text-foreground"
    onClick={() => props.onClick()}
  >
    <Icon name={props.icon} />
    {props.label}
  </button>
);
