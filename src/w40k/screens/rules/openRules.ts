import { openLink } from '@/platform/openLink'

/** Opens the publisher's page outside the app; nothing where the settings name none. */
export function openRules(address: string): void {
  if (address) void openLink(address)
}
