/*
 * Uploads the same picture file once for each title, lists the uploads as assets of a project
 * document built by hand, and saves that document, encoded, to the account's cloud. The caller
 * gets the new project's id and the storage keys of the uploads, in the order in which the titles
 * were read.
 */
import { newProjectId, type ProjectDocument } from "@document/store";
import { identityAffine } from "@document/world/geometry";
import { encodeDocumentBody, saveCloudProject } from "@service/studio";
import { uploadToLibrary } from "./account";

/** A project in the account that this device doesn't have, with pictures, of which its canvas uses some. */
export async function saveOtherProject(
  name: string,
  picture: File,
  pictures: Readonly<Record<string, { isUsed: boolean }>>,
): Promise<{ id: string; paths: string[] }> {
  const projectId = newProjectId();
  const assets: ProjectDocument["assets"] = [];
  const entities: ProjectDocument["entities"] = [];
  for (const [title, { isUsed }] of Object.entries(pictures)) {
    const remote = await uploadToLibrary(picture, { name: title });
    const id = `asset of ${title}`;
    const record = { id, name: title, type: "IMAGE", mimeType: picture.type, size: picture.size };
    assets.push({ record: record as never, remote });
    // Read after the push, so numbers start at 1 and follow the assets: if only the second picture
    // is used, the one entity has eid 2.
    const eid = assets.length;
    if (isUsed) entities.push({ id: String(eid), eid, AssetId: id });
  }
  const folders = ["A", "B"].map((folder) => ({ id: folder, name: folder, parentId: null }));
  const world = { camera: identityAffine(), background: 0 };
  const document = { format: 1, projectId, idbVersion: 8, entities, world, folders, fonts: [], assets };
  const body = await encodeDocumentBody(JSON.stringify(document));
  await saveCloudProject({ id: projectId, baseVersion: 0, sha256: "", name, body });
  return { id: projectId, paths: assets.map(({ remote }) => remote!.key) };
}
