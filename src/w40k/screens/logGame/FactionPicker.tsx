import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { FactionList } from '@/theme/factionThemes'
import { type PickerProps, PickerRow, PickerSheet } from '@/ui/PickerSheet'

const BY_NAME = [...FactionList].sort((a, b) => a.name.localeCompare(b.name))

interface FactionPickerProps extends PickerProps {
  eyebrow: string
  title: string
  chosen: string
  onPick: (factionId: string) => void
}

/** Any faction, or none. */
export function FactionPicker({ chosen, onPick, ...sheet }: FactionPickerProps) {
  const pick = (factionId: string) => {
    onPick(factionId)
    sheet.onClose()
  }
  return (
    <PickerSheet {...sheet}>
      <PickerRow label={tr('Unknown / None')} onPress={() => pick('')} />
      {BY_NAME.map(({ id, name, accent }) => (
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
