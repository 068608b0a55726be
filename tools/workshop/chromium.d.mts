export function findChromium(): string | undefined
export function findShell(): string | undefined
export function hasWebKit(): boolean
export function ensureBrowsers(): void
