/*
 * Lists the engine's offered army choices as cards, each with its active picks or, when there are
 * none, the prompt. Every card reads its own state from the session and opens the army choice
 * sheet through the tracker flow, passing a reference to the choice instead of the choice itself.
 * A card with nothing active and nothing to choose disappears.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { OfferedChoice } from '@/w40k/battle/engine/choices'
import { choicePrompt } from '@/w40k/battle/rules/choices/armyChoices'
import { choiceState } from '@/w40k/battle/rules/choices/offeredChoices'
import { useBattleSession } from '../../useSession'
import type { TrackerView } from '../../view'
import { useWayToTrackerSheet } from '../flow/TrackerFlow'
import { choiceOwnerName } from './ArmyChoiceSheet'
import { toArmyChoiceRef } from './armyChoiceAutomation'

/** The army choices that are in effect or can be made now, for the phase panel. */
export function ChoiceCards({ view }: { view: TrackerView }) {
  const offered = useBattleEngine((engine) => engine.offeredChoices)
  // Both sides, or two owners on one side, may be offered the same rule, so the rule alone
  // wouldn't make a unique key.
  return offered.map((entry) => (
    <ChoiceCard key={`${entry.side}:${entry.owner ?? ''}:${entry.choice.rule}`} offered={entry} view={view} />
  ))
}

const ChoiceCard = memo(function ChoiceCard({
  offered,
  view,
}: {
  offered: OfferedChoice
  view: TrackerView
}) {
  // `memo` skips the card while `offered` and `view` stay the same, so it calls this hook itself
  // and doesn't count on the list above to render it again.
  useThemeRepaint()
  const wayTo = useWayToTrackerSheet()
  const owner = useBattleSession((session) => choiceOwnerName(offered, session))
  // The active picks form the tail of the tuple, so `active` is an empty array, not undefined,
  // when nothing is in effect. `windowsLeft` stays undefined for choices without such a count; 0
  // is a real value and still shows, as in "0 of 2 uses left".
  const [isOpen, isPicked, windowsLeft, ...active] = useBattleSession((session) => {
    const state = choiceState(session, offered)
    return [state.open, state.picks.length > 0, state.windowsLeft, ...state.active] as const
  })
  const { choice, side } = offered
  const canChoose = isOpen && !view.isPast
  // Active picks keep the card visible in a past view too, but there the button is gone because
  // `canChoose` is false.
  if (!active.length && !canChoose) return null
  const { accent } = view.sides[side]
  return (
    <View style={[CARD, { borderLeftColor: accent }]}>
      <Text variant="label" color={accent}>
        {[tgRule(choice.rule), owner].filter(Boolean).join(' · ').toUpperCase()}
      </Text>
      {active.length ? (
        active.map(({ option, by, at }) => (
          <Text key={`${option}:${at}`}>
            {`⚡ ${tg(option)}${choice.targets ? tr(' · Target') : tr(' · Active')}${by ? ` · ${by}` : ''}`}
          </Text>
        ))
      ) : (
        <Text variant="caption" tone="secondary">
          {choicePrompt(choice)}
        </Text>
      )}
      {windowsLeft !== undefined && (
        <Text variant="caption" tone="muted">
          {tr('{windowsLeft} of {maxWindows} uses left', {
            windowsLeft,
            maxWindows: choice.maxWindows ?? 0,
          })}
        </Text>
      )}
      {canChoose && (
        <AccentButton
          size="sm"
          variant="outline"
          accentColor={accent}
          title={isPicked ? tr('Change') : tr('Choose')}
          {...wayTo({ kind: 'armyChoice', ...toArmyChoiceRef(offered) })}
        />
      )}
    </View>
  )
})

const CARD = {
  gap: Spacing.two,
  marginBottom: Spacing.two,
  paddingLeft: Spacing.three,
  borderLeftWidth: 2,
} as const
