interface EyeDropperConstructor {
  new (): { open(): Promise<{ sRGBHex: string }> };
}

/** The hex text of a colour picked from the screen; null when cancelled or impossible. */
export async function pickScreenColor(): Promise<string | null> {
  try {
    const { EyeDropper } = globalThis as unknown as { EyeDropper: EyeDropperConstructor };
    return (await new EyeDropper().open()).sRGBHex;
  } catch {
    return null;
  }
}
