/*
 * Lets the acting side send its flyers out, call them back or retire them during the reserves
 * sub-phase. `usableFlyers` picks the units, and `Flyer` draws each according to its sortie:
 * waiting with a target number, flying an assignment, or retired. Each button has a helper build
 * the next sortie from the present one and passes it to `change`, which stores and logs it. The
 * redrawn frame then offers the actions that fit the new state.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import type { PhraseValue } from '@/i18n/phrase'
import { tr, trc, trk } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { HH3Sortie } from '../../battle/records'
import { setSortie } from '../../battle/session'
import { isInSubPhase } from '../../battle/turns'
import { type HH3BattleUnitRow, unitConditionOf } from '../../battle/units'
import {
  assignmentRefusal,
  firstFlyerArrivalRoll,
  launchSortie,
  retireFlyer,
  returnToReserves,
} from '../../battle/vehicles'
import { changeAndLog, nameOf, unitTitleOf } from './changes'
import { Caption, Frame, UnitsByForce } from './parts'
import { sortieOf } from './VehicleBlock'
import type { RoundView, SectionProps } from './view'

/** The flyers that can be used at this point of the turn. */
export function usableFlyers({ session, units, acting, place }: RoundView): HH3BattleUnitRow[] {
  // Outside the reserves sub-phase of the movement phase the list is empty, whatever flyers the
  // side has.
  if (session.turn.over || !isInSubPhase(place, 'movement', 'reserves')) return []
  // Retired flyers are not filtered out. They keep their frame, with the tag "Retired" and no
  // buttons.
  return units[acting].filter(({ key, flyer }) => flyer && !unitConditionOf(session, key).destroyed)
}

export function ReservesSection({ view, hold }: SectionProps) {
  const { data, session, themes, acting } = view
  // Each level of this data may be absent. The empty object at the end makes the three values
  // `undefined` in that case, where destructuring `undefined` itself would throw.
  const { cadence, extendedAirspaceTurn, extendedAirspace } = data.battle?.vehicle?.aerialReserves ?? {}
  // Holds from the given battle turn onwards, that turn included: with a value of 3 it is false in
  // turn 2 and true in turns 3 and 4. Without a value it stays false.
  const isExtended = extendedAirspaceTurn !== undefined && session.turn.battleTurn >= extendedAirspaceTurn
  return (
    <Panel accent accentColor={themes[acting].accent} title={tr('Aerial Reserves')} hold={hold}>
      <View style={rowStyles.column}>
        <Caption>{tg(cadence ?? '')}</Caption>
        {isExtended && extendedAirspace && <Caption>{tg(extendedAirspace)}</Caption>}
        <UnitsByForce rows={usableFlyers(view)}>{(row) => <Flyer view={view} row={row} />}</UnitsByForce>
      </View>
    </Panel>
  )
}

/**
 * Draws one flyer. While it waits, there is a chip for each assignment, disabled if
 * `assignmentRefusal` returns a reason. "Retire" is added only when the target number is above the
 * first arrival roll: if that roll is 3, a flyer at 3 can't retire yet, but one at 4 can.
 */
function Flyer({ view, row }: { view: RoundView; row: HH3BattleUnitRow }) {
  const { data, themes, acting } = view
  const { accent } = themes[acting]
  const assignments = data.battle?.vehicle?.flyerAssignments ?? []
  const sortie = sortieOf(view, row.key)
  // Finds nothing while the flyer waits, and also if the stored id isn't among the assignments. In
  // the second case the tag shows the id, and the return button still works, since it needs only
  // the sortie.
  const flown = assignments.find(({ id }) => id === sortie.assignment)
  // The single way from the buttons to the session. It adds the unit's name as `label`, which all
  // the log texts here use, so a caller passes only what is special to its own text.
  const change = (next: HH3Sortie, text: string, vars: Record<string, PhraseValue> = {}) =>
    changeAndLog(setSortie(row.key, next), text, { label: nameOf(row), ...vars })
  // The order matters: retirement is tested first and hides any assignment that is still stored. A
  // target number of 3 is shown as "Reserves 3+".
  const state = sortie.retired
    ? trc('flyer', 'Retired')
    : sortie.assignment
      ? tg(flown?.name ?? sortie.assignment)
      : tr('Reserves {tn}+', { tn: sortie.tn })
  return (
    <Frame accent={accent}>
      <View style={rowStyles.row}>
        <Text style={rowStyles.name}>{unitTitleOf(row)}</Text>
        <Tag small color={accent} label={state} />
      </View>
      {sortie.assignment !== undefined ? (
        <>
          <RulesText text={flown?.effect} />
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('Return To Aerial Reserves')}
            onPress={() =>
              change(returnToReserves(data.battle, sortie), trk('{label} returns to Aerial Reserves.'))
            }
          />
        </>
      ) : (
        !sortie.retired && (
          <View style={rowStyles.pills}>
            {assignments.map(({ id, name }) => (
              <Chip
                key={id}
                small
                on={false}
                label={tg(name)}
                disabled={assignmentRefusal(row.unit, sortie, id) !== undefined}
                onPress={() =>
                  change(launchSortie(sortie, id), trk('{label} arrives on a {name}.'), {
                    name: { tg: name },
                  })
                }
              />
            ))}
            {sortie.tn > firstFlyerArrivalRoll(data.battle) && (
              <Chip
                small
                on={false}
                label={tr('Retire')}
                onPress={() => change(retireFlyer(sortie), trk('{label} retires from the battle.'))}
              />
            )}
          </View>
        )
      )}
    </Frame>
  )
}
