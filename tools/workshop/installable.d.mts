export function makeInstallable(folder: string): Promise<void>
