/*
 * Assigns guards to objectives in two steps: a map with the guarded objectives listed below it,
 * then a list of units for the objective that was tapped. All assignments live in one JSON string,
 * which is parsed on each render and written back whole on each change. A guard is a number, the
 * index of a unit in the army list, or a string, a name typed when there are no units to pick
 * from. `useGuardedObjectives` turns the same string into numbered entries for reading.
 */
import { useRef, useState } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { onBackAction } from '@/ui/backStack'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { usePageEffect } from '@/ui/pageOpening'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import {
  guardianEntries,
  parseGuardianChoice,
  withoutDestroyedGuards,
} from '@/w40k/battle/rules/choices/cardChoices'
import { unitChoiceLabels } from '@/w40k/battle/rules/unitLabels'
import type { TrackerView } from '../../view'
import { ObjectiveChoiceMap, useFlippableBoard } from './objectives/ObjectiveChoiceMap'
import { guardianObjectiveLabel } from './objectives/objectives'
import { type CardChoiceBodyProps, sideToChooseFrom, UnitNameField, usePickableUnits } from './UnitBody'

/** The guarded objectives with their numbers on the map. */
export function useGuardedObjectives(value: string | undefined, listed: Side, view: TrackerView) {
  const { units, options, living } = usePickableUnits(listed)
  const { board } = useFlippableBoard(view)
  const entries = guardianEntries(
    withoutDestroyedGuards(value, options, living),
    unitChoiceLabels(units),
    options,
  )
  // Badges are positions counted from 1 and aren't stored. If the first of three entries goes, the
  // old 2 becomes 1, so the map and the text must take their badges from the same result.
  return entries.map(({ objectiveId, unitLabel }, at) => ({
    id: objectiveId,
    badge: `${at + 1}`,
    objective: guardianObjectiveLabel(objectiveId, board?.objectives),
    guard: tg(unitLabel),
  }))
}

/** Picks a guard for each objective. */
export function ObjectiveGuardPicker(props: CardChoiceBodyProps) {
  const { view, accent, value, onStore } = props
  // The id of the objective being assigned, or undefined while the map is shown.
  const [editing, setEditing] = useState<string>()
  const isEditing = editing !== undefined
  // While the player picks the unit that guards an objective, the back action returns to the map instead of closing the
  // sheet.
  usePageEffect(() => (isEditing ? onBackAction(() => setEditing(undefined)) : undefined), [isEditing])
  /**
   * Set once a tap has decided which unit guards the objective, so that a typed name still waiting to be stored is
   * ignored.
   */
  const decided = useRef(false)
  const { board } = useFlippableBoard(view)
  const listed = sideToChooseFrom(props)
  const { options, living } = usePickableUnits(listed)
  const guards = parseGuardianChoice(withoutDestroyedGuards(value, options, living))
  // Units already on guard anywhere, including at the objective being edited. Typed names are left
  // out because they match no unit in the list.
  const places = [...guards.values()].filter((guard) => typeof guard === 'number')
  const shown = useGuardedObjectives(value, listed, view)
  // The flag has to be cleared each time the editor opens. Left over from an earlier tap, it would
  // make the name field ignore whatever is typed.
  const edit = (id: string) => {
    decided.current = false
    setEditing(id)
  }
  if (editing === undefined)
    return (
      <>
        <ObjectiveChoiceMap
          all
          view={view}
          accent={accent}
          marked={new Map(shown.map(({ id, badge }) => [id, badge]))}
          onPick={edit}
        />
        {!shown.length && (
          <Text variant="caption" tone="muted">
            {tr('No objectives guarded yet. Tap a marker to assign a unit.')}
          </Text>
        )}
        {shown.map(({ id, badge, objective, guard }) => (
          <ChoiceRow key={id} accent={accent} onPress={() => edit(id)}>
            <Tag small label={badge} color={accent} />
            <View style={WIDE}>
              <Text variant="label">{objective.toUpperCase()}</Text>
              <Text>{guard}</Text>
            </View>
            <Icon name="chevron-right" size={16} color={accent} />
          </ChoiceRow>
        ))}
      </>
    )

  const guard = guards.get(editing)
  // Replaces or removes the edited objective's entry and stores all the others with it. With
  // `{"a":3,"b":5}` and "a" being edited, 7 stores `{"b":5,"a":7}` and undefined stores `{"b":5}`.
  // The others come from `guards`, so a guard filtered out above also leaves the stored value at
  // the next change.
  const assign = (next: number | string | undefined) => {
    const others = [...guards].filter(([id]) => id !== editing)
    onStore(JSON.stringify(Object.fromEntries(next === undefined ? others : [...others, [editing, next]])))
  }
  // Without an argument this clears the guard. The flag is set first, before closing the editor
  // removes the name field.
  const settle = (next?: number) => {
    decided.current = true
    assign(next)
    setEditing(undefined)
  }
  const note =
    listed === 'me'
      ? tr('Your army list has no units. Type the guard’s name.')
      : tr('Import {oppName}’s army to pick from a list, or type the guard’s name.', {
          oppName: view.opponentName,
        })
  return (
    <>
      <LinkButton small label={`‹ ${tr('BACK TO MAP')}`} onPress={() => setEditing(undefined)} />
      <Text variant="label" color={accent}>
        {tr('GUARDING: {toUpperCase}', {
          toUpperCase: guardianObjectiveLabel(editing, board?.objectives).toUpperCase(),
        })}
      </Text>
      {!living.length && (
        <UnitNameField
          note={note}
          value={typeof guard === 'string' ? guard : ''}
          onStore={(text) => !decided.current && assign(text.trim() ? text : undefined)}
        />
      )}
      <ChoiceRow accent={accent} selected={guard === undefined} onPress={() => settle()}>
        <Text style={WIDE}>{tr('No guardian')}</Text>
        <ChoiceCheck on={guard === undefined} accent={accent} />
      </ChoiceRow>
      {living.map(({ label, index, group }) => {
        // A row can stand for several units. One with the group [2, 3] is selected for a stored 3
        // as well as for a stored 2, and tapping it while selected clears the guard.
        const isHere = typeof guard === 'number' && group.includes(guard)
        // A row is hidden if a unit of its group guards another objective. `isHere` is checked
        // first because `places` also contains the guard of this objective, whose row has to stay.
        if (!isHere && places.some((place) => group.includes(place))) return null
        return (
          <ChoiceRow
            key={index}
            accent={accent}
            selected={isHere}
            onPress={() => settle(isHere ? undefined : index)}
          >
            <Text style={WIDE}>{tg(label)}</Text>
            <ChoiceCheck on={isHere} accent={accent} />
          </ChoiceRow>
        )
      })}
    </>
  )
}

const WIDE = { flex: 1 }
