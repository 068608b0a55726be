import { tr, trk, trn, withLocalDecimals } from '@/i18n/tr'
import { isWebApp } from '@/platform/webApp'
import type { PhotoSyncStatus, SyncPeer } from './sync/engine'
import type { PhotoSyncState } from './sync/session'

export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 ** 2) return `${Math.round(bytes / 1024)} KB`
  return `${withLocalDecimals((bytes / 1024 ** 2).toFixed(bytes < 10 * 1024 ** 2 ? 1 : 0))} MB`
}

/** Where a picture is kept, and who gets to see it. */
export function privacyLine(syncOn: boolean): string {
  if (syncOn)
    return tr(
      'Kept on your own devices only. Photo Sync sends it straight to your other devices, sealed. It is never stored on our servers and is not included when you share or export a list.',
    )
  return isWebApp
    ? tr(
        'Stored on this browser only. Photos are never uploaded and are not included when you share or export a list.',
      )
    : tr(
        'Stored on this device only. Photos are never uploaded and are not included when you share or export a list.',
      )
}

export const SYNC_ABOUT = trk(
  'Send your unit photos between your own devices. They travel sealed, straight from one device to the other, and are never stored on our servers.',
)
export const SYNC_HOW = trk(
  'Sign in to this account on your other device, turn Photo Sync on there too, and keep Quorvel open on both while they sync.',
)

/** Such as "5 minutes ago". */
export function timeAgoText(time: number, now = Date.now()): string {
  const seconds = Math.max(0, Math.round((now - time) / 1000))
  if (seconds < 60) return tr('just now')
  const m = Math.round(seconds / 60)
  if (m < 60) return tr('{m} min ago', { m })
  const h = Math.round(m / 60)
  if (h < 24) return tr('{h} h ago', { h })
  const days = Math.round(h / 24)
  return days === 1 ? tr('yesterday') : trn(days, '{n} day ago', '{n} days ago')
}

function devicesOf(peers: readonly SyncPeer[]): string {
  const [first = '', second = ''] = peers.map((peer) => tr(peer.label))
  if (peers.length === 1) return first
  if (peers.length === 2) return tr('{first} and {second}', { first, second })
  return trn(peers.length, '{n} of your devices', '{n} of your devices')
}

function syncingLine({ peers, receiving, sending }: PhotoSyncStatus): string {
  const devices = peers.length ? devicesOf(peers) : undefined
  const progress = [
    receiving.total > receiving.done &&
      tr('receiving {current} of {total}', { current: receiving.done + 1, total: receiving.total }),
    sending.total > sending.done &&
      tr('sending {current} of {total}', { current: sending.done + 1, total: sending.total }),
  ]
    .filter(Boolean)
    .join(', ')
  if (!progress) return devices ? tr('Syncing with {devices}…', { devices }) : tr('Syncing…')
  return devices
    ? tr('Syncing with {devices}: {progress}.', { devices, progress })
    : tr('Syncing: {progress}.', { progress })
}

/** The text that says what Photo Sync is doing. */
export function syncLine({ phase, status, last }: PhotoSyncState, now = Date.now()): string {
  switch (phase) {
    case 'off':
      return tr('Off. Your photos stay on this device.')
    case 'signed-out':
      return tr('Sign in to sync photos between your devices.')
    case 'ready':
      return last
        ? tr('On. Last in sync with {device}, {ago}.', {
            device: tr(last.label),
            ago: timeAgoText(last.at, now),
          })
        : tr('On. Waiting for your other devices.')
    case 'looking':
      return tr('Looking for your other devices…')
    case 'connected':
      return tr('Up to date with {devices}.', { devices: devicesOf(status?.peers ?? []) })
    case 'syncing':
      return status ? syncingLine(status) : tr('Syncing…')
  }
}
