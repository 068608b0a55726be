/** Else a browser may clear away what is stored here when the disk fills up. */
export function keepStored(): void {
  // Only Firefox asks the player. There it waits for the first photo, which takes more room than all else.
  if (!/firefox/i.test(navigator.userAgent)) void navigator.storage?.persist?.().catch(() => {})
}
