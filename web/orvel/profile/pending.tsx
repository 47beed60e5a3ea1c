import { Suspense } from "solid-js";
import { PHONE_WIDTH } from "../pictures/masonry";
import { useOrvel } from "../root/context";
import { laterView } from "../root/later-view";
import { ProfilePageSkeleton } from "../wall/profile-skeleton";
import { useProfile } from "./state";

/** In the place of the profile that the address names, while it is on its way. */
export function PendingProfile() {
  const { geometry, viewport } = useOrvel();
  const { isOwnRoute } = useProfile();
  return (
    <div class="h-[calc(100%-var(--app-header-height))]">
      <ProfilePageSkeleton
        own={isOwnRoute()}
        mobile={viewport().width <= PHONE_WIDTH}
        geometry={geometry}
        width={viewport().width}
        height={viewport().height}
      />
    </div>
  );
}

const View = laterView(async () => (await import("./view")).ProfileView);
/** A profile, whose programs are loaded when the first one is shown. */
export const ProfileLater = () => (
  <Suspense fallback={<PendingProfile />}>
    <View />
  </Suspense>
);
