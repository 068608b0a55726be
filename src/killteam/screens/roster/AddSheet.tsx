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
import type { KTTeam } from '../../data/records'
import { canAddMore } from '../../lists/composition'
import type { KTRoster } from '../../lists/records'
import { addOperative } from '../../lists/roster'
import { rosters } from '../../lists/rosters'

interface AddSheetProps {
  visible: boolean
  team: KTTeam
  roster: KTRoster
  onClose: () => void
}

/** The team's datacards. It stays open, so that several operatives are added one after another. */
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

function Datacards({ team, roster }: Pick<AddSheetProps, 'team' | 'roster'>) {
  const { accent } = useFactionTheme().faction
  return team.operatives.map((op) => {
    const { id, name, apl, move, save, wounds, max } = op
    const count = roster.ops.filter(({ opId }) => opId === id).length
    const free = canAddMore(team, roster.ops, op)
    return (
      <ChoiceRow
        key={id}
        dim={!free}
        onPress={() => rosters.edit(roster.id, (now) => addOperative(now, op, newId('op')))}
        style={count > 0 && { borderColor: hexToRgba(accent, 0.5) }}
      >
        <View style={styles.texts}>
          <Text variant="subheading" numberOfLines={2}>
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
}

const styles = themedSheet(() => ({ texts: { flex: 1, minWidth: 0 } }))
