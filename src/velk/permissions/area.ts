/*
 * Ties permissions to the origin of `devUrl` when there is one; otherwise ties them to the web
 * folder and also redirects bare asset paths into it.
 */
import type { DesktopApp, DesktopArea } from "../area";
import { installPermissionPolicy } from "./permission-policy";
import { installPublicAssetNet } from "./public-assets";

/** What pages may load and use. */
export const permissionsArea = ({ ground, devUrl, webFolder }: DesktopApp): DesktopArea => ({
  start() {
    if (!devUrl) installPublicAssetNet(ground.disk, webFolder);
    installPermissionPolicy(
      ground.store(),
      devUrl ? { devOrigin: new URL(devUrl).origin } : { webDir: webFolder },
    );
  },
});
