/*
 * Joins the fill and picture controls of a template family to the shared fill field. Values are
 * read from the current parameters, and each change is written back through the edited template. A
 * picture is stored as a single asset id, so its row makes up a whole fill for the field and keeps
 * only the id from what comes back. While no picture is chosen, a small canvas shows what the
 * template draws by itself.
 */
import type { FillControl, PictureControl } from "@templates/registry/controls";
import { readFill, writeFill } from "@templates/registry/fills";
import { ToggleSwitch } from "@ui/kit";
import { createEffect, createMemo, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { isPickerRequestedFor } from "../picker-request";
import { TemplateFillField } from "./template-fill-field";

/** A fill as a family describes it, with a switch where its part can be hidden. */
export function FillRow(props: { control: FillControl; edited: EditedTemplate }) {
  // Both are taken once, so a row belongs to one control for its lifetime. The values stay live
  // because `edited.params()` is called where they are used.
  const { control, edited } = props;
  return (
    <TemplateFillField
      label={control.label}
      value={readFill(control, edited.params())}
      onChange={(fill) => edited.applyTemplateParams(writeFill(control, edited.params(), fill))}
      imageOnly={control.imageOnly}
      frames={control.frames}
      host={edited.host}
      isRequested={isPickerRequestedFor(edited.host, control)}
      trailing={
        <Show when={control.showKey}>
          {(key) => <ShowSwitch shownBy={key()} label={control.label} edited={edited} />}
        </Show>
      }
    />
  );
}

/** A picture that stands for what the template draws itself. */
export function PictureRow(props: { control: PictureControl; edited: EditedTemplate }) {
  const { control, edited } = props;
  const assetId = () => {
    const stored = edited.params()[control.key];
    // An empty string or a value of another type counts as no picture.
    return typeof stored === "string" && stored ? stored : null;
  };
  // The colours only complete the fill and are not stored. A fill that is no picture sets the
  // parameter to undefined, which takes it away.
  return (
    <TemplateFillField
      label={control.label}
      value={{
        mode: assetId() === null ? "none" : "image",
        color: "#000000",
        color2: "#000000",
        gradient: null,
        assetId: assetId(),
      }}
      onChange={(fill) =>
        edited.applyTemplateParams({
          [control.key]: fill.mode === "image" ? (fill.assetId ?? undefined) : undefined,
        })
      }
      imageOnly
      fallbackSwatch={() => <StandardPicture control={control} edited={edited} />}
      host={edited.host}
      isRequested={isPickerRequestedFor(edited.host, control)}
      trailing={<ShowSwitch shownBy={control.showKey} label={control.label} edited={edited} />}
    />
  );
}

const STANDARD_SIDE = 16;

function StandardPicture(props: { control: PictureControl; edited: EditedTemplate }) {
  // The canvas has as many pixels as the screen needs: at a ratio of 1.5 it is 24 wide and shows
  // at 16.
  const side = Math.round(STANDARD_SIDE * devicePixelRatio);
  // As a memo, it causes a new drawing only when the answer changes, not on each edit of a
  // parameter.
  const isDark = createMemo(() => props.control.isDark?.(props.edited.params()) ?? false);
  let canvas!: HTMLCanvasElement;
  createEffect(() => {
    const context = canvas.getContext("2d")!;
    // The canvas is kept between drawings, so the former picture has to go first.
    context.clearRect(0, 0, side, side);
    props.control.drawStandard(context, side, isDark());
  });
  return <canvas ref={canvas} width={side} height={side} class="size-4" />;
}

/**
 * Only a stored `false` hides the part; a parameter that is not set counts as shown.
 */
const ShowSwitch = (props: { shownBy: string; label: string; edited: EditedTemplate }) => (
  <ToggleSwitch
    label={`Show ${props.label}`}
    hideLabel
    checked={props.edited.params()[props.shownBy] !== false}
    onChange={(shown) => props.edited.applyTemplateParams({ [props.shownBy]: shown })}
  />
);
