/*
 * Turns a simulated attack into a panel of figures. The `kind` of the result selects between two
 * layouts, because shooting and fighting yield different numbers. Probabilities go through
 * `percent`, while average damage is rounded to one decimal and then put into the local notation.
 */
import { View } from 'react-native'
import { percent } from '@/basics/percent'
import { tr, withLocalDecimals } from '@/i18n/tr'
import { FramedFigure } from '@/ui/Figure'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Spread } from '@/ui/Spread'
import { Text } from '@/ui/Text'
import type { KTThreat } from '../../threat/threat'

/** Shows the result of the simulated attack. */
export function ResultPanel({ threat }: { threat: KTThreat }) {
  // The check also narrows the type, so that `threat.r` has the shooting fields inside this block
  // and the fighting fields after it.
  if (threat.kind === 'shoot') {
    // The last share of `spread` is the marked one: with 11 shares that is index 10. The line
    // about `hotSelf` appears only if the shooter takes any damage on average.
    const { avgDamage, pDown, pInjured, spread, hotSelf } = threat.r
    return (
      <Panel accent title={tr('Shooting')}>
        <View style={rowStyles.column}>
          <View style={rowStyles.pills}>
            <FramedFigure label={tr('Expected Damage')} value={withLocalDecimals(avgDamage.toFixed(1))} />
            <FramedFigure label={tr('Incapacitated')} value={percent(pDown)} />
            <FramedFigure label={tr('Left Injured')} value={percent(pInjured)} />
          </View>
          <Spread open shares={spread} height={80} marked={spread.length - 1} />
          {hotSelf > 0 && (
            <Text variant="caption" tone="muted">
              {tr('Hot: the shooter takes {n} damage on average.', {
                n: withLocalDecimals(hotSelf.toFixed(1)),
              })}
            </Text>
          )}
        </View>
      </Panel>
    )
  }
  // A fight can hurt both sides, so the averages are given in both directions. An average of 3.46
  // is shown as 3.5.
  const { pDefenderDown, pAttackerDown, pBothStand, avgToDefender, avgToAttacker } = threat.r
  return (
    <Panel accent title={tr('Fight')}>
      <View style={rowStyles.column}>
        <View style={rowStyles.pills}>
          <FramedFigure label={tr('Target Incapacitated')} value={percent(pDefenderDown)} />
          <FramedFigure label={tr('Attacker Incapacitated')} value={percent(pAttackerDown)} />
          <FramedFigure label={tr('Both Stand')} value={percent(pBothStand)} />
        </View>
        <Text variant="bodySm">
          {tr('Damage dealt: {a} to the target, {b} back to the attacker, on average.', {
            a: withLocalDecimals(avgToDefender.toFixed(1)),
            b: withLocalDecimals(avgToAttacker.toFixed(1)),
          })}
        </Text>
        <Text variant="caption" tone="muted">
          {tr(
            'Each side strikes to kill when it can, blocks what would kill it, and otherwise strikes hardest.',
          )}
        </Text>
      </View>
    </Panel>
  )
}
