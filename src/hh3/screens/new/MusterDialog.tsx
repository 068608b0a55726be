import { ScrollView, View } from 'react-native'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { LIST_NAME_MAX } from '@/lists/listNames'
import { getHH3Banner } from '@/theme/hh3Banners'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { FactionBanner } from '@/ui/FactionBanner'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { Labelled } from '@/ui/Labelled'
import { SheetHeader } from '@/ui/SheetHeader'
import { TextField } from '@/ui/TextField'
import { HH3_ALLEGIANCES, type HH3Allegiance } from '../../data/records'
import { HH3_POINTS_LIMITS } from '../../lists/force'
import { sideOf } from '../words'

export interface ForceDraft {
  name: string
  allegiance: HH3Allegiance
  pointsLimit: number
}

interface MusterDialogProps {
  visible: boolean
  listId: string | undefined
  listName: string
  /** Taken where no name is typed. */
  usualName: string
  draft: ForceDraft
  /** Those for which the list can fight. */
  sides: readonly HH3Allegiance[]
  onChange: (fields: Partial<ForceDraft>) => void
  onCreate: () => void
  onClose: () => void
}

/** Names a new force and shows what it will be. */
export function MusterDialog(props: MusterDialogProps) {
  const { visible, listId, listName, usualName, draft, sides, onChange, onCreate, onClose } = props
  const { name, allegiance, pointsLimit } = draft
  const { accent } = useFactionTheme().faction
  return (
    <Dialog visible={visible} onClose={onClose} testID="muster">
      <SheetHeader eyebrow={tr('Forge New Force')} title={listName || tr('New Force')} />
      <ScrollView
        style={styles.scroll}
        contentContainerStyle={styles.content}
        keyboardShouldPersistTaps="handled"
      >
        <FactionBanner
          overline={listName}
          title={name.trim() || usualName}
          subtitle={tr('{v} · {points} points', { v: sideOf(allegiance), points: pointsLimit })}
          image={getHH3Banner(listId)}
          showBack={false}
          compact={false}
        />
        <TextField
          label={tr('Name')}
          placeholder={usualName}
          value={name}
          onChangeText={(text) => onChange({ name: cutText(text, LIST_NAME_MAX) })}
          returnKeyType="done"
        />
        <Labelled tone="muted" label={tr('Allegiance')}>
          <View style={styles.sides}>
            {HH3_ALLEGIANCES.map((side) => (
              <Chip
                key={side}
                role="radio"
                label={sideOf(side)}
                on={side === allegiance}
                disabled={!sides.includes(side)}
                onPress={() => onChange({ allegiance: side })}
                style={styles.side}
              />
            ))}
          </View>
        </Labelled>
        <Labelled tone="muted" label={tr('Points Limit')}>
          <GameSizePicker
            value={pointsLimit}
            onChange={(points) => onChange({ pointsLimit: points })}
            accent={accent}
            sizes={HH3_POINTS_LIMITS}
          />
        </Labelled>
      </ScrollView>
      <DialogButtons title={tr('Muster The Force')} onPress={onCreate} onCancel={onClose} />
    </Dialog>
  )
}

const styles = themedSheet(() => ({
  // Leaves the banner's glow room, which a scroll view cuts off at its edges.
  scroll: { flexShrink: 1, flexGrow: 0, margin: -Spacing.three },
  content: { gap: Spacing.three, padding: Spacing.three },
  sides: { flexDirection: 'row', gap: Spacing.two },
  side: { flex: 1 },
}))
