/** A browser window keeps its own orientation and bars. */
export async function lockPhonesToPortrait(): Promise<void> {}

export function lightNavigationBar(): void {}
