/** A running template program in a world. */
export interface LiveMount {
  readonly mountId: string;
  /** The template keys of the entities that it owns. */
  rootKeys(): readonly string[];
  /** Moves the program on by one frame. */
  advance(): void;
  /** It lies outside the view. */
  culled?(): boolean;
  /** The time lies outside its clip. */
  outsideClip?(): boolean;
  /** Its root entity is gone. */
  dead?(): boolean;
  /** Shows or hides what it draws. */
  visible?(shown: boolean): void;
  dispose(): void;
}

export type LiveMountRegistry = ReturnType<typeof createLiveMountRegistry>;

/** The running template programs of one world. */
export function createLiveMountRegistry() {
  /** Per mount, whether it was last told that it is out of view; null before the first frame. */
  const mounts = new Map<LiveMount, boolean | null>();
  const drop = (mount: LiveMount) => {
    mounts.delete(mount);
    mount.dispose();
  };
  return {
    /** Once a frame. */
    advance(): void {
      for (const [mount, wasCulled] of [...mounts]) {
        // An earlier mount may have replaced this one.
        if (!mounts.has(mount)) continue;
        if (mount.dead?.()) {
          drop(mount);
          continue;
        }
        const culled = mount.culled?.() ?? false;
        if (culled !== wasCulled) {
          mounts.set(mount, culled);
          mount.visible?.(!culled);
        }
        if (!culled && !mount.outsideClip?.()) mount.advance();
      }
    },
    get size(): number {
      return mounts.size;
    },
    hasMount: (mountId: string): boolean => [...mounts.keys()].some((mount) => mount.mountId === mountId),
    /** Ends the mounts that own any of the keys. */
    supersede(keys: readonly string[]): void {
      for (const mount of [...mounts.keys()]) {
        if (mount.rootKeys().some((key) => keys.includes(key))) drop(mount);
      }
    },
    register: (mount: LiveMount): void => void mounts.set(mount, null),
    disposeAll(): void {
      for (const mount of [...mounts.keys()]) drop(mount);
    },
  };
}
