/** Does nothing here: a browser window has its own orientation and bars. */
export async function lockPhonesToPortrait(): Promise<void> {}

export function setLightNavigationBar(): void {}
