/*
 * Opens one painter that stands for two kinds: a flat drawn screen, or a device seen in space.
 * Every call goes through painterOf, which picks the kind from the parameters and swaps the
 * painter when the kind changes. For a device, a drawn screen may first be painted into a picture,
 * which then takes the place of the slot pictures.
 */
import type { TemplateParams } from "@document/world/templates";
import { createHostedScreen, openChrome, whenScreensReady } from "../../chrome";
import { drawnScreenOf } from "../../chrome/screens";
import { sizeOfSlotPicture } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { stillAddress, type TemplatePreset } from "../../registry/family";
import { acquireDeviceView } from "../../scenes/devices";
import { mockupRigOf } from "../../scenes/rigs/rigs";

const isFlatScreen = (params: TemplateParams) => mockupRigOf(params).chrome !== undefined;

/** The still of the preset that a template was made from, as long as that shows the same device. */
const stillOf = (preset: TemplatePreset | null | undefined, { device }: TemplateParams): string | null =>
  preset && preset.params.device === device ? stillAddress(preset.slug) : null;

const openMockup: OpenPainter = (host) => {
  let painter: TemplatePainter | null = null;
  // Tells the kind of the present painter and means nothing while there is none, which is why
  // painterOf checks the painter first.
  let isFlat = false;
  const screen = createHostedScreen((asset) => host.picture?.(asset) ?? null);
  const painterOf = (params: TemplateParams) => {
    const wanted = isFlatScreen(params);
    if (!painter || wanted !== isFlat) {
      // The old painter is released before its successor is opened, so the two are never held at
      // once.
      painter?.release?.();
      isFlat = wanted;
      painter = wanted
        ? openChrome(host)
        : acquireDeviceView(host, (shown) => stillOf(host.preset?.(), shown));
    }
    return painter;
  };
  return {
    isOverlay: (params) => painterOf(params).isOverlay?.(params) ?? false,
    loadAhead: (params) => painterOf(params).loadAhead?.(params),
    prepare(params, time) {
      const own = painterOf(params).prepare?.(params, time) ?? null;
      // Reads isFlat, so it has to come after painterOf in the line above. Only offline rendering
      // waits for the drawn screens.
      const drawn = !isFlat && drawnScreenOf(params) && host.mode === "offline" ? whenScreensReady() : null;
      return drawn ? Promise.all([own, drawn]) : own;
    },
    draw(context, frame, pictures) {
      const own = painterOf(frame.params);
      const shown = isFlat ? null : screen(frame, pictures);
      if (!shown) return own.draw(context, frame, pictures);
      // The device painter gets exactly one picture, so the slots are cut down to one size to
      // match it.
      return own.draw(context, { ...frame, slots: [sizeOfSlotPicture(shown)] }, [shown]);
    },
    // The present painter is enough, as painterOf has released each earlier one.
    release: () => painter?.release?.(),
  };
};

/** Shows a device in space, one of the screens that are drawn flat, or such a screen on a device. */
export const open = Object.assign(openMockup, {
  isInSpace: (params: TemplateParams) => !isFlatScreen(params),
});
