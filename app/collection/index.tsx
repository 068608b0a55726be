/*
 * Stands in for the collection with a `ComingLater` page titled "Collection".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CollectionScreen() {
  return <ComingLater title={tr('Collection')} />
}
