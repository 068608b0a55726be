import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'

interface SettingClashProps {
  text: string
  /** What the other device is set to, where this one can be set to it at once. */
  theirs?: string
  /** Beside the page's own buttons. */
  quiet?: boolean
  onTake: () => void
}

/** Two devices of one table are set to different things. */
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
