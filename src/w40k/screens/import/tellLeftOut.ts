import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'

/** Tells the player which units of a share code are missing from the list made from it. */
export function showLeftOutUnits(names: readonly string[]): void {
  if (!names.length) return
  const message = trn(
    names.length,
    '{n} unit of this list is not in this version of Quorvel and was left out.',
    '{n} units of this list are not in this version of Quorvel and were left out.',
  )
  confirm({
    eyebrow: tr('IMPORT'),
    title: tr('Some Units Are Missing'),
    message: `${message}\n\n${names.map(tg).join(', ')}`,
  })
}
