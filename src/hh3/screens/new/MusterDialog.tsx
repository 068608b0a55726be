import { ScrollView } from 'react-native'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { LIST_NAME_MAX } from '@/lists/listNames'
import { getHH3Banner } from '@/theme/hh3Banners'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { FactionBanner } from '@/ui/FactionBanner'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { Labelled } from '@/ui/Labelled'
import { SheetHeader } from '@/ui/SheetHeader'
import { TextField } from '@/ui/TextField'
import type { HH3Allegiance, HH3Data } from '../../data/records'
import { listName } from '../../lists/editorRows'
import { HH3_POINTS_LIMITS } from '../../lists/force'
import { allegiancesOf } from '../../lists/pack'
import { AllegianceChips } from '../AllegianceChips'
import { sideOf } from '../words'

export interface ForceDraft {
  name: string
  allegiance: HH3Allegiance
  pointsLimit: number
}

interface MusterDialogProps {
  visible: boolean
  data: HH3Data
  listId: string
  /** The player's entries, kept when another army list is chosen. */
  draft: ForceDraft
  onChange: (fields: Partial<ForceDraft>) => void
  /** Called with the usual name if none was typed, and with an allegiance that the list allows. */
  onCreate: (chosen: ForceDraft) => void
  onClose: () => void
}

/** Dialog for the name, allegiance and size of a new force, with a preview. */
export function MusterDialog(props: MusterDialogProps) {
  const { visible, data, listId, draft, onChange, onCreate, onClose } = props
  const army = listName(data, listId)
  const sides = allegiancesOf(data, listId)
  const allegiance = sides.find((side) => side === draft.allegiance) ?? sides[0]!
  const usualName = tr('{pickedName} Force', { pickedName: army })
  const name = draft.name.trim() || usualName
  const { pointsLimit } = draft
  const { accent } = useFactionTheme().faction
  return (
    <Dialog visible={visible} onClose={onClose} testID="muster">
      <SheetHeader eyebrow={tr('Forge New Force')} title={army} />
      <ScrollView
        style={styles.scroll}
        contentContainerStyle={styles.content}
        keyboardShouldPersistTaps="handled"
      >
        <FactionBanner
          overline={army}
          title={name}
          subtitle={tr('{v} · {points} points', { v: sideOf(allegiance), points: pointsLimit })}
          image={getHH3Banner(listId)}
          showBack={false}
          compact={false}
        />
        <TextField
          label={tr('Name')}
          placeholder={usualName}
          value={draft.name}
          onChangeText={(text) => onChange({ name: cutText(text, LIST_NAME_MAX) })}
          returnKeyType="done"
        />
        <AllegianceChips
          data={data}
          listId={listId}
          allegiance={allegiance}
          onChange={(side) => onChange({ allegiance: side })}
        />
        <Labelled tone="muted" label={tr('Points Limit')}>
          <GameSizePicker
            value={pointsLimit}
            onChange={(points) => onChange({ pointsLimit: points })}
            accent={accent}
            sizes={HH3_POINTS_LIMITS}
          />
        </Labelled>
      </ScrollView>
      <DialogButtons
        title={tr('Muster The Force')}
        onPress={() => onCreate({ name, allegiance, pointsLimit })}
        onCancel={onClose}
      />
    </Dialog>
  )
}

const styles = themedSheet(() => ({
  // Leaves room for the banner's glow, which the scroll view would cut off.
  scroll: { flexShrink: 1, flexGrow: 0, margin: -Spacing.three },
  content: { gap: Spacing.three, padding: Spacing.three },
}))
