import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll } from "vitest";
import { until } from "../src/ground/testing";
import type { DesktopPerson } from "./desktop-driver";
import type { Person } from "./driver";

/** What differs with the place where a film is made. */
export interface Place {
  /** The height of what stands above the editor. */
  top: number;
  /** The editor that comes after a press on the dashboard. */
  enter(press: () => Promise<void>): Promise<Person>;
  /** Back to the dashboard, from the project of that name. */
  leave(person: Person, project: string): Promise<void>;
  chooseFiles(person: Person, ask: () => Promise<void>, paths: string[]): Promise<void>;
  /** The path of the file that comes out. */
  save(person: Person, ask: () => Promise<void>): Promise<string>;
}

const folder = mkdtempSync(join(tmpdir(), "velk-films-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Without the system's dialogs, files come and go through the page. To be asked for before the first page opens. */
export async function filmsInBrowser(person: Person): Promise<Place> {
  const { page } = person;
  await page.addInitScript(() => {
    for (const name of ["showOpenFilePicker", "showSaveFilePicker"]) Reflect.deleteProperty(window, name);
  });
  return {
    top: 0,
    async enter(press) {
      await press();
      return person;
    },
    async leave() {
      await page.getByRole("button", { name: "Open Studio menu" }).click();
      await page.getByRole("menuitem", { name: "Go to dashboard" }).click();
    },
    async chooseFiles(_, ask, paths) {
      const [choice] = await Promise.all([page.waitForEvent("filechooser"), ask()]);
      await choice.setFiles(paths);
    },
    async save(_, ask) {
      const [download] = await Promise.all([
        page.waitForEvent("download", { timeout: LONGEST_EXPORT_MS }),
        ask(),
      ]);
      const path = join(folder, download.suggestedFilename());
      await download.saveAs(path);
      return path;
    },
  };
}

/** A busy machine without a graphics card draws devices for many seconds. */
export const LONGEST_EXPORT_MS = 600_000;

export function filmsAtDesk({ desk, openTab, closeTab }: DesktopPerson): Place {
  const asked = async (kind: string) => {
    await until(() => desk.openQuestions.some(({ question }) => question.kind === kind));
    return desk.openQuestions[0]!.question;
  };
  return {
    top: 40,
    enter: openTab,
    leave: (tab, project) =>
      closeTab(tab, () => tab.page.getByRole("button", { name: `Close ${project} tab` }).click()),
    async chooseFiles(_, ask, paths) {
      await ask();
      await asked("files");
      desk.answer(paths);
    },
    async save({ page }, ask) {
      await ask();
      const question = await asked("save");
      const path = join(folder, `desktop-${question.kind === "save" && question.name}`);
      desk.answer(path);
      await page.getByRole("dialog").last().waitFor();
      return path;
    },
  };
}

/** Sets what is selected to be exported as a GIF; the answer starts that. */
export async function chooseGif({ page }: Person) {
  const properties = page.getByRole("complementary", { name: "Properties" });
  await properties.getByRole("button", { name: "Export" }).click();
  const settings = page.getByRole("region", { name: "Export settings" });
  await settings.getByRole("button", { name: "Format" }).click();
  await page.getByRole("option", { name: "GIF" }).click();
  return () => settings.getByRole("button", { name: "Export" }).click();
}

/** What another program reads in a film. */
export function readFilm(path: string) {
  const entries = "stream=codec_name,width,height:format=duration";
  const answer = execFileSync("ffprobe", ["-v", "error", "-show_entries", entries, "-of", "json", path]);
  const { streams, format } = JSON.parse(answer.toString());
  const codecs = streams.map((stream: { codec_name: string }) => stream.codec_name).sort();
  return { codecs, seconds: Number(format.duration) };
}

/** The bytes of its last picture, four a pixel. */
export function lastPicture(path: string): Buffer {
  const look = "-vf reverse -frames:v 1 -f rawvideo -pix_fmt rgba -".split(" ");
  return execFileSync("ffmpeg", ["-v", "error", "-i", path, ...look]);
}
