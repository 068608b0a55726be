export function findChromium(): string | undefined
export function findHeadlessChromium(): string | undefined
export function hasWebKit(): boolean
export function ensureBrowsers(): void
