import { onCleanup } from "solid-js";
import { BOARD_NEWS, createTabNews } from "../boards/news";
import { useBoards } from "../boards/state";
import { useProfile } from "../profile/state";
import { sharedInOrvel } from "../root/context";
import { installOrganiseBridge } from "./bridge";
import { postOrganiseOut } from "./desktop";
import { createOrganiser } from "./organiser";

/** The boards, as far as the assistant in the desktop application can reach them. */
export const useOrganiser = sharedInOrvel((root) => {
  const viewerId = () => root.viewer().id as string | undefined;
  const boards = useBoards(root);
  const profile = useProfile(root);
  const organiser = createOrganiser(root.client, viewerId, (gone) => {
    if (gone.includes(profile.chosen())) profile.selectProfileBoard("all");
    boards.changed();
    // Whoever shows them reads them again by itself if this fails.
    boards.read().then(boards.installList, () => {});
  });
  onCleanup(installOrganiseBridge(root.client, organiser));
  // The assistant reads the library again after whatever the person does, here and in other tabs.
  createTabNews(BOARD_NEWS, viewerId, () => postOrganiseOut({ kind: "changed" }));
  return organiser;
});
