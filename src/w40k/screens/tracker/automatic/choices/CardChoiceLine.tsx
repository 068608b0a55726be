/*
 * Shows what has been chosen for a secondary card, or the way to choose it, depending on who may
 * enter the choice. The stored value is a single string whose meaning follows from the choice's
 * kind: an objective, marked units or guards per objective. It is turned into names, numbered
 * guards or a small map for reading only; changes go through `wayToChoice`, which is withheld when
 * looking at the past or when the choice belongs to the other phone.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { currentLanguage, joinWithColon, tr } from '@/i18n/tr'
import { Spacing } from '@/theme/tokens'
import { LinkButton } from '@/ui/LinkButton'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { secondaryInfo } from '@/w40k/battle/rules/cards/secondaryCards'
import type { SecondaryRow } from '@/w40k/battle/rules/cards/secondaryRounds'
import { markedUnitNames, unitChoiceOptions } from '@/w40k/battle/rules/choices/cardChoices'
import { unitChoiceLabels } from '@/w40k/battle/rules/unitLabels'
import type { TrackerView } from '../../view'
import { currentCardChoice, isChoiceMadeOnThisPhone } from './cardChoiceAutomation'
import { useGuardedObjectives } from './ObjectiveGuardPicker'
import { ObjectiveChoiceMap } from './objectives/ObjectiveChoiceMap'

interface CardChoiceLineProps {
  row: SecondaryRow
  side: Side
  view: TrackerView
  wayToChoice: PressHandlers
}

/** The choice made for a card, shown in the card's expanded row. */
export function CardChoiceLine({ row, side, view, wayToChoice }: CardChoiceLineProps) {
  const engine = useBattleEngine()
  const choice = secondaryInfo(row.name)?.choice
  // The units come from the card owner's army or from the other one. For a card of side 'me',
  // `from` 'owner' gives 'me' and any other value gives 'opponent'. A card without a choice gets a
  // side too, since the hook below must run before the early return.
  const listed = choice?.from === 'owner' ? side : flip(side)
  const value = currentCardChoice(engine, side, row)
  const guards = useGuardedObjectives(value, listed, view)
  if (!choice) return null
  const { choiceUnits } = engine
  const { accent } = view.sides[side]
  const label = tg(choice.label)
  // A choice entered on the other phone can't be changed here: that phone's next update would overwrite the change.
  const isHere = isChoiceMadeOnThisPhone(engine, side, choice)
  const mayChange = isHere && !view.isPast
  if (!value) {
    // The waiting text is for the user's own card whose choice is made on the other phone. An
    // opponent's card in the same position shows nothing.
    if (!isHere && side === 'me')
      return (
        <Text variant="caption" tone="muted">
          {tr('Waiting for {oppName} to choose the {toLowerCase}…', {
            oppName: view.opponentName,
            toLowerCase: currentLanguage() === 'en' ? label.toLowerCase() : label,
          })}
        </Text>
      )
    return mayChange ? <LinkButton label={tr('⚑ Choose {label}', { label })} {...wayToChoice} /> : null
  }
  const units = choiceUnits[listed]
  const names =
    choice.kind === 'units' ? markedUnitNames(value, unitChoiceLabels(units), unitChoiceOptions(units)) : []
  // A stored value can still hold nothing to show. Taking away the last guard stores `{}`, which
  // is a non-empty string, so it gets past the check above and ends up here as n/a without a map.
  // An objective choice never counts as empty.
  const isEmpty = choice.kind === 'units' ? !names.length : choice.kind === 'guardians' && !guards.length
  return (
    <View style={{ gap: Spacing.one }}>
      <Text variant="label" color={accent}>
        {choice.kind === 'objective'
          ? tr('{label} marked on the map', { label })
          : isEmpty
            ? joinWithColon(label, tr('n/a'))
            : label}
      </Text>
      {names.map((name) => (
        <Text key={name}>{`• ${tg(name)}`}</Text>
      ))}
      {choice.kind !== 'units' && !isEmpty && (
        <View style={SMALL_MAP}>
          <ObjectiveChoiceMap
            view={view}
            accent={accent}
            all={choice.kind === 'guardians'}
            selected={value}
            marked={new Map(guards.map(({ id, badge }) => [id, badge]))}
          />
        </View>
      )}
      {guards.map(({ id, badge, objective, guard }) => (
        <Text key={id}>{`${badge}. ${joinWithColon(objective, guard)}`}</Text>
      ))}
      {mayChange && <LinkButton small label={tr('Change')} {...wayToChoice} />}
    </View>
  )
}

const SMALL_MAP = { width: '100%', maxWidth: 220 } as const
