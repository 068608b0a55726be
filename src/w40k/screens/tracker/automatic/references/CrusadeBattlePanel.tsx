/*
 * Lists the Agendas and blessings stored with a Crusade battle, each with its rule text from the
 * matching table. CrusadeSection reads them from the session and renders nothing for other
 * battles; CrusadeBattlePanel takes them as a prop, so it can also be drawn without a session.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { type HoldHandlers, Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { BattleCrusade } from '@/w40k/battle/records'
import { AGENDAS, CRUSADE_BLESSINGS, type CrusadeRule } from '@/w40k/data/crusadeTables'
import type { RoundIndependentSectionProps } from '../../roundIndependentSection'
import { useBattleSession } from '../../useSession'

/** The Agendas and blessings that the player has chosen for this Crusade battle. */
export function CrusadeSection({ hold }: RoundIndependentSectionProps) {
  const game = useBattleSession((session) => session.crusadeGame)
  return game ? <CrusadeBattlePanel game={game} hold={hold} /> : null
}

/**
 * Just the two name lists are required, so a caller needn't have a whole BattleCrusade record.
 */
type Kept = Pick<BattleCrusade, 'agendas' | 'blessings'>

export function CrusadeBattlePanel({ game, hold }: { game: Kept; hold?: HoldHandlers }) {
  useThemeRepaint()
  // The folded summary joins Agendas first, then blessings: A and B become "A · B". Joining two
  // empty lists gives an empty string, which is falsy, so the fallback text is shown. With
  // blessings alone, the summary names them while the open panel still says that no Agendas were
  // kept.
  const { agendas, blessings } = game
  return (
    <Panel
      title={tr('Crusade')}
      collapsible
      defaultCollapsed
      collapsedSummary={
        <Text variant="caption" tone="muted">
          {[...agendas, ...blessings].map((name) => tg(name)).join(' · ') || tr('No Agendas')}
        </Text>
      }
      hold={hold}
    >
      <View style={styles.rules}>
        <Text variant="label" tone="muted">
          {tr('AGENDAS')}
        </Text>
        {!agendas.length && (
          <Text variant="caption" tone="muted">
            {tr('No Agendas were kept for this battle.')}
          </Text>
        )}
        <Rules names={agendas} table={AGENDAS} />
        {blessings.length > 0 && (
          <Text variant="label" tone="muted">
            {tr('CRUSADE BLESSINGS')}
          </Text>
        )}
        <Rules names={blessings} table={CRUSADE_BLESSINGS} />
      </View>
    </Panel>
  )
}

/** A rule that this version doesn't know is shown by name only. */
const Rules = ({ names, table }: { names: readonly string[]; table: readonly CrusadeRule[] }) =>
  names.map((name) => {
    // The lookup uses the stored name, and tg translates it for display only. Looking up the
    // translated name would miss the table entry in other languages.
    const text = table.find((rule) => rule.name === name)?.text
    return (
      <View key={name}>
        <Text variant="subheading">{tg(name)}</Text>
        {text ? <RulesText text={text} /> : null}
      </View>
    )
  })

const styles = themedSheet(() => ({ rules: { gap: Spacing.two } }))
