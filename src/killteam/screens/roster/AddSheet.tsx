import { memo } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Icon } from '@/ui/Icon'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { KTOperative, KTTeam } from '../../data/records'
import { canAddMore } from '../../lists/composition'
import { addOperative } from '../../lists/roster'
import { rosters, useRoster } from '../../lists/rosters'

interface AddSheetProps {
  visible: boolean
  team: KTTeam
  rosterId: string
  onClose: () => void
}

/** Adds operatives from the team's datacards. Stays open, so that the player can add several. */
export const AddSheet = ({ visible, onClose, ...datacards }: AddSheetProps) => (
  <CrusadeSheet
    visible={visible}
    onClose={onClose}
    eyebrow={tr('KILL TEAM')}
    icon="rosters"
    title={tr('Add Operative')}
    caption={datacards.team.name}
  >
    <Datacards {...datacards} />
  </CrusadeSheet>
)

/**
 * The team's datacards. Only this part of the sheet subscribes to the roster, so that adding an operative doesn't
 * re-render the whole sheet.
 */
function Datacards({ team, rosterId }: Pick<AddSheetProps, 'team' | 'rosterId'>) {
  const ops = useRoster(rosterId)?.ops ?? []
  return team.operatives.map((op) => (
    <Datacard
      key={op.id}
      op={op}
      rosterId={rosterId}
      count={ops.filter(({ opId }) => opId === op.id).length}
      free={canAddMore(team, ops, op)}
    />
  ))
}

interface DatacardProps {
  op: KTOperative
  rosterId: string
  /** How many of this datacard the roster has. */
  count: number
  /** Whether the team's limits allow another operative with this datacard. */
  free: boolean
}

const Datacard = memo(function Datacard({ op, rosterId, count, free }: DatacardProps) {
  const { accent } = useFactionTheme().faction
  const { name, apl, move, save, wounds, max } = op
  return (
    <ChoiceRow
      dim={!free}
      onPress={() => rosters.edit(rosterId, (now) => addOperative(now, op, newId('op')))}
      style={count > 0 && { borderColor: hexToRgba(accent, 0.5) }}
    >
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={3}>
          {name}
        </Text>
        <Text variant="caption" tone="muted">
          {tr('APL {apl} · Move {move} · Save {save} · Wounds {w}', { apl, move, save, w: wounds })}
        </Text>
      </View>
      {count > 0 && (
        <View>
          <Tag small accent label={max === undefined ? String(count) : `${count}/${max}`} />
        </View>
      )}
      <Icon name="plus" size={18} color={free ? accent : Palette.textMuted} />
    </ChoiceRow>
  )
})

const styles = themedSheet(() => ({ texts: { flex: 1, minWidth: 0 } }))
