/*
 * Shows `ComingLater` titled "Collection", at an address of its own under `hh3`.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3CollectionScreen() {
  return <ComingLater title={tr('Collection')} />
}
