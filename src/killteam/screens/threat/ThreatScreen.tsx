/*
 * Lets the player set up an attack and shows its simulated result at once. The choices sit in one
 * `Setup` state, and each render derives the operatives, weapons, wounds and effects from it and
 * feeds them to `ktThreat`. The result appears briefly in the sticky header and in full at the
 * bottom. The simulator is mounted only once the rosters have loaded or failed to, because its
 * first attacker is taken from them.
 */
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { percent } from '@/basics/percent'
import { toggled } from '@/basics/toggled'
import { tr, trc, withLocalDecimals } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { rollText, StepLine } from '@/ui/StepLine'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { SummaryBar } from '@/ui/simulator/SummaryBar'
import { Text } from '@/ui/Text'
import type { KTWeapon } from '../../data/records'
import { ktTeamRules } from '../../data/rules'
import { ktOperative, ktTeam, ktTeams } from '../../data/teams'
import { KTWeaponRow } from '../../datasheets/cardParts'
import { useKillTeam } from '../../lists/rosters'
import { KT_MOST_ASSISTS, type KTThreat, type KTThreatInput, ktThreat, teamFx } from '../../threat/threat'
import { type KTOperativePick, type KTThreatRole, OperativePicker } from './OperativePicker'
import { FxToggle, operativeLine, PickRow } from './parts'
import { ResultPanel } from './ResultPanel'

/** Simulates an attack in Kill Team. Waits for the rosters, which give the first attacker. */
export function ThreatScreen() {
  // Trouble counts as settled too, so a failed load leads to the simulator with a default attacker
  // and not to endless loading. The wait is needed because `Simulator` reads the first attacker
  // into its state only when it mounts.
  const settled = useKillTeam(({ loaded, trouble }) => loaded || Boolean(trouble))
  if (settled) return <Simulator />
  return (
    <Screen>
      <ScreenHeader overline={tr('Kill Team')} title={tr('Threat Range')} />
      <Text tone="muted">{tr('Loading…')}</Text>
    </Screen>
  )
}

/**
 * Holds just what the player has chosen. Whatever follows from the choices, such as the weapon in
 * use or the wounds left, is worked out on each render, so it can't disagree with them.
 */
interface Setup {
  attacker: KTOperativePick
  /** Without ids, the target is any operative, described by its save and wounds. */
  target: KTOperativePick
  /**
   * May be unset or unknown to the attacker. The simulator then falls back to a default weapon.
   */
  weaponId?: string
  /**
   * The melee weapon the target strikes back with. If it is unset, the target's first melee weapon
   * is used.
   */
  retaliationId?: string
  /**
   * Used, like `anyWounds`, only while no target operative is found. Picking one doesn't reset
   * them, so they are back when the player returns to "any operative".
   */
  anySave: number
  anyWounds: number
  /** The target's remaining wounds, if the player has changed them. */
  woundsLeft?: number
  cover: boolean
  obscured: boolean
  injured: boolean
  assists: number
  enemyAssists: number
  /** Keys of the effects that are switched on. */
  on: ReadonlySet<string>
}

/**
 * Shared by every reset, so it must not be changed in place. Because it is one object, a reset
 * with nothing switched on gives the memoised simulation an equal value.
 */
const NOTHING_ON: ReadonlySet<string> = new Set()

/**
 * Lacks the attacker, which is known only once the rosters have settled.
 */
const UNTOUCHED: Omit<Setup, 'attacker'> = {
  target: {},
  anySave: 4,
  anyWounds: 8,
  cover: false,
  obscured: false,
  injured: false,
  assists: 0,
  enemyAssists: 0,
  on: NOTHING_ON,
}

/** The first operative of the roster in use, or else of the first kill team. */
function useFirstAttacker(): KTOperativePick {
  // Each step has its own fallback. An active roster without operatives still gives its team, with
  // that team's first operative, and without an active roster the first team is used.
  const roster = useKillTeam(({ active }) => active)
  const team = ktTeam(roster?.teamId) ?? ktTeams()[0]
  const op = ktOperative(team, roster?.ops[0]?.opId) ?? team?.operatives[0]
  return { teamId: team?.id, opId: op?.id }
}

/**
 * Upper end of the Wounds stepper for "any operative". A picked target brings its own wounds.
 */
const MOST_WOUNDS = 30

function Simulator() {
  const { accent } = useFactionTheme().faction
  // Worked out on each render but used just for the initial state below. A later change of the
  // active roster doesn't replace the attacker on this screen.
  const attacker = useFirstAttacker()
  const [setup, setSetup] = useState<Setup>({ ...UNTOUCHED, attacker })
  const picker = useSheetController<KTThreatRole>()
  // Merges into the newest state and not into the one of this render, so two changes in quick
  // succession both survive.
  const change = (fields: Partial<Setup>) => setSetup((now) => ({ ...now, ...fields }))

  const team = ktTeam(setup.attacker.teamId)
  const op = ktOperative(team, setup.attacker.opId)
  const theirTeam = ktTeam(setup.target.teamId)
  const theirOp = ktOperative(theirTeam, setup.target.opId)
  const weapons = op?.weapons ?? []
  // Takes the chosen weapon, else the first ranged one, else the first of all. An operative
  // listing a blade before a gun starts with the gun. Undefined if there are no weapons.
  const weapon =
    weapons.find(({ id }) => id === setup.weaponId) ?? weapons.find(({ melee }) => !melee) ?? weapons[0]
  const theirBlades = theirOp?.weapons.filter(({ melee }) => melee) ?? []
  // Only melee weapons can strike back. Undefined for "any operative" and for a target without
  // one, and the choice of weapon is then hidden.
  const retaliate = theirBlades.find(({ id }) => id === setup.retaliationId) ?? theirBlades[0]
  // Decides which controls the page offers: assists and striking back in a fight, cover and
  // obscured when shooting.
  const fights = weapon?.melee ?? false

  const { anySave, anyWounds, cover, obscured, injured, assists, enemyAssists, on } = setup
  // A picked operative's save is already text like "4+", so the stepper's number 4 is brought into
  // the same form.
  const save = theirOp?.save ?? `${anySave}+`
  const startWounds = theirOp?.wounds ?? anyWounds
  // Follows the starting wounds until the player changes it, and never exceeds them. If 12 were
  // left and the Wounds stepper then goes down to 8, this gives 8. The stored 12 stays, so going
  // back up to 10 gives 10.
  const left = Math.min(startWounds, setup.woundsLeft ?? startWounds)
  // Memoised for its identity as well as its cost: a new list on each render would make the
  // simulation below run again and defeat the comparison of entries in `FxToggle`.
  const attackFx = useMemo(() => teamFx(ktTeamRules(team?.id), op, 'attack'), [team, op])
  const defenceFx = useMemo(
    () => teamFx(ktTeamRules(theirTeam?.id), theirOp, 'defence'),
    [theirTeam, theirOp],
  )
  // Its values are the dependencies of the simulation below, so the set of keys must be the same
  // on every render: pass undefined rather than leave a key out. Cover and the retaliating weapon
  // are passed whatever the kind of attack; only their controls are hidden.
  const input: KTThreatInput = {
    weapon,
    attackFx,
    defenceFx,
    on,
    save,
    left,
    startWounds,
    cover,
    obscured,
    injured,
    attackerWounds: op?.wounds ?? 1,
    retaliate,
    assists,
    enemyAssists,
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: `input` is always a new object, so compare its values
  const threat = useMemo(() => ktThreat(input), Object.values(input))
  // A row that doesn't re-render keeps an earlier version of this function, which must still work.
  const flip = (key: string) => setSetup((now) => ({ ...now, on: toggled(now.on, key) }))

  // Without a result the page leaves out the summary, the weapon row and the result panel, while
  // the pickers stay usable.
  return (
    <Screen
      stickyHeader={
        <View style={rowStyles.column}>
          <ScreenHeader overline={tr('Kill Team')} title={tr('Threat Range')} />
          {threat && <SummaryBar figures={summaryOf(threat)} />}
        </View>
      }
      overlays={
        <SheetHost of={picker}>
          {(role, isOpen) => (
            <OperativePicker
              role={role}
              visible={isOpen}
              onClose={picker.close}
              onPick={(pick) => {
                // Drops what belonged to the replaced operative: its weapon id, or the wounds left
                // and the retaliating weapon. The effects of both sides are switched off either
                // way. Cover, injury and assists stay as they were.
                change(
                  role === 'attacker'
                    ? { attacker: pick, weaponId: undefined, on: NOTHING_ON }
                    : { target: pick, woundsLeft: undefined, retaliationId: undefined, on: NOTHING_ON },
                )
                // The picker only reports the choice, so the sheet is closed here.
                picker.close()
              }}
            />
          )}
        </SheetHost>
      }
    >
      <Panel accent title={tr('Attacker')}>
        <View style={rowStyles.roomy}>
          <PickRow label={team?.name ?? tr('Pick an operative')} sub={op?.name} {...picker.way('attacker')} />
          {weapon && (
            <WeaponPills
              label={tr('Weapon')}
              weapons={weapons}
              chosen={weapon}
              onPick={(weaponId) => change({ weaponId })}
            />
          )}
          {threat && <KTWeaponRow w={threat.w} accent={accent} />}
          <View style={rowStyles.pills}>
            <Pill
              role="switch"
              label={tr('Injured')}
              on={injured}
              onPress={() => change({ injured: !injured })}
            />
          </View>
          {fights && (
            <View>
              <Assists value={assists} onChange={(next) => change({ assists: next })} />
              <Text variant="caption" tone="muted">
                {tr(
                  'Each friendly operative in control range of the enemy, and of no other enemy, improves Hit by 1.',
                )}
              </Text>
            </View>
          )}
        </View>
      </Panel>

      <Panel title={tr('Target')}>
        <View style={rowStyles.roomy}>
          <PickRow
            label={theirTeam?.name ?? tr('Any operative')}
            sub={theirOp?.name ?? operativeLine(save, startWounds)}
            {...picker.way('target')}
          />
          <View>
            {!theirOp && (
              <>
                <StepLine
                  lowIsBetter
                  label={trc('stat', 'Save')}
                  value={anySave}
                  least={2}
                  most={6}
                  text={rollText}
                  onChange={(next) => change({ anySave: next })}
                />
                <StepLine
                  label={trc('stat', 'Wounds')}
                  value={anyWounds}
                  least={1}
                  most={MOST_WOUNDS}
                  onChange={(next) => change({ anyWounds: next })}
                />
              </>
            )}
            <StepLine
              label={tr('Wounds Left')}
              value={left}
              least={1}
              most={startWounds}
              onChange={(woundsLeft) => change({ woundsLeft })}
            />
          </View>
          {!fights && (
            <View style={rowStyles.pills}>
              <Pill
                role="switch"
                label={tr('In Cover')}
                on={cover}
                onPress={() => change({ cover: !cover })}
              />
              <Pill
                role="switch"
                label={tr('Obscured')}
                on={obscured}
                onPress={() => change({ obscured: !obscured })}
              />
            </View>
          )}
          {fights && retaliate && (
            <>
              <WeaponPills
                label={tr('It Strikes Back With')}
                weapons={theirBlades}
                chosen={retaliate}
                onPick={(retaliationId) => change({ retaliationId })}
              />
              <Assists value={enemyAssists} onChange={(next) => change({ enemyAssists: next })} />
            </>
          )}
        </View>
      </Panel>

      {attackFx.length + defenceFx.length > 0 && (
        <Panel title={tr('Rules in Play')}>
          <View style={rowStyles.roomy}>
            <Text variant="caption" tone="muted">
              {tr('Switch on what applies to this attack.')}
            </Text>
            {[
              { name: team?.name, entries: attackFx },
              { name: theirTeam?.name, entries: defenceFx },
            ].map(
              ({ name = '', entries }, side) =>
                entries.length > 0 && (
                  <Labelled key={side} label={name}>
                    {entries.map((entry) => (
                      <FxToggle key={entry.key} entry={entry} on={on.has(entry.key)} onFlip={flip} />
                    ))}
                  </Labelled>
                ),
            )}
          </View>
        </Panel>
      )}
      {threat && <ResultPanel threat={threat} />}
    </Screen>
  )
}

/**
 * Picks the few figures for the sticky header: three for shooting, two for a fight. They come from
 * the same result as the panel at the bottom, so the two agree.
 */
function summaryOf(threat: KTThreat) {
  if (threat.kind === 'shoot') {
    return [
      { label: tr('Damage'), value: withLocalDecimals(threat.r.avgDamage.toFixed(1)) },
      { label: tr('Incapacitated'), value: percent(threat.r.pDown) },
      { label: tr('Injured'), value: percent(threat.r.pInjured) },
    ]
  }
  // Here the type is narrowed to a fight, which has a chance of going down for each side.
  return [
    { label: tr('Target Down'), value: percent(threat.r.pDefenderDown) },
    { label: tr('Attacker Down'), value: percent(threat.r.pAttackerDown) },
  ]
}

interface WeaponPillsProps {
  label: string
  weapons: readonly KTWeapon[]
  /**
   * Must be an element of `weapons` itself, since the lit pill is found by identity. An equal copy
   * would light none.
   */
  chosen: KTWeapon
  /**
   * Gets the weapon's id, which the caller stores and looks up again on the next render.
   */
  onPick: (id: string) => void
}

/**
 * Serves both the attacker's weapons and those the target strikes back with.
 */
const WeaponPills = ({ label, weapons, chosen, onPick }: WeaponPillsProps) => (
  <Labelled label={label}>
    <View accessibilityRole="radiogroup" style={rowStyles.pills}>
      {weapons.map((weapon) => (
        <Pill
          key={weapon.id}
          role="radio"
          label={weapon.name}
          on={weapon === chosen}
          onPress={() => onPick(weapon.id)}
        />
      ))}
    </View>
  </Labelled>
)

/**
 * Used for either side of a fight, with the same range from 0 to `KT_MOST_ASSISTS`.
 */
const Assists = ({ value, onChange }: { value: number; onChange: (next: number) => void }) => (
  <StepLine
    label={tr('Assisting Operatives')}
    value={value}
    least={0}
    most={KT_MOST_ASSISTS}
    onChange={onChange}
  />
)
