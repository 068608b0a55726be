import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { type HoldHandlers, Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { unitCard } from '@/w40k/lists/crusade/unitCard'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { RankTag } from './RankTag'
import { RuleBox } from './RuleBox'

interface CrusadeCardPanelProps {
  /** A Crusade force, or an army mustered from one. */
  roster: Roster
  unit: RosterUnit
  hold?: HoldHandlers
}

/** A summary of a unit's Crusade card, shown on its datasheet. */
export function CrusadeCardPanel({ roster, unit, hold }: CrusadeCardPanelProps) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const { card, exempt, rank, crusadePoints: cp } = unitCard(roster, unit)
  const { xp, honours, scars } = card
  const force = roster.crusade ? roster.id : roster.crusadeArmyOf
  return (
    <Panel
      title={tr('Crusade')}
      headerRight={trn(cp, '{xp} XP · {n} Crusade pt', '{xp} XP · {n} Crusade pts', { xp })}
      hold={hold}
    >
      <View style={styles.panel}>
        {!exempt && <RankTag rank={rank} />}
        {honours.map(({ id, name, weapon }) => (
          <RuleBox
            key={id}
            colour={accent}
            name={[name, weapon].flatMap((part) => (part ? tg(part) : [])).join(' · ')}
          />
        ))}
        {scars.map(({ id, name }) => (
          <RuleBox key={id} colour={Palette.danger} name={tg(name)} />
        ))}
        {!honours.length && !scars.length && (
          <Text variant="caption" tone="muted">
            {exempt ? tr('Never gains XP or honours, never scars.') : tr('No Battle Honours or Scars yet.')}
          </Text>
        )}
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Crusade Card')}
          {...wayTo({ pathname: '/crusade/unit', params: { force, uid: unit.uid } })}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ panel: { gap: Spacing.two } }))
