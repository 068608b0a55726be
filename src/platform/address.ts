/** Only a browser opens the app at an address of its own; links reach a phone over the router. */
export function rewriteAddress(_change: (path: string) => string): void {}
