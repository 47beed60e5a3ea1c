/*
 * Drives the take editor in a real browser page, with a stored sound file and a made-up pointer
 * track. The edits run on a small Solid store instead of a whole recorder session, and the test
 * reads the resulting document after each action. The steps build on each other: trim, cuts,
 * playhead and undo history carry over from one to the next, so their order matters.
 */
import "@ui/theme/theme.css";
import { fixtureFile } from "@picture/media/testing/fixtures";
import type { RecorderSession } from "@recorder/session";
import { createTakeEdits } from "@recorder/session/take-edits";
import { deleteTakeFiles, openTakeWriter } from "@recorder/takes";
import { createRecordingEdit, type RecordingEdit } from "@templates/families/recording/edit";
import { middleOf, mouse, show } from "@ui/kit/testing";
import { createStore, unwrap } from "solid-js/store";
import { afterEach, expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { TakeEditor } from "./take-editor";

/**
 * Kept outside the test so that the component is disposed of even after a failed expectation.
 */
let shown: ReturnType<typeof show>;
afterEach(() => shown.dispose());

test("the end of a recording, its waiting and a password are taken away, and come back", async () => {
  // Somebody is heard for the first four seconds.
  const id = "take-with-sound";
  // The editor reads the take from storage by its id, so the file has to be written and committed
  // before rendering.
  const writer = await openTakeWriter(id, "webm", "video/webm");
  await writer.write(await fixtureFile("clip.mp4"));
  await writer.close();
  await writer.commit();
  onTestFinished(() => deleteTakeFiles(id));
  const at = (timeMs: number, cx: number) => ({ timeMs, cx, cy: 0.5 });
  const edit = createRecordingEdit({
    id,
    name: "Recording",
    width: 1600,
    height: 900,
    durationMs: 12_000,
    hasAudio: true,
    mimeType: "video/webm",
    recordedAt: 0,
    cursor: {
      version: 2,
      provider: "none",
      assets: [],
      samples: [at(0, 0.1), at(500, 0.2), at(1000, 0.3), at(9000, 0.3), at(9500, 0.5), at(12_000, 0.7)],
    },
  });
  // leadMs of 400 is what the trim's start is later held to.
  const [state, setState] = createStore<{ document: RecordingEdit; takes: object[]; busy: boolean }>({
    document: edit,
    takes: [{ id: edit.source.id, leadMs: 400 }],
    busy: false,
  });
  const edits = createTakeEdits({
    document: () => unwrap(state).document,
    setDocument: (document) => setState({ document }),
    isOpen: () => true,
  });
  // Only state and edits are provided; the cast hides that the rest of a session is absent.
  const session = { state, edits } as unknown as RecorderSession;
  shown = show(() => <TakeEditor session={session} />);

  const now = () => unwrap(state).document;
  (page.getByRole("slider", { name: "End" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Shift>}{ArrowLeft}{/Shift}");
  // Shift makes a step of 1000 ms: 12,000 becomes 11,000.
  expect(now().trim.endMs).toBe(11_000);
  // The countdown lies before the recording.
  (page.getByRole("slider", { name: "Start" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowLeft}");
  // A step to the left can't go below 400. It also puts the playhead there, which the cut made
  // further down relies on.
  expect(now().trim.startMs).toBe(400);

  await page.getByRole("button", { name: "Cut out waiting" }).click();
  // The pointer rests from 1 to 9.5 s.
  await expect.poll(() => now().cuts).toMatchObject([{ endMs: 8900 }]);
  // The pointer rests from 1000 on, but the sound holds the cut back until after the four seconds.
  // This end comes from the audio, hence the tolerance of 100 ms.
  expect(Math.abs(now().cuts[0]!.startMs - 4600)).toBeLessThan(100);
  await page.getByRole("button", { name: /^Put back/ }).click();
  expect(now().cuts).toEqual([]);

  // A slip of the tongue goes, as long as it was.
  await page.getByRole("button", { name: "Cut out a part" }).click();
  // The cut begins at the playhead, at 400, and is 500 ms long.
  expect(now().cuts).toMatchObject([{ startMs: 400, endMs: 900 }]);
  (page.getByRole("slider", { name: "End of the cut" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Shift>}{ArrowRight}{/Shift}{ArrowLeft}");
  // One large step right and one small step left: 900 + 1000 - 100 = 1800.
  expect(now().cuts).toMatchObject([{ startMs: 400, endMs: 1800 }]);

  // Drawn over another one and back, its start leaves that as it was, and the one after it.
  edits.addCut(5000, 6000);
  edits.addCut(8000, 9000);
  const { cuts } = now();
  const startAt = (cut: number) =>
    middleOf(page.getByRole("slider", { name: "Start of the cut" }).elements()[cut]!);
  const [over, from] = [startAt(0), startAt(1)];
  await mouse.press(from.x, from.y);
  // The first move carries the second cut's start over the first cut, which leaves two cuts in the
  // list. The next one goes back to 10 pixels left of where it began, and all three have to be
  // there again.
  await mouse.drag(over.x + 20, from.y);
  expect(now().cuts).toHaveLength(2);
  await mouse.drag(from.x - 10, from.y);
  await mouse.release(from.x - 10, from.y);
  expect(now().cuts).toMatchObject([cuts[0], { id: cuts[1]!.id, endMs: 6000 }, cuts[2]]);
  expect(now().cuts[1]!.startMs).toBeLessThan(5000);
  // Both moves belong to one gesture, so a single undo restores the three cuts.
  edits.undo();
  expect(now().cuts).toEqual(cuts);

  await page.getByRole("button", { name: "Sound on" }).click();
  expect(now().audio.muted).toBe(true);
  // The label names the present state, so pressing "Sound off" turns the sound on again.
  await page.getByRole("button", { name: "Sound off" }).click();

  await page.getByRole("button", { name: "Cover an area" }).click();
  // The cover spans the whole film although the trim keeps only 400 to 11,000.
  expect(now().redactions).toMatchObject([{ startMs: 0, endMs: 12_000 }]);
  await page.getByRole("button", { name: "Undo" }).click();
  expect(now().redactions).toEqual([]);
});
