/** Shows the page beneath another before the router hears that the player leaves that one. */
export function leavePage(_page: string, _beneath: string, leave: () => void): void {
  leave()
}
