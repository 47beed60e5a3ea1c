type PermissionMode = "read" | "readwrite";

/** A file or folder that the person gave access to. The browser may ask again after a reload. */
export interface PermittedHandle {
  queryPermission(options: { mode: PermissionMode }): Promise<PermissionState>;
  requestPermission(options: { mode: PermissionMode }): Promise<PermissionState>;
}

export async function ensureFilePermissions(
  handles: readonly PermittedHandle[],
  mode: PermissionMode = "readwrite",
): Promise<boolean> {
  const known = await Promise.all(handles.map((handle) => handle.queryPermission({ mode })));
  const missing = handles.filter((_, i) => known[i] !== "granted");
  const answers = await Promise.all(missing.map((handle) => handle.requestPermission({ mode })));
  return answers.every((answer) => answer === "granted");
}
