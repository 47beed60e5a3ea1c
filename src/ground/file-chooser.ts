import { statSync } from "node:fs";
import { basename } from "node:path";
import type { Session } from "./devtools";

/** A chosen file as its page sees it, with its path. */
export interface ChosenFile {
  key: string;
  path: string;
}

/** Has the person choose the files of an input that a page has opened. */
export async function answerFileChooser(
  session: Session,
  { mode, backendNodeId }: { mode: string; backendNodeId?: number },
  ask: (many: boolean, accept: string) => Promise<string[]>,
  /** The paths must be known before the page hears of its files. */
  tellPaths: (files: ChosenFile[]) => Promise<void> = async () => {},
): Promise<void> {
  // A page may keep no hold of an input that it has clicked; without ours the engine would clear it away while
  // the person looks for the file.
  const input = backendNodeId && (await session.send("DOM.resolveNode", { backendNodeId }).catch(() => null));
  const accept =
    input &&
    (await session
      .send("Runtime.callFunctionOn", {
        objectId: input.object.objectId,
        functionDeclaration: "function () { return this.accept; }",
        returnByValue: true,
      })
      .catch(() => null));
  const paths = await ask(mode === "selectMultiple", String(accept?.result.value ?? ""));
  // Without an input the page used a picker of its own, which the engine has answered with a cancel.
  if (!input) return;
  const { objectId } = input.object;
  const files = paths.flatMap((path) => {
    const facts = statSync(path, { throwIfNoEntry: false });
    return facts ? { key: `${basename(path)}|${facts.size}|${Math.floor(facts.mtimeMs)}`, path } : [];
  });
  await tellPaths(files);
  const given = files.length
    ? session.send("DOM.setFileInputFiles", { objectId, files: files.map(({ path }) => path) })
    : session.send("Runtime.callFunctionOn", {
        objectId,
        functionDeclaration: "function () { this.dispatchEvent(new Event('cancel', { bubbles: true })); }",
      });
  await given.catch(() => {});
  await session.send("Runtime.releaseObject", { objectId }).catch(() => {});
}
