/** Asks the browser to keep what is stored here; otherwise it may delete it when the disk fills up. */
export function requestPersistentStorage(): void {
  // Don't ask in Firefox, the only browser that would ask the player: there, `photoFiles` asks with the first photo,
  // since photos take more room than everything else.
  if (!/firefox/i.test(navigator.userAgent)) void navigator.storage?.persist?.().catch(() => {})
}
