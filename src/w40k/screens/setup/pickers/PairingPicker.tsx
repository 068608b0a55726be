/*
 * Lists all disposition pairings for choosing a terrain layout. The caller owns the chosen key: it
 * comes in as value and goes back through onChange, so this sheet leaves the setup alone.
 */
import { tr } from '@/i18n/tr'
import { PickerRow, PickerSheet, type SheetProps } from '@/ui/PickerSheet'
import { allMatchups } from '@/w40k/boards'
import { useSideColours } from '../SideColours'

interface PairingPickerProps extends SheetProps {
  /** The key of a pairing, or empty. */
  value: string
  /**
   * Gets an empty string when the chosen pairing is tapped again, and is called before the sheet
   * closes.
   */
  onChange: (key: string) => void
}

/** A tap on the chosen pairing deselects it. */
export function PairingPicker({ value, onChange, ...sheet }: PairingPickerProps) {
  const { accent } = useSideColours().me
  return (
    <PickerSheet {...sheet} accent={accent} eyebrow={tr('TERRAIN LAYOUT')} title={tr('Disposition Pairing')}>
      {allMatchups().map(({ key, label }) => (
        <PickerRow
          key={key}
          label={label}
          colour={key === value ? accent : undefined}
          chosen={key === value}
          onPress={() => {
            onChange(key === value ? '' : key)
            sheet.onClose()
          }}
        />
      ))}
    </PickerSheet>
  )
}
