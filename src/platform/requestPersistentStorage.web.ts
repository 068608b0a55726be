/** Asks the browser to keep what is stored here; otherwise it may delete it when the disk fills up. */
export function requestPersistentStorage(): void {
  // Skip Firefox, which would ask the player for permission. There, `photoFiles` requests this with the first photo.
  if (!/firefox/i.test(navigator.userAgent)) void navigator.storage?.persist?.().catch(() => {})
}
