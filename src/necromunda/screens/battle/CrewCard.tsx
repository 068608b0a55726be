/*
 * Draws a fighter's card in a running battle and turns taps on it into changes to that battle. The
 * roster fighter and its battle entry come in as props; most taps pass a function to
 * `gangs.editBattle`, while activating and going Out of Action pass through `reach`, which also
 * shows reminders. The changed battle then comes back as a new entry. The parts are memoised and
 * compare props by identity, so an entry must be replaced when it changes, not altered in place,
 * or its card would keep showing the old state.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr, trk } from '@/i18n/tr'
import { lazySectionStyle } from '@/platform/longPage'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Icon } from '@/ui/Icon'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import {
  type AmmoState,
  ammoState,
  changeWounds,
  cycleAmmo,
  isInjured,
  isOffTable,
  setStatus,
  toggleActivated,
  toggleCondition,
  toggleFled,
  tracksAmmo,
} from '../../battle/crew'
import { liveProfile, profileNotes } from '../../battle/reminders'
import { activateFighter } from '../../battle/rounds'
import { dashDistance, type NecroStat } from '../../data/profile'
import { BATTLE_CONDITIONS, BATTLE_STATUSES, type FighterBattleStatus } from '../../data/statuses'
import { fighterName } from '../../lists/gang'
import { gangs } from '../../lists/gangs'
import type { NecroCrewEntry, NecroFighter, NecroWeapon } from '../../lists/records'
import { ProfileGrid } from '../ProfileGrid'
import { detailsBesideName, weaponLine } from '../words'
import type { ReachMoment } from './useNecroReminderSheet'

interface CrewCardProps {
  entry: NecroCrewEntry
  fighter: NecroFighter
  isManual: boolean
  active: boolean
  mayActivate: boolean
  /** Whether the fighter may take all its actions although it is Suppressed. */
  allActions: boolean
  isOurTurn: boolean
  reach: ReachMoment
}

/** One fighter of the crew, with its present state in the battle. */
export const CrewCard = memo(function CrewCard(props: CrewCardProps) {
  const { entry, fighter, active, reach } = props
  const { accent } = useFactionTheme().faction
  // Off the table, the card is dimmed and loses its activation control and profile notes. Status,
  // wounds and conditions can still be changed, which leaves a way back after a wrong tap.
  const gone = isOffTable(entry)
  const { profile } = liveProfile(fighter.profile, entry)
  // Starts from the live profile, not the roster's, and the sprint skill counts only while the
  // fighter isn't injured.
  const dash = dashDistance(profile, !isInjured(entry) && fighter.skills.includes('sprint'))
  // The order matters: an activating fighter gets the full accent even if `activated` is already
  // set. One that has activated or is gone gets the plain line colour, and one still to act gets
  // the accent at half strength.
  const frame = active ? accent : entry.activated || gone ? Palette.lineStrong : hexToRgba(accent, 0.5)
  return (
    <View
      style={[
        styles.card,
        lazySectionStyle,
        { borderColor: frame },
        active && { backgroundColor: hexToRgba(accent, 0.08) },
        gone && styles.gone,
      ]}
    >
      <View style={rowStyles.row}>
        <View style={rowStyles.name}>
          <Text variant="subheading" numberOfLines={1}>
            {fighterName(fighter)}
          </Text>
          <Text variant="caption" tone="muted">
            {detailsBesideName(fighter, fighter.type, `${tr('Dash {n}', { n: dash })}"`)}
          </Text>
        </View>
        {!gone && (
          <Activation
            id={fighter.id}
            name={fighterName(fighter)}
            activated={entry.activated}
            isManual={props.isManual}
            active={active}
            mayActivate={props.mayActivate}
            isOurTurn={props.isOurTurn}
            reach={reach}
          />
        )}
      </View>
      <CrewState entry={entry} fighter={fighter} allActions={props.allActions} reach={reach} />
    </View>
  )
})

type CrewStateProps = Pick<CrewCardProps, 'entry' | 'fighter' | 'allActions' | 'reach'>

/** The part of the card that doesn't depend on whose turn it is. */
const CrewState = memo(function CrewState({ entry, fighter, allActions, reach }: CrewStateProps) {
  // The return value isn't needed: the call makes this memoised part follow the theme even when
  // its props stay the same.
  useFactionTheme()
  const { conditions, wounds, fled = false } = entry
  const { id } = fighter
  const most = fighter.profile.W
  const name = fighterName(fighter)
  const { profile, changed } = liveProfile(fighter.profile, entry)
  // Returns a press handler, and the limit is the W of the roster profile, not of the live one. At
  // 2 of 3 wounds both buttons work; at 3 of 3 plus gets no handler, and at 0 minus gets none.
  const step = (by: number) => () => gangs.editBattle((battle) => changeWounds(battle, id, by, most))
  // Just the weapons that get an ammunition button; the lines at the foot of the card list all of
  // them.
  const weapons = fighter.weapons.filter(tracksAmmo)
  return (
    <>
      <ProfileGrid profile={profile} isMarked={changed ? isAttacks : isNone} />
      <Statuses id={id} name={name} status={entry.status} reach={reach} />
      {!isOffTable(entry) &&
        profileNotes(entry, allActions).map((note) => (
          <Text key={note} variant="caption" tone="accent">
            {tr(note)}
          </Text>
        ))}
      <View style={rowStyles.row}>
        <Text variant="label" tone="muted" style={rowStyles.name}>
          {tr('WOUNDS')}
        </Text>
        <Text variant="stat" tone={wounds ? undefined : 'danger'}>{`${wounds} / ${most}`}</Text>
        <StepControl
          compact
          label={joinWithColon(name, tr('Wounds'))}
          value={wounds}
          onMinus={wounds > 0 ? step(-1) : undefined}
          onPlus={wounds < most ? step(1) : undefined}
        />
      </View>
      <View style={rowStyles.pills}>
        {BATTLE_CONDITIONS.map((condition) => (
          <Condition
            key={condition.id}
            fighterId={id}
            condition={condition.id}
            name={condition.name}
            on={conditions.includes(condition.id)}
          />
        ))}
        <Fled fighterId={id} on={fled} />
      </View>
      {weapons.length > 0 && (
        <View style={rowStyles.pills}>
          {weapons.map((weapon) => (
            <Ammo key={weapon.id} fighterId={id} weapon={weapon} state={ammoState(entry, weapon.id)} />
          ))}
        </View>
      )}
      {fighter.weapons.map((weapon) => (
        <Text key={weapon.id} variant="caption" tone="secondary">
          {joinWithColon(weapon.name, [weaponLine(weapon), weapon.traits].filter(Boolean).join(' · '))}
        </Text>
      ))}
    </>
  )
})

/**
 * Marks the A value when the live profile has changed. Both functions stand outside the component
 * so that the grid gets the same one on each render.
 */
const isAttacks = (key: NecroStat) => key === 'A'
const isNone = () => false

interface ConditionProps {
  fighterId: string
  condition: (typeof BATTLE_CONDITIONS)[number]['id']
  name: string
  on: boolean
}

/**
 * The edit works on the battle handed to it, so the pill needs no battle as a prop and can skip
 * renders in which only other things changed.
 */
const Condition = memo(function Condition({ fighterId, condition, name, on }: ConditionProps) {
  useThemeRepaint()
  return (
    <Pill
      label={tr(name)}
      on={on}
      onPress={() => gangs.editBattle((battle) => toggleCondition(battle, fighterId, condition))}
    />
  )
})

/**
 * Kept apart from the conditions because it is a flag of its own on the entry, not an id in
 * `conditions`.
 */
const Fled = memo(function Fled({ fighterId, on }: Pick<ConditionProps, 'fighterId' | 'on'>) {
  useThemeRepaint()
  return (
    <Pill
      label={tr('Fled')}
      on={on}
      onPress={() => gangs.editBattle((battle) => toggleFled(battle, fighterId))}
    />
  )
})

interface ActivationProps
  extends Pick<CrewCardProps, 'isManual' | 'active' | 'mayActivate' | 'isOurTurn' | 'reach'> {
  /** The fighter's id. */
  id: string
  name: string
  activated: boolean
}

/** Shows whether the fighter has activated, or a button to activate it. */
const Activation = memo(function Activation(props: ActivationProps) {
  useThemeRepaint()
  const { id, name, activated, isManual, active, mayActivate, isOurTurn, reach } = props
  const label = activated ? tr('ACTIVATED') : tr('READY')
  // Manual tracking is checked first, so turns and reminders play no part in it. The switch is on
  // while the fighter has yet to activate, which is why its accessibility label stays READY in
  // both states.
  if (isManual) {
    return (
      <Chip
        small
        role="switch"
        label={label}
        accessibilityLabel={joinWithColon(name, tr('READY'))}
        on={!activated}
        onPress={() => gangs.editBattle((battle) => toggleActivated(battle, id))}
      />
    )
  }
  // Checked before `mayActivate`, so a fighter in the middle of its activation shows a tag and not
  // a button.
  if (active) {
    return (
      <View>
        <Tag small accent label={tr('ACTIVATING')} />
      </View>
    )
  }
  // When it isn't our turn the button is just outlined and still works. The handlers from `reach`
  // are spread in together, so the button gets whichever ones it makes.
  if (mayActivate) {
    return (
      <AccentButton
        size="sm"
        variant={isOurTurn ? 'solid' : 'outline'}
        title={tr('Activate')}
        accessibilityLabel={joinWithColon(tr('Activate'), name)}
        {...reach('activation', (battle) => activateFighter(battle, id), id)}
      />
    )
  }
  return (
    <Text variant="label" tone="muted">
      {label}
    </Text>
  )
})

interface StatusesProps extends Pick<CrewCardProps, 'reach'> {
  /** The fighter's id. */
  id: string
  name: string
  status: FighterBattleStatus
}

const Statuses = memo(function Statuses({ id: fighterId, name, status: now, reach }: StatusesProps) {
  useThemeRepaint()
  const current = BATTLE_STATUSES.find(({ id }) => id === now)
  // Going from another status to 'ooa' takes the route with reminders. Tapping 'ooa' again, or
  // moving back from it, is a plain edit, so the same casualty doesn't bring them up twice.
  const choose = (status: FighterBattleStatus) => {
    const change = (battle: Parameters<typeof setStatus>[0]) => setStatus(battle, fighterId, status)
    // If the fighter goes Out of Action, also show the reminders for that moment.
    if (status === 'ooa' && now !== 'ooa') reach('casualty', change, fighterId).onPress()
    else gangs.editBattle(change)
  }
  return (
    <>
      <View style={styles.statuses}>
        {BATTLE_STATUSES.map(({ id, short, name: status }) => (
          <Chip
            key={id}
            small
            role="radio"
            label={tr(short)}
            accessibilityLabel={joinWithColon(name, tr(status))}
            accent={id === 'ooa' ? Palette.danger : undefined}
            on={id === now}
            onPress={() => choose(id)}
            style={styles.status}
          />
        ))}
      </View>
      {current && (
        <Text variant="bodySm" tone="secondary">
          {tr(current.text)}
        </Text>
      )}
    </>
  )
})

/**
 * `trk` marks the texts for translation and `tr` translates them when a card is drawn, so they
 * follow the language in use. A new `AmmoState` without a label here won't compile.
 */
const AMMO_LABELS: Readonly<Record<AmmoState, string>> = {
  loaded: trk('LOADED'),
  out: trk('OUT OF AMMO'),
  jammed: trk('JAMMED'),
}

interface AmmoProps {
  fighterId: string
  weapon: NecroWeapon
  state: AmmoState
}

/** Shows a weapon's ammunition. Each press changes it to the next state. */
const Ammo = memo(function Ammo({ fighterId, weapon, state }: AmmoProps) {
  useThemeRepaint()
  // Built on each render because the palette's values can change with the theme. The border of a
  // loaded weapon uses `lineStrong` instead of this colour.
  const colour = { loaded: Palette.textMuted, out: Palette.warning, jammed: Palette.danger }[state]
  return (
    <Pressable
      accessibilityRole="button"
      hitSlop={4}
      onPress={() => gangs.editBattle((battle) => cycleAmmo(battle, fighterId, weapon.id))}
      style={[styles.ammo, { borderColor: state === 'loaded' ? Palette.lineStrong : colour }]}
    >
      <Icon name="ranged" size={14} color={colour} />
      <Text variant="bodySm" numberOfLines={1} style={styles.weapon}>
        {weapon.name}
      </Text>
      <View>
        <Tag small color={colour} label={tr(AMMO_LABELS[state])} />
      </View>
    </Pressable>
  )
})

/**
 * Given as a function, so that the styles can be built again from the palette of another theme.
 */
const styles = themedSheet(() => ({
  card: {
    gap: Spacing.two,
    padding: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
  },
  gone: { opacity: 0.55 },
  statuses: { flexDirection: 'row', gap: Spacing.one },
  status: { flex: 1, paddingHorizontal: 0 },
  ammo: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    maxWidth: '100%',
    minHeight: 36,
    paddingHorizontal: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  weapon: { flexShrink: 1 },
}))
