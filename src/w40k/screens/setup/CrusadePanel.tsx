import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ModelStepper } from '@/ui/ModelStepper'
import { Panel } from '@/ui/Panel'
import { SectionLabel } from '@/ui/SectionLabel'
import { Text } from '@/ui/Text'
import type { BattleCrusade } from '@/w40k/battle/records'
import {
  agendasAllowed,
  agendasFor,
  blessingsAvailableFor,
  blessingsOwed,
  type CrusadeSetup,
  toggleAgenda,
  toggleBlessing,
  withCrusadePoints,
} from '@/w40k/battle/rules/formats/crusade'
import type { AgendaOrBlessing } from '@/w40k/data/crusadeTables'
import { TickRow } from '../shared/TickRow'

interface CrusadePanelProps {
  setup: Pick<CrusadeSetup, 'force' | 'army'>
  value: BattleCrusade
  onChange: (value: BattleCrusade) => void
  /** Whether the opponent's Crusade points come from their phone. */
  linked: boolean
  /** Whether the battle has begun, so that agendas and blessings can't be changed. */
  locked: boolean
}

/** What has to be settled for a Crusade army before its battle: who is the Underdog, the agendas and the blessings. */
export function CrusadePanel({ setup, value, onChange, linked, locked }: CrusadePanelProps) {
  const { accent } = useFactionTheme().faction
  const { points, theirPoints, agendas, blessings } = value
  const { factionId } = setup.army
  const owed = blessingsOwed(points, theirPoints)
  const allowed = agendasAllowed(value)
  const label = tr("Opponent's Crusade points")
  return (
    <Panel title={tr('Crusade')}>
      <View style={styles.rows}>
        <Text variant="subheading">{tg(setup.force.name)}</Text>
        <Text>{trn(points, 'Your army has {n} Crusade point.', 'Your army has {n} Crusade points.')}</Text>
        <View style={styles.points}>
          <Text style={styles.label}>{label}</Text>
          {linked && theirPoints !== undefined ? (
            <Text variant="mono">{String(theirPoints)}</Text>
          ) : (
            <ModelStepper
              small
              accessibilityLabel={label}
              // Crusade points can be negative: each Battle Scar costs one.
              min={-99}
              value={theirPoints ?? 0}
              onChange={(next) => onChange(withCrusadePoints(value, { theirPoints: next }))}
            />
          )}
        </View>
        <Text variant="caption" tone="muted">
          {underdogText(value)}
        </Text>
        <SectionLabel>{tr('AGENDAS · {kept} OF {allowed}', { kept: agendas.length, allowed })}</SectionLabel>
        <Text variant="caption" tone="muted">
          {tr('Pick them in secret, then reveal them together.')}
        </Text>
        <Picks
          picks={agendasFor(factionId)}
          chosen={agendas}
          accent={accent}
          locked={locked}
          full={agendas.length >= allowed}
          onToggle={(name) => onChange(toggleAgenda(value, name))}
        />
        {owed > 0 && (
          <>
            <SectionLabel>
              {tr('CRUSADE BLESSINGS · {kept} OF {owed}', { kept: blessings.length, owed })}
            </SectionLabel>
            <Picks
              picks={blessingsAvailableFor(factionId)}
              chosen={blessings}
              accent={accent}
              locked={locked}
              full={blessings.length >= owed}
              onToggle={(name) => onChange(toggleBlessing(value, name))}
            />
          </>
        )}
        <Text variant="caption" tone="muted">
          {tr('Settle it from the battle report afterwards.')}
        </Text>
      </View>
    </Panel>
  )
}

function underdogText({ points, theirPoints }: BattleCrusade): string {
  if (theirPoints === undefined)
    return tr('Compare Crusade points: a difference of 5 or more makes the lower side the Underdog.')
  const n = blessingsOwed(points, theirPoints)
  if (n)
    return trn(
      n,
      'You are the Underdog: take {n} Crusade Blessing.',
      'You are the Underdog: take {n} Crusade Blessings.',
      { n },
    )
  return blessingsOwed(theirPoints, points)
    ? tr('Your opponent is the Underdog.')
    : tr('No Underdog: the two armies are within 4 Crusade points.')
}

interface PicksProps {
  picks: readonly AgendaOrBlessing[]
  chosen: readonly string[]
  accent: string
  locked: boolean
  /** Whether the player has picked as many Agendas or Crusade Blessings as allowed. */
  full?: boolean
  onToggle: (name: string) => void
}

const Picks = ({ picks, chosen, accent, locked, full = false, onToggle }: PicksProps) =>
  picks.map(({ name, text }) => (
    <TickRow
      key={name}
      on={chosen.includes(name)}
      accent={accent}
      title={tg(name)}
      caption={tg(text)}
      disabled={locked || (full && !chosen.includes(name))}
      onToggle={() => onToggle(name)}
    />
  ))

const styles = themedSheet(() => ({
  rows: { gap: Spacing.two },
  points: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  label: { flex: 1 },
}))
