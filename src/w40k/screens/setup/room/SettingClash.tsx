import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'

interface SettingClashProps {
  text: string
  /** The other device's setting, if this one can adopt it at once. */
  theirs?: string
  /** Less prominent, for use beside the page's own buttons. */
  quiet?: boolean
  onTake: () => void
}

/** Warns that two devices at the same table have different settings. */
export function SettingClash({ text, theirs, quiet, onTake }: SettingClashProps) {
  return (
    <>
      <Text variant="bodySm" tone="danger">
        {text}
      </Text>
      {theirs && (
        <AccentButton
          fullWidth
          variant={quiet ? 'outline' : 'solid'}
          title={tr('Play {name}', { name: theirs })}
          onPress={onTake}
        />
      )}
    </>
  )
}
