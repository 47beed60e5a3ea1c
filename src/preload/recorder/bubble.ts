/*
 * Shows the live picture of one camera in the page's video element. A state on the wire names the
 * camera, and a changed one makes `show` stop the old stream, choose a device and open it, while
 * `data-state` goes from opening to live or error. Opening takes time, so a newer call overtakes
 * an older one through the `attempts` counter.
 */
import { RECORDER_BUBBLE_WIRE } from "@contracts/recorder-overlay";
import type { BridgeGround } from "../../ground";

interface WantedCamera {
  deviceId: string;
  label: string;
}

/** By its name first: each page knows a device by another number. */
export function pickCamera(
  devices: readonly Pick<MediaDeviceInfo, "kind" | "deviceId" | "label">[],
  { deviceId, label }: WantedCamera,
): string | null {
  // Browsers may list devices with a blank id until access is granted, and those can't be asked
  // for.
  const cameras = devices.filter((device) => device.kind === "videoinput" && device.deviceId);
  const found =
    (label && cameras.find((camera) => camera.label === label)) ||
    cameras.find((camera) => camera.deviceId === deviceId) ||
    (cameras.length === 1 ? cameras[0] : undefined);
  return found?.deviceId ?? null;
}

/** Runs as a text beside the document, so it may use nothing but its arguments. */
function bubble(ground: BridgeGround, wire: typeof RECORDER_BUBBLE_WIRE, pick: typeof pickCamera) {
  let wanted: WantedCamera | null = null;
  let stream: MediaStream | null = null;
  let attempts = 0;
  const setState = (state: "opening" | "live" | "error") => {
    document.documentElement.dataset.state = state;
  };

  const show = async () => {
    if (!wanted || document.readyState === "loading") return;
    // This call's number; after each wait it is compared with `attempts` to see whether a newer
    // call has begun.
    const own = ++attempts;
    for (const track of stream?.getTracks() ?? []) track.stop();
    stream = null;
    setState("opening");
    const video = document.getElementById("video") as HTMLVideoElement;
    try {
      const deviceId = pick(await navigator.mediaDevices.enumerateDevices(), wanted);
      if (!deviceId || own !== attempts) throw new Error("That camera is not here.");
      const opened = await navigator.mediaDevices.getUserMedia({
        video: {
          deviceId: { exact: deviceId },
          width: { ideal: 1920 },
          height: { ideal: 1080 },
          frameRate: { ideal: 30 },
        },
      });
      // A stream that arrives too late must be stopped here, as nothing else holds it and the
      // camera would stay on.
      if (own !== attempts) {
        for (const track of opened.getTracks()) track.stop();
        return;
      }
      stream = opened;
      // Fires when the device goes away, not on our own `stop()`.
      opened.getVideoTracks()[0]!.addEventListener("ended", () => stream === opened && setState("error"));
      video.srcObject = opened;
      await video.play().catch(() => {});
      if (own === attempts) setState("live");
    } catch {
      if (own === attempts) setState("error");
    }
  };

  ground.on(wire.state, (told) => {
    const next = told as WantedCamera;
    // The same camera told again doesn't restart the stream.
    if (wanted && next.deviceId === wanted.deviceId && next.label === wanted.label) return;
    wanted = next;
    void show();
  });
  addEventListener("DOMContentLoaded", () => void show());
  addEventListener("pointerdown", ({ button }) => button === 0 && ground.drag());
}

export const BUBBLE_SCRIPT = `(ground) => (${bubble})(ground, ${JSON.stringify(RECORDER_BUBBLE_WIRE)}, ${pickCamera})`;
