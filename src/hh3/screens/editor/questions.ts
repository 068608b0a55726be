import { messageOf } from '@/backend/errors'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import type { HH3Data } from '../../data/records'
import { swapWarlordDef } from '../../lists/detachments'
import { detachmentName, nextWarlordCourt, removedUnitCount } from '../../lists/editorRows'
import { linkedLordOfWarDetachment, removeDetachment, unitOfFill } from '../../lists/force'
import type { HH3Detachment, HH3Fill, HH3Roster } from '../../lists/records'
import { facLabel } from '../../lists/rulesInEffect'
import { clearSlot, duplicateFill } from '../../lists/slotFilling'
import { forces } from '../../lists/useHH3Rosters'

// Questions and notices for changes to a force that may remove more units than expected, or that need a free slot.

const cancel = () => ({ text: tr('Cancel'), style: 'cancel' }) as const

/** The name of the unit in a slot, even if the data no longer has that unit. */
export const unitName = (data: HH3Data, fill: HH3Fill): string =>
  tg(unitOfFill(data, fill)?.name ?? facLabel(fill.unitId))

/** Replaces the warlord court with the next one. Asks first if units would lose their slots. */
export function swapWarlordCourt(data: HH3Data, force: HH3Roster): void {
  const court = nextWarlordCourt(data, force)
  if (!court) return
  const swapped = (now: HH3Roster) => swapWarlordDef(data, now, court.id)
  const told = (attempt: () => void) => {
    try {
      attempt()
    } catch (error) {
      confirm({ title: tr('Cannot swear that court'), message: messageOf(error) })
    }
  }
  const swap = () => told(() => forces.edit(force.id, swapped))
  told(() => {
    const lost = removedUnitCount(force, swapped(force))
    if (!lost) return swap()
    confirm({
      title: tr('Fight under {name}?', { name: court.name }),
      message: trn(
        lost,
        '{n} mustered unit sits in a slot that court does not have, and is removed with the swap.',
        '{n} mustered units sit in slots that court does not have, and are removed with the swap.',
      ),
      buttons: [cancel(), { text: tr('Swap'), style: 'destructive', onPress: swap }],
    })
  })
}

export function askToRemoveDetachment(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): void {
  const { key } = detachment
  const linked = force.detachments.filter(({ linkedTo }) => linkedTo === key)
  const units = [detachment, ...linked].reduce((total, entry) => total + entry.fills.length, 0)
  const name = tg(detachmentName(data, detachment))
  const lost = {
    units: trn(units, '{n} mustered unit is', '{n} mustered units are'),
    detachments: trn(linked.length, '{n} linked detachment', '{n} linked detachments'),
    names: linked.map((entry) => tg(detachmentName(data, entry))).join(', '),
  }
  const message = !linked.length
    ? tr('Every unit mustered in it is removed with it.')
    : linked.some((entry) => linkedLordOfWarDetachment(data, force, entry))
      ? tr('{units} removed with it, including {detachments} ({names}). This cannot be undone.', lost)
      : tr(
          '{units} removed with it, including {detachments} its Command fills funded ({names}). This cannot be undone.',
          lost,
        )
  const remove = () => forces.edit(force.id, (now) => removeDetachment(now, key))
  confirm({
    title: tr('Remove {name}?', { name }),
    message,
    buttons: [cancel(), { text: tr('Remove'), style: 'destructive', onPress: remove }],
  })
}

const unitsLostText = (lost: number): string =>
  trn(
    lost,
    '{n} mustered unit loses its slot with this choice, and is removed.',
    '{n} mustered units lose their slots with this choice, and are removed.',
  )

/** Makes a change. Asks first if that removes units. */
export function askBeforeLosingUnits(force: HH3Roster, change: (force: HH3Roster) => HH3Roster): void {
  const make = () => forces.edit(force.id, change)
  const lost = removedUnitCount(force, change(force))
  if (!lost) {
    make()
    return
  }
  confirm({
    title: tr('Remove units?'),
    message: unitsLostText(lost),
    buttons: [cancel(), { text: tr('Remove'), style: 'destructive', onPress: make }],
  })
}

export interface SlotRef {
  detKey: string
  slotKey: string
}

/** Asks before removing a unit. Units in slots that it has added are removed, too. */
export function askToRemoveUnit(
  force: HH3Roster,
  { detKey, slotKey }: SlotRef,
  name: string,
  onRemoved: () => void,
): void {
  const clear = (now: HH3Roster) => clearSlot(now, detKey, slotKey)
  const others = removedUnitCount(force, clear(force)) - 1
  const message = tr('It comes out of this force with its wargear.')
  const remove = () => {
    if (forces.edit(force.id, clear)) onRemoved()
  }
  confirm({
    title: tr('Remove {name}?', { name }),
    message: others > 0 ? `${message} ${unitsLostText(others)}` : message,
    buttons: [cancel(), { text: tr('Remove'), style: 'destructive', onPress: remove }],
  })
}

interface DuplicateOptions {
  onCopied: (copy: SlotRef) => void
  /** Only set if another detachment could make room. */
  onAddDetachment?: () => void
}

/** Puts a copy of a unit into a free slot, or tells why there is none. */
export function duplicateUnit(
  data: HH3Data,
  forceId: string,
  { detKey, slotKey }: SlotRef,
  name: string,
  { onCopied, onAddDetachment }: DuplicateOptions,
): void {
  let copy: ReturnType<typeof duplicateFill> | undefined
  const done = forces.edit(forceId, (now) => {
    copy = duplicateFill(data, now, detKey, slotKey)
    return copy.roster ?? now
  })
  if (copy?.error !== undefined) {
    confirm({
      eyebrow: tr('DUPLICATE'),
      title: tr('Cannot Duplicate {name}', { name }),
      message: copy.error,
      buttons: [
        ...(onAddDetachment && !copy.final ? [{ text: tr('Add Detachment'), onPress: onAddDetachment }] : []),
        { text: tr('OK'), style: 'cancel' },
      ],
    })
  } else if (done && copy) onCopied({ detKey: copy.detKey, slotKey: copy.slotKey })
}
