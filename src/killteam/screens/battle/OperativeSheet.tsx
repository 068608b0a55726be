/*
 * Shows one operative's datacard as it stands at this moment of the battle, and lets the player
 * alter its APL, form and marks. OperativeSheet finds the team, the battle entry and the datacard
 * and hands them to Card, which works out the unpicked options, the kit and the rules in force
 * before it draws. No component here keeps state: a control passes a function to
 * rosters.editBattle, and the changed battle comes back through the props.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { sheetStaysClosed } from '@/battle/sheetStaysClosed'
import { joinWithColon, tr } from '@/i18n/tr'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { APL_DELTA_MAX, changeApl, changeOperativeForm, setMark } from '../../battle/firefight'
import { choicesInEffect, ploysUsed } from '../../battle/ruleState'
import { battleKit } from '../../battle/startBattle'
import type { KTMark, KTOperative, KTTeam } from '../../data/records'
import {
  abilitiesForTeam,
  datacardRules,
  ktTeamRules,
  ktUniversalEquipmentRules,
  unpickedOptions,
} from '../../data/rules'
import { ktOperative, ktTeam } from '../../data/teams'
import { KTStats, KTWeaponRow, KTWeaponRulesUsed } from '../../datasheets/cardParts'
import {
  effectiveCard,
  fxWords,
  type KTEffectiveCard,
  type KTListedEffect,
  sourcesFor,
} from '../../datasheets/effects'
import type { KTBattle, KTBattleOp } from '../../lists/records'
import { rosters } from '../../lists/rosters'

interface OperativeSheetProps {
  battle: KTBattle
  /** The operative's id in the battle. */
  uid: string
  visible: boolean
  onClose: () => void
}

/** An operative's datacard, with its present state in the battle. */
export const OperativeSheet = memo(function OperativeSheet(props: OperativeSheetProps) {
  // Has to stay above the early return below, since React needs the same hooks in the same order
  // on each render.
  useThemeRepaint()
  const { battle, uid, visible, onClose } = props
  const team = ktTeam(battle.teamId)
  const entry = battle.ops.find((op) => op.uid === uid)
  const op = ktOperative(team, entry?.opId)
  // An unknown team, a uid that isn't in the battle or an opId without a datacard closes the way
  // to Card, which relies on all three being there.
  if (!team || !entry || !op) return null
  // The battle entry has a name of its own. The datacard's name is added as a caption only where
  // the two differ, so that it isn't shown twice.
  const { name } = entry
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={team.name.toUpperCase()}
      icon="battle"
      title={name}
      caption={name === op.name ? undefined : op.name}
    >
      <Card battle={battle} team={team} entry={entry} op={op} />
    </CrusadeSheet>
  )
}, sheetStaysClosed)

interface CardProps {
  battle: KTBattle
  team: KTTeam
  entry: KTBattleOp
  op: KTOperative
}

function Card({ battle, team, entry, op }: CardProps) {
  const { accent } = useFactionTheme().faction
  // An entry without an APL change counts as 0, so the stepper has a number to show and to compare
  // with its limits.
  const { uid, aplDelta = 0, wounds } = entry
  const rules = ktTeamRules(team.id)
  const { equipment } = battle
  const choices = choicesInEffect(battle)
  // The same list goes to battleKit and to datacardRules, so the weapons and the abilities agree
  // on which options are left out.
  const hidden = unpickedOptions(rules, choices)
  // Works on a copy of the datacard, with the weapons and save of this battle put in, so the
  // shared team data stays as it is. A save in the entry wins even if it is 0; only a missing one
  // falls back to the datacard.
  const card = effectiveCard(
    { ...op, weapons: battleKit(op, entry, hidden), save: entry.save ?? op.save },
    sourcesFor(
      rules,
      op,
      { choices, equipment, ploys: ploysUsed(battle), forTeam: abilitiesForTeam(team, battle.ops) },
      ktUniversalEquipmentRules(),
    ),
    { wounds, aplDelta },
  )
  // Makes a press handler for a step of 1 up or down. The stepper below gets no handler at a
  // limit, so the change stays between -APL_DELTA_MAX and APL_DELTA_MAX.
  const change = (by: number) => () => rosters.editBattle((now) => changeApl(now, uid, by))
  const notes = notesOf(card)
  const { ability, action } = datacardRules(rules, op, hidden)
  // Abilities come before actions in one list. The names serve as React keys, so they must differ
  // across both. An action with an ap of 1 reads "Name (1AP)"; the check is for undefined, so one
  // with 0 still shows its cost.
  const abilities = [...ability, ...action]
  return (
    <View style={rowStyles.roomy}>
      <KTStats op={card} wounds={wounds} accent={accent} />
      {notes ? (
        <Text variant="caption" tone="muted">
          {notes}
        </Text>
      ) : null}
      <Forms team={team} entry={entry} forms={rules?.forms} />
      <View style={rowStyles.row}>
        <Text style={rowStyles.name}>{tr('APL Change')}</Text>
        <StepControl
          compact
          label={tr('APL Change')}
          value={aplDelta}
          onMinus={aplDelta > -APL_DELTA_MAX ? change(-1) : undefined}
          onPlus={aplDelta < APL_DELTA_MAX ? change(1) : undefined}
        />
      </View>
      <View style={rowStyles.column}>
        {card.weapons.map((weapon) => (
          <KTWeaponRow key={weapon.id} w={weapon} accent={accent} />
        ))}
      </View>
      <KTWeaponRulesUsed weapons={card.weapons} accent={accent} />
      <Effects title={tr('When It Applies')} list={card.conditional} />
      <Effects title={tr('Defence')} list={card.defence} />
      {rules?.marks && (
        <Labelled tone="muted" label={tr('Marks')}>
          {rules.marks.map((mark) => (
            <MarkRow key={mark.name} uid={uid} mark={mark} value={ownPropertyOf(entry.marks, mark.name)} />
          ))}
        </Labelled>
      )}
      {abilities.length > 0 && (
        <Labelled tone="muted" label={tr('Abilities')}>
          {abilities.map(({ name, ap, line }) => (
            <View key={name}>
              <Text variant="subheading" tone="accent">
                {ap === undefined ? name : `${name} (${tr('{n}AP', { n: ap })})`}
              </Text>
              <Text variant="bodySm" tone="secondary">
                {line}
              </Text>
            </View>
          ))}
        </Labelled>
      )}
    </View>
  )
}

interface FormsProps extends Pick<CardProps, 'team' | 'entry'> {
  forms: readonly string[] | undefined
}

/** Changes the datacard of an operative that can take another form during the battle. */
function Forms({ team, entry, forms = [] }: FormsProps) {
  const { uid, opId, maxWounds, wounds, out } = entry
  // Without forms the default empty list fails this check too, so teams that have none need no
  // case of their own.
  if (out || !forms.includes(opId)) return null
  // An id that the team has no datacard for adds nothing to the list, so each form below is a real
  // one.
  const cards = forms.flatMap((id) => ktOperative(team, id) ?? [])
  // A form is disabled if the damage taken so far would leave it no wounds. With 12 at most and 4
  // left, the damage is 8: a form with 8 wounds is disabled, one with 9 can be picked.
  return (
    <Labelled tone="muted" label={tr('Datacard')}>
      <View style={rowStyles.pills}>
        {cards.map((form) => (
          <Pill
            key={form.id}
            role="radio"
            label={form.name}
            on={form.id === opId}
            disabled={form.wounds <= maxWounds - wounds}
            onPress={() => rosters.editBattle((now) => changeOperativeForm(now, uid, form))}
          />
        ))}
      </View>
    </Labelled>
  )
}

/**
 * Both penalties are checked together first, as either of the single checks would hide the other.
 * An injured operative with neither penalty must have a rule that cancels them, and the text says
 * so.
 */
function injuryOf({ injured, isSlower, hitsWorse }: KTEffectiveCard): string | false {
  if (!injured) return false
  if (isSlower && hitsWorse) return tr('Injured: 2" less Move and Hit 1 worse.')
  if (isSlower) return tr('Injured: 2" less Move.')
  return hitsWorse ? tr('Injured: Hit 1 worse.') : tr('Injured, but a rule in force ignores it.')
}

/**
 * Parts that don't apply are false and are filtered out before joining. An injury and changes by A
 * and B give two sentences with a space between; with neither, the result is empty and Card leaves
 * the line out.
 */
const notesOf = (card: KTEffectiveCard): string =>
  [
    injuryOf(card),
    card.changedBy.length > 0 && tr('Changed by {rules}.', { rules: card.changedBy.join(', ') }),
  ]
    .filter(Boolean)
    .join(' ')

/**
 * An empty list draws nothing, not even the title. With a condition the source follows it in
 * brackets, otherwise the source stands alone. The place in the list is the key, as one source can
 * have several effects.
 */
const Effects = ({ title, list }: { title: string; list: readonly KTListedEffect[] }) =>
  list.length > 0 && (
    <Labelled tone="muted" label={title}>
      {list.map(({ source, fx }, at) => (
        <Text key={at} variant="bodySm" tone="secondary">
          <Text variant="bodySm" tone="accent">
            {joinWithColon(fxWords(fx), '')}
          </Text>
          {fx.if ? `${fx.if} (${source})` : source}
        </Text>
      ))}
    </Labelled>
  )

/** Sets a mark to yes or no, or to one of its levels. */
function MarkRow({ uid, mark, value }: { uid: string; mark: KTMark; value: string | undefined }) {
  const { name, levels } = mark
  const set = (next: string | undefined) => rosters.editBattle((now) => setMark(now, uid, name, next))
  // A mark without levels is a yes or no mark and gets a single pill. Tapping the pill that is on
  // passes undefined, which takes the mark back: with levels A and B and A set, A clears it and B
  // replaces it.
  const options = levels ?? [ON]
  return (
    <View style={levels ? rowStyles.column : rowStyles.row}>
      <Text numberOfLines={1} style={levels ? undefined : rowStyles.name}>
        {name}
      </Text>
      <View style={rowStyles.pills}>
        {options.map((option) => (
          <Pill
            key={option}
            label={levels ? option : value ? tr('Yes') : tr('No')}
            on={levels ? value === option : Boolean(value)}
            onPress={() => set((levels ? value === option : value) ? undefined : option)}
          />
        ))}
      </View>
    </View>
  )
}

/**
 * Stored for a yes or no mark. MarkRow only checks that there is some value, so this text isn't
 * compared with anything.
 */
const ON = 'on'
