import { ScrollView } from 'react-native'
import { tr } from '@/i18n/tr'
import { themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { ShareRow } from '@/ui/ShareRow'
import { SheetHeader } from '@/ui/SheetHeader'
import { tryShareText } from '@/ui/tryShare'

/**
 * The first unit's line in one of several messages. Skips the message's number and, in the first message, the head of
 * the list.
 */
export function firstUnitLine(part: string): string {
  const lines = part.split('\n').slice(1)
  return lines.slice(lines.indexOf('') + 1).find((line) => line.trim()) ?? ''
}

interface DiscordPartsSheetProps {
  visible: boolean
  parts: readonly string[]
  onClose: () => void
}

/** Shares a list that is too long for one Discord message, part by part. */
export function DiscordPartsSheet({ visible, parts, onClose }: DiscordPartsSheetProps) {
  const n = parts.length
  return (
    <Dialog visible={visible} onClose={onClose} testID="discord-parts">
      <SheetHeader
        eyebrow={tr('EXPORT · DISCORD')}
        title={tr('Post In {n} Parts', { n })}
        caption={tr('A Discord message holds 2,000 characters. Share the parts in order.')}
      />
      <ScrollView style={styles.rows} contentContainerStyle={choiceListStyle}>
        {parts.map((part, at) => (
          <ShareRow
            key={part}
            label={tr('Part {i} of {n}', { i: at + 1, n })}
            hint={firstUnitLine(part)}
            onPress={() => void tryShareText(part)}
          />
        ))}
      </ScrollView>
      <AccentButton fullWidth variant="outline" title={tr('Done')} onPress={onClose} />
    </Dialog>
  )
}

const styles = themedSheet(() => ({ rows: { flexShrink: 1, flexGrow: 0 } }))
