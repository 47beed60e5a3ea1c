import type { FillControl } from "@templates/registry/controls";
import { readFill, writeFill } from "@templates/registry/fills";
import { ToggleSwitch } from "@ui/kit";
import { Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { TemplateFillField } from "./template-fill-field";

/** A fill as a family describes it, with a switch where its part can be hidden. */
export function FillRow(props: { control: FillControl; edited: EditedTemplate }) {
  const { control, edited } = props;
  return (
    <TemplateFillField
      label={control.label}
      value={readFill(control, edited.params())}
      onChange={(fill) => edited.set(writeFill(control, edited.params(), fill))}
      imageOnly={control.imageOnly}
      frames={control.frames}
      host={edited.host}
      trailing={
        <Show when={control.showKey}>
          {(key) => (
            <ToggleSwitch
              label={`Show ${control.label}`}
              hideLabel
              checked={edited.params()[key()] !== false}
              onChange={(shown) => edited.set({ [key()]: shown })}
            />
          )}
        </Show>
      }
    />
  );
}
