import { openLink } from '@/platform/openLink'

/** Opens the publisher's page outside the app. Does nothing if the settings have no address. */
export function openRules(address: string): void {
  if (address) void openLink(address)
}
