/*
 * Draws the vehicle part of a unit's condition: armour, hull points, damage results, sub-type
 * texts and a flyer's return to reserves. It keeps no state of its own; the rules come from
 * view.data.battle, which may be absent, and the damage from the condition passed in. Hull points
 * change through changeHull, whether the press was on a button or in the damage table, so their
 * log line is built in one place. Results that give a status go straight to mark, while the
 * flyer's return uses changeAndLog, because it alters a sortie and not a condition.
 */
import { View } from 'react-native'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tgHeresy as tg } from '@/i18n/content'
import { type PhraseValue, phrase } from '@/i18n/phrase'
import { joinWithColon, tr, trk } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { setSortie } from '../../battle/session'
import { vehicleSubTypes } from '../../battle/unitModels'
import {
  applyDamageRoll,
  armourProfiles,
  damageRollBecomesHullPoint,
  type HH3ArmourProfile,
  hullPointsLeft,
  loseHullPoints,
  newSortie,
  returnToReserves,
  totalHullPoints,
} from '../../battle/vehicles'
import type { HH3VehicleRules } from '../../data/records'
import { changeAndLog, mark, nameOf, statusName } from './changes'
import { Caption, Frame, SelectableRow } from './parts'
import type { ConditionProps } from './UnitSheet'
import type { RoundView } from './view'

interface VehicleProps extends ConditionProps {
  view: RoundView
}

/** Armour, hull points and the damage table of a vehicle. */
export function VehicleBlock(props: VehicleProps) {
  const { view, row } = props
  const rules = view.data.battle?.vehicle
  const types = vehicleSubTypes(row.unit)
  // The rules data spells one sub-type differently, superHeavy for super-heavy, so the id is
  // mapped before the lookup. Sub-types without a text are dropped here, and the section below
  // disappears if none is left.
  const texts = types.flatMap((type) => {
    const text = ownPropertyOf(rules?.subTypes, type === 'super-heavy' ? 'superHeavy' : type)
    return text ? [{ type, text }] : []
  })
  // The empty object lets a vehicle render without rules data: the three texts are then undefined,
  // and sentences leaves them out.
  const { embark, emergency, destroyed } = rules?.transport ?? {}
  return (
    <>
      <Labelled label={tr('Armour')}>
        {armourProfiles(row.unit).map((profile) => (
          <Armour key={profile.model} profile={profile} />
        ))}
      </Labelled>
      <HullPoints {...props} />
      <DamageTable {...props} rules={rules} />
      {texts.length > 0 && (
        <Labelled label={tr('Sub-Types')}>
          {texts.map(({ type, text }) => (
            <Caption key={type}>{explained(type, text)}</Caption>
          ))}
        </Labelled>
      )}
      {types.includes('transport') && <Caption>{sentences(embark, emergency, destroyed)}</Caption>}
      <ReturnToReservesRow {...props} />
    </>
  )
}

const explained = (type: string, text: string): string => joinWithColon(statusName(type), tg(text))

/**
 * Skips missing texts before joining, so that they leave no double spaces: if the second of three
 * is missing, the first and third are joined by one space.
 */
const sentences = (...texts: (string | undefined)[]): string =>
  texts.flatMap((text) => (text ? [tg(text)] : [])).join(' ')

function Armour({ profile }: { profile: HH3ArmourProfile }) {
  // Takes out the fields that are handled separately, and bs, which isn't shown. What remains in
  // armour fills the placeholders front, side, rear and hp by name, so these fields and the
  // caption must be renamed together.
  const { model, capacity, accessPoints, m, bs: _, ...armour } = profile
  // Tests for undefined and not for a falsy value, so a capacity of 0 would still be printed.
  const v = capacity === undefined ? '' : tr(' | Capacity {capacity}', { capacity })
  return (
    <View>
      <Text variant="bodySm">{tg(model)}</Text>
      <Caption>
        {tr('M {m} | Front {front} | Side {side} | Rear {rear} | HP {hp}{v}', { m, ...armour, v })}
      </Caption>
      {accessPoints ? <Caption>{tg(accessPoints)}</Caption> : null}
    </View>
  )
}

/** Adds or removes one hull point, between 0 and the vehicle's maximum. */
function changeHull({ row, condition }: ConditionProps, by: 1 | -1, why: PhraseValue): void {
  // A negative number gives a point back. The log counts from next and not from condition, so that
  // it states the result: with 3 of 4 points left, Lose 1 logs "2 of 4 left".
  const next = loseHullPoints(row.unit, condition, by)
  mark(
    row,
    next,
    by > 0
      ? trk('{unit} loses a Hull Point ({why}): {left} of {max} left.')
      : trk('{unit} regains a Hull Point ({why}): {left} of {max} left.'),
    { unit: nameOf(row), why, left: hullPointsLeft(row.unit, next), max: totalHullPoints(row.unit) },
  )
}

function HullPoints(props: VehicleProps) {
  const { view, row, condition, accent } = props
  const hpMax = totalHullPoints(row.unit)
  // This number decides the caption. At 0 it asks for the destroyed mark until that is set, and
  // then goes away; above 0 it is the rules text on penetrating hits.
  const left = hullPointsLeft(row.unit, condition)
  // An earlier app version on the other phone doesn't mark a vehicle without hull points as destroyed, so ask the
  // player to.
  const told =
    left === 0 && !condition.destroyed
      ? tr('At 0 the vehicle is destroyed; toggle it above.')
      : left > 0 && tg(view.data.battle?.vehicle?.rules?.penetrating ?? '')
  // Lose 1 is disabled at 0 points, and Undo while hullPointsLost is absent or 0, so neither
  // button starts a change beyond the limits.
  return (
    <Frame accent={accent}>
      <Text variant="subheading">{tr('Hull Points: {v} of {hpMax}', { v: left, hpMax })}</Text>
      {told ? <Caption>{told}</Caption> : null}
      <View style={rowStyles.buttons}>
        <AccentButton
          variant="outline"
          title={tr('Lose 1')}
          disabled={left <= 0}
          style={rowStyles.half}
          onPress={() => changeHull(props, 1, phrase('penetrating hit'))}
        />
        <AccentButton
          variant="ghost"
          title={tr('Undo')}
          disabled={!condition.hullPointsLost}
          style={rowStyles.half}
          onPress={() => changeHull(props, -1, phrase('correction'))}
        />
      </View>
    </Frame>
  )
}

/**
 * Offers the results of the damage table. No die is rolled here: the player presses the row that
 * matches the roll. If damageRollBecomesHullPoint holds for the unit, one row that takes a hull
 * point replaces the table.
 */
function DamageTable(props: VehicleProps & { rules: HH3VehicleRules | undefined }) {
  const { view, row, condition, accent, rules } = props
  const texts = rules?.rules
  return (
    <Labelled label={tr('Vehicle Damage Table')}>
      <Caption>{sentences(texts?.apTest, texts?.glancing)}</Caption>
      {damageRollBecomesHullPoint(row.unit) ? (
        <SelectableRow
          title={tr('No Roll: Lose 1 Hull Point')}
          caption={tg(texts?.heavyException ?? '')}
          accent={accent}
          onPress={() => changeHull(props, 1, phrase('damage table, heavy hull'))}
        />
      ) : (
        <>
          {rules?.damageTable?.map(({ roll, name }) => {
            // Works out in advance what this roll would do to the present condition, so that the
            // caption tells the outcome before the press. The roll is text, of which parseInt
            // reads the leading digits: "5" gives 5, and so would "5-6". A roll without an outcome
            // gets no row.
            const outcome = applyDamageRoll(view.data.battle, row.unit, condition, Number.parseInt(roll, 10))
            if (!outcome) return null
            const status = outcome.kind === 'status' ? statusName(outcome.status) : ''
            const press = () => {
              // The result is already held, so the press costs a hull point instead. The return
              // keeps the same press from also logging a gained status.
              if (outcome.kind !== 'status') {
                changeHull(props, 1, phrase('{name} repeated', { name: { tg: name } }))
                return
              }
              mark(row, outcome.condition, trk('{label}: {name}, gains {statusName}.'), {
                label: nameOf(row),
                name: { tg: name },
                statusName: status,
              })
            }
            return (
              <SelectableRow
                key={roll}
                title={joinWithColon(roll, tg(name))}
                caption={
                  status
                    ? tr('Gains {statusName}.', { statusName: status })
                    : tr('Already held: 1 Hull Point instead, no saves.')
                }
                accent={accent}
                onPress={press}
              />
            )
          })}
          <Caption>{tg(texts?.duplicate ?? '')}</Caption>
        </>
      )}
    </Labelled>
  )
}

/** Button that returns a flyer from the table to the reserves. */
function ReturnToReservesRow({ view, row, accent }: VehicleProps) {
  const { battle } = view.data
  const sortie = ownPropertyOf(view.session.sorties, row.key)
  // The assignment is what counts: a flyer may have an entry in sorties without one, and then
  // there is nothing to return from.
  if (!row.flyer || !sortie?.assignment) return null
  // If the data doesn't list the assignment, the caption falls back to its id.
  const name = battle?.vehicle?.flyerAssignments?.find(({ id }) => id === sortie.assignment)?.name
  // Worked out while rendering, so that the target number in the caption is the one that the press
  // stores.
  const back = returnToReserves(battle, sortie)
  return (
    <SelectableRow
      title={tr('Return To Aerial Reserves')}
      caption={tr(
        'Flying a {name}; the sortie ends when your Shooting Phase does. Next arrival needs {tnMax}+.',
        {
          name: tg(name ?? sortie.assignment),
          tnMax: back.tn,
        },
      )}
      accent={accent}
      onPress={() =>
        changeAndLog(setSortie(row.key, back), trk('{label} returns to Aerial Reserves.'), {
          label: nameOf(row),
        })
      }
    />
  )
}

/** The flyer's current sortie, or a new one if it hasn't had any. */
export const sortieOf = ({ data, session }: RoundView, key: string) =>
  ownPropertyOf(session.sorties, key) ?? newSortie(data.battle)
