/*
 * Leads through a challenge in one sheet: pick a unit of the acting side, pick one of the reactive
 * side, then read the gambits and record the outcome. `ChallengeSheet` holds both picks, and
 * `Combat` appears only once both are set. A refusal changes the condition of the challenged unit,
 * whereas a victory only adds a line to the log; either one closes the sheet.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { sayValue } from '@/i18n/phrase'
import { tr, trk } from '@/i18n/tr'
import { hh3ThemeForMode } from '@/theme/hh3Banners'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { PickerSheet } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import {
  challengeRefusal,
  championModels,
  gambitsFor,
  type HH3Gambit,
  refuseChallenge,
} from '../../battle/challenges'
import type { HH3Side } from '../../battle/records'
import { type HH3BattleUnitRow, unitConditionOf } from '../../battle/units'
import { noUnitInCombatText, unitsInCombat } from './ChallengesSection'
import { addLogLine, mark, nameOf, unitTitleOf } from './changes'
import { Caption, SelectableRow, UnitsByForce } from './parts'
import { type RoundView, useSidesAtSheetOpening } from './view'

interface ChallengeSheetProps {
  view: RoundView
  visible: boolean
  onClose: () => void
}

/** Sheet for a challenge: its two champions, what each may choose, and the result. */
export function ChallengeSheet({ view, visible, onClose }: ChallengeSheetProps) {
  // The sides come from this hook instead of `view.acting` and `view.reactive`. Titles, accent and
  // both lists must use the same pair, or a champion could appear under the wrong army.
  const { acting, reactive } = useSidesAtSheetOpening(view)
  const [challenger, setChallenger] = useState<HH3BattleUnitRow>()
  const [challenged, setChallenged] = useState<HH3BattleUnitRow>()
  return (
    <PickerSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('Challenge')}
      title={tr('Single Combat')}
      accent={view.themes[acting].accent}
    >
      <Champions
        view={view}
        side={acting}
        title={tr('{name}: The Challenger', { name: tg(view.forces[acting].name) })}
        picked={challenger}
        onPick={setChallenger}
      />
      <Champions
        view={view}
        side={reactive}
        title={tr('{name}: The Challenged', { name: tg(view.forces[reactive].name) })}
        picked={challenged}
        onPick={setChallenged}
      />
      {challenger && challenged && (
        <Combat view={view} challenger={challenger} challenged={challenged} onClose={onClose} />
      )}
    </PickerSheet>
  )
}

interface ChampionsProps {
  view: RoundView
  side: HH3Side
  title: string
  picked: HH3BattleUnitRow | undefined
  /**
   * Receives `undefined` when the chosen row is pressed again, which clears the pick and hides the
   * combat part.
   */
  onPick: (row: HH3BattleUnitRow | undefined) => void
}

function Champions({ view, side, title, picked, onPick }: ChampionsProps) {
  // Only units in combat are listed. If there are none, a caption says so in place of the rows.
  const rows = unitsInCombat(view, side)
  return (
    <Labelled label={title}>
      {rows.length === 0 && <Caption>{noUnitInCombatText(view.forces[side].name)}</Caption>}
      <UnitsByForce rows={rows}>
        {(row) => {
          // The reason why this unit can't take part, or `undefined` if it can. The text takes the
          // place of the champion names in the caption, and the row is marked as refused.
          const refusal = challengeRefusal(row.unit, unitConditionOf(view.session, row.key))
          // Named `v` to match the placeholder in the caption: two champion models give "Champion:
          // A, B".
          const v = championModels(row.unit)
            .map((name) => tg(name))
            .join(', ')
          // Compared by key, as the pick is kept in state and may be an older object than the row
          // drawn now.
          const isPicked = picked?.key === row.key
          return (
            <SelectableRow
              title={unitTitleOf(row)}
              caption={refusal ?? tr('Champion: {v}', { v })}
              held={isPicked}
              tag={tr('Chosen')}
              refused={refusal !== undefined}
              accent={view.themes[side].accent}
              onPress={() => onPick(isPicked ? undefined : row)}
            />
          )
        }}
      </UnitsByForce>
    </Labelled>
  )
}

interface CombatProps extends Omit<ChallengeSheetProps, 'visible'> {
  challenger: HH3BattleUnitRow
  challenged: HH3BattleUnitRow
}

function Combat({ view, challenger, challenged, onClose }: CombatProps) {
  const { data, session, forces } = view
  // Data without challenge rules leaves all three texts `undefined` instead of throwing.
  const { focus, resolutionPoints, panic } = data.battle?.challenge?.rules ?? {}
  // The challenger stays first in both the gambit lists and the victory buttons. `slot` is kept as
  // `nameOf` returns it: labels turn it into text with `sayValue`, while the log receives the
  // value itself.
  const both = [challenger, challenged].map((row) => ({
    row,
    slot: nameOf(row),
    accent: hh3ThemeForMode(forces[row.side].legion).accent,
  }))
  const refuse = () => {
    // Built from the unit's present condition, so this must be worked out before `mark` stores the
    // result. Whether the unit is a vehicle is passed along too.
    const condition = refuseChallenge(unitConditionOf(session, challenged.key), challenged.vehicle)
    // The log line goes in as a template with its values apart, not as a finished sentence.
    mark(challenged, condition, trk('{label} refuses the challenge and is Disgraced.'), {
      label: nameOf(challenged),
    })
    onClose()
  }
  return (
    <>
      {both.map(({ row, slot, accent }) => (
        <Labelled key={row.key} label={tr('{slot}: Gambits', { slot: sayValue(slot, tg) })}>
          {gambitsFor(data, row.unit, row.gifts, row.legion, row.rite).map((gambit) => (
            <Gambit key={gambit.name} gambit={gambit} accent={accent} />
          ))}
        </Labelled>
      ))}
      {focus && <Caption>{tg(focus)}</Caption>}
      <Caption>{[resolutionPoints, panic].flatMap((text) => (text ? [tg(text)] : [])).join(' ')}</Caption>
      <AccentButton
        fullWidth
        variant="outline"
        accentColor={Palette.danger}
        title={tr('The Challenged Refuse: Disgraced')}
        onPress={refuse}
      />
      {both.map(({ row, slot, accent }) => (
        <AccentButton
          key={row.key}
          fullWidth
          accentColor={accent}
          title={tr('{slot} Prevails', { slot: sayValue(slot, tg) })}
          onPress={() => {
            // No condition changes here, so any losses from the fight have to be entered
            // elsewhere.
            addLogLine(trk('{slot} wins the challenge.'), { slot })
            onClose()
          }}
        />
      ))}
    </>
  )
}

function Gambit({ gambit, accent }: { gambit: HH3Gambit; accent: string }) {
  const { name, effect, via } = gambit
  // Tells where the gambit comes from. A `core` gambit gets no tag, as its entry is `undefined`; a
  // new kind of `via` needs an entry here.
  const granted = {
    core: undefined,
    character: tr('Own'),
    discipline: tr('Discipline'),
    legion: tr('Legion'),
  }[via]
  return (
    <View>
      <View style={rowStyles.row}>
        <Text variant="bodySm">{tg(name)}</Text>
        {granted && <Tag small color={accent} label={granted} />}
      </View>
      <RulesText text={effect} variant="caption" />
    </View>
  )
}
