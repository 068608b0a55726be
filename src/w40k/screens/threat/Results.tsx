/*
 * Presents a finished attack twice: as a short bar of expected figures, and as a panel with a
 * chart of the possible outcomes. The panel draws either the exact distribution or a sample rolled
 * from the same result, and the player's choices of chart, number of rolls and seed stay in its
 * local state. Closed drawers hold the figures per weapon and the written steps. Both views take a
 * run whose result is known to exist, so callers narrow it with the type guard first.
 */
import { memo, useMemo, useState } from 'react'
import { View } from 'react-native'
import { percent } from '@/basics/percent'
import { tg } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr, withLocalDecimals } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { SheetEyebrow } from '@/ui/SheetHeader'
import { Spread } from '@/ui/Spread'
import { SummaryBar } from '@/ui/simulator/SummaryBar'
import { Text } from '@/ui/Text'
import type { AttackerWeaponResult } from '@/w40k/threat/compare'
import { defaultChartBy, ROLL_COUNTS, rollRun } from '@/w40k/threat/dice/rollRuns'
import type { AttackResult } from '@/w40k/threat/records'
import type { ThreatRun } from '@/w40k/threat/run'
import { Drawer } from './Drawer'
import { chanceText } from './texts'

/** The calculated attack of one attacker, or of all together, once it has a result. */
export type CalculatedAttack = ThreatRun & { result: AttackResult }

/**
 * False for a null run as well as for a run without a result. After a true answer, TypeScript lets
 * the run be passed to the components below.
 */
export const hasResult = (run: ThreatRun | null): run is CalculatedAttack => Boolean(run?.result)

/**
 * Rounds to one decimal before the separator is localised: 3.26 becomes "3.3", or "3,3" where a
 * comma is used.
 */
const one = (n: number) => withLocalDecimals(n.toFixed(1))

export function AttackSummary({ run: { result, defenderModels, expSelfDamage } }: { run: CalculatedAttack }) {
  // Added to the bar only above zero. The test uses the unrounded number, so an expected 0.04
  // still appears, as "0.0".
  const self = { label: tr('Self'), value: one(expSelfDamage), dim: true }
  return (
    <SummaryBar
      figures={[
        { label: tr('Damage'), value: one(result.expEffectiveDamage) },
        { label: tr('Slain'), value: `${one(result.expModelsSlain)}/${defenderModels}` },
        { label: tr('Wipe'), value: chanceText(result.pUnitDestroyed) },
        ...(expSelfDamage > 0 ? [self] : []),
      ]}
    />
  )
}

/** The possible results of the attack: exact chances, or a sample of simulated rolls. */
export const AttackResults = memo(function Results({
  run,
  matchup,
}: {
  /**
   * memo compares this by reference, so a parent that passes a new but equal object makes the
   * panel render again, and a selected sample is rolled anew if its result is a new object too.
   */
  run: CalculatedAttack
  matchup: string
}) {
  const { result, defenderModels, expSelfDamage } = run
  // Undefined until the player picks a chart. Until then the default follows the number of
  // defending models; afterwards the choice stays, even when another run comes in.
  const [chosen, setChosen] = useState<'damage' | 'slain'>()
  // 0 stands for the exact chances: it is labelled "Exact" among the pills and makes no sample.
  const [rolls, setRolls] = useState<number>(0)
  // Raising the seed, from 1 to 2 for example, is what makes "Roll Again" produce a new sample, as
  // the memo below would otherwise return the old one.
  const [seed, setSeed] = useState(1)
  // Memoised so that switching the chart keeps the sample: both charts and the averages then
  // describe the same rolls.
  const sample = useMemo(() => (rolls ? rollRun(result, rolls, seed) : undefined), [result, rolls, seed])
  const by = chosen ?? defaultChartBy(defenderModels)
  // Uses the sample's distribution if there is one, else the exact one for the same quantity.
  const shares =
    by === 'damage' ? (sample?.damage ?? result.effectiveDamage) : (sample?.slain ?? result.modelsSlain)
  // The highest bar is marked and labelled. In a tie the first one wins: shares of 0.2, 0.4 and
  // 0.4 mark index 1. If no share is above zero, -1 is passed as the mark instead of a bar's
  // index.
  const peak = Math.max(...shares)
  // Both drawers get functions, so the weapon rows and the explanation are built only once opened.
  // Weapons carry two decimals, against one elsewhere, so small contributions remain visible. A
  // weapon with a by value gets it as a prefix, such as "2. ", to tell the attackers apart in a
  // combined result.
  return (
    <Panel accent elevated>
      <View style={styles.column}>
        <View>
          <SheetEyebrow label={by === 'damage' ? tr('Damage Dealt') : tr('Models Slain')} />
          <Text variant="caption" tone="secondary" numberOfLines={2}>
            {matchup}
          </Text>
        </View>
        <Spread
          shares={shares}
          height={56}
          marked={peak > 0 ? shares.indexOf(peak) : -1}
          note={percent(peak)}
        />
        <View accessibilityRole="radiogroup" aria-label={tr('Chart')} style={styles.choices}>
          <Name text={tr('Chart')} />
          <Pill
            role="radio"
            label={tr('Models Slain')}
            on={by === 'slain'}
            onPress={() => setChosen('slain')}
          />
          <Pill
            role="radio"
            label={tr('Damage Dealt')}
            on={by === 'damage'}
            onPress={() => setChosen('damage')}
          />
        </View>
        <View accessibilityRole="radiogroup" aria-label={tr('Rolls')} style={styles.choices}>
          <Name text={tr('Rolls')} />
          {ROLL_COUNTS.map((count) => (
            <Pill
              key={count}
              role="radio"
              label={count ? String(count) : tr('Exact')}
              on={count === rolls}
              onPress={() => setRolls(count)}
            />
          ))}
          {sample && <Pill label={tr('Roll Again')} on={false} onPress={() => setSeed(seed + 1)} />}
        </View>
        {sample && (
          <Text variant="caption" tone="secondary">
            {tr(
              '{n} rolls: the unit wiped in {wipes} of them; {slain} slain and {damage} damage on average.',
              {
                n: sample.n,
                wipes: sample.wipes,
                slain: one(sample.avgSlain),
                damage: one(sample.avgDamage),
              },
            )}
          </Text>
        )}
        {expSelfDamage > 0 && (
          <Text variant="caption" tone="secondary">
            {tr('Expected self-inflicted: {toFixed}', { toFixed: one(expSelfDamage) })}
          </Text>
        )}
        <Drawer label={tr('Per-Weapon Breakdown')}>
          {() =>
            result.perWeapon.map((weapon: AttackerWeaponResult, at) => (
              <View key={at} style={styles.weapon}>
                <Text variant="bodySm" style={styles.name}>
                  {(weapon.by ? `${weapon.by}. ` : '') + tg(titleCaseWeapon(weapon.name))}
                </Text>
                <Text variant="mono" tone="secondary">
                  {withLocalDecimals(weapon.expDealt.toFixed(2))}
                </Text>
              </View>
            ))
          }
        </Drawer>
        <Drawer label={tr('Show the Math')}>{() => <Explanation run={run} />}</Drawer>
      </View>
    </Panel>
  )
})

const Name = ({ text }: { text: string }) => (
  <Text variant="caption" tone="muted">
    {text}
  </Text>
)

/** Lists every roll of the attack, and the assumptions that were made. */
function Explanation({ run: { trail, assumptions } }: { run: CalculatedAttack }) {
  useThemeRepaint()
  // The trail is printed in the order given, one line per entry. The assumptions share a single
  // line, joined by semicolons, which is left out if there are none.
  return (
    <View style={styles.math}>
      {trail.map((line, at) => (
        <Text key={at} variant="caption" tone="secondary">
          {line}
        </Text>
      ))}
      {assumptions.length > 0 && (
        <Text variant="caption" tone="muted" style={styles.assumed}>
          {tr('Assumes: {join}', { join: assumptions.join('; ') })}
        </Text>
      )}
    </View>
  )
}

/**
 * The weapon's name takes the free width with flex 1, which pushes the damage figures to the right
 * edge.
 */
const styles = themedSheet(() => ({
  column: { gap: Spacing.two },
  choices: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  weapon: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
  math: {
    gap: Spacing.one,
    padding: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: hexToRgba(Palette.well, 0.45),
  },
  assumed: { fontStyle: 'italic' },
}))
