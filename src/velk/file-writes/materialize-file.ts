import type { PageView } from "../../ground";

/** Puts a file into a page's file input, as if the person had chosen it there. */
export async function setFileInputFiles(
  view: Pick<PageView, "protocol">,
  selector: string,
  absolutePath: string,
): Promise<void> {
  const { root } = (await view.protocol("DOM.getDocument")) as { root: { nodeId: number } };
  const { nodeId } = (await view.protocol("DOM.querySelector", { nodeId: root.nodeId, selector })) as {
    nodeId: number;
  };
  if (!nodeId) throw new Error(`Selector not found: ${selector}`);
  await view.protocol("DOM.setFileInputFiles", { nodeId, files: [absolutePath] });
}
