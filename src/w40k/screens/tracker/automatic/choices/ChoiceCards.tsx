import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { OfferedChoice } from '@/w40k/battle/engine/choices'
import { choicePrompt } from '@/w40k/battle/rules/armyChoices'
import { choiceState } from '@/w40k/battle/rules/offeredChoices'
import { useSession } from '../../useSession'
import type { TrackerView } from '../../view'
import { ownerOf } from './ArmyChoiceSheet'

interface ChoiceCardsProps {
  view: TrackerView
  onChoose: (offered: OfferedChoice) => void
}

/** The choices that hold, or can be made now, for the panel of the phase. */
export function ChoiceCards({ view, onChoose }: ChoiceCardsProps) {
  const session = useSession((session) => session)
  const offered = useBattleEngine((engine) => engine.offeredChoices)
  return offered.map((entry) => {
    const { choice, side, owner } = entry
    const { picks, active, open, windowsLeft } = choiceState(session, entry)
    const canChoose = open && !view.isPast
    if (!active.length && !canChoose) return null
    const { accent } = view.sides[side]
    return (
      <View key={`${side}:${owner ?? ''}:${choice.rule}`} style={[CARD, { borderLeftColor: accent }]}>
        <Text variant="label" color={accent}>
          {[tg(choice.rule), ownerOf(entry, view, session.doubles)].filter(Boolean).join(' · ').toUpperCase()}
        </Text>
        {active.length ? (
          active.map(({ option, at }) => (
            <Text key={`${option}:${at}`}>
              {`⚡ ${tg(option)}${choice.targets ? tr(' · Target') : tr(' · Active')}`}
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
            title={picks.length ? tr('Change') : tr('Choose')}
            onPress={() => onChoose(entry)}
          />
        )}
      </View>
    )
  })
}

const CARD = {
  gap: Spacing.two,
  marginBottom: Spacing.two,
  paddingLeft: Spacing.three,
  borderLeftWidth: 2,
} as const
