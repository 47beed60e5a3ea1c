import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { drawnScreenOf, hostsHomeScreen } from "../../chrome/screens";
import { readParamTracks } from "../../draw/tracks";
import { channelsOf, nearestFinishKey } from "../../scenes/rigs/finish";
import { type DeviceRig, deviceByKey, mockupRigOf } from "../../scenes/rigs/rigs";

const POSITION_TRACK_KEYS = ["posX", "posY", "posZ", "camDistance"];

/** The colour that comes nearest in another device's finishes. */
function carryFinish(from: DeviceRig, to: DeviceRig, bodyColor: unknown): string {
  const colour = String(bodyColor).toLowerCase();
  const worn = from.finishes.find(({ hex }) => hex === colour);
  const same = to.finishes.find(({ key, hex }) => key === worn?.key || hex === colour);
  // Any colour of one's own fits what can be painted.
  if (!worn && !same && !to.hasFixedFinishes && channelsOf(colour)) return colour;
  if (same) return same.hex;
  const nearest = worn && to.finishes.find(({ key }) => key === nearestFinishKey(to, worn.hex));
  const usual = to.defaultParams?.bodyColor;
  return nearest?.hex ?? (typeof usual === "string" ? usual : to.finishes[0].hex);
}

/**
 * Shows another device in the place, size and motion of the one before. `isParamReadByRig` tells which settings a device has:
 * others can't move it.
 */
export function switchMockupDevice(
  params: TemplateParams,
  key: string,
  isParamReadByRig: (field: string, params: TemplateParams) => boolean,
): TemplateParams {
  const [from, to] = [mockupRigOf(params), deviceByKey(key)];
  if (!to || to === from) return {};
  const scale = to.fitHeight / from.fitHeight;
  // A laptop that is shut and a display that stands upright are both at 0°.
  const hasLikeLid = from.lid !== undefined && from.lid.label === to.lid?.label;
  // Exposures are told beside the one that a device was tuned for.
  const tuned = (rig: DeviceRig) => Number(rig.defaultParams?.exposure ?? 0.75);
  const light = params.render === "studio" ? 1 : tuned(to) / tuned(from);
  const carried = (field: string, value: number): number => {
    if (field === "exposure") return light === 1 ? value : clamp(value * light, 0.1, 2);
    if (field !== "lidAngle") return POSITION_TRACK_KEYS.includes(field) ? value * scale : value;
    return clamp(value, to.lid?.minDeg ?? 0, to.lid?.maxDeg ?? 130);
  };
  const changed: Record<string, unknown> = {
    device: key,
    bodyColor: carryFinish(from, to, params.bodyColor),
    // Phones show the home screen that the one before did; others have none.
    homeFrame: drawnScreenOf(params) === "home" && hostsHomeScreen(key) ? "device" : undefined,
  };
  // Where there was none, nobody switched it on.
  const hasUnsetBar = params.statusBar === "auto" && params.statusBarStyle === undefined;
  if (!from.hasStatusBar && to.hasStatusBar && hasUnsetBar) changed.statusBar = "off";
  for (const field of [...POSITION_TRACK_KEYS, "lidAngle", "exposure"]) {
    const value = params[field];
    if (field === "lidAngle" && !hasLikeLid) changed[field] = undefined;
    else if (typeof value === "number") changed[field] = carried(field, value);
  }
  const tracks = readParamTracks(params);
  if (Object.keys(tracks).length) {
    // A screen that stands alone keeps the motion for when it is on a device again.
    const next = { ...params, ...changed, surface: "float" };
    changed.paramTracks = Object.fromEntries(
      Object.entries(tracks)
        .filter(
          ([field]) => (field !== "lidAngle" || hasLikeLid) && (to.chrome || isParamReadByRig(field, next)),
        )
        .map(([field, track]) => [
          field,
          track.map((entry) => ({ ...entry, value: carried(field, entry.value) })),
        ]),
    );
  }
  return changed;
}
