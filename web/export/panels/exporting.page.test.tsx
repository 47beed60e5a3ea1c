/*
 * Runs the export menu and its controller in a real browser page, with a fresh world for each
 * test. The engine is a pair of mocks, so a frame loop started before each test refreshes times
 * and live readers in its place. Tests that write films replace the browser's file pickers with
 * handles from the origin's private file system and then look at what is left in that folder.
 * Exports start either from the menu or from a window event, and the outcome is read from the
 * page, the files and the mocks. The last tests need no clicks and ask the functions behind the
 * menu directly.
 */
import "@ui/theme/theme.css";
import { isSceneStatic } from "@canvas/offline";
import { addAsset, addClip, addScene, createStage, type Stage } from "@canvas/offline/testing";
import { flushLiveReaders } from "@document/live";
import { refreshLocalTimes } from "@document/time";
import { attachComponent, selectOnly, setComponent } from "@document/world/core";
import { ExportProvider } from "@export/controller";
import { configForDevice, readExportSettings, setFrameExportSettings } from "@export/settings";
import { addShaderPaint, defaultEffectParams, getEffectByKey, writeEffectParams } from "@picture/effects";
import { MemoryRouter, Route } from "@solidjs/router";
import { Toaster, toast } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { getEncodableVideoCodecs } from "mediabunny";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { workAreaNote } from "../controller/work-area-note";
import { ExportMenu } from "./export-menu";
import { shaderExportNote } from "./shader-note";
import { exportMenuStateFor, exportSubjectFrom } from "./subject";

type World = Stage["world"];
let world: World;
let shown: ReturnType<typeof show>;
let request = 0;
const engine = { start: vi.fn(), stop: vi.fn() };
let folder: FileSystemDirectoryHandle;

// The order counts: the world and the folder must be there before the frame loop and the page use
// them.
beforeEach(async () => {
  ({ world } = await createStage());
  Object.assign(world, { audio: { state: "suspended" } });
  const root = await navigator.storage.getDirectory();
  // This file system outlives a test, so films of the one before would still be there. Removing a
  // folder that doesn't exist rejects, which is fine on the first run.
  await root.removeEntry("films", { recursive: true }).catch(() => {});
  folder = await root.getDirectoryHandle("films", { create: true });
  // Times come first, so that readers flushed in the same frame see the new ones. The id is
  // renewed each time, as cancelling needs the latest.
  const frame = () => {
    refreshLocalTimes(world);
    flushLiveReaders(world);
    request = requestAnimationFrame(frame);
  };
  frame();
  // The Toaster belongs to the page because several tests read their result from a toast, or check
  // that there is none.
  shown = show(() => (
    <ThemePreferenceProvider>
      <MemoryRouter>
        <Route
          path="*"
          component={() => (
            <ExportProvider engine={{ world, ...engine }}>
              <ExportMenu />
            </ExportProvider>
          )}
        />
      </MemoryRouter>
      <Toaster />
    </ThemePreferenceProvider>
  ));
});
// The loop has to end here, or it would go on refreshing the old world during the next test.
// Clearing the mocks sets the call counts of the shared engine back to zero, and clearing the
// storage forgets the image settings and modes the menu has saved.
afterEach(() => {
  cancelAnimationFrame(request);
  toast.dismiss();
  shown.dispose();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  localStorage.clear();
});

/** A small scene with something in it that lasts `frames`. */
function film(frames: number): number {
  const scene = addScene(world, { width: 64, height: 36, fill: 0xffffff });
  // With 0 the scene gets no clip and stays empty, which the batch test uses for its failure.
  if (frames) addClip(world, scene, { width: 20, height: 20, fill: 0xff0000 }, 0, frames);
  // Without sound, a film needs no audio encoder on the machine that runs the tests.
  setFrameExportSettings(world, scene, { audioEnabled: false });
  return scene;
}
const textOf = async (name: string) => (await (await folder.getFileHandle(name)).getFile()).text();
/**
 * The text reaches the file only with close(); until then a reader would find the old content.
 */
async function write(name: string, text: string) {
  const writable = await (await folder.getFileHandle(name, { create: true })).createWritable();
  await writable.write(text);
  await writable.close();
}

test("a batch keeps what is in the folder, goes on after a failure and tells how it went", async () => {
  // Takes the very name the second film would get, so the batch has to find another.
  await write("Scene 2.mp4", "old");
  const scenes = [film(0), film(5)];
  // An end of 0 leaves the first scene without length, so its export fails while the second still
  // has 5 frames to film.
  world.components.Computed.end[scenes[0]!] = 0;
  vi.stubGlobal("showDirectoryPicker", async () => folder);
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Selecting one scene clears what was selected before; the loop then adds the others, as
  // selectOnly takes a single entity.
  selectOnly(world, scenes[0]!);
  for (const scene of scenes) attachComponent(world, scene, world.components.Selected);
  await userEvent.click(page.getByRole("button", { name: "Export" }));
  // Chosen outright, because the menu picks the mode by whether the scenes stand still.
  await userEvent.click(page.getByRole("button", { name: "Video" }));
  // The button that opened the menu is called Export as well, so the search is limited to the
  // dialog.
  await userEvent.click(page.getByLabelText("Export 2 scenes").getByRole("button", { name: "Export" }));

  await expect.element(page.getByText("1 file in films | 1 failed")).toBeVisible();
  await expect.element(page.getByText("1 of 2 exported")).toBeVisible();
  const names: string[] = [];
  for await (const name of folder.keys()) names.push(name);
  // The folder promises no order, hence the sort. The hyphen comes before the full stop, so "Scene
  // 2-2.mp4" stands first. The failed scene has left no file.
  expect(names.sort()).toEqual(["Scene 2-2.mp4", "Scene 2.mp4"]);
  expect(await textOf("Scene 2.mp4")).toBe("old");
});

test("a batch that is cancelled at once leaves no film", async () => {
  const scenes = [film(5), film(5)];
  vi.stubGlobal("showDirectoryPicker", async () => folder);
  selectOnly(world, scenes[0]!);
  for (const scene of scenes) attachComponent(world, scene, world.components.Selected);
  await userEvent.click(page.getByRole("button", { name: "Export" }));
  await userEvent.click(page.getByRole("button", { name: "Video" }));
  await userEvent.click(page.getByLabelText("Export 2 scenes").getByRole("button", { name: "Export" }));
  const find = () => document.querySelector<HTMLElement>("[aria-label='Cancel export']");
  // Looks every millisecond and clicks the element directly, to cancel as early as a person
  // possibly could.
  await vi.waitUntil(find, { interval: 1 });
  find()!.click();
  await vi.waitUntil(() => !find(), { timeout: 1000 });
  const names: string[] = [];
  for await (const name of folder.keys()) names.push(name);
  // Not even an empty file may stay behind for a film that was never finished.
  expect(names).toEqual([]);
});

test("a cancelled export leaves the old file, wakes the editor and says nothing", async () => {
  await write("Scene 1.mp4", "old");
  // Hands out the existing file, as if the person had agreed to replace it. As a mock it also
  // counts how often it was asked.
  const pick = vi.fn(async () => folder.getFileHandle("Scene 1.mp4"));
  vi.stubGlobal("showSaveFilePicker", pick);
  // At 30 frames a second this is five minutes of film, long enough to be still running through
  // all the steps below.
  world.selection.scene = film(9000);
  // Asks for the scene in world.selection.scene without going through the menu.
  const ask = () => window.dispatchEvent(new Event("engine:export-scene"));
  ask();
  // A first digit from 1 to 9 leaves out 0, so the export is well under way before the test goes
  // on.
  await expect.element(page.getByText(/Encoding [1-9]/)).toBeVisible();
  expect(engine.start).not.toHaveBeenCalled();
  // Neither asking again nor Escape may disturb a running export. The second request must not open
  // another picker, which the count below would show.
  ask();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText(/Encoding/)).toBeVisible();
  await userEvent.click(page.getByLabelText("Cancel export"));
  await expect.element(page.getByText(/Encoding/)).not.toBeInTheDocument();
  // In this order: the editor was stopped once, woken once after the cancel, and the file was
  // asked for once.
  expect([engine.stop, engine.start, pick].map((call) => call.mock.calls.length)).toEqual([1, 1, 1]);
  // As early as the button can be pressed, while the export is still being set up.
  world.selection.scene = film(5);
  ask();
  await vi.waitUntil(() => document.querySelector<HTMLElement>("[aria-label='Cancel export']"), {
    interval: 1,
  });
  document.querySelector<HTMLElement>("[aria-label='Cancel export']")!.click();
  await expect.element(page.getByText(/Encoding/)).not.toBeInTheDocument();
  // Holds after both cancels, the late one and the early one: the old content is replaced by a
  // finished film or not at all.
  expect(await textOf("Scene 1.mp4")).toBe("old");
  expect(document.querySelector("[data-sonner-toast]")).toBeNull();
});

test("says why nothing starts", async () => {
  // No scene has been chosen yet, so the request ends in a message instead of a picker.
  window.dispatchEvent(new Event("engine:export-scene"));
  await expect.element(page.getByText("Open a scene to export")).toBeVisible();
  world.selection.scene = film(5);
  vi.stubGlobal("showSaveFilePicker", async () => {
    // A refusal by the browser, unlike a picker the person closes, calls for an explanation and a
    // way out.
    throw new DOMException("Not allowed here.", "NotAllowedError");
  });
  window.dispatchEvent(new Event("engine:export-scene"));
  await expect.element(page.getByText("Couldn’t start the export")).toBeVisible();
  await expect.element(page.getByText(/Choose another folder/)).toBeVisible();
  // The picker fails before the editor is put to rest, so there is nothing to wake.
  expect(engine.stop).not.toHaveBeenCalled();
});

test("settings that don't go together are brought together", async () => {
  const scene = film(5);
  selectOnly(world, scene);
  const { ExportSettings } = world.components;
  // Opens the list of a row by its button and picks from it, as the options exist only while the
  // list is open.
  const choose = async (row: string, option: string) => {
    await userEvent.click(page.getByRole("button", { name: row }));
    await userEvent.click(page.getByRole("option", { name: option }));
  };
  await userEvent.click(page.getByRole("button", { name: "Export" }));
  await userEvent.click(page.getByRole("button", { name: "Video" }));
  // Set past the panel while it is open. Opus has no 44.1 kHz, so the change to WEBM has to move
  // the rate to 48 kHz.
  setFrameExportSettings(world, scene, { audioSampleRate: 44_100 });
  await choose("Format", "WEBM");
  await expect.element(page.getByText("Supports transparency")).toBeVisible();
  expect([ExportSettings.videoCodec[scene], ExportSettings.audioCodec[scene]]).toEqual(["vp9", "opus"]);
  expect(ExportSettings.audioSampleRate[scene]).toBe(48_000);
  await choose("Format", "GIF");
  await expect.element(page.getByText("Loops forever, with no sound")).toBeVisible();
  expect(page.getByText("Audio").query()).toBeNull();
  // GIF counts its delays in hundredths of a second. 60 frames a second would need 1.67 of them,
  // so the field shows 50, which is exactly 2.
  await choose("Frame rate", "60 FPS");
  await expect.element(page.getByLabelText("Frames per second")).toHaveValue("50");
  // A look at another format changes no film.
  await choose("Format", "MP4");
  await vi.waitFor(() => expect(ExportSettings.format[scene]).toBe("mp4"));
  // The 50 belonged to the look at GIF alone. The scene kept the 60 that was chosen, and MP4 gets
  // it back.
  expect(readExportSettings(world, scene)?.video?.fps).toBe(60);
});

test("what this device can't encode is replaced for its own film, and stays chosen", async () => {
  const scene = film(5);
  setFrameExportSettings(world, scene, { videoCodec: "hevc" });
  const { videoCodec } = world.components.ExportSettings;
  // 64 by 36 is the size film() gives its scenes; what a device can encode may depend on the size.
  const config = await configForDevice(readExportSettings(world, scene)!, 64, 36);
  const codecs = await getEncodableVideoCodecs(["hevc"]);
  // Whether HEVC can be encoded differs between machines, so the test asks first and expects the
  // matching answer: HEVC itself, or AVC in its place.
  expect(config.video?.codec).toBe(codecs.length ? "hevc" : "avc");
  selectOnly(world, scene);
  await userEvent.click(page.getByRole("button", { name: "Export" }));
  await userEvent.click(page.getByRole("button", { name: "Video" }));
  await userEvent.click(page.getByRole("button", { name: "Advanced" }));
  const label = codecs.length ? /H.?265|HEVC/ : /H.?264|AVC/;
  await expect.element(page.getByRole("button", { name: "Video codec" })).toHaveTextContent(label);
  // The replacement shows in the panel but isn't written to the scene, so a device that can encode
  // HEVC still will.
  expect(videoCodec[scene]).toBe("hevc");
});

test("a shape that was given a picture since it was selected offers the file", async () => {
  const { AssetId } = world.components;
  const shape = addClip(world, film(5), { width: 20, height: 20, fill: 0 }, 0, 5);
  selectOnly(world, shape);
  // Opens the panel, counts the sources and closes everything again, so that each call begins with
  // a fresh opening. The wait for the first option matters, as the count itself doesn't retry.
  // Escape closes the list, and the panel has a button of its own.
  const sources = async () => {
    await userEvent.click(page.getByRole("button", { name: "Export" }).first());
    await userEvent.click(page.getByRole("button", { name: "Source" }));
    await expect.element(page.getByRole("option", { name: "Rendered image" })).toBeVisible();
    const count = page.getByRole("option").elements().length;
    await userEvent.keyboard("{Escape}");
    await userEvent.click(page.getByLabelText("Close"));
    return count;
  };
  expect(await sources()).toBe(1);
  // The selection stays as it was, so no query reports a change. The menu notices the file because
  // its subject is worked out again on opening.
  setComponent(world, shape, AssetId, addAsset(world, new File(["a"], "a.png", { type: "image/png" }), {}));
  expect(await sources()).toBe(2);

  // Whoever worked on it last may want the film.
  await userEvent.click(page.getByRole("button", { name: "Export" }).first());
  // Selects the scene around the shape, and the open popover changes over to the scene's settings.
  await userEvent.click(page.getByRole("button", { name: "Export the whole scene" }));
  await expect.element(page.getByRole("region", { name: "Export settings" })).toBeVisible();
});

test("opens a still scene as a picture and remembers another wish", async () => {
  const scene = film(5);
  selectOnly(world, scene);
  const button = page.getByRole("button", { name: "Export" }).first();
  // A function, so each use asks for the button that is pressed at that moment.
  const pressed = () => page.getByRole("button", { pressed: true });
  await userEvent.click(button);
  // Nothing moves in this scene, so the menu suggests a picture although it has 5 frames.
  await expect.element(pressed()).toHaveTextContent("Image");
  await userEvent.click(page.getByRole("button", { name: "Video" }));
  await userEvent.click(page.getByLabelText("Close"));
  await userEvent.click(button);
  await expect.element(pressed()).toHaveTextContent("Video");
  await userEvent.click(page.getByRole("button", { name: "Image" }));
  // Going back to the suggested mode removes the entry instead of storing "Image". Only a wish
  // that differs from the suggestion is remembered.
  expect(JSON.parse(localStorage.getItem(`velk:export-image:${world.projectId}`)!).modes).toEqual({});
});

test("tells from the selection what can be exported", () => {
  // A star marks an item that is still generating. The ids fall from 9, so the selection arrives
  // in the opposite order to the one expected back.
  const select = (...kinds: string[]) =>
    exportSubjectFrom(
      kinds.map((kind, at) => ({
        eid: 9 - at,
        kind: kind.replace("*", "") as "scene",
        generating: kind.endsWith("*"),
        hasAsset: kind === "image" || kind === "video",
      })),
    );
  // Each key is a selection, each value the reason the button gives for it. Kinds that differ are
  // counted together as items.
  const reasons = {
    "": "Select a scene, an image or a video to export.",
    "image*,other,other": "Still generating — nothing to export yet.",
    "image*,video*": "Still generating 2 items — nothing to export yet.",
    "video,video": "2 videos selected — select one to export.",
    "audio,audio,audio": "3 audio clips selected — select one to export.",
    "video,audio": "2 different items selected — select one to export.",
  };
  for (const [kinds, reason] of Object.entries(reasons)) {
    // Splitting the empty key gives one empty string; the filter drops it, so that case really is
    // an empty selection.
    const state = exportMenuStateFor(select(...kinds.split(",").filter(Boolean)));
    expect([state.primary, state.reason]).toEqual([null, reason]);
  }
  // The ids come in as 9, 8, 7 and go out sorted. A layer of another kind is exported as a still
  // along with the images.
  expect(select("image", "image", "other")).toEqual({ kind: "stills", eids: [7, 8, 9] });
  // The order matters as well: a video offers its file before the current frame, an image the
  // rendering before its file.
  const sources = (kind: string) => exportMenuStateFor(select(kind)).sources.map(({ label }) => label);
  expect([sources("other"), sources("image"), sources("video")]).toEqual([
    ["Rendered image"],
    ["Rendered image", "Original file"],
    ["Original file", "Current frame as image"],
  ]);
});

test("knows scenes that never change", () => {
  const { Animation, Audio, Hidden } = world.components;
  // The clip runs from the given frame to the end at 90. Times are refreshed by hand, because this
  // test never waits and the frame loop gets no turn.
  const sceneWith = (from: number, change?: (clip: number) => void) => {
    const scene = addScene(world, { length: 90 });
    const clip = addClip(world, scene, { width: 10, height: 10, fill: 0 }, from, 90);
    change?.(clip);
    refreshLocalTimes(world);
    return isSceneStatic(world, scene);
  };
  // Animated but hidden, so its movement can't be seen.
  const hide = (clip: number) => {
    setComponent(world, clip, Animation, {});
    attachComponent(world, clip, Hidden);
  };
  expect(sceneWith(0)).toBe(true);
  // A clip that comes in at frame 1 still counts as there from the start; one that comes in at
  // frame 2 is a change.
  expect([sceneWith(1), sceneWith(2)]).toEqual([true, false]);
  expect(sceneWith(0, (clip) => setComponent(world, clip, Animation, {}))).toBe(false);
  expect(sceneWith(0, hide)).toBe(true);
  // Hiding takes away the picture but not the sound, so the scene is more than a still after all.
  expect(
    sceneWith(0, (clip) => {
      hide(clip);
      attachComponent(world, clip, Audio);
    }),
  ).toBe(false);
});

test("says that only the work area of a scene becomes a film", () => {
  const scene = addScene(world, { length: 90 });
  const noteWith = (start: number, end: number) => {
    setComponent(world, scene, world.components.Workarea, { start, end });
    return workAreaNote(world, scene);
  };
  // Without a work area the whole scene is exported, and there is nothing to tell.
  expect(workAreaNote(world, scene)).toBeNull();
  // 60 - 15 = 45 of 90 frames, which at 30 a second makes 1.5 of 3 seconds.
  expect(noteWith(15, 60)).toBe("Only the work area is exported: 1.5 of 3 seconds.");
  // An area that covers the whole scene leaves nothing out, so the note stays away.
  expect(noteWith(0, 90)).toBeNull();
});

test("says what shaders cost a film, and takes those that stand still for what they are", () => {
  const scene = addScene(world, { length: 90 });
  const clip = addClip(world, scene, { width: 10, height: 10, fill: 0 }, 0, 90);
  // Asks both questions of the same state, as a shader that moves must also keep the scene from
  // passing for a still.
  const facts = () => {
    refreshLocalTimes(world);
    return [isSceneStatic(world, scene), shaderExportNote(world, scene)];
  };
  expect(facts()).toEqual([true, null]);
  const gradient = getEffectByKey("mesh-gradient")!;
  const paint = addShaderPaint(world, clip, gradient);
  const moving = "1 shader — It renders on the GPU for every frame, so this export takes longer.";
  expect(facts()).toEqual([false, moving]);
  // At speed 0 the gradient looks the same in every frame, so one rendering is enough and the
  // scene is still again.
  writeEffectParams(world, paint, gradient, { ...defaultEffectParams(gradient), speed: 0 });
  expect(facts()).toEqual([true, "1 shader — rendered once, then reused for every frame."]);
  // The second gradient keeps its default speed: the note counts both shaders but names one as the
  // cost.
  addShaderPaint(world, clip, gradient);
  const both = "2 shaders — 1 of them render on the GPU for every frame, so this export takes longer.";
  expect(facts()).toEqual([false, both]);
  // Shaders on a hidden layer cost nothing and don't move the picture, so both answers are back
  // where they began.
  attachComponent(world, clip, world.components.Hidden);
  expect(facts()).toEqual([true, null]);
});
