/*
 * Shows a sheet of factions sorted by their translated names, below a row that stands for no
 * faction. A tap reports the faction's id, or an empty string for that first row, to the caller
 * and then closes the sheet.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { FactionList } from '@/theme/factionThemes'
import { PickerRow, PickerSheet, type SheetProps } from '@/ui/PickerSheet'

interface FactionPickerProps extends SheetProps {
  eyebrow: string
  title: string
  chosen: string
  onPick: (factionId: string) => void
}

/** Lets the player pick any faction, or none. */
export function FactionPicker({ chosen, onPick, ...sheet }: FactionPickerProps) {
  const pick = (factionId: string) => {
    onPick(factionId)
    sheet.onClose()
  }
  // Sorts a copy, because `sort` works in place and would reorder the shared `FactionList`.
  const byName = [...FactionList].sort((a, b) => tg(a.name).localeCompare(tg(b.name)))
  return (
    <PickerSheet {...sheet}>
      <PickerRow label={tr('Unknown / None')} onPress={() => pick('')} />
      {byName.map(({ id, name, accent }) => (
        <PickerRow
          key={id}
          label={tg(name)}
          colour={accent}
          chosen={id === chosen}
          onPress={() => pick(id)}
        />
      ))}
    </PickerSheet>
  )
}
