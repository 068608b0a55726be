/*
 * Lists the acting side's units that have a power for this point of the turn, and records what
 * came of each power. `powersNow` decides both which units appear and which powers their blocks
 * show, so the two agree. No dice are rolled here: the players press the button for the result.
 * Either result of a power marks the unit as used, and `castRefusal` weighs that mark against the
 * current player turn. Perils are recorded apart from this, by their own pair of buttons.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { type PhraseValue, phrase } from '@/i18n/phrase'
import { tr, trk } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import {
  applyFeedback,
  castRefusal,
  focusWillpower,
  powersFor,
  warpRuptureWounds,
} from '../../battle/psychic'
import { hh3LogText } from '../../battle/records'
import { markPsychicUsed, playerTurnKeyOf } from '../../battle/session'
import { windowMatches } from '../../battle/turns'
import { type HH3BattleUnitRow, unitConditionOf } from '../../battle/units'
import type { HH3PsychicPower } from '../../data/records'
import { addLogLine, changeAndLog, mark, nameOf, unitTitleOf } from './changes'
import { Caption, Frame, UnitsByForce } from './parts'
import type { RoundView, SectionProps } from './view'

/**
 * Starts from the powers that the unit's gifts and its force's allegiance give, then keeps those
 * whose window matches the current place. A power without a window is left out, as there is
 * nothing to match.
 */
const powersNow = (
  { data, forces, place }: RoundView,
  { gifts, side }: HH3BattleUnitRow,
): HH3PsychicPower[] =>
  powersFor(data.battle, gifts, forces[side].allegiance).filter(
    ({ window }) => window !== undefined && windowMatches(window, place),
  )

/** The units with a psychic power that can be used at this point of the turn. */
export function psykersNow(view: RoundView): HH3BattleUnitRow[] {
  const { session, units, acting } = view
  // Nothing is offered once the turn state is marked as over, even if a power's window still
  // matches.
  if (session.turn.over) return []
  // Only destroyed units and those without a matching power are dropped. A unit that has spent its
  // power or is embarked stays in the list, so its block can still show the powers and the reason
  // for a refusal.
  return units[acting].filter(
    (row) => !unitConditionOf(session, row.key).destroyed && powersNow(view, row).length > 0,
  )
}

export function PsychicSection({ view, hold }: SectionProps) {
  // Both texts fall back to an empty string at whichever level the data stops. The `trim` below
  // then removes the joining space that a missing text would leave at one end.
  const { oncePerTurn = '', perils = '' } = view.data.battle?.psychicRules?.rules ?? {}
  return (
    <Panel accent accentColor={view.themes[view.acting].accent} title={tr('Psychic')} hold={hold}>
      <View style={rowStyles.column}>
        <Caption>{`${tg(oncePerTurn)} ${tg(perils)}`.trim()}</Caption>
        <UnitsByForce rows={psykersNow(view)}>{(row) => <PsykerBlock view={view} row={row} />}</UnitsByForce>
      </View>
    </Panel>
  )
}

/**
 * Draws one unit: its title and state, its powers, the reason if it can't cast, and the perils
 * buttons unless it is embarked. The perils are keyed by sub-phase, so React mounts them afresh,
 * with empty state, when the sub-phase changes.
 */
function PsykerBlock({ view, row }: { view: RoundView; row: HH3BattleUnitRow }) {
  const { session, themes, acting } = view
  const { accent } = themes[acting]
  const condition = unitConditionOf(session, row.key)
  // `undefined` means that the unit may cast. Any other value is the text shown at the bottom of
  // the frame; it also turns the tag to "Spent" and hides the result buttons of every power of the
  // unit.
  const refusal = castRefusal(
    ownPropertyOf(session.psychicUsed, row.key),
    playerTurnKeyOf(session),
    condition,
  )
  // A unit without a value gets a dash, which appears both in the tag and in the line that tells
  // what to roll. This is why `willpower` may be a string further down.
  const willpower = focusWillpower(row.unit) ?? '-'
  return (
    <Frame accent={accent}>
      <View style={rowStyles.row}>
        <Text variant="subheading" style={rowStyles.name}>
          {unitTitleOf(row)}
        </Text>
        <Tag
          small
          color={refusal === undefined ? accent : Palette.textMuted}
          label={refusal === undefined ? tr('Focus WP {v}', { v: willpower }) : tr('Spent')}
        />
      </View>
      {powersNow(view, row).map((power) => (
        <Power
          key={power.name}
          row={row}
          power={power}
          willpower={willpower}
          accent={accent}
          isOpen={refusal === undefined}
        />
      ))}
      {refusal !== undefined && <Caption>{refusal}</Caption>}
      {/* Perils result from the check for a power, so they are offered even after the unit's power is spent. */}
      {!condition.embarked && <Perils key={view.place.subPhase} row={row} view={view} />}
    </Frame>
  )
}

interface PowerProps {
  row: HH3BattleUnitRow
  power: HH3PsychicPower
  willpower: number | string
  accent: string
  /**
   * False hides the two result buttons, but the power's rules stay readable.
   */
  isOpen: boolean
}

/**
 * Shows one power with its rules text and the pair of result buttons. Curses and blessings share
 * the same two actions and differ in wording: for a curse the target rolls, so "Resisted" takes
 * the place of "Failed".
 */
function Power({ row, power, willpower, accent, isOpen }: PowerProps) {
  const isCurse = power.kind === 'curse'
  // Both buttons end here, so a failed or resisted power uses up the unit just as a successful one
  // does. The mark and the log line are handed over together. `vars` adds to the label and power
  // name, as with the `v` that notes a resisted curse.
  const use = (text: string, vars: Record<string, PhraseValue> = {}) =>
    changeAndLog(markPsychicUsed(row.key), text, { label: nameOf(row), name: { tg: power.name }, ...vars })
  return (
    <View style={rowStyles.column}>
      <View style={rowStyles.row}>
        <Text style={rowStyles.name}>{tg(power.name)}</Text>
        <Tag small label={isCurse ? tr('Curse') : tr('Blessing')} />
      </View>
      <RulesText text={power.effect} />
      <Caption>
        {isCurse
          ? tr(
              'Their Resistance Check decides it: 2d6 at or under their Willpower (lowest; a Sergeant, Command or Paragon may stand in). Their fail lands the curse.',
            )
          : tr('Manifest on 2d6 at or under {v}.', { v: willpower })}
      </Caption>
      {isOpen && (
        <View style={rowStyles.buttons}>
          <AccentButton
            accentColor={accent}
            title={isCurse ? tr('Curse Lands') : tr('Manifested')}
            style={rowStyles.half}
            onPress={() => use(trk('{label} manifests {name}.'))}
          />
          <AccentButton
            variant="outline"
            accentColor={accent}
            title={isCurse ? tr('Resisted') : tr('Failed')}
            style={rowStyles.half}
            onPress={() =>
              use(trk('{label} fails {name}{v}; the unit is spent this turn.'), {
                v: isCurse ? phrase(' (resisted)') : '',
              })
            }
          />
        </View>
      )}
    </View>
  )
}

/**
 * Offers the two results of Perils. The first changes the unit's condition through `mark` and logs
 * it. The second only writes a log line with the number of wounds, or "?" if that can't be worked
 * out; it takes no wounds off the unit.
 */
function Perils({ row, view }: { row: HH3BattleUnitRow; view: RoundView }) {
  const condition = unitConditionOf(view.session, row.key)
  const label = nameOf(row)
  // Keeps what `addLogLine` returned for each rupture, to find the entries again by their `at`.
  // The whole list is kept, not just the latest: after ruptures A and B, an undo of B makes the
  // search from the end find A, and the text falls back to that one.
  const [ruptures, setRuptures] = useState<readonly string[]>([])
  // The unit's last rupture, unless an undo has removed it from the log.
  const rupture = view.session.log.findLast(({ at }) => ruptures.includes(at))
  return (
    <>
      <View style={rowStyles.buttons}>
        <AccentButton
          variant="ghost"
          accentColor={Palette.danger}
          title={tr('Perils 2-5: Stunned')}
          style={rowStyles.half}
          onPress={() =>
            mark(
              row,
              applyFeedback(condition, row.vehicle),
              trk('{label} suffers Ætheric Feedback and is Stunned.'),
              { label },
            )
          }
        />
        <AccentButton
          variant="ghost"
          accentColor={Palette.danger}
          title={tr('Perils 1 or 6: Rupture')}
          style={rowStyles.half}
          onPress={() =>
            setRuptures([
              ...ruptures,
              addLogLine(trk('{label} suffers a Warp Rupture: {v} wounds, invulnerable saves only.'), {
                label,
                v: warpRuptureWounds(row.unit, row.rules) ?? '?',
              }),
            ])
          }
        />
      </View>
      {rupture && <Text tone="danger">{hh3LogText(rupture)}</Text>}
    </>
  )
}
