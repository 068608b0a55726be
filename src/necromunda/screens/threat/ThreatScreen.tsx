/*
 * Lets the player put together an attack and a target, and shows the odds as they change. The
 * attack starts from the profile of a fighter in the active gang and its weapon; figures set by
 * hand are laid over it, and the target's figures are kept apart. Both go into
 * `simulateNecroAttack`, and its one result feeds the bar at the top and the panel at the bottom.
 * Choosing another fighter or weapon drops the figures set by hand but leaves the target alone, so
 * several attackers can be tried against the same target.
 */
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { woundThreshold } from '@/basics/dice'
import { percent } from '@/basics/percent'
import { tr, trc, withLocalDecimals } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { FramedFigure } from '@/ui/Figure'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { ProportionBar } from '@/ui/ProportionBar'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { rollText, StepLine } from '@/ui/StepLine'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { SummaryBar } from '@/ui/simulator/SummaryBar'
import { Text } from '@/ui/Text'
import { hasLeftGang } from '../../data/fighters'
import { fighterName } from '../../lists/gang'
import { useNecromunda } from '../../lists/gangs'
import {
  type NecroAttack,
  type NecroAttackOdds,
  necroAttackBase,
  simulateNecroAttack,
} from '../../threat/simulation'
import { detailsBesideName } from '../words'

const signed = (value: number): string => (value > 0 ? `+${value}` : String(value))

/**
 * The hit modifier and the re-roll are part of this too, though their controls are in the Attacker
 * panel, so they outlast a change of fighter or weapon.
 */
interface Target {
  hitMod: number
  toughness: number
  wounds: number
  /**
   * The number to roll, before AP and bonus; 7 means no save. The simulation adds the AP and takes
   * off the bonus, and above 6 nothing is saved. A save of 6 against AP 1 gives 7, so none; a
   * bonus of 1 brings it back to 6+.
   */
  save: number
  saveBonus: number
  rerollMisses: boolean
}

const UNTOUCHED: Target = {
  hitMod: 0,
  toughness: 3,
  wounds: 1,
  save: 6,
  saveBonus: 0,
  rerollMisses: false,
}

/** Shows how likely one fighter's attack is to hit, to wound and to take its target out. */
export function ThreatScreen() {
  // With no gang in use, the list is empty and the page still works: `necroAttackBase` then gives
  // 1 attack at 4+ with Strength 3, no AP, and 1 each for Lethality and Damage.
  const gang = useNecromunda(({ active }) => active)
  const fighters = (gang?.fighters ?? []).filter((each) => !hasLeftGang(each))
  // An id is kept, not the fighter itself, so that edits to the gang show up here. If the id is no
  // longer among the fighters, none is chosen and the page asks to pick one; it doesn't jump to
  // the first.
  const [fighterId, setFighterId] = useState<string>()
  const [weaponId, setWeaponId] = useState<string>()
  const picker = useSheetController<'attacker'>()
  // Holds only the figures the player has changed, not a full attack. With a base of Strength 3
  // and a step to 4 it is `{ strength: 4 }`, and the other figures still follow the profile.
  const [byHand, setByHand] = useState<Partial<NecroAttack>>({})
  const [target, setTarget] = useState(UNTOUCHED)

  // The first fighter until one is chosen. It isn't the initial state, since the gang may load after the page.
  const fighter = fighterId === undefined ? fighters[0] : fighters.find(({ id }) => id === fighterId)
  // An unset or unknown id falls back to the first weapon. A fighter with no weapons leaves this
  // undefined, which counts as ranged: 1 shot with the Ballistic Skill.
  const weapon = fighter?.weapons.find(({ id }) => id === weaponId) ?? fighter?.weapons[0]
  const melee = weapon?.melee ?? false
  // Depends on the identity of the two objects. `filter` and `find` hand back the gang's own
  // objects, not copies, so a render that changes neither keeps `base`, and with it the odds
  // below.
  const base = useMemo(() => necroAttackBase(fighter, weapon), [fighter, weapon])
  // `byHand` must come last, so that it wins over the profile.
  const attack = useMemo(() => ({ ...base, ...byHand }), [base, byHand])
  // Runs thousands of simulated attacks, so it is repeated when a figure changes, not when the
  // picker opens. The two parts have no key in common, so neither hides a value of the other.
  const odds = useMemo(() => simulateNecroAttack({ ...attack, ...target }), [attack, target])

  // Merges into the latest state, so that two quick steps on different lines both count.
  const hand = (figures: Partial<NecroAttack>) => setByHand((now) => ({ ...now, ...figures }))
  const change = (figures: Partial<Target>) => setTarget((now) => ({ ...now, ...figures }))

  return (
    <Screen
      stickyHeader={
        <View style={rowStyles.column}>
          <ScreenHeader overline={tr('Necromunda')} title={tr('Threat Range')} />
          <SummaryBar figures={figuresOf(odds)} />
        </View>
      }
      overlays={
        <SheetHost of={picker}>
          {(_, isOpen) => (
            <CrusadeSheet
              visible={isOpen}
              onClose={picker.close}
              eyebrow={tr('NECROMUNDA')}
              icon="rosters"
              title={tr('Attacker')}
            >
              {fighters.map((each) => (
                <ChoiceRow
                  key={each.id}
                  radio
                  selected={each === fighter}
                  onPress={() => {
                    setFighterId(each.id)
                    // The old id belongs to a weapon of the fighter chosen before. Once cleared,
                    // the new fighter starts with its first weapon.
                    setWeaponId(undefined)
                    // Without this, figures set for the former fighter would hide those of the new
                    // profile: a skill set to 2+ would stay 2+ whoever attacks.
                    setByHand({})
                    picker.close()
                  }}
                >
                  <View style={rowStyles.name}>
                    <Text>{fighterName(each)}</Text>
                    <Text variant="caption" tone="muted">
                      {detailsBesideName(each, each.type)}
                    </Text>
                  </View>
                </ChoiceRow>
              ))}
            </CrusadeSheet>
          )}
        </SheetHost>
      }
    >
      <Panel accent title={tr('Attacker')}>
        <View style={rowStyles.roomy}>
          {fighters.length > 0 ? (
            <ChoiceRow {...picker.way('attacker')}>
              <View style={rowStyles.name}>
                <Text numberOfLines={1}>{fighter ? fighterName(fighter) : tr('Pick a fighter')}</Text>
                <Text variant="caption" tone="muted" numberOfLines={1}>
                  {gang?.name}
                </Text>
              </View>
              <Text variant="label" tone="accent">
                {tr('CHANGE')}
              </Text>
            </ChoiceRow>
          ) : (
            <Text variant="caption" tone="muted">
              {tr('With no gang yet, set the numbers by hand below.')}
            </Text>
          )}
          {fighter && weapon && (
            <Labelled label={tr('Weapon')}>
              <View accessibilityRole="radiogroup" style={rowStyles.pills}>
                {fighter.weapons.map((each) => (
                  <Pill
                    key={each.id}
                    role="radio"
                    label={each.name}
                    on={each === weapon}
                    onPress={() => {
                      setWeaponId(each.id)
                      // The base figures depend on the weapon, so changes made by hand go too.
                      // Pressing the weapon that is already on therefore brings back its own
                      // figures.
                      setByHand({})
                    }}
                  />
                ))}
              </View>
            </Labelled>
          )}
          <View>
            <StepLine
              label={melee ? tr('Attacks') : tr('Shots')}
              value={attack.attacks}
              least={1}
              most={12}
              onChange={(attacks) => hand({ attacks })}
            />
            <StepLine
              lowIsBetter
              label={melee ? tr('Weapon Skill') : tr('Ballistic Skill')}
              value={attack.skill}
              least={2}
              most={6}
              text={rollText}
              onChange={(skill) => hand({ skill })}
            />
            <StepLine
              label={tr('Hit Modifier')}
              value={target.hitMod}
              least={-3}
              most={3}
              text={signed}
              onChange={(hitMod) => change({ hitMod })}
            />
            <StepLine
              label={tr('Strength')}
              value={attack.strength}
              least={1}
              most={12}
              onChange={(strength) => hand({ strength })}
            />
            <StepLine
              label={tr('AP')}
              value={attack.ap}
              least={0}
              most={4}
              text={(value) => (value ? `-${value}` : '-')}
              onChange={(ap) => hand({ ap })}
            />
            <StepLine
              label={tr('Lethality')}
              value={attack.lethality}
              least={1}
              most={4}
              onChange={(lethality) => hand({ lethality })}
            />
            <StepLine
              label={tr('Damage')}
              value={attack.damage}
              least={1}
              most={4}
              onChange={(damage) => hand({ damage })}
            />
          </View>
          <View style={rowStyles.pills}>
            <Pill
              role="switch"
              label={tr('Hatred (re-roll misses)')}
              on={target.rerollMisses}
              onPress={() => change({ rerollMisses: !target.rerollMisses })}
            />
          </View>
        </View>
      </Panel>

      <Panel title={tr('Target')}>
        <View>
          <StepLine
            label={trc('stat', 'Toughness')}
            value={target.toughness}
            least={1}
            most={10}
            onChange={(toughness) => change({ toughness })}
          />
          <StepLine
            label={tr('Wounds Left')}
            value={target.wounds}
            least={1}
            most={10}
            onChange={(wounds) => change({ wounds })}
          />
          <StepLine
            lowIsBetter
            label={trc('stat', 'Save')}
            value={target.save}
            least={2}
            most={7}
            text={(value) => (value > 6 ? tr('None') : rollText(value))}
            onChange={(save) => change({ save })}
          />
          <StepLine
            label={tr('Save Bonus (Cover, Range)')}
            value={target.saveBonus}
            least={0}
            most={3}
            text={signed}
            onChange={(saveBonus) => change({ saveBonus })}
          />
          <Text variant="caption" tone="muted">
            {tr(
              'Wounds on a {n}+ (Strength {s} against Toughness {t}). A save roll of 1 or 2 always fails.',
              {
                n: woundThreshold(attack.strength, target.toughness),
                s: attack.strength,
                t: target.toughness,
              },
            )}
          </Text>
        </View>
      </Panel>
      <Odds odds={odds} />
    </Screen>
  )
}

/**
 * Used in the header bar and again in the odds panel, so both show the same figures. The wounds
 * lost are an average over all runs, rounded to one decimal: 1.303 becomes 1.3.
 */
const figuresOf = ({ pHit, pWound, avgWoundsLost }: NecroAttackOdds) => [
  { label: tr('A Hit'), value: percent(pHit) },
  { label: tr('A Wound'), value: percent(pWound) },
  { label: tr('Wounds Lost'), value: withLocalDecimals(avgWoundsLost.toFixed(1)) },
]

/**
 * The four outcome shares add up to 1, as each simulated run ends in just one of them, the worst
 * that was rolled. "Still standing" includes a target that lost some of its wounds but not the
 * last.
 */
function Odds({ odds }: { odds: NecroAttackOdds }) {
  const { accent } = useFactionTheme().faction
  return (
    <Panel accent title={tr('The Odds')}>
      <View style={rowStyles.column}>
        <View style={rowStyles.pills}>
          {figuresOf(odds).map((figure) => (
            <FramedFigure key={figure.label} {...figure} />
          ))}
        </View>
        <Labelled label={tr('Where the Target Ends Up')}>
          <Outcome label={tr('Still standing')} share={odds.pStanding} colour={Palette.textMuted} />
          <Outcome label={tr('Injured')} share={odds.pInjured} colour={Palette.warning} />
          <Outcome label={tr('Seriously Injured')} share={odds.pSerious} colour={accent} />
          <Outcome label={tr('Out of Action')} share={odds.pOoa} colour={Palette.danger} />
        </Labelled>
        <Text variant="caption" tone="muted">
          {tr(
            'At 0 Wounds the weapon’s Lethality is rolled in Injury dice: any Out of Action face takes the target out, else any Seriously Injured face.',
          )}
        </Text>
      </View>
    </Panel>
  )
}

const Outcome = ({ label, share, colour }: { label: string; share: number; colour: string }) => (
  <View style={rowStyles.row}>
    <Text variant="bodySm" style={styles.outcome}>
      {label}
    </Text>
    <View style={rowStyles.name}>
      <ProportionBar share={share} colour={colour} height={10} />
    </View>
    <Text variant="stat" style={styles.share}>
      {percent(share)}
    </Text>
  </View>
)

/**
 * The fixed label width makes the four bars start at the same place. The least width of the share
 * keeps their ends in line too, as long as the percentages fit in it.
 */
const styles = themedSheet(() => ({
  outcome: { width: 120 },
  share: { minWidth: 44, textAlign: 'right', marginLeft: Spacing.one },
}))
